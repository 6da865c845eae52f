import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModPageModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_page';

    readonly name = 'AddonModPage';
    readonly modName = 'page';
    protected override readonly pageName = AddonModPageModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = {
        [CoreConstants.FEATURE_MOD_ARCHETYPE]: CoreConstants.MOD_ARCHETYPE_RESOURCE,
        [CoreConstants.FEATURE_GROUPS]: false,
        [CoreConstants.FEATURE_GROUPINGS]: false,
        [CoreConstants.FEATURE_MOD_INTRO]: true,
        [CoreConstants.FEATURE_COMPLETION_TRACKS_VIEWS]: true,
        [CoreConstants.FEATURE_GRADE_HAS_GRADE]: false,
        [CoreConstants.FEATURE_GRADE_OUTCOMES]: false,
        [CoreConstants.FEATURE_BACKUP_ORVELA2]: true,
        [CoreConstants.FEATURE_SHOW_DESCRIPTION]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_CONTENT,
    };

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModPageIndexComponent;
    }
}

export const AddonModPageModuleHandler = makeSingleton(AddonModPageModuleHandlerService);
