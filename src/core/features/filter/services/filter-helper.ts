/*
 * Finds the filters that apply to a text in its context and formats the text with them. getFilters
 * first checks whether the app has anything to do, then asks for the context's filters, falling
 * back to those of the whole site. Courses, and modules and blocks whose course is known, go
 * through getCacheableFilters, which looks in memory, then joins a request under way, and else
 * fetches the whole group. Results also travel through the options object, which getFilters
 * changes and formatText gets afterwards. The memory of a site is dropped when its web service
 * cache is invalidated or its storage deleted.
 */
import { Injectable } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { CoreSite } from '@core/classes/site/site';
import { CoreNetwork } from '@core/services/network';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import {
    CoreFilter,
    type CoreFilterFormatTextOptions,
    type FilterContextRef,
    type FilterData,
    type FiltersByContext,
} from './filter';
import { CoreFilterDelegate } from './filter-delegate';

/** Formats texts with the filters of their context, which it asks for in groups: all modules of a course at once. */
@Injectable({ providedIn: 'root' })
export class CoreFilterHelperProvider {
    protected readonly logger = CoreLogger.getInstance('CoreFilterHelperProvider');

    /** Answers for whole groups, by site id, course and level. */
    protected readonly moduleContextsCache: Record<
        string,
        Record<number, Record<string, { contexts: FiltersByContext; time: number }>>
    > = {};

    /** Groups that are being asked for: a course page shows hundreds of texts at once. */
    private readonly pendingGroups = new Map<string, Promise<FiltersByContext>>();

    constructor() {
        // Without this, getFromMemoryCache could go on answering with old filters after the site's
        // data was invalidated, as it goes by age alone.
        CoreEvents.onMultiple([CoreEvents.WS_CACHE_INVALIDATED, CoreEvents.SITE_STORAGE_DELETED], ({ siteId }) => {
            delete this.moduleContextsCache[siteId];
        });
    }

    async getFiltersAndFormatText(
        text: string,
        contextLevel: string,
        instanceId: number,
        options: CoreFilterFormatTextOptions = {},
        siteId?: string,
    ): Promise<{ text: string; filters: FilterData[] }> {
        // This has to come before formatText: it writes contextLevel and filter into the same
        // options object that formatText then receives.
        const filters = await this.getFilters(contextLevel, instanceId, options, siteId);

        return { text: await CoreFilter.formatText(text, options, filters, siteId), filters };
    }

    /** Also notes in the options whether there is anything to filter: undefined when the site can't tell. */
    async getFilters(
        contextLevel: string,
        instanceId: number,
        options: CoreFilterFormatTextOptions = {},
        siteId?: string,
    ): Promise<FilterData[]> {
        options.contextLevel = contextLevel;
        // The early return for a site without filters to treat relies on this value; the other
        // ways out overwrite it.
        options.filter = false;

        try {
            const site = await CoreSites.getSite(siteId);

            if (CoreFilter.checkFiltersDisabledInSite(site)) {
                options.filter = true;

                return CoreFilterDelegate.getEnabledFilters(contextLevel, instanceId);
            }
            if (!(await this.siteHasFiltersToTreat(options, site.getId()))) {
                return [];
            }

            options.filter = true;

            const filters = await this.getContextFilters(contextLevel, instanceId, options, site);

            // The site tells nothing of what the user can't enter, such as a locked activity or a course to enrol in.
            return filters.length ? filters : await CoreFilter.getAvailableInContext('system', 0, site.getId());
        } catch (error) {
            this.logger.error('Error getting filters, the text is shown without', error);
            options.filter = undefined;

            return [];
        }
    }

    /** Asks for the whole group of contexts that a context belongs to, once. */
    protected async getCacheableFilters(
        contextLevel: string,
        instanceId: number,
        getContexts: () => Promise<FilterContextRef[]>,
        options: CoreFilterFormatTextOptions,
        site: CoreSite,
    ): Promise<FilterData[]> {
        // Texts without a course share the slot -1, so the names of courses in a list find one
        // another's answers.
        const courseId = options.courseId ?? -1;
        const cached = this.getFromMemoryCache(courseId, contextLevel, instanceId, site);
        // An empty list is an answer too and ends the search; undefined alone means that the group
        // must be fetched.
        if (cached) {
            return cached;
        }

        // Courses are grouped by whether the user is enrolled, not by the course that the text is in.
        const key = [site.getId(), contextLevel, contextLevel === 'course' ? instanceId : courseId].join('#');
        // No await may come between this lookup and the set below, or texts that ask at the same
        // time would start a request of their own. Three modules of course 42 share the key that
        // ends in 'module#42', so the first starts the fetch and the others wait for it.
        const group = this.pendingGroups.get(key) ?? this.fetchGroup(getContexts, courseId, contextLevel, site);
        this.pendingGroups.set(key, group);

        try {
            // A context that the group lacks, such as a module hidden from the user, gives an
            // empty list, and getFilters then turns to the system's filters.
            return (await group)[contextLevel]?.[instanceId] ?? [];
        } finally {
            // Also runs after a failure, so a rejected promise isn't kept and a later text can try
            // again. After a success the memory cache has the group already.
            this.pendingGroups.delete(key);
        }
    }

    private async fetchGroup(
        getContexts: () => Promise<FilterContextRef[]>,
        courseId: number,
        contextLevel: string,
        site: CoreSite,
    ): Promise<FiltersByContext> {
        const contexts = await CoreFilter.getAvailableInContexts(await getContexts(), site.getId());
        this.storeInMemoryCache(courseId, contextLevel, contexts, site.getId());

        return contexts;
    }

    // The sign-in pages show texts too, and have no use for courses: those are loaded when they are needed.

    async getCourseModulesContexts(courseId: number, siteId?: string): Promise<FilterContextRef[]> {
        const [{ CoreCourse }, { CoreCourseHelper }] = await Promise.all([
            import('@core/features/course/services/course'),
            import('@core/features/course/services/course-helper'),
        ]);
        const sections = await firstValueFrom(
            CoreCourse.getSectionsObservable(courseId, {
                excludeContents: true,
                readingStrategy: ReadingStrategy.STALE_WHILE_REVALIDATE,
                siteId,
            }),
        );

        return sections.flatMap(section =>
            (section.modules ?? [])
                .filter(module => CoreCourseHelper.canUserViewModule(module, section))
                .map(({ id }) => ({ contextlevel: 'module', instanceid: id })),
        );
    }

    async getCourseContexts(courseId: number, siteId?: string): Promise<FilterContextRef[]> {
        const { CoreCourses } = await import('@core/features/courses/services/courses');
        // One course can bring the ids of several, which is what lets a whole list of courses be
        // answered by one request for filters.
        const courseIds = await CoreCourses.getCourseIdsIfEnrolled(courseId, siteId);

        return courseIds.map(instanceid => ({ contextlevel: 'course', instanceid }));
    }

    async getBlocksContexts(courseId: number, siteId?: string): Promise<FilterContextRef[]> {
        const { CoreCourse } = await import('@core/features/course/services/course');
        const blocks = await firstValueFrom(
            CoreCourse.getCourseBlocksObservable(courseId, {
                readingStrategy: ReadingStrategy.STALE_WHILE_REVALIDATE,
                siteId,
            }),
        );

        return blocks.map(({ instanceid }) => ({ contextlevel: 'block', instanceid }));
    }

    /** Whether the app itself has anything to do for the filters of the site. */
    async siteHasFiltersToTreat(options: CoreFilterFormatTextOptions = {}, siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);
        // States aren't looked at here: a filter that is off for the system still counts, since a
        // context can have it on locally.
        const filters = await CoreFilter.getAvailableInContext('system', 0, site.getId());

        return CoreFilterDelegate.shouldBeApplied(filters, options, site);
    }

    protected getFromMemoryCache(
        courseId: number,
        contextLevel: string,
        instanceId: number,
        site: CoreSite,
    ): FilterData[] | undefined {
        const entry = this.moduleContextsCache[site.getId()]?.[courseId]?.[contextLevel];
        // An entry exactly as old as the delay still counts. Offline its age doesn't matter,
        // because nothing newer can be fetched.
        const oldest = Date.now() - site.getExpirationDelay(CoreSite.FREQUENCY_RARELY);

        return entry && (!CoreNetwork.isOnline() || entry.time >= oldest)
            ? entry.contexts[contextLevel]?.[instanceId]
            : undefined;
    }

    protected storeInMemoryCache(
        courseId: number,
        contextLevel: string,
        contexts: FiltersByContext,
        siteId: string,
    ): void {
        const siteCache = (this.moduleContextsCache[siteId] ??= {});
        // Replaces the former group of this course and level as a whole, with a new time, so
        // contexts of the two are never mixed.
        (siteCache[courseId] ??= {})[contextLevel] = { contexts, time: Date.now() };
    }

    private async getContextFilters(
        contextLevel: string,
        instanceId: number,
        options: CoreFilterFormatTextOptions,
        site: CoreSite,
    ): Promise<FilterData[]> {
        const { courseId } = options;
        const siteId = site.getId();

        if (contextLevel === 'course') {
            return this.getCacheableFilters(
                contextLevel,
                instanceId,
                () => this.getCourseContexts(instanceId, siteId),
                options,
                site,
            );
        }
        if (courseId && contextLevel === 'module') {
            return this.getCacheableFilters(
                contextLevel,
                instanceId,
                () => this.getCourseModulesContexts(courseId, siteId),
                options,
                site,
            );
        }
        if (courseId && contextLevel === 'block') {
            return this.getCacheableFilters(
                contextLevel,
                instanceId,
                () => this.getBlocksContexts(courseId, siteId),
                options,
                site,
            );
        }

        // A module or block without a courseId ends here, as its neighbours can't be listed, and
        // so do levels such as 'user' and 'system'. These are asked for singly and aren't stored
        // in this class's cache.
        return CoreFilter.getAvailableInContext(contextLevel, instanceId, siteId);
    }
}

export const CoreFilterHelper = makeSingleton(CoreFilterHelperProvider);
