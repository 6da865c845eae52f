import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { ACTIVITY_FEATURES, CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModDataModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_data';

    readonly name = 'AddonModData';
    readonly modName = 'data';
    protected override readonly pageName = AddonModDataModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COLLABORATION,
    };

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModDataIndexComponent;
    }
}

export const AddonModDataModuleHandler = makeSingleton(AddonModDataModuleHandlerService);
