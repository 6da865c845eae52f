/*
 * Finds out which downloaded modules have changed on the site, by way of
 * core_course_check_updates. For a whole course, the modules are sorted into those the site can be
 * asked about and those it can't; the first are sent with their download times, and the answer is
 * merged into one record by module id. When that call fails, the last stored answer serves
 * instead, and a time kept in the site's database decides which of its entries still count. A
 * single module takes a shorter path with a cache key of its own. Statuses and download times come
 * from the delegate.
 */
import { CoreError } from '@core/classes/errors/error';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { ignoreErrors } from '@core/utils/promises';
import { SITE_TIME_TOLERANCE } from '@core/utils/site-clock';
import { WHOLE_COURSE_PERIOD } from '../course/whole-course';
import { CHECK_UPDATES_TIMES_TABLE, type CheckUpdatesTimeRow } from '../database/module-prefetch';
import type { CoreCourseModulePrefetchDelegateService } from '../module-prefetch-delegate';
import type { CourseModuleRecord } from '../types';
import type { ModuleUpdatesEntry } from './handler';

/** What changed in a course's modules, by course module id; false for those that can't be checked. */
export type CourseUpdates = Record<number, ModuleUpdatesEntry | false>;

/** A module to ask about. */
export interface UpdateCheckEntry {
    contextlevel: 'module';
    id: number;

    /** When it was downloaded, in seconds. */
    since: number;
}

export interface UpdateCheckLists {
    toCheck: UpdateCheckEntry[];

    /** Downloaded modules that the site can't tell about. */
    cannotUse: CourseModuleRecord[];
}

export interface CheckUpdatesAnswer {
    instances: ModuleUpdatesEntry[];
    warnings?: { warningcode: string; itemid?: number; message?: string }[];
}

const ROOT_CACHE_KEY = 'zqCourse:';
/**
 * A longer list is split into several calls: 23 modules take three, of 10, 10 and 3.
 */
const MODULES_PER_CALL = 10;

/** Asks the site which of the downloaded modules have changed. */
export class ModuleUpdateChecks {
    /** Checks under way, by site and by what they ask for. */
    private readonly running: Record<string, Map<string, Promise<CourseUpdates>>> = {};

    constructor(private readonly delegate: CoreCourseModulePrefetchDelegateService) {}

    /** Callers that ask for the same modules at the same time share the answer. */
    getCourseUpdates(modules: CourseModuleRecord[], courseId: number): Promise<CourseUpdates> {
        const siteId = CoreSites.getCurrentSiteId();
        // One map per site, so that equal course and module ids on two sites don't share an
        // answer.
        const running = (this.running[siteId] ??= new Map());
        // The order of the modules counts: course 7 with modules 1 and 2 gives "7#1,2", while 2
        // and 1 would start a check of their own.
        const id = `${courseId}#${modules.map(module => module.id)}`;
        const known = running.get(id);
        if (known) {
            return known;
        }

        // The entry goes on success and on failure alike, so a later caller asks anew instead of
        // getting an old rejection. The removal can't overtake the set below, because promise
        // callbacks wait until the current code has ended.
        const check = this.fetchCourseUpdates(modules, courseId, siteId).finally(() => running.delete(id));
        running.set(id, check);

        return check;
    }

    /**
     * A module that is missing from the result is one about which nothing is known: it isn't
     * downloaded, its status could not be read, or the site didn't mention it. That differs from
     * false, which marks a module that can't be checked.
     */
    async fetchCourseUpdates(modules: CourseModuleRecord[], courseId: number, siteId: string): Promise<CourseUpdates> {
        const { toCheck, cannotUse } = await this.createToCheckList(modules, courseId);
        const result: CourseUpdates = Object.fromEntries(cannotUse.map(({ id }) => [id, false]));
        if (!toCheck.length) {
            return result;
        }

        const site = await CoreSites.getSite(siteId);
        // The key names the course but not the modules, which lets the fallback below find an
        // answer to another list. The emergency cache is off so that a failed call reaches the
        // catch, where the age of the old answer is taken into account.
        const preSets: WSPreSets = {
            cacheKey: this.getCourseUpdatesCacheKey(courseId),
            emergencyCache: false,
            uniqueCacheKey: true,
            splitRequest: { param: 'tocheck', maxLength: MODULES_PER_CALL },
        };
        const read = (extraPreSets?: WSPreSets): Promise<CheckUpdatesAnswer> =>
            site.read(
                'core_course_check_updates',
                { courseid: courseId, tocheck: toCheck },
                { ...preSets, ...extraPreSets },
            );

        let answer: CheckUpdatesAnswer;
        try {
            answer = await read();
        } catch {
            const lastCheck = await ignoreErrors(
                site.getDb().getRecord<CheckUpdatesTimeRow>(CHECK_UPDATES_TIMES_TABLE, { courseId }),
            );
            // Without a stored time the old answer can't be dated, so just the modules that can't
            // be checked are reported.
            if (!lastCheck) {
                return result;
            }

            // The last answer, though it was to a question about other modules.
            answer = await read({ getCacheUsingCacheKey: true, omitExpires: true });

            // What is downloaded right after it may have been read that long before.
            const earliest = lastCheck.time - WHOLE_COURSE_PERIOD / 1000 - SITE_TIME_TOLERANCE;

            return this.treatCheckUpdatesResult(toCheck, answer, result, earliest);
        }

        // Whole seconds of the site's clock, since the fallback compares this time with download
        // times in seconds.
        const row: CheckUpdatesTimeRow = { courseId, time: Math.floor(site.clock.now() / 1000) };
        // Not awaited: the caller gets the answer even if the time can't be stored.
        void ignoreErrors(site.getDb().insertRecord(CHECK_UPDATES_TIMES_TABLE, row));

        return this.treatCheckUpdatesResult(toCheck, answer, result);
    }

    /**
     * Looks up all modules side by side. A module that isn't downloaded, or whose lookup throws,
     * ends up in neither list.
     */
    async createToCheckList(modules: CourseModuleRecord[], courseId: number): Promise<UpdateCheckLists> {
        const lists: UpdateCheckLists = { toCheck: [], cannotUse: [] };

        await Promise.all(
            modules.map(async module => {
                try {
                    const { status, downloadTime } = await this.delegate.getModuleStatusAndDownloadTime(
                        module,
                        courseId,
                    );
                    if (status !== CoreConstants.DOWNLOADED) {
                        return;
                    }

                    if (await this.delegate.canModuleUseCheckUpdates(module, courseId)) {
                        // An unknown download time becomes 0, which puts the download before any
                        // change. Entries arrive in the order in which the lookups end, hence the
                        // sorting afterwards.
                        lists.toCheck.push({ contextlevel: 'module', id: module.id, since: downloadTime ?? 0 });
                    } else {
                        lists.cannotUse.push(module);
                    }
                } catch {
                    // One module must not keep the others from being checked.
                }
            }),
        );

        // The same question again finds its stored answer.
        lists.toCheck.sort((first, second) => first.id - second.id);

        return lists;
    }

    /** @param previousTime When the answer is an old one: its time, in seconds. */
    treatCheckUpdatesResult(
        toCheck: UpdateCheckEntry[],
        { instances, warnings }: CheckUpdatesAnswer,
        result: CourseUpdates,
        previousTime?: number,
    ): CourseUpdates {
        // The answer doesn't repeat the download times, so they are joined to it by id. An
        // instance from an old answer that isn't in the current list gets undefined.
        const times = new Map(toCheck.map(({ id, since }) => [id, since]));
        for (const instance of instances) {
            result[instance.id] = { ...instance, since: times.get(instance.id) };
        }
        // Comes after the instances, so that this warning wins over an entry with the same id.
        for (const { warningcode, itemid } of warnings ?? []) {
            if (warningcode === 'missingcallback' && itemid !== undefined) {
                result[itemid] = false;
            }
        }

        // With a previous time of 1000, a module downloaded at 1200 loses its entry and one
        // downloaded at 900 keeps it. Entries that are false stay, as they don't depend on when
        // the answer was given.
        if (previousTime) {
            // Whatever the answer says of these, they were downloaded after it.
            for (const { id } of toCheck.filter(({ id, since }) => since > previousTime && result[id])) {
                delete result[id];
            }
        }

        return result;
    }

    /**
     * Null means that there is nothing to ask, because the module isn't downloaded or can't be
     * checked. Unlike the check of a course, a failed call is passed on to the caller.
     */
    async getModuleUpdates(
        module: CourseModuleRecord,
        courseId: number,
        ignoreCache = false,
        siteId?: string,
    ): Promise<ModuleUpdatesEntry | null> {
        const site = await CoreSites.getSite(siteId);
        const { status, downloadTime } = await this.delegate.getModuleStatusAndDownloadTime(module, courseId);
        if (
            !CoreFileHelper.isStateDownloaded(status) ||
            !(await this.delegate.canModuleUseCheckUpdates(module, courseId))
        ) {
            return null;
        }

        const entry: UpdateCheckEntry = { contextlevel: 'module', id: module.id, since: downloadTime ?? 0 };
        // With ignoreCache, a stored answer serves neither at first nor as a substitute after a
        // failure: the caller gets a fresh one or an error.
        const { instances } = await site.read<CheckUpdatesAnswer>(
            'core_course_check_updates',
            { courseid: courseId, tocheck: [entry] },
            {
                cacheKey: this.getModuleUpdatesCacheKey(courseId, module.id),
                ...(ignoreCache ? { getFromCache: false, emergencyCache: false } : undefined),
            },
        );
        // One module was asked about, so an empty list is no answer at all, and not a sign that
        // nothing changed.
        if (!instances?.length) {
            throw new CoreError('Could not get module updates.');
        }

        return instances[0];
    }

    /**
     * Does nothing when no site is current.
     */
    async invalidateCourse(courseId: number): Promise<void> {
        await CoreSites.getCurrentSite()?.invalidateWsCacheForKey(this.getCourseUpdatesCacheKey(courseId));
    }

    async invalidateModule(courseId: number, moduleId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getModuleUpdatesCacheKey(courseId, moduleId));
    }

    private getCourseUpdatesCacheKey(courseId: number): string {
        return `${ROOT_CACHE_KEY}courseUpdates:${courseId}`;
    }

    /**
     * Course 7 and module 12 give "zqCourse:moduleUpdates:7:12", so invalidating one module leaves
     * the others and the course's answer alone.
     */
    private getModuleUpdatesCacheKey(courseId: number, moduleId: number): string {
        return `${ROOT_CACHE_KEY}moduleUpdates:${courseId}:${moduleId}`;
    }
}
