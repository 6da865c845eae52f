import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { getPathOfPage } from './site-pages';

/** Base of the links to the site's pages about competencies. They all go when the site has switched them off. */
export class AddonCompetencyLinkHandlerBase extends CoreContentLinksHandlerBase {
    override getActions(_siteIds: string[], url: string, params: Record<string, string>): ContentLinkAction[] {
        const page = getPathOfPage(url, params);

        return page
            ? [{ action: siteId => CoreNavigator.navigateToSitePath(page.path, { params: page.params, siteId }) }]
            : [];
    }

    override async isEnabled(siteId: string): Promise<boolean> {
        const { AddonCompetency } = await import('../competency');

        return !(await AddonCompetency.allCompetenciesDisabled(siteId));
    }
}
