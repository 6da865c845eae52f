import { DestroyRef, inject } from '@angular/core';
import { ActivatedRoute, type Params } from '@angular/router';
import type { Observable, Subscription } from 'rxjs';
import { CoreNavigator } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { followParams } from '@core/utils/routes';

/** Milliseconds for which a page can say the same about time. */
const TIME_LIFETIME = 30_000;

/** Displays the data that a load has read. */
export type ShowContent = () => void;

/** `CorePages` or `CoreListItemsManager`. */
export interface PagedList<Choice> {
    readonly items: unknown[];
    readonly completed: boolean;

    /** Reads the next page. */
    load(choice: Choice): Promise<ShowContent | void>;

    /** Reads the first page and drops all other pages. */
    reload(choice: Choice): Promise<ShowContent | void>;

    /** Reads every loaded page again. Not needed for lists whose `reload` keeps the loaded pages. */
    renew?(choice: Choice): Promise<ShowContent | void>;
}

export interface LoaderOptions<Choice> {
    /** The paged list that the page shows, if any. Pass a function if the list can change, as during a search. */
    list?: PagedList<Choice> | (() => PagedList<Choice> | undefined);

    /**
     * Reads the data and resolves with a function that displays it. Don't set fields of the page outside that function:
     * if a newer load has started, the loader discards this result. Defaults to `readList`.
     */
    read?: (choice: Choice, load: Load) => Promise<ShowContent | void>;

    /** Displays default content when the first load fails, for pages that work without the site's response. */
    fallBack?: ShowContent;

    /** Invalidates the cached responses that `read` uses. Called before a refresh. */
    forget?: (choice: Choice) => Promise<unknown>;

    /**
     * Whether the page has a form. Otherwise a page with `forget` loads again when the site responds after a cached response was
     * already used, as on a slow connection.
     */
    hasForm?: boolean;

    /** The initial selection, on pages where the user can select a group, an order or a filter. */
    choice?: Choice;

    /** Text or language key to show in place of the content when an error has no message of its own. */
    errorText?: string;

    /** Reports the view to the site. Runs once, after the first successful load. */
    logView?: () => unknown;
}

export interface LoadOptions {
    isRefresh?: boolean;

    /** The app started the load, not the user, so a failure must not interrupt the user. */
    isQuiet?: boolean;
}

/** One load, while it runs and afterwards. */
export interface Load extends LoadOptions {
    /** Whether this is still the latest load. */
    isNewest(): boolean;
}

/**
 * Loads the content of a page, or of a part of one. Only the latest load is displayed, a failure keeps the current content,
 * and results that arrive after the page was closed are dropped. `core-loaded` renders the loader's state. Create a loader in
 * a field initializer of a component:
 *
 *     protected readonly notes = new CorePages<Note>(page => AddonNotes.getPage(page));
 *     protected readonly loader = new CoreLoader({ list: this.notes, forget: () => AddonNotes.invalidateNotes() });
 */
export class CoreLoader<Choice extends object = object> {
    /** Whether a spinner is shown in place of the content. */
    isWaiting = true;

    /** Whether there is something to show, perhaps from an earlier load. */
    isLoaded = false;

    /** Whether the content on the screen comes from `fallBack`. */
    isFallBack = false;

    /** Whether the latest load has failed. `core-loaded` then shows the error. */
    hasFailed = false;

    /** The error message of the failed load, if there is one. */
    failure = '';

    /** Whether loading the next page of the list has failed. */
    hasMoreFailed = false;

    /** The selection that the page's controls show. It always matches the content: see `choose`. */
    choice: Choice;

    /** Whether this loader was made by `addPart` and loads after its parent. */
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

    /** When the latest load ended. Not set while it runs. */
    private loadedAt?: number;
    private minutes?: Subscription;
    private readonly route = inject(ActivatedRoute, { optional: true });
    private links?: Subscription;
    private lateResponses?: ListenerHandle;

    /** Whether the site has responded late while the page was hidden. */
    private hasLateResponse = false;

    constructor(private readonly options: LoaderOptions<Choice>) {
        this.choice = this.shownChoice = options.choice ?? ({} as Choice);
        this.errorText = options.errorText ?? 'core.errorloadingcontent';
        inject(DestroyRef).onDestroy(() => {
            this.isLeft = true;
            this.links?.unsubscribe();
            this.lateResponses?.off();
            this.minutes?.unsubscribe();
        });
        if (options.forget && !options.hasForm) {
            this.followLateResponses();
        }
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

    /**
     * Adds a loader for secondary content. It runs after this loader has succeeded, with the same selection, and its
     * failure doesn't affect the rest of the page.
     */
    addPart(options: LoaderOptions<Choice>): CoreLoader<Choice> {
        const part = new CoreLoader<Choice>(options);

        part.isPart = true;
        this.parts.push(part);

        return part;
    }

    /**
     * Reads the page's query parameters, now and whenever a link leads to the open page, which then loads anew. Call this in
     * `ngOnInit`.
     *
     * @param readParams Stores the parameters in the page. If it throws an error, the page shows the error and closes.
     * @param reload Replaces the loader's `restart` for pages that do more than load.
     */
    follow(readParams: (params: Params) => void, reload: () => unknown = () => this.restart()): void {
        this.links = followParams(this.route!).subscribe(params => {
            try {
                readParams(params);
            } catch (error) {
                this.leave(error);

                return;
            }

            // Otherwise the first load is still to come.
            if (this.newest) {
                void reload();
            }
        });
    }

    /**
     * Keeps content up to date that depends on the time, such as "due in 5 minutes": from now on it is loaded again each minute,
     * and when the user returns to the page. Responses come from the cache as long as they are fresh. Not for forms, which would
     * be reset.
     *
     * @param changes When to load. Pages with large responses pass something rarer, such as `CorePlatform.resume`, to load only
     *     when the user returns.
     */
    followTime(changes: Observable<void> = CorePlatform.minutes): void {
        this.minutes ??= changes.subscribe(() => this.noticeTime());
    }

    /** Loads the content again when the site responds late. Not for forms, which would be reset. */
    followLateResponses(): void {
        this.lateResponses ??= CoreEvents.on(
            'late_response',
            () => void this.showLateResponse(),
            CoreSites.getCurrentSiteId(),
        );
    }

    /** Starts the first load, unless one has started already. */
    async begin(): Promise<void> {
        if (!this.isLeft) {
            await (this.running ?? this.load());
        }
    }

    /** Loads the content. Resolves with whether the content was displayed. */
    load(options: LoadOptions = {}): Promise<boolean> {
        return this.run(load => this.read(load), options);
    }

    /** Discards the content and loads anew, for example after the page's route parameters have changed. */
    async restart(): Promise<void> {
        this.isLoaded = false;
        this.isWaiting = true;
        this.isLogged = false;
        await this.load();
    }

    /**
     * Shows an error and navigates back. For pages whose route lacks a parameter or names something that doesn't exist.
     *
     * @param route The page's route. If the user has navigated away from it meanwhile, nothing happens.
     */
    leave(error: unknown, route?: ActivatedRoute): void {
        this.isLeft = true;
        if (!route || CoreNavigator.isStaying(route)) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();
        }
    }

    /**
     * Reads the next page of the list.
     *
     * @param complete The callback of `core-infinite-loading`, called at the end.
     */
    async loadMore(complete?: () => void): Promise<void> {
        // A running load may reset the list.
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

    /** Invalidates the cache and loads again, keeping the content on the screen meanwhile. Resolves like `load`. */
    async refresh(refresher?: HTMLIonRefresherElement | null, isQuiet = false): Promise<boolean> {
        await Promise.allSettled([this, ...this.parts].map(async ({ options }) => options.forget?.(this.choice)));
        const load = (): Promise<boolean> => this.load({ isRefresh: true, isQuiet });
        const isRead = await (refresher ? this.expectNews(load) : load());
        await refresher?.complete();

        return isRead;
    }

    /**
     * Changes the selection, such as the group, and loads it. If that fails, the selection reverts to the one on the
     * screen.
     *
     * @param read Replaces the loader's `read` when only a part of the data depends on the selection.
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

    /**
     * Repeats the load that failed.
     *
     * @param isQuiet The app retries, not the user.
     */
    async retry(isQuiet = false): Promise<void> {
        if (this.failedChoice && this.failedChoice !== this.choice) {
            await this.choose(this.failedChoice);

            return;
        }

        this.isWaiting ||= !this.isLoaded;
        await this.expectNews(() => this.load({ isRefresh: this.isLoaded, isQuiet }));
    }

    /** Marks the content as outdated. It is refreshed now if the page is visible, otherwise when the user returns. */
    async setOutdated(): Promise<void> {
        this.isOutdated = this.isLoaded;
        if (this.isOutdated && this.isSeen && !this.isLeft) {
            this.isOutdated = false;
            await this.refresh(undefined, true);
        }
    }

    /** Called by `core-loaded` when the page becomes visible or hidden. */
    setSeen(isSeen: boolean): void {
        this.isSeen = isSeen;
        if (isSeen && this.isOutdated) {
            void this.setOutdated();
        } else if (isSeen && this.hasLateResponse) {
            void this.showLateResponse();
        } else if (isSeen && this.minutes) {
            // A page that loads something itself when the user returns starts that first.
            void Promise.resolve().then(() => this.noticeTime());
        }
    }

    /** Like `load`, but with the given function in place of the loader's `read`. */
    run(read: (load: Load) => Promise<ShowContent | void>, options: LoadOptions = {}): Promise<boolean> {
        return (this.running = this.show(read, options));
    }

    /**
     * Runs a load that the user has asked for. It counts as failed if the site gave no response and outdated cached
     * data was used instead, so that the user doesn't take that data for current.
     */
    async expectNews(load: () => Promise<boolean>): Promise<boolean> {
        const site = CoreSites.getCurrentSite();
        const before = site?.oldAnswers;
        const isRead = await load();

        this.hasFailed ||= isRead && site?.oldAnswers !== before;

        return isRead && !this.hasFailed;
    }

    private async read(load: Load): Promise<ShowContent | void> {
        const { read = choice => this.list && readList(this.list, choice, load) } = this.options;

        return read(this.choice, load);
    }

    /** Loads the content again if time has passed since the last load. If that fails, the content stays as it is. */
    private noticeTime(): void {
        const { hasFailed, isLoaded, isSeen, isWaiting, loadedAt } = this;
        // The absolute value covers a device clock that was put back.
        const isOld = !!loadedAt && Math.abs(Date.now() - loadedAt) >= TIME_LIFETIME;

        if (isOld && isSeen && isLoaded && !isWaiting && !hasFailed) {
            void this.run(load => ignoreErrors(this.read(load)), { isQuiet: true });
        }
    }

    /** Reads the content again from the cache, which has the late response now. */
    private async showLateResponse(): Promise<void> {
        this.hasLateResponse = true;
        // The running load may have used the earlier response.
        await this.running;

        // Parts load with their parent.
        if (this.hasLateResponse && this.isSeen && this.isLoaded && !this.isWaiting && !this.isLeft && !this.isPart) {
            this.hasLateResponse = false;
            await this.load({ isRefresh: true, isQuiet: true });
        }
    }

    private async show(read: (load: Load) => Promise<ShowContent | void>, options: LoadOptions): Promise<boolean> {
        const load: Load = { ...options, isNewest: () => !this.isLeft && load === this.newest };
        const { choice } = this;
        this.newest = load;
        this.loadedAt = undefined;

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
        this.loadedAt = Date.now();

        return !this.hasFailed;
    }

    private succeed(choice: Choice, { isRefresh, isQuiet = isRefresh }: LoadOptions): void {
        const isOther = choice !== this.shownChoice;

        this.isLoaded = true;
        this.isFallBack = this.hasFailed = this.hasMoreFailed = false;
        this.failure = '';
        this.shownChoice = choice;
        this.failedChoice = undefined;
        this.parts.forEach(part => {
            // The part's content belongs to the previous selection.
            part.isLoaded &&= !isOther;
            part.isWaiting = !part.isLoaded;
            part.choice = choice;
            void part.load({ isRefresh, isQuiet });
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

/** Reads the first page of a list. A background load keeps all loaded pages, since the user may have scrolled down. */
export function readList<Choice>(
    list: PagedList<Choice>,
    choice: Choice,
    { isQuiet }: LoadOptions,
): Promise<ShowContent | void> {
    return isQuiet && list.renew ? list.renew(choice) : list.reload(choice);
}

/** A loader with any type of selection. */
export type AnyLoader = Omit<CoreLoader, 'addPart' | 'choice' | 'choose'>;
