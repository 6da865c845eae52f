/*
 * Lets a plug-in act as an activity type in courses. `getData` builds the row of an activity:
 * either its bare description, or its name with an action that goes through `openActivityPage`. On
 * a course page, a template loaded in the background can then replace the name. What the type
 * supports comes from the declaration or from functions in the script's result, which the
 * constructor picks up. Rows with a template stay subscribed to content updates until their
 * `onDestroy` runs.
 */
import type { Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import type { ActivityTypeHandler, ModuleDisplayData } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { ignoreErrors } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';
import { CoreSitePlugins, CoreSitePluginsProvider } from '../../services/siteplugins';
import type { PluginContentResult, PluginHandlerDeclaration, SitePluginDescriptor } from '../../services/types';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** What the script of a type's start can answer. */
interface ModuleScript {
    supportsFeature?(feature: string): unknown;
    manualCompletionAlwaysShown?(module: CourseModuleRecord): boolean;
}

/** A type of activities that a plug-in brings. */
export class CoreSitePluginsModuleHandler extends CoreSitePluginsBaseHandler implements ActivityTypeHandler {
    /**
     * Relies on the constructor's parameter properties being assigned before field initialisers
     * run.
     */
    readonly supportedFeatures = this.handlerSchema.supportedfeatures;
    /** Missing unless the plug-in's script decides. */
    readonly supportsFeature?: (feature: string) => unknown;

    private readonly logger = CoreLogger.getInstance('CoreSitePluginsModuleHandler');
    private readonly script: ModuleScript;

    /** By the row that they are for. An older one may take longer. */
    private readonly newestLoads = new WeakMap<ModuleDisplayData, object>();

    constructor(
        name: string,
        readonly modName: string,
        readonly plugin: SitePluginDescriptor,
        readonly handlerSchema: PluginHandlerDeclaration,
        readonly initResult: PluginContentResult | null,
    ) {
        super(name);
        this.script = (initResult?.jsResult as ModuleScript | undefined) ?? {};
        // Set only when the script has the function, because `supportsNoViewLink` turns to the
        // declared features when the property is missing. The arrow calls it on `script`, so its
        // `this` stays the script's result.
        if (this.script.supportsFeature) {
            this.supportsFeature = feature => this.script.supportsFeature!(feature);
        }
    }

    getData(
        module: CourseModuleRecord,
        courseId: number,
        _sectionId?: number,
        forCoursePage = false,
    ): ModuleDisplayData {
        const { displaydata, method, coursepagemethod, offlinefunctions = {}, downloadbutton } = this.handlerSchema;
        const icon = CoreCourse.getModuleIconSrc(module.modname, module.modicon || displaydata?.icon);

        // Decided first, because such a row returns early: it gets no action, no download button
        // and no template.
        if (this.shouldOnlyDisplayDescription(module, forCoursePage)) {
            const title = module.description ?? '';
            // It would stand there twice.
            module.description = '';

            return { icon, title, a11yTitle: '', class: displaydata?.class };
        }

        // A declared `downloadbutton` wins, even `false`. Without one the button depends on the
        // offline functions: `{}` gives false, a single entry gives true.
        const data: ModuleDisplayData = {
            icon,
            title: module.name,
            class: displaydata?.class,
            showDownloadButton: downloadbutton ?? Object.keys(offlinefunctions).length > 0,
        };

        if (method) {
            data.action = async (event, opened, openedCourseId, options) => {
                event.preventDefault();
                event.stopPropagation();
                await this.openActivityPage(opened, openedCourseId, options);
            };
        }
        // The row is returned while the template still loads, so the name stands there until the
        // answer comes, and stays if loading fails.
        if (forCoursePage && coursepagemethod && !CoreCourseHelper.isModuleStealth(module)) {
            this.followCoursePageTemplate(module, courseId, data, coursepagemethod);
        }

        return data;
    }

    /** Whether the activity is no more than a text in its course. */
    shouldOnlyDisplayDescription(module: CourseModuleRecord, forCoursePage: boolean): boolean {
        // A course page method supplies the text of the row itself, so it beats both the feature
        // and `noviewlink`.
        if (forCoursePage && this.handlerSchema.coursepagemethod) {
            return false;
        }

        // With `??` a plug-in's explicit `false` overrides a module whose `noviewlink` is set;
        // only null or undefined leaves the choice to the module.
        return !!(this.supportsNoViewLink() ?? isTrueOrOne(module.noviewlink));
    }

    /** Nothing when the plug-in doesn't say. */
    supportsNoViewLink(): boolean | undefined {
        const feature = CoreConstants.FEATURE_NO_VIEW_LINK;

        // A script function replaces the declared map altogether: if it answers undefined, the map
        // isn't asked.
        return (this.supportsFeature ? this.supportsFeature(feature) : this.supportedFeatures?.[feature]) as
            boolean | undefined;
    }

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/module-index/module-index')).CoreSitePluginsModuleIndexComponent;
    }

    async openActivityPage(
        module: CourseModuleRecord,
        courseId: number,
        options: NavigationOptions = {},
    ): Promise<void> {
        if (CoreCourse.moduleHasView(module)) {
            // `title` and `module` come last, so they replace params of the same name while others
            // pass through. The caller's `options` object itself is changed. Course 5 with module
            // 42 leads to `siteplugins/module/5/42`.
            options.params = { ...options.params, title: module.name, module };
            void CoreNavigator.navigateToSitePath(`siteplugins/module/${courseId}/${module.id}`, options);
        }
    }

    manualCompletionAlwaysShown(module: CourseModuleRecord): boolean {
        // The declaration comes first, so the script is asked only when that is null or undefined.
        return (
            this.handlerSchema.manualcompletionalwaysshown ?? this.script.manualCompletionAlwaysShown?.(module) ?? false
        );
    }

    /** Shows what the plug-in says of the activity in place of its name. Never rejects. */
    async loadCoursePageTemplate(
        module: CourseModuleRecord,
        courseId: number,
        data: ModuleDisplayData,
        method: string,
        refresh = false,
    ): Promise<void> {
        const { component } = this.plugin;
        const args = { courseid: courseId, cmid: module.id };
        // An empty object serves as a token that equals only itself. Stored before the first
        // `await`, it outdates a load of the same row that is still under way: if A starts, then
        // B, and A's answer comes last, the map holds B's token and A leaves the title and
        // description alone.
        const load = {};
        this.newestLoads.set(data, load);
        data.loading = true;

        try {
            if (refresh) {
                // A failed invalidation must not keep the content from being asked for.
                await ignoreErrors(CoreSitePlugins.invalidateContent(component, method, args));
            }

            const { templates } = await CoreSitePlugins.getContent(component, method, args);
            if (this.newestLoads.get(data) === load) {
                data.title = templates[0]?.html ?? '';
                module.description = '';
            }
        } catch (error) {
            this.logger.error('Error calling course page method:', error);
        } finally {
            data.loading = this.newestLoads.get(data) !== load;
        }
    }

    private followCoursePageTemplate(
        module: CourseModuleRecord,
        courseId: number,
        data: ModuleDisplayData,
        method: string,
    ): void {
        void this.loadCoursePageTemplate(module, courseId, data, method);

        const listener = CoreEvents.on(
            CoreSitePluginsProvider.UPDATE_COURSE_CONTENT,
            ({ cmId, alreadyFetched }: { cmId: number; alreadyFetched?: boolean }) => {
                // The event reaches every row that listens, so each picks out its own module.
                // Without `alreadyFetched` the content is invalidated before it loads.
                if (cmId === module.id) {
                    void this.loadCoursePageTemplate(module, courseId, data, method, !alreadyFetched);
                }
            },
        );
        // Whoever holds the row has to call this; until then the listener keeps the row and its
        // module in memory and goes on loading.
        data.onDestroy = () => listener.off();
    }
}
