/*
 * Describes the H5P activity type to the app's course code: its names, the features it supports
 * and the component that shows it. The component is imported only when somebody asks for it, so
 * registering the handler doesn't load it.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { ACTIVITY_FEATURES, CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModH5PActivityModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_h5pactivity';

    readonly name = 'AddonModH5PActivity';
    readonly modName = 'h5pactivity';
    protected override readonly pageName = AddonModH5PActivityModuleHandlerService.PAGE_NAME;

    /**
     * The order matters: entries after the spread replace common features that have the same key.
     */
    readonly supportedFeatures = {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_CONTENT,
    };

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModH5PActivityIndexComponent;
    }
}

export const AddonModH5PActivityModuleHandler = makeSingleton(AddonModH5PActivityModuleHandlerService);
