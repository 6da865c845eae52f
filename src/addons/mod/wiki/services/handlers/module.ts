import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { ACTIVITY_FEATURES, CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import type { NavigationOptions } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import type { WikiPageParams } from '../../classes/open-page';

@Injectable({ providedIn: 'root' })
export class AddonModWikiModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_wiki';

    readonly name = 'AddonModWiki';
    readonly modName = 'wiki';
    protected override readonly pageName = AddonModWikiModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_GROUPS]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COLLABORATION,
    };

    /** A link to a page or a part opens a screen of its own, also above another one of the wiki. */
    override async openActivityPage(
        module: CourseModuleRecord,
        courseId: number,
        options: NavigationOptions = {},
    ): Promise<void> {
        const { groupId, pageTitle, userId } = (options.params ?? {}) as WikiPageParams;

        if (pageTitle || groupId || userId) {
            const { openWikiPage } = await import('../../classes/open-page');
            await openWikiPage({ courseId, cmId: module.id }, { groupId, pageTitle, userId }, options);
        } else {
            await super.openActivityPage(module, courseId, options);
        }
    }

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModWikiIndexComponent;
    }
}

export const AddonModWikiModuleHandler = makeSingleton(AddonModWikiModuleHandlerService);
