/*
 * Describes lessons to the course as a type of activity: the names they go by, the path of their
 * page, the features they support and the component that shows them. The class is provided in root
 * and exported as a singleton.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { ACTIVITY_FEATURES, CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModLessonModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_lesson';

    readonly name = 'AddonModLesson';
    readonly modName = 'lesson';
    protected override readonly pageName = AddonModLessonModuleHandlerService.PAGE_NAME;

    /**
     * The order matters: entries after the spread replace those of the same key among the common
     * features.
     */
    readonly supportedFeatures = {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
        [CoreConstants.FEATURE_GRADE_OUTCOMES]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_ASSESSMENT,
    };

    async getMainComponent(): Promise<Type<unknown>> {
        // Imported on demand, so the component's code isn't loaded before somebody needs it.
        return (await import('../../components/index/index')).AddonModLessonIndexComponent;
    }
}

export const AddonModLessonModuleHandler = makeSingleton(AddonModLessonModuleHandlerService);
