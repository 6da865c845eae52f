import { wait } from './timing';

/** The pages of a start follow each other faster than this, in milliseconds. */
const PAUSE = 1000;

/** Something may load for minutes. Nothing else is put off for longer than this, in milliseconds. */
const LIMIT = 10_000;

/** What the user waits for: pages, and parts of them, that show a spinner. */
const loading = new Set<unknown>();

const START = 'start';

let lastEnd = -PAUSE;
let calm: Promise<void> | undefined;

/** Forgets what the user waited for, as a new page does. */
export function resetCalm(): void {
    loading.clear();
    lastEnd = -PAUSE;
    calm = undefined;
}

/** The app starts with a page that loads something. */
export function beginStart(): void {
    beginLoading(START);
}

export function beginLoading(part: unknown): void {
    loading.add(part);
}

export function endLoading(part: unknown): void {
    if (loading.delete(part)) {
        loading.delete(START);
        lastEnd = performance.now();
    }
}

/**
 * Resolves when the user waits for nothing, which is at once most of the time. For work that nobody would miss for some
 * seconds, such as the number beside an entry of the menu: on a slow phone it would make the first page come late.
 */
export function untilCalm(): Promise<void> {
    calm ??= waitUntilCalm().finally(() => (calm = undefined));

    return calm;
}

async function waitUntilCalm(): Promise<void> {
    const end = performance.now() + LIMIT;

    while (performance.now() < end) {
        const pause = loading.size ? PAUSE : lastEnd + PAUSE - performance.now();
        if (pause <= 0) {
            return;
        }

        await wait(pause);
    }
}
