/*
 * Handles the video meeting activity in courses, either by itself or by passing calls on to the
 * handler that a site plug-in registered for the same activity. isEnabled makes that choice and
 * stores it, and the methods for data, page and component only look at what was stored. Until
 * isEnabled has run, the app's own answers are used.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { ACTIVITY_FEATURES, CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler, ModuleDisplayData } from '@core/features/course/services/module-delegate';
import type { CourseAnyRecord, CourseModuleRecord } from '@core/features/course/services/types';
import { pluginActivityTypes } from '@core/features/siteplugins/loading';
import type { NavigationOptions } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModBBB } from '../bigbluebuttonbn';

const NAME = 'AddonModBBB';

@Injectable({ providedIn: 'root' })
export class AddonModBBBModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_bigbluebuttonbn';

    /** That of the site's plug-in while that is in charge: its screen is found by it. */
    name = NAME;
    readonly modName = 'bigbluebuttonbn';
    protected override readonly pageName = AddonModBBBModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_GRADE_OUTCOMES]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_OTHER,
    };

    /** Some sites have meetings only by a plug-in of their own. */
    private sitePluginHandler?: ActivityTypeHandler;

    override async isEnabled(): Promise<boolean> {
        const isOnSite = await AddonModBBB.isPluginEnabled();

        // Both fields are set anew on each call, so a plug-in found earlier is let go once the
        // site supports meetings itself. With no support and no plug-in, the name goes back to
        // NAME and the result is false.
        this.sitePluginHandler = isOnSite ? undefined : pluginActivityTypes.get(this.modName);
        this.name = this.sitePluginHandler?.name ?? NAME;

        return isOnSite || !!this.sitePluginHandler;
    }

    /** There is nothing to download. */
    override async getData(
        module: CourseModuleRecord,
        courseId: number,
        sectionId?: number,
        forCoursePage?: boolean,
    ): Promise<ModuleDisplayData> {
        // Each method is looked for by itself, since a plug-in may lack some. The app's own answer
        // then steps in, even while the plug-in is in charge and gives its name.
        if (this.sitePluginHandler?.getData) {
            return this.sitePluginHandler.getData(module, courseId, sectionId, forCoursePage);
        }

        return { ...(await super.getData(module)), showDownloadButton: false };
    }

    override async openActivityPage(
        module: CourseModuleRecord,
        courseId: number,
        options?: NavigationOptions,
    ): Promise<void> {
        await (this.sitePluginHandler?.openActivityPage
            ? this.sitePluginHandler.openActivityPage(module, courseId, options)
            : super.openActivityPage(module, courseId, options));
    }

    async getMainComponent(course: CourseAnyRecord, module: CourseModuleRecord): Promise<Type<unknown> | undefined> {
        if (this.sitePluginHandler?.getMainComponent) {
            return this.sitePluginHandler.getMainComponent(course, module);
        }

        // Imported on demand, so that loading the handler doesn't pull in the component's code.
        return (await import('../../components/index/index')).AddonModBBBIndexComponent;
    }
}

export const AddonModBBBModuleHandler = makeSingleton(AddonModBBBModuleHandlerService);
