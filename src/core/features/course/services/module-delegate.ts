import { inject, Injectable, type Type } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import type { CoreSite } from '@core/classes/site/site';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import type { NavigationOptions } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreCourse } from './course';
import { CoreCourseModuleDefaultHandler } from './handlers/default-module';
import type { CourseAnyRecord, CourseModuleRecord } from './types';

/** An activity type: how its activities look in a course, and what opens them. */
export interface ActivityTypeHandler extends DelegateHandler {
    /** The site's name of the type, such as "forum". */
    modName: string;

    /** What the type can do, by the features of `CoreConstants`. */
    supportedFeatures?: Record<string, unknown>;
    supportsFeature?(feature: string): unknown;

    /** How the activity stands in a list; `forCoursePage` when it is the course's own. */
    getData?(
        module: CourseModuleRecord,
        courseId: number,
        sectionId?: number,
        forCoursePage?: boolean,
    ): ModuleDisplayData | Promise<ModuleDisplayData>;

    /** The screen that shows the activity where it is the whole course. */
    getMainComponent?(
        course: CourseAnyRecord,
        module: CourseModuleRecord,
    ): Type<unknown> | undefined | Promise<Type<unknown> | undefined>;
    openActivityPage?(module: CourseModuleRecord, courseId: number, options?: NavigationOptions): Promise<void>;
    getIconSrc?(module?: CourseModuleRecord, modicon?: string): string | undefined | Promise<string | undefined>;

    /** Whether the icon is a shape to colour, rather than a picture. */
    iconIsShape?(module?: CourseModuleRecord, modicon?: string): boolean | undefined | Promise<boolean | undefined>;

    /** Whether the course's refresher serves the activity where it is the whole course. False when it has its own. */
    displayRefresherInSingleActivity?(): boolean;

    /** Shows the tick box also in courses that hide completion. */
    manualCompletionAlwaysShown?(module: CourseModuleRecord): boolean | Promise<boolean>;
}

/** How an activity stands in a list. */
export interface ModuleDisplayData {
    icon?: string;

    /** Can be markup. */
    title: string;
    a11yTitle?: string;
    class?: string;

    /** True unless given. */
    showDownloadButton?: boolean;

    /** What a tap does. */
    action?(
        event: Event,
        module: CourseModuleRecord,
        courseId: number,
        options?: NavigationOptions,
    ): void | Promise<void>;
    buttons?: ModuleDisplayButton[];

    /** Told the download status whenever it is worked out. */
    updateStatus?(status: string): void;
    onDestroy?(): void;

    /** May come after the data was given. */
    extraBadge?: string;
    loading?: boolean;
}

/** An extra button of an activity in a list. */
export interface ModuleDisplayButton {
    hidden?: boolean;
    icon: string;

    /** A language key, or a text. */
    label: string;
    action(event: Event, module: CourseModuleRecord, courseId: number): void | Promise<void>;
}

/** How long lists of activities wait for plug-ins. Milliseconds. */
const SLOW_PLUGINS = 2000;

/** Knows the activity types of the app. */
@Injectable({ providedIn: 'root' })
export class CoreCourseModuleDelegateService extends CoreDelegate<ActivityTypeHandler> {
    protected override readonly featurePrefix = 'CoreCourseModuleDelegate_';
    protected override readonly handlerNameProperty = 'modName';
    protected override readonly defaultHandler = inject(CoreCourseModuleDefaultHandler);

    constructor() {
        super('CoreCourseModuleDelegate');
    }

    async getModuleDataFor(
        modname: string,
        module: CourseModuleRecord,
        courseId: number,
        sectionId?: number,
        forCoursePage?: boolean,
    ): Promise<ModuleDisplayData | undefined> {
        await this.untilKnown(modname, SLOW_PLUGINS);
        if (!this.isKnown(modname)) {
            return this.getDataOfPlugin(module, courseId, sectionId, forCoursePage);
        }

        return this.askForData(module, courseId, sectionId, forCoursePage);
    }

    /** Waits for the plug-in that may bring an activity type, or replace one that the site itself lacks, such as meetings. */
    private async untilKnown(modname: string, limit?: number): Promise<void> {
        await this.handlersInitPromise;
        if (!this.isKnown(modname)) {
            await untilSitePluginsLoaded(limit);
        }
    }

    private isKnown(modname: string): boolean {
        return this.hasHandler(modname, true) || this.isModuleDisabledInSite(modname);
    }

    /** The rest of the course doesn't wait for a plug-in that takes long to come: the row changes when it is there. */
    private async getDataOfPlugin(
        module: CourseModuleRecord,
        ...args: [courseId: number, sectionId?: number, forCoursePage?: boolean]
    ): Promise<ModuleDisplayData | undefined> {
        const data = await this.askForData(module, ...args);

        void untilSitePluginsLoaded().then(async () => {
            if (this.hasHandler(module.modname, true)) {
                // No copy: plug-ins go on writing into it.
                module.handlerData = await this.askForData(module, ...args);
            }
        });

        return data;
    }

    private async askForData(
        module: CourseModuleRecord,
        courseId: number,
        sectionId?: number,
        forCoursePage?: boolean,
    ): Promise<ModuleDisplayData | undefined> {
        const data = await this.executeFunctionOnEnabled<ModuleDisplayData | Promise<ModuleDisplayData>>(
            module.modname,
            'getData',
            [module, courseId, sectionId, forCoursePage],
        );
        if (data) {
            data.showDownloadButton ??= true;
        }

        return data;
    }

    async getMainComponent(course: CourseAnyRecord, module: CourseModuleRecord): Promise<Type<unknown> | undefined> {
        await this.untilKnown(module.modname);

        try {
            return await this.executeFunctionOnEnabled<Promise<Type<unknown>>>(module.modname, 'getMainComponent', [
                course,
                module,
            ]);
        } catch (error) {
            this.logger.error('Error getting main component', error);

            return undefined;
        }
    }

    async openActivityPage(
        modname: string,
        module: CourseModuleRecord,
        courseId: number,
        options?: NavigationOptions,
    ): Promise<void> {
        await this.untilKnown(modname, SLOW_PLUGINS);
        await this.executeFunctionOnEnabled(modname, 'openActivityPage', [module, courseId, options]);
    }

    async isModuleDisabled(modname: string, siteId?: string): Promise<boolean> {
        return this.isModuleDisabledInSite(modname, await CoreSites.getSite(siteId));
    }

    /** Whether the site has switched the type off. A type that the app doesn't know is not disabled. */
    isModuleDisabledInSite(modname: string, site = CoreSites.getCurrentSite()): boolean {
        const handler = this.getHandler(modname, false);
        if (!handler) {
            return false;
        }

        return site ? this.isFeatureDisabled(handler, site as CoreSite) : true;
    }

    displayRefresherInSingleActivity(modname: string): boolean {
        return !!this.executeFunctionOnEnabled(modname, 'displayRefresherInSingleActivity');
    }

    async getModuleIconSrc(modname: string, modicon?: string, module?: CourseModuleRecord): Promise<string> {
        const icon = await this.executeFunctionOnEnabled<string | Promise<string>>(modname, 'getIconSrc', [
            module,
            modicon,
        ]);

        return icon ?? CoreCourse.getModuleIconSrc(modname, modicon) ?? '';
    }

    async moduleIconIsShape(
        modname: string,
        modicon?: string,
        module?: CourseModuleRecord,
    ): Promise<boolean | undefined> {
        return this.executeFunctionOnEnabled<boolean>(modname, 'iconIsShape', [module, modicon]);
    }

    /** Whether the type can do something, as the type itself says. */
    supportsFeature<T = unknown>(modname: string, feature: string, defaultValue?: T): T | undefined {
        const handler = this.getHandler(modname, true);
        const value = handler?.supportsFeature
            ? handler.supportsFeature(feature)
            : handler?.supportedFeatures?.[feature];

        return (value as T | undefined | null) ?? defaultValue;
    }

    async manualCompletionAlwaysShown(module: CourseModuleRecord): Promise<boolean> {
        return !!(await this.executeFunctionOnEnabled(module.modname, 'manualCompletionAlwaysShown', [module]));
    }
}

export const CoreCourseModuleDelegate = makeSingleton(CoreCourseModuleDelegateService);
