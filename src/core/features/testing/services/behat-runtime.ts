/*
 * Carries out the commands of a test driver in the running app: finding, pressing, scrolling,
 * swiping, filling fields and looking at notifications. Elements are looked up through
 * `TestingBehatDomUtils`, and results go back as texts; many commands run inside `answer` or
 * `answerLater`, which turn thrown errors into such texts. `init` starts the blocking service,
 * whose list tells the driver when the app has settled after a command. Configuration changes are
 * also kept in a cookie, from which `restoreConfig` applies them again.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreSwipeSlidesComponent } from '@core/components/swipe-slides/swipe-slides';
import type { AppConfiguration } from '@core/constants';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import { CoreLoginHelperProvider } from '@core/features/login/services/login-helper';
import { LocalNotifications } from '@core/native/local-notifications';
import { CoreConfig } from '@core/services/config';
import { CoreTextUtils } from '@core/services/utils/text';
import { NgZone } from '@core/singletons/angular';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { makeSingleton } from '@core/singletons/singletons';
import { wait } from '@core/utils/timing';
import { TestingBehatBlocking } from './behat-blocking';
import { type ElementLocator, type ElementSearchOptions, TestingBehatDomUtils } from './behat-dom';
import { log } from './log';

export interface RuntimeInitOptions {
    skipOnBoarding?: boolean;
    configOverrides?: Partial<AppConfiguration>;
}

const OPTIONS: ElementSearchOptions = { onlyClickable: false, containerName: '' };
const HIDDEN_PAGE = '.ion-page-hidden';
const LOAD_WAIT = 100;
const CONFIG_COOKIE = 'OrvelaAppConfig';

/**
 * An entry may be undefined by its type, which makes callers handle names that aren't listed.
 */
const STANDARD_BUTTONS: Record<string, ElementLocator | undefined> = {
    back: { text: 'Back' },
    'more menu': { text: 'More', selector: 'ion-tab-button' },
    'main menu': { text: 'More', selector: 'ion-tab-button' },
    'user menu': { text: 'User account' },
    'page menu': { text: 'Display options' },
};

/** Names that drivers know. The built app has other names for its classes. */
const COMPONENTS: Record<string, Type<object> | undefined> = {
    CoreLoadingComponent,
    CoreSwipeNavigationDirective,
    CoreSwipeSlidesComponent,
};

/** What a test driver calls. Answers are texts: "OK", or "ERROR: " and what is wrong. */
@Injectable({ providedIn: 'root' })
export class TestingBehatRuntimeService {
    protected initialized = false;

    init(options: RuntimeInitOptions = {}): void {
        // A second call does nothing, and its options are ignored too.
        if (this.initialized) {
            return;
        }

        this.initialized = true;
        TestingBehatBlocking.init();

        if (options.skipOnBoarding) {
            void CoreConfig.set(CoreLoginHelperProvider.ONBOARDING_DONE, 1);
        }
        if (options.configOverrides) {
            // Also for the page that is open after a reload.
            document.cookie = `${CONFIG_COOKIE}=${JSON.stringify(options.configOverrides)}; path=/`;
            CoreConfig.patchEnvironment(options.configOverrides, { patchDefault: true });
        }
    }

    /** What a driver has changed in the configuration outlives a reload. */
    restoreConfig(): void {
        const name = `${CONFIG_COOKIE}=`;
        // Cookies are listed with "; " between them. The "=" in the name keeps a cookie with a
        // longer name from matching.
        const cookie = document.cookie.split('; ').find(text => text.startsWith(name));

        if (cookie) {
            CoreConfig.patchEnvironment(CoreTextUtils.parseJSON(cookie.slice(name.length), {}), { patchDefault: true });
        }
    }

    /**
     * Gives "OK" when the operation has finished, or the error as text, so the promise doesn't
     * reject for a failing operation. With `blocking`, the list stays busy for the whole run.
     */
    async runInZone(operation: () => unknown, blocking = false): Promise<string> {
        const key = blocking ? TestingBehatBlocking.block() : undefined;

        try {
            await NgZone.run(operation);

            return 'OK';
        } catch (error) {
            return describeError(error);
        } finally {
            // Runs after success and failure alike, since a key left behind would keep the app
            // busy for good. The settling isn't awaited.
            if (key) {
                void TestingBehatBlocking.unblock(key);
            }
        }
    }

    async waitLoadingToFinish(): Promise<void> {
        await NgZone.run(async () => {
            // Takes the indicators that are visible now. Hidden ones aren't waited for, nor are
            // those that appear later.
            const elements = [...document.body.querySelectorAll<HTMLElement>('core-loading')].filter(element =>
                CoreDom.isElementVisible(element),
            );

            await Promise.all(
                elements.map(element => CoreDirectivesRegistry.waitDirectiveReady(element, CoreLoadingComponent)),
            );
        });
    }

    async pressStandard(button: string): Promise<string> {
        log(`Action - Click standard button: ${button}`);

        const locator = STANDARD_BUTTONS[button];
        // Reported apart from a button that is known but not on the screen, which gets its own
        // answer below.
        if (!locator) {
            return 'ERROR: Unsupported standard button type';
        }

        const element = TestingBehatDomUtils.findElementBasedOnText(locator, { ...OPTIONS, onlyClickable: true });
        if (!element) {
            return `ERROR: Button '${button}' not found`;
        }

        await TestingBehatDomUtils.pressElement(element);

        return 'OK';
    }

    closePopup(): string {
        log('Action - Close popup');

        // Some overlays keep it in their shadow tree.
        const roots = [document, ...[...document.querySelectorAll('ion-modal, ion-popover')].map(e => e.shadowRoot)];
        // Closed overlays can leave backdrops that aren't laid out, and these don't count.
        const backdrops = roots
            .flatMap(root => [...(root?.querySelectorAll<HTMLElement>('ion-backdrop') ?? [])])
            .filter(backdrop => backdrop.getClientRects().length);
        if (!backdrops.length) {
            return 'ERROR: Could not find backdrop';
        }
        // With several open overlays it would be unclear which one to close, so nothing is
        // clicked.
        if (backdrops.length > 1) {
            return `ERROR: Found too many backdrops (${backdrops.length})`;
        }

        backdrops[0].click();
        // Keeps the list busy while the overlay reacts to the click; the answer doesn't wait for
        // it.
        void TestingBehatBlocking.delay();

        return 'OK';
    }

    find(locator: ElementLocator, options: Partial<ElementSearchOptions> = {}): string {
        log('Action - Find', { locator, ...options });

        return answer(() => {
            // Options that the driver leaves out come from the defaults, so it can send just a
            // `containerName`.
            const element = TestingBehatDomUtils.findElementBasedOnText(locator, { ...OPTIONS, ...options });
            if (!element) {
                return 'ERROR: No element matches locator to find.';
            }

            log('Action - Found', { locator, element, ...options });

            return 'OK';
        });
    }

    scrollTo(locator: ElementLocator): string {
        log('Action - scrollTo', { locator });

        return answer(() => {
            const found = TestingBehatDomUtils.findElementBasedOnText(locator, OPTIONS);
            if (!found) {
                return 'ERROR: No element matches element to scroll to.';
            }

            // Scrolls to the whole list item or button around the text, where there is one, so
            // that more than the bare text comes into view.
            const element = found.closest('ion-item') ?? found.closest('button') ?? found;
            element.scrollIntoView();
            log('Action - Scrolled to', { locator, element });

            return 'OK';
        });
    }

    async loadMoreItems(): Promise<string> {
        log('Action - loadMoreItems');

        return answerLater(async () => {
            // Pages further down the stack stay in the document, so loaders inside hidden pages
            // are passed over.
            const loader = [...document.querySelectorAll<HTMLElement>('core-infinite-loading')].find(
                element => !element.closest(HIDDEN_PAGE),
            );
            if (!loader) {
                return "ERROR: There isn't an infinite loader in the current page.";
            }

            // Remembers where the loader stands, because new items above it push it down. A loader
            // that goes from 1200 to 1800 has loaded something, even if its spinner has come and
            // gone between two looks.
            const offset = loader.offsetTop;
            const isLoading = () => !!loader.querySelector('ion-spinner[aria-label]');
            // Neither a spinner nor a button means that nothing is left to load.
            const isCompleted = () => !isLoading() && !loader.querySelector('ion-button');
            const hasLoaded = () => isLoading() || isCompleted() || loader.offsetTop !== offset;

            // Has to be asked before scrolling: afterwards the same state counts as a success, as
            // the last items may just have arrived.
            if (isCompleted()) {
                return 'ERROR: All items are already loaded.';
            }

            loader.scrollIntoView({ behavior: 'smooth' });
            await wait(LOAD_WAIT);
            // Scrolling into view can be enough to start the loading. The button is pressed only
            // when nothing has happened after the wait.
            if (hasLoaded()) {
                return 'OK';
            }

            loader.querySelector<HTMLElement>('ion-button')?.click();
            await wait(LOAD_WAIT);

            return hasLoaded() ? 'OK' : "ERROR: Couldn't load more items.";
        });
    }

    isSelected(locator: ElementLocator): string {
        log('Action - Is Selected', locator);

        return answer(() => {
            const element = TestingBehatDomUtils.findElementBasedOnText(locator, OPTIONS);
            if (!element) {
                return 'ERROR: No element matches locator to find.';
            }

            // The answer is "YES" or "NO" here, and an error text only when the element is missing
            // or the search fails.
            return TestingBehatDomUtils.isElementSelected(element, document.body) ? 'YES' : 'NO';
        });
    }

    async press(locatorOrText: ElementLocator | string, nearText?: string): Promise<string> {
        const locator = typeof locatorOrText === 'string' ? { text: locatorOrText } : locatorOrText;
        // Replaces a `near` that the locator already has, and writes into the object that the
        // caller passed.
        if (nearText) {
            Object.assign(locator, { near: { text: nearText } });
        }
        log('Action - Press', locator);

        return answerLater(async () => {
            const element = TestingBehatDomUtils.findElementBasedOnText(locator, { ...OPTIONS, onlyClickable: true });
            if (!element) {
                return 'ERROR: No element matches locator to press.';
            }

            await TestingBehatDomUtils.pressElement(element);

            return 'OK';
        });
    }

    async getFileInputId(locator: ElementLocator): Promise<string> {
        log('Action - Upload File', { locator });

        return answer(() => {
            // The match may be the file input itself or an element around it, and both are handled
            // below.
            const element = TestingBehatDomUtils.findElementBasedOnText(locator);
            if (!element) {
                return 'ERROR: No element matches input locator.';
            }

            const input = element.matches('input[type="file"]') ? element : element.querySelector('input[type="file"]');
            if (!input) {
                return 'ERROR: Input element does not contain a file input.';
            }

            // An existing id stays. Otherwise one is made from the current time, so that the
            // driver can address the input by the id it gets back.
            input.id ||= `file-${Date.now()}`;

            return input.id;
        });
    }

    async pullToRefresh(): Promise<string> {
        log('Action - pullToRefresh');

        return answer(() => {
            // Takes the last refresher outside of hidden pages, as later ones in the document
            // belong to what was added on top.
            const refresher = [...document.querySelectorAll('ion-refresher')].findLast(
                element => !element.closest(HIDDEN_PAGE),
            );
            if (!refresher) {
                return "ERROR: It's not possible to pull to refresh the current page.";
            }

            // Sends the event without any gesture. "OK" means that it was sent, not that the new
            // data has arrived.
            NgZone.run(() => refresher.dispatchEvent(new CustomEvent('ionRefresh')));

            return 'OK';
        });
    }

    getHeader(): string {
        log('Action - Get header');

        // Only headers directly below a page that isn't hidden are considered. Hidden and empty
        // titles are dropped before counting, so they can't make the answer ambiguous.
        const titles = [...document.querySelectorAll<HTMLElement>('.ion-page:not(.ion-page-hidden) > ion-header h1')]
            .filter(element => TestingBehatDomUtils.isElementVisible(element, document.body))
            .filter(element => element.innerText.trim());

        if (titles.length > 1) {
            return `ERROR: Too many possible titles (${titles.length}).`;
        }

        // The title follows the colon directly, as in "OK:Dashboard".
        return titles.length ? `OK:${titles[0].innerText.trim()}` : 'ERROR: No title found.';
    }

    async setField(field: string, value: string): Promise<string> {
        log(`Action - Set field ${field} to: ${value}`);

        const element = TestingBehatDomUtils.findField(field);
        if (!element) {
            return 'ERROR: No element matches field to set.';
        }

        // A native select needs the value of an option, while drivers mostly know its text, so the
        // text is translated first.
        await TestingBehatDomUtils.setElementValue(
            element,
            element instanceof HTMLSelectElement ? findOptionValue(element, value) : value,
        );

        return 'OK';
    }

    async fieldMatches(field: string, value: string): Promise<string> {
        log(`Action - Field ${field} matches value: ${value}`);

        const element = TestingBehatDomUtils.findField(field);
        if (!element) {
            return 'ERROR: No element matches field to set.';
        }

        const found = this.getFieldValue(element);

        // Compares strictly: a difference in case or a space at the end is an error, and the
        // answer shows both texts.
        return found === value ? 'OK' : `ERROR: Expecting value "${value}", found "${found}" instead.`;
    }

    getFieldValue(element: HTMLElement): string {
        // A date button shows its text on a native button in its shadow tree, so that is read
        // first. Other elements give their `value`, or their visible text if they have none.
        const date = element.matches('ion-datetime-button') && element.shadowRoot?.querySelector<HTMLElement>('button');

        return date ? date.innerText : 'value' in element ? String(element.value) : element.innerText;
    }

    getComponentInstance<T = object>(selector: string, className: string, referenceLocator?: ElementLocator): T | null {
        log(`Action - Get component instance ${selector}, ${className}`, referenceLocator);

        // With a locator the search begins at the element found, otherwise at the body.
        const start = referenceLocator
            ? TestingBehatDomUtils.findElementBasedOnText(referenceLocator, OPTIONS)
            : document.body;
        // Looks inside of the start first and takes the last match; only if there is none does it
        // climb to the nearest ancestor that fits. Hidden pages are left out only without a
        // locator, since a locator already says where to look.
        const inside = [...(start?.querySelectorAll(selector) ?? [])].findLast(
            element => referenceLocator || !element.closest(HIDDEN_PAGE),
        );
        const componentClass = COMPONENTS[className];

        // Class names that aren't in the table give null.
        return componentClass
            ? (CoreDirectivesRegistry.resolve(inside ?? start?.closest(selector), componentClass) as T | null)
            : null;
    }

    log(...args: unknown[]): void {
        log(...args);
    }

    async notificationIsPresentWithText(title: string): Promise<string> {
        const notification = await findNotification(title);
        if (!notification) {
            return 'NO';
        }

        // Without an id the plugin can't be asked further, so having been found in the list is
        // enough for a "YES".
        return !notification.id || (await LocalNotifications.isPresent(notification.id)) ? 'YES' : 'NO';
    }

    async closeNotification(title: string): Promise<string> {
        const notification = await findNotification(title);
        // Clearing needs an id, so a notification without one gets the same error as a missing
        // one.
        if (!notification?.id) {
            return `ERROR: Notification with title ${title} cannot be closed`;
        }

        await LocalNotifications.clear(notification.id);

        return 'OK';
    }

    swipe(direction: string, locator?: ElementLocator): string {
        log('Action - Swipe', { direction, locator });

        // Slides are looked for only when a locator is given, and they go before the page's own
        // swipe navigation.
        const slides =
            locator &&
            this.getComponentInstance<CoreSwipeSlidesComponent>(
                'core-swipe-slides',
                'CoreSwipeSlidesComponent',
                locator,
            );
        if (slides) {
            // Moving to the left shows what comes next. Any other direction goes back, here and
            // for the page below.
            void NgZone.run(() => (direction === 'left' ? slides.slideNext() : slides.slidePrev()));

            return 'OK';
        }

        const page = this.getComponentInstance<CoreSwipeNavigationDirective>(
            'ion-content',
            'CoreSwipeNavigationDirective',
            locator,
        );
        if (!page) {
            return 'ERROR: Element to swipe not found.';
        }

        NgZone.run(() => (direction === 'left' ? page.swipeLeft() : page.swipeRight()));

        return 'OK';
    }
}

export const TestingBehatRuntime = makeSingleton(TestingBehatRuntimeService);

/**
 * A part of the title is enough, and the first notification that contains it is taken.
 */
async function findNotification(title: string): Promise<{ id?: number; title?: string } | undefined> {
    return (await LocalNotifications.getAllTriggered()).find(notification => notification.title?.includes(title));
}

/**
 * Tries the value, then the whole text, then a part of it. The order matters: with the options
 * "Grade 10" and "Grade 1", asking for "Grade 1" by part alone would give the first. When nothing
 * fits, the given text is used as the value.
 */
function findOptionValue({ options }: HTMLSelectElement, value: string): string {
    const all = [...options];
    const option =
        all.find(candidate => candidate.value === value) ??
        all.find(({ text }) => text === value) ??
        all.find(({ text }) => text.includes(value));

    return option?.value ?? value;
}

/**
 * For commands that finish at once; a promise that rejects later would pass by this `catch`.
 */
function answer(run: () => string): string {
    try {
        return run();
    } catch (error) {
        return describeError(error);
    }
}

async function answerLater(run: () => Promise<string>): Promise<string> {
    try {
        // The `await` is needed: returning the bare promise would leave the `try` before a
        // rejection could be caught.
        return await run();
    } catch (error) {
        return describeError(error);
    }
}

function describeError(error: unknown): string {
    // Anything can be thrown, so values that aren't errors are turned into text.
    return `ERROR: ${error instanceof Error ? error.message : String(error)}`;
}
