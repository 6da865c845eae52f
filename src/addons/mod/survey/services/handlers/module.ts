/*
 * Describes the activity type "survey" to the course: its page, its features and its main
 * component. The component is imported only when getMainComponent is called, so its code isn't
 * loaded along with this handler.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { ACTIVITY_FEATURES, CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModSurveyModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_survey';

    readonly name = 'AddonModSurvey';
    readonly modName = 'survey';
    protected override readonly pageName = AddonModSurveyModuleHandlerService.PAGE_NAME;

    /**
     * The purpose comes after the shared features, so it wins if they hold one too.
     */
    readonly supportedFeatures = {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COMMUNICATION,
    };

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModSurveyIndexComponent;
    }
}

export const AddonModSurveyModuleHandler = makeSingleton(AddonModSurveyModuleHandlerService);
