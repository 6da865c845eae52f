/** Whether a part of the app's own code could not be loaded, in the words of each browser. */
export function isCodeMissing(error: unknown): boolean {
    return error instanceof TypeError && /(imported module|module script)/i.test(error.message);
}

/** One tap can miss several scripts. */
const PAUSE = 1000;

let lastOffer = -PAUSE;

/**
 * Asks whoever has the app open since before its newest version to load that. The browser asks: the code of the app's own
 * dialogs may be gone as well.
 */
export function offerReload(question: string): void {
    if (performance.now() - lastOffer < PAUSE) {
        return;
    }

    if (confirm(question)) {
        location.reload();
    }
    lastOffer = performance.now();
}
