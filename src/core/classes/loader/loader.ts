import { DestroyRef, inject } from '@angular/core';
import type { ActivatedRoute } from '@angular/router';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';

/** Puts on the screen what was read. */
export type ShowContent = () => void;

/** `CorePages` or `CoreListItemsManager`. */
export interface PagedList<Choice> {
    readonly items: unknown[];
    readonly completed: boolean;

    /** Reads the next page. */
    load(choice: Choice): Promise<ShowContent | void>;

    /** Reads the first page, which takes the place of all others. */
    reload(choice: Choice): Promise<ShowContent | void>;

    /** Reads all pages again that are there. Missing where `reload` leaves them there. */
    renew?(choice: Choice): Promise<ShowContent | void>;
}

export interface LoaderOptions<Choice> {
    /** The list that is shown, if it is one. A search may have one of its own. */
    list?: PagedList<Choice> | (() => PagedList<Choice> | undefined);

    /**
     * Reads what is shown, and resolves with what puts it on the screen. Set no field before: a newer load may have begun, and
     * then this one's answer comes too late. By default, it reads the list: see `readList`.
     */
    read?: (choice: Choice, load: Load) => Promise<ShowContent | void>;

    /** Puts something on the screen when even the first load fails, for pages that can do without the site's answer. */
    fallBack?: ShowContent;

    /** Forgets the stored answers that `read` uses, for a refresh. */
    forget?: (choice: Choice) => Promise<unknown>;

    /** What is shown first, where the user can choose: a group, an order, a filter. */
    choice?: Choice;

    /** Text or language key of what stands in place of the content when a failure has no words of its own. */
    errorText?: string;

    /** Tells the site what the user has seen. Runs once, after the first load that works. */
    logView?: () => unknown;
}

export interface LoadOptions {
    isRefresh?: boolean;

    /** The app loads it by itself: nobody is interrupted when that fails. */
    isQuiet?: boolean;
}

/** One load, while it runs and afterwards. */
export interface Load extends LoadOptions {
    /** Whether none has begun after it. */
    isNewest(): boolean;
}

/**
 * Loads what a page shows, or a part of it. The newest load wins, a failure leaves what is on the screen, and what comes after
 * the page was left is silent. `core-loaded` shows all that. It is made where a component sets its fields:
 *
 *     protected readonly notes = new CorePages<Note>(page => AddonNotes.getPage(page));
 *     protected readonly loader = new CoreLoader({ list: this.notes, forget: () => AddonNotes.invalidateNotes() });
 */
export class CoreLoader<Choice extends object = object> {
    /** Whether the user waits: a spinner stands in place of the content. */
    isWaiting = true;

    /** Whether there is something to show, perhaps from an earlier load. */
    isLoaded = false;

    /** Whether that is only what the page can do without the site's answer. */
    isFallBack = false;

    /** Whether the newest load has failed. Where the content would stand, the user is told. */
    hasFailed = false;

    /** Why it has, if that is known. */
    failure = '';

    /** Whether the end of the list couldn't be loaded. */
    hasMoreFailed = false;

    /** What the controls show. It changes together with the content: see `choose`. */
    choice: Choice;

    /** Whether it belongs to something else on the page, and loads after it. */
    isPart = false;

    errorText: string;

    private readonly parts: CoreLoader<Choice>[] = [];
    private newest?: Load;
    private running?: Promise<boolean>;
    private shownChoice: Choice;
    private failedChoice?: Choice;
    private isLogged = false;
    private isLeft = false;
    private isSeen = true;
    private isOutdated = false;

    constructor(private readonly options: LoaderOptions<Choice>) {
        this.choice = this.shownChoice = options.choice ?? ({} as Choice);
        this.errorText = options.errorText ?? 'core.errorloadingcontent';
        inject(DestroyRef).onDestroy(() => (this.isLeft = true));
    }

    private get list(): PagedList<Choice> | undefined {
        const { list } = this.options;

        return typeof list === 'function' ? list() : list;
    }

    /** Whether the site has said that the list has no items. */
    get isEmpty(): boolean {
        const { isLoaded, list } = this;

        return isLoaded && !!list?.completed && !list.items.length;
    }

    get hasMore(): boolean {
        const { isLoaded, list } = this;

        return isLoaded && !!list && !list.completed;
    }

    /** Something that is secondary: it loads once the rest is there, for the same choice, and fails by itself. */
    addPart(options: LoaderOptions<Choice>): CoreLoader<Choice> {
        const part = new CoreLoader<Choice>(options);

        part.isPart = true;
        this.parts.push(part);

        return part;
    }

    /** Loads it, unless that has begun already. */
    async begin(): Promise<void> {
        if (!this.isLeft) {
            await (this.running ?? this.load());
        }
    }

    /** Resolves with whether it is on the screen now. */
    load(options: LoadOptions = {}): Promise<boolean> {
        const { read = choice => this.list && readList(this.list, choice, options) } = this.options;

        return this.run(async load => read(this.choice, load), options);
    }

    /** Shows something else altogether, as when the address of the page has changed. */
    async restart(): Promise<void> {
        this.isLoaded = false;
        this.isWaiting = true;
        this.isLogged = false;
        await this.load();
    }

    /**
     * The page can't be shown, since its address lacks something or names what isn't there: tells it, and goes back.
     *
     * @param route The page's. Whoever has gone on meanwhile stays where they are.
     */
    leave(error: unknown, route?: ActivatedRoute): void {
        this.isLeft = true;
        if (!route || CoreNavigator.isStaying(route)) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();
        }
    }

    /** Reads the next page of the list. @param complete Runs afterwards, as `core-infinite-loading` wants it. */
    async loadMore(complete?: () => void): Promise<void> {
        // It may begin the list anew.
        await this.running;

        const load = this.newest;
        const isLate = (): boolean => this.isLeft || load !== this.newest;
        try {
            const show = await this.list?.load(this.choice);
            if (!isLate()) {
                show?.();
                this.hasMoreFailed = false;
            }
        } catch {
            this.hasMoreFailed ||= !isLate();
        }
        complete?.();
    }

    /** Reads it again from the site. What is shown stays meanwhile. Resolves as `load`. */
    async refresh(refresher?: HTMLIonRefresherElement | null, isQuiet = false): Promise<boolean> {
        await Promise.allSettled([this, ...this.parts].map(async ({ options }) => options.forget?.(this.choice)));
        const load = (): Promise<boolean> => this.load({ isRefresh: true, isQuiet });
        const isRead = await (refresher ? this.expectNews(load) : load());
        await refresher?.complete();

        return isRead;
    }

    /**
     * Shows something else, such as another group. When that can't be loaded, the choice goes back to what is shown.
     *
     * @param read What has to be read for it, where that is less than everything.
     */
    async choose(change: Partial<Choice>, read = this.options.read): Promise<boolean> {
        const isOther = Object.entries(change).some(([key, value]) => this.choice[key as keyof Choice] !== value);

        if (!isOther) {
            return this.isLoaded;
        }

        this.isWaiting = true;
        this.choice = { ...this.choice, ...change };

        return read ? this.run(async load => read(this.choice, load)) : this.load();
    }

    /** Tries again what has failed. @param isQuiet The app does it by itself. */
    async retry(isQuiet = false): Promise<void> {
        if (this.failedChoice && this.failedChoice !== this.choice) {
            await this.choose(this.failedChoice);

            return;
        }

        this.isWaiting ||= !this.isLoaded;
        await this.expectNews(() => this.load({ isRefresh: this.isLoaded, isQuiet }));
    }

    /** Something has changed on the site: what is shown is read again now, or when the user comes back to the page. */
    async setOutdated(): Promise<void> {
        this.isOutdated = this.isLoaded;
        if (this.isOutdated && this.isSeen && !this.isLeft) {
            this.isOutdated = false;
            await this.refresh(undefined, true);
        }
    }

    /** `core-loaded` tells whether the user sees it. */
    setSeen(isSeen: boolean): void {
        this.isSeen = isSeen;
        if (isSeen && this.isOutdated) {
            void this.setOutdated();
        }
    }

    /** As `load`, for screens whose loads differ from each other. */
    run(read: (load: Load) => Promise<ShowContent | void>, options: LoadOptions = {}): Promise<boolean> {
        return (this.running = this.show(read, options));
    }

    /** Who asks for news is told when the site gave none, and what the device had is shown. */
    async expectNews(load: () => Promise<boolean>): Promise<boolean> {
        const site = CoreSites.getCurrentSite();
        const before = site?.oldAnswers;
        const isRead = await load();

        this.hasFailed ||= isRead && site?.oldAnswers !== before;

        return isRead && !this.hasFailed;
    }

    private async show(read: (load: Load) => Promise<ShowContent | void>, options: LoadOptions): Promise<boolean> {
        const load: Load = { ...options, isNewest: () => !this.isLeft && load === this.newest };
        const { choice } = this;
        this.newest = load;

        try {
            const show = await read(load);
            if (!load.isNewest()) {
                return false;
            }

            show?.();
            this.succeed(choice, options);
        } catch (error) {
            if (!load.isNewest()) {
                return false;
            }

            this.fail(choice, error);
        }

        this.isWaiting = false;

        return !this.hasFailed;
    }

    private succeed(choice: Choice, { isRefresh }: LoadOptions): void {
        const isOther = choice !== this.shownChoice;

        this.isLoaded = true;
        this.isFallBack = this.hasFailed = this.hasMoreFailed = false;
        this.failure = '';
        this.shownChoice = choice;
        this.failedChoice = undefined;
        this.parts.forEach(part => {
            // What it shows belongs to the choice before.
            part.isLoaded &&= !isOther;
            part.isWaiting = !part.isLoaded;
            part.choice = choice;
            void part.load({ isRefresh, isQuiet: isRefresh });
        });

        if (!this.isLogged) {
            this.isLogged = true;
            void ignoreErrors(Promise.resolve().then(this.options.logView));
        }
    }

    private fail(choice: Choice, error: unknown): void {
        this.hasFailed = true;
        this.failure = CoreDomUtils.getFailureText(error, this.errorText);
        this.failedChoice = choice;
        if (this.isLoaded && !this.isFallBack) {
            this.choice = this.shownChoice;
        } else if (this.options.fallBack) {
            this.options.fallBack();
            this.isLoaded = this.isFallBack = true;
        }
    }
}

/** The first page of a list. Whoever hasn't asked for it may have scrolled down, and keeps the others. */
export function readList<Choice>(
    list: PagedList<Choice>,
    choice: Choice,
    { isQuiet }: LoadOptions,
): Promise<ShowContent | void> {
    return isQuiet && list.renew ? list.renew(choice) : list.reload(choice);
}

/** For what doesn't care what can be chosen. */
export type AnyLoader = Omit<CoreLoader, 'addPart' | 'choice' | 'choose'>;
