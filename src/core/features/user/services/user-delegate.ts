import { Injectable } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import type { UserSummary } from './types';

/** Where a person's buttons are shown. */
export enum CoreUserDelegateContext {
    SITE = 'site',
    COURSE = 'course',
    USER_MENU = 'user_menu',
}

/** Whom the buttons are for: the user menu may know no more than the name. */
export type ProfileUser = Pick<UserSummary, 'id' | 'fullname'> & Partial<UserSummary>;

/** A button. The handler can change it later by `USER_DELEGATE_UPDATE_HANDLER_EVENT`. */
export interface ProfileHandlerData {
    icon?: string;

    /** Language key. */
    title: string;
    class?: string;
    hidden?: boolean;

    /** Work is being done: the button shows a spinner and can't be pressed. */
    spinner?: boolean;
    badge?: string;
    badgeA11yText?: string;
    action(event: Event, user: ProfileUser, context: CoreUserDelegateContext, contextId?: number): void | Promise<void>;
}

/** What a feature offers for a person. */
export interface ProfileHandler extends DelegateHandler {
    /** Higher ones come first. */
    priority?: number;
    type?: string;

    /** Whether answers about people are remembered until the profile is refreshed. */
    cacheEnabled: boolean;

    /** The options are those of the current user in the course. */
    isEnabledForContext?(
        context: CoreUserDelegateContext,
        contextId: number,
        navOptions: CourseOptionFlags,
        admOptions: CourseOptionFlags,
    ): Promise<boolean>;
    isEnabledForUser?(user: ProfileUser, context: CoreUserDelegateContext, contextId: number): Promise<boolean>;
    getDisplayData(user: ProfileUser, context: CoreUserDelegateContext, contextId: number): ProfileHandlerData;
}

export interface ProfileHandlerEntry {
    name: string;
    data: ProfileHandlerData;
    priority: number;
    type: string;
}

interface ProfileHandlerList {
    loaded: boolean;
    handlers: ProfileHandlerEntry[];
    observable: BehaviorSubject<ProfileHandlerEntry[]>;
}

interface HandlerUpdate {
    handler: string;
    userId: number;
    context: CoreUserDelegateContext;
    contextId?: number;
    data: Partial<ProfileHandlerData>;
}

/** Handlers change the button that they show for a person by this event. */
export const USER_DELEGATE_UPDATE_HANDLER_EVENT = 'CoreUserDelegate_update_handler_event';

/** Collects what features offer on profiles and in the user menu. */
@Injectable({ providedIn: 'root' })
export class CoreUserDelegateService extends CoreDelegate<ProfileHandler> {
    /** A page about the person. */
    static readonly TYPE_NEW_PAGE = 'newpage';
    static readonly TYPE_COMMUNICATION = 'communication';
    static readonly TYPE_ACTION = 'action';

    protected override readonly featurePrefix = 'CoreUserDelegate_';

    /** By account and person, then by context. */
    private readonly userHandlers = new Map<string, Map<string, ProfileHandlerList>>();

    /** Remembered answers, by handler. */
    private enabledForUserCache = new Map<string, Map<string, boolean>>();

    constructor() {
        super('CoreUserDelegate');

        CoreEvents.on<string, HandlerUpdate>(USER_DELEGATE_UPDATE_HANDLER_EVENT, update => this.updateEntry(update));
        CoreEvents.on(CoreEvents.LOGOUT, () => this.clearHandlerCache());
        CoreEvents.on('user_profile_refreshed', ({ userId, courseId }) =>
            this.clearHandlerCache(
                userId,
                courseId ? CoreUserDelegateContext.COURSE : CoreUserDelegateContext.SITE,
                courseId || CoreSites.getCurrentSiteHomeId(),
            ),
        );
    }

    /** Gives the list as it is, then each newer one. */
    getProfileHandlersFor(
        user: ProfileUser,
        context: CoreUserDelegateContext,
        contextId?: number,
    ): Observable<ProfileHandlerEntry[]> {
        this.findHandlers(user, context, contextId).catch(error =>
            this.logger.warn('The profile handlers are not known', error),
        );

        return this.getHandlersData(user.id, context, contextId).observable;
    }

    /** Whether the handlers of the person are known. */
    areHandlersLoaded(userId: number, context: CoreUserDelegateContext, contextId?: number): boolean {
        return this.getHandlersData(userId, context, contextId).loaded;
    }

    /** Forgets lists: one, all of a person, or all. */
    clearUserHandlers(userId?: number, context?: CoreUserDelegateContext, contextId?: number): void {
        if (!userId) {
            this.userHandlers.clear();
        } else if (!context) {
            this.userHandlers.delete(this.getUserKey(userId));
        } else {
            const list = this.getHandlersData(userId, context, contextId);

            list.loaded = false;
            list.handlers = [];
            list.observable.next(list.handlers);
        }
    }

    /** Forgets for whom handlers are enabled: for one person in a context, or for all. */
    clearHandlerCache(userId?: number, context?: CoreUserDelegateContext, contextId?: number): void {
        if (!userId || !context) {
            // Who is still being asked answers for the old session.
            this.enabledForUserCache = new Map();

            return;
        }

        for (const name of Object.keys(this.enabledHandlers)) {
            this.enabledForUserCache.get(name)?.delete(this.getCacheKey(userId, context, contextId));
        }
    }

    private async findHandlers(user: ProfileUser, context: CoreUserDelegateContext, contextId?: number): Promise<void> {
        const known = this.enabledHandlers;
        await this.calculateUserHandlers(user, context, contextId);
        // Plug-ins of the site can come later than the page.
        await untilSitePluginsLoaded();
        if (this.enabledHandlers !== known) {
            await this.calculateUserHandlers(user, context, contextId);
        }
    }

    protected async calculateUserHandlers(
        user: ProfileUser,
        context: CoreUserDelegateContext,
        contextId?: number,
    ): Promise<void> {
        const list = this.getHandlersData(user.id, context, contextId);
        const { CoreCourses } = await import('@core/features/courses/services/courses');
        const courseId = (context === CoreUserDelegateContext.COURSE && contextId) || CoreSites.getCurrentSiteHomeId();
        // The options of all courses are one answer, for every person.
        const courses = await ignoreErrors(CoreCourses.getUserCourses(true));
        const options = await CoreCourses.getCoursesAdminAndNavOptions(courses?.map(({ id }) => id) ?? [courseId]);
        const found = await Promise.allSettled(
            Object.entries(this.enabledHandlers).map(async ([name, handler]): Promise<ProfileHandlerEntry[]> => {
                const isEnabled = await this.getAndCacheEnabledForUserFromHandler(
                    handler,
                    user,
                    context,
                    courseId,
                    options.navOptions[courseId],
                    options.admOptions[courseId],
                );

                if (!isEnabled) {
                    return [];
                }

                return [
                    {
                        name,
                        data: handler.getDisplayData(user, context, courseId),
                        priority: handler.priority ?? 0,
                        type: handler.type || CoreUserDelegateService.TYPE_NEW_PAGE,
                    },
                ];
            }),
        );
        // Whoever answers first doesn't stand first.
        const entries = found.flatMap(result => (result.status === 'fulfilled' ? result.value : []));

        list.handlers = entries.sort((a, b) => b.priority - a.priority);
        list.loaded = true;
        list.observable.next(list.handlers);
    }

    protected async getAndCacheEnabledForUserFromHandler(
        handler: ProfileHandler,
        user: ProfileUser,
        context: CoreUserDelegateContext,
        contextId: number,
        navOptions: CourseOptionFlags = {},
        admOptions: CourseOptionFlags = {},
    ): Promise<boolean> {
        if ((await handler.isEnabledForContext?.(context, contextId, navOptions, admOptions)) === false) {
            return false;
        }

        const ask = async () => (await handler.isEnabledForUser?.(user, context, contextId)) ?? true;
        if (!handler.cacheEnabled) {
            return ask();
        }

        const cache = this.enabledForUserCache;
        const key = this.getCacheKey(user.id, context, contextId);
        const remembered = cache.get(handler.name)?.get(key);
        if (remembered !== undefined) {
            return remembered;
        }

        const isEnabled = await ask();
        cache.set(handler.name, (cache.get(handler.name) ?? new Map<string, boolean>()).set(key, isEnabled));

        return isEnabled;
    }

    protected getHandlersData(
        userId: number,
        context: CoreUserDelegateContext,
        contextId?: number,
    ): ProfileHandlerList {
        const userKey = this.getUserKey(userId);
        const contextKey = this.getContextKey(context, contextId);
        const lists = this.userHandlers.get(userKey) ?? new Map<string, ProfileHandlerList>();
        const list = lists.get(contextKey) ?? {
            loaded: false,
            handlers: [],
            observable: new BehaviorSubject<ProfileHandlerEntry[]>([]),
        };

        this.userHandlers.set(userKey, lists.set(contextKey, list));

        return list;
    }

    protected getContextKey(context: CoreUserDelegateContext, contextId = 0): string {
        return `${context}#${contextId}`;
    }

    protected getCacheKey(userId: number, context: CoreUserDelegateContext, contextId?: number): string {
        return `${userId}#${this.getContextKey(context, contextId)}`;
    }

    /** People of two sites can have the same id. */
    private getUserKey(userId: number): string {
        return `${CoreSites.getCurrentSiteId()}#${userId}`;
    }

    private updateEntry({ handler, userId, context, contextId, data }: HandlerUpdate): void {
        const list = this.getHandlersData(userId, context, contextId);
        const entry = list.handlers.find(({ name }) => name === handler);

        if (entry) {
            Object.assign(entry.data, data);
            list.observable.next(list.handlers);
        }
    }
}

export const CoreUserDelegate = makeSingleton(CoreUserDelegateService);
