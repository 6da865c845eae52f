/*
 * Recognises addresses below the overview path and answers them with the app's page of grades, on
 * the site that the action is called with. A link is accepted only when it concerns the user of
 * that site and the site has course grades enabled.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { GRADES_OVERVIEW_PATH } from '@core/site-protocol/grades';
import { GRADES_PAGE_NAME } from '../../constants';

/** Opens the list of courses with the user's grades. */
@Injectable({ providedIn: 'root' })
export class CoreGradesOverviewLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreGradesOverviewLinkHandler';
    /**
     * The backslash is doubled because a template string would swallow a single one, and the dot
     * would then match any character.
     */
    override pattern = new RegExp(`${GRADES_OVERVIEW_PATH}index\\.php`);
    override featureName = 'CoreUserDelegate_CoreGrades';

    override getActions(): ContentLinkAction[] {
        return [{ action: siteId => CoreNavigator.navigateToSitePath(GRADES_PAGE_NAME, { siteId }) }];
    }

    /** The app has this list only of the user's own. */
    override async isEnabled(siteId: string, _url: string, { userid }: Record<string, string>): Promise<boolean> {
        const { CoreGrades } = await import('../grades');
        // Without a userid the site needn't be loaded. A userid of "7" is compared as the number
        // 7; a text that is no number becomes NaN, which equals no id, so the link is refused.
        const isOwn = !userid || Number(userid) === (await CoreSites.getSite(siteId)).getUserId();

        return isOwn && CoreGrades.isCourseGradesEnabled(siteId);
    }
}

export const CoreGradesOverviewLinkHandler = makeSingleton(CoreGradesOverviewLinkHandlerService);
