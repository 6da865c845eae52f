/** One row of the table: how much more something costs than what it is compared with. */
export interface Benchmark {
    /** "What is measured / what it is compared with". */
    name: string;
    /** The highest ratio that is good enough. */
    limit: number;
    measure(): Promise<number>;
}

export interface Rounds {
    /** How many don't count: the browser makes code that runs often faster. */
    warmUps: number;
    counted: number;
}

const ROUNDS: Rounds = { warmUps: 3, counted: 5 };

/** For what takes many seconds. */
export const FEW_ROUNDS: Rounds = { warmUps: 1, counted: 3 };

/**
 * How many times longer `subject` takes than `reference`. They run in turns, so that a busy moment hits both, and the
 * middle round counts.
 */
export async function compare(
    subject: () => Promise<unknown>,
    reference: () => Promise<unknown>,
    rounds = ROUNDS,
): Promise<number> {
    return findMedian(async () => (await time(subject)) / (await time(reference)), rounds);
}

/** The middle one of several measurements. */
export async function findMedian(measure: () => Promise<number>, { warmUps, counted } = ROUNDS): Promise<number> {
    const results: number[] = [];

    for (let round = 0; round < warmUps; round++) {
        await measure();
    }
    for (let round = 0; round < counted; round++) {
        results.push(await measure());
    }

    return results.sort((a, b) => a - b)[Math.floor(counted / 2)];
}

async function time(work: () => Promise<unknown>): Promise<number> {
    const start = performance.now();
    await work();

    return performance.now() - start;
}

/** The longest time, in milliseconds, for which the page could do nothing else while some work ran. */
export async function findLongestBlock(work: () => Promise<unknown>): Promise<number> {
    const { port1, port2 } = new MessageChannel();
    let last = performance.now();
    let longest = 0;
    let isDone = false;

    port1.onmessage = () => {
        const now = performance.now();
        longest = Math.max(longest, now - last);
        last = now;

        if (!isDone) {
            port2.postMessage(undefined);
        }
    };
    port2.postMessage(undefined);
    await work();
    isDone = true;

    // Whatever still blocked when the work ended shows at the next turn.
    await new Promise(done => setTimeout(done));
    port1.close();

    return longest;
}
