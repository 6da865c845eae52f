/*
 * Waits for states of the page that come without a promise: an element that can take the focus,
 * one that exists, pictures that have settled, a window that has its new size. Focusing, looking
 * up and resizing poll with pauses, while pictures are followed through their events. Running out
 * of attempts is an error only for the look-up; focusing and resizing simply end.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreApp } from '@core/services/app';
import { CorePlatform } from '@core/services/platform';
import { CoreCancellablePromise } from '@core/utils/cancellable-promise';
import { nextTick, wait } from '@core/utils/timing';
import { untilUncovered } from './page-readability';

/** Types of input that take text from the on-screen keyboard. */
export const INPUT_SUPPORT_KEYBOARD = [
    'date',
    'datetime',
    'datetime-local',
    'email',
    'month',
    'number',
    'password',
    'search',
    'tel',
    'text',
    'time',
    'url',
    'week',
];

/**
 * Together with the delay this limits the pauses to 10 × 50 = 500 ms, for focusing as well as for
 * resizing.
 */
const ATTEMPTS = 10;
const ATTEMPT_DELAY = 50;

type Focusable = HTMLElement & {
    componentOnReady?: () => Promise<unknown>;
    getInputElement?: () => Promise<HTMLElement>;
};

export function supportsInputKeyboard(element: HTMLElement): boolean {
    return element instanceof HTMLInputElement
        ? INPUT_SUPPORT_KEYBOARD.includes(element.type)
        : element instanceof HTMLTextAreaElement || element.isContentEditable;
}

/**
 * Gives the focus to an element, or to the field inside a control of Ionic, once no dialog lies above it. Whoever has
 * begun to write in another field meanwhile stays there.
 *
 * @param focused What had the focus when that was decided.
 */
export async function focusElement(element?: Focusable, focused = document.activeElement): Promise<void> {
    let target: HTMLElement | undefined = element;

    // The host element of such a control isn't the field itself, and the field can only be asked
    // for once the component is ready.
    if (element?.getInputElement) {
        await element.componentOnReady?.();
        target = await element.getInputElement();
    }

    if (!target?.focus) {
        throw new CoreError('Element to focus cannot be focused');
    }

    // An element that has the focus already skips the loop, so the keyboard isn't opened for it
    // again.
    for (let attempt = 0; attempt < ATTEMPTS && document.activeElement !== target; attempt++) {
        await untilUncovered(target);
        const { activeElement } = document;
        // Only a move to a field for text ends the attempts. If a button got the focus meanwhile,
        // the target still takes it.
        if (activeElement && activeElement !== focused && supportsInputKeyboard(activeElement as HTMLElement)) {
            return;
        }
        target.focus();

        // focus() doesn't tell whether it worked, so the active element is compared.
        if (document.activeElement === target) {
            await nextTick();
            if (CorePlatform.isAndroid() && supportsInputKeyboard(target)) {
                CoreApp.openKeyboard();
            }
        } else {
            await wait(ATTEMPT_DELAY);
        }
    }
}

export async function waitElementToExist(
    findFunction: () => HTMLElement | null,
    retries = 100,
    retryAfter = 100,
): Promise<HTMLElement> {
    const element = findFunction();
    if (element) {
        return element;
    }
    // Counts the look-ups that may still follow: the defaults give 101 of them over about 10
    // seconds.
    if (!retries) {
        throw new Error('Element not found');
    }

    await wait(retryAfter);

    return waitElementToExist(findFunction, retries - 1, retryAfter);
}

/** Resolves when all pictures have loaded or failed, with whether it had to wait. */
export function waitForImages(element: HTMLElement): CoreCancellablePromise<boolean> {
    // A complete picture fires no further event, and waiting for one would never end.
    const images = [...element.querySelectorAll('img')].filter(image => !image.complete);
    if (!images.length) {
        return CoreCancellablePromise.resolve(false);
    }

    // One signal removes the listeners of all pictures, whether the last one settles or the caller
    // cancels.
    const listeners = new AbortController();

    return new CoreCancellablePromise<boolean>(
        resolve => {
            const pending = new Set(images);
            for (const image of images) {
                const finish = (): void => {
                    pending.delete(image);
                    if (!pending.size) {
                        listeners.abort();
                        resolve(true);
                    }
                };
                image.addEventListener('load', finish, { signal: listeners.signal });
                image.addEventListener('error', finish, { signal: listeners.signal });
            }
        },
        () => listeners.abort(),
    );
}

/** iOS announces a new window size before the window has it. */
export async function waitForResizeDone(
    windowWidth = window.innerWidth,
    windowHeight = window.innerHeight,
    retries = 0,
): Promise<void> {
    if (!CorePlatform.isIOS()) {
        return;
    }

    for (let retry = retries; retry < ATTEMPTS; retry++) {
        // A change of either side is enough. If the size had already changed before the call, the
        // defaults hold the new one and the loop runs to its end.
        if (window.innerWidth !== windowWidth || window.innerHeight !== windowHeight) {
            return;
        }

        await wait(ATTEMPT_DELAY);
    }
}
