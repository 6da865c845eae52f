import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { ACTIVITY_FEATURES, CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler, ModuleDisplayData } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModBBB } from '../bigbluebuttonbn';

@Injectable({ providedIn: 'root' })
export class AddonModBBBModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_bigbluebuttonbn';

    readonly name = 'AddonModBBB';
    readonly modName = 'bigbluebuttonbn';
    protected override readonly pageName = AddonModBBBModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_GRADE_OUTCOMES]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_OTHER,
    };

    override isEnabled(): Promise<boolean> {
        return AddonModBBB.isPluginEnabled();
    }

    /** There is nothing to download. */
    override async getData(module: CourseModuleRecord): Promise<ModuleDisplayData> {
        return { ...(await super.getData(module)), showDownloadButton: false };
    }

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModBBBIndexComponent;
    }
}

export const AddonModBBBModuleHandler = makeSingleton(AddonModBBBModuleHandlerService);
