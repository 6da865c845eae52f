import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { ACTIVITY_FEATURES, CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModFeedbackModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_feedback';

    readonly name = 'AddonModFeedback';
    readonly modName = 'feedback';
    protected override readonly pageName = AddonModFeedbackModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_GROUPS]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COMMUNICATION,
    };

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModFeedbackIndexComponent;
    }
}

export const AddonModFeedbackModuleHandler = makeSingleton(AddonModFeedbackModuleHandlerService);
