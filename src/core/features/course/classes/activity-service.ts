import { CoreGoneError } from '@core/classes/errors/goneerror';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { CoreCourse } from '../services/course';
import { CoreCourseLogHelper } from '../services/log-helper';
import type { ActivityWsOptions } from '../services/types';

/** What every activity's own record has. */
export interface ActivityInstance {
    id: number;

    /** Course module id. */
    coursemodule: number;
    course: number;
    name: string;

    /** Markup. */
    intro: string;
    introfiles?: RemoteFileInfo[];
}

export interface ActivityServiceOptions {
    /** The site's name of the type, such as "data". */
    modName: string;

    /** Under which the type's answers, files and views are kept. */
    component: string;

    /** What the site's functions call one of the activities, such as "database". Without it, they use the type's name. */
    itemName?: string;

    /** What they call several. Without it, the same with an "s". */
    listName?: string;

    /** Without the right to download files there is nothing to show. */
    isMadeOfFiles?: boolean;
}

/** Base of the services that stand between a type of activity and the site. */
export abstract class CoreCourseActivityServiceBase<Instance extends ActivityInstance = ActivityInstance> {
    readonly modName: string;
    readonly component: string;

    /** The site's function that is told of views. */
    readonly viewFunction: string;
    private readonly isMadeOfFiles: boolean;

    /** As the site's functions call one of the activities, and several. */
    private readonly names: { item: string; list: string };

    constructor(type: ActivityServiceOptions) {
        const item = type.itemName ?? type.modName;

        this.modName = type.modName;
        this.component = type.component;
        this.isMadeOfFiles = !!type.isMadeOfFiles;
        this.viewFunction = `mod_${type.modName}_view_${item}`;
        this.names = { item, list: type.listName ?? `${item}s` };
    }

    /** Finds the activity of a course module. Rejects when the site doesn't know it. */
    async getActivity(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<Instance> {
        const find = (): Promise<Instance> => this.getActivityByField(courseId, 'coursemodule', cmId, options);

        try {
            return await find();
        } catch (error) {
            if ((error as Error).message !== Translate.instant('core.course.modulenotfound')) {
                throw error;
            }
            // Whoever comes by a link or a notification may be faster than the stored list.
            await this.invalidateActivities(courseId, options?.siteId);

            return find();
        }
    }

    async getActivityByField(
        courseId: number,
        field: string & keyof Instance,
        value: unknown,
        options: ActivityWsOptions = {},
    ): Promise<Instance> {
        const answer = await this.read<Record<string, Instance[]>>(
            this.listFunction,
            { courseids: [courseId] },
            {
                cacheKey: this.getListKey(courseId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                typeExpected: 'record',
            },
            // The answer belongs to all activities of the course.
            { ...options, cmId: undefined },
        );
        const activity = answer[this.names.list].find(candidate => String(candidate[field]) === String(value));
        if (!activity) {
            throw new CoreGoneError(Translate.instant('core.course.modulenotfound'));
        }

        return this.complete?.(activity, answer) ?? activity;
    }

    /** Forgets all that is known of the activity, also which of its files are up to date. */
    async invalidateContent(moduleId: number, courseId: number, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        // Its id is needed, and it is gone from the list afterwards.
        const activity =
            this.invalidateDetails && (await ignoreErrors(this.getActivity(courseId, moduleId, { siteId })));

        await allPromises([
            this.invalidateActivities(courseId, siteId),
            CoreFilepool.invalidateFilesByComponent(siteId, this.component, moduleId),
            CoreCourse.invalidateModule(moduleId, siteId, this.modName),
            activity && this.invalidateDetails?.(activity, siteId),
        ]);
    }

    /** Forgets the records of the course's activities. */
    invalidateActivities(courseId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getListKey(courseId), siteId);
    }

    /** Whether the site lets the app show this type. */
    async isPluginEnabled(siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);

        return this.isMadeOfFiles ? site.canDownloadFiles() : site.wsAvailable(this.listFunction);
    }

    /** Tells the site that the user has seen the activity, now or after the next connection. */
    logView(id: number, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(this.viewFunction, { [`${this.names.item}id`]: id }, this.component, id, siteId);
    }

    /** Override it where the site's answer says more of an activity than its own record. */
    protected complete?(activity: Instance, answer: object): Instance;

    /** Override it where the site is asked for more than the activity's own record, to forget that too. */
    protected invalidateDetails?(activity: Instance, siteId: string): Promise<unknown>;

    /** Override it where the screen shows more than the activity's own record, to have that read for times without a connection. */
    readDetails?(activity: Instance, options: ActivityWsOptions): Promise<unknown>;

    /** Asks the site for something else about an activity. */
    protected async read<Answer>(
        functionName: string,
        parameters: Record<string, unknown>,
        preSets: WSPreSets,
        { cmId, readingStrategy, siteId }: ActivityWsOptions = {},
    ): Promise<Answer> {
        const site = await CoreSites.getSite(siteId);

        return site.read<Answer>(functionName, parameters, {
            component: this.component,
            componentId: cmId,
            // Lists stand in a record, too. An empty one is the word of a site in trouble.
            typeExpected: 'record',
            ...preSets,
            ...CoreSites.getReadingStrategyPreSets(readingStrategy),
        });
    }

    /** Has what was stored under a key read anew. */
    protected async invalidate(cacheKey: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(cacheKey);
    }

    /** @param kind What is stored, such as "options". */
    protected getCacheKey(kind: string, ...ids: (number | string)[]): string {
        return [this.component, kind, ...ids].join(':');
    }

    private get listFunction(): string {
        return `mod_${this.modName}_get_${this.names.list}_by_courses`;
    }

    protected getListKey(courseId: number): string {
        return this.getCacheKey(this.names.item, courseId);
    }
}
