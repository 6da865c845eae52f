/*
 * Turns links to a report's page on the site into navigation within the app. The pattern picks the
 * links, `isEnabled` asks the reports service about the site, and the action opens the report by
 * the id in the link.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { REPORT_PAGE } from '@core/site-protocol/reports';
import { REPORTS_PAGE_NAME } from '../../constants';

/** Opens the site's reports in the app. */
@Injectable({ providedIn: 'root' })
export class CoreReportBuilderLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreReportBuilderLinkHandler';
    /**
     * The dot is escaped to match only itself. The `?` or `&` before `id` keeps out parameters
     * that merely end in it, such as `reportid=7`.
     */
    override pattern = new RegExp(`${REPORT_PAGE.replace('.', '\\.')}.*[?&]id=\\d+`);

    override getActions(_siteIds: string[], _url: string, { id }: Record<string, string>): ContentLinkAction[] {
        // A link with `id=7` leads to `reportbuilder/7`, on the site the action is called with.
        return [{ action: siteId => CoreNavigator.navigateToSitePath(`${REPORTS_PAGE_NAME}/${id}`, { siteId }) }];
    }

    override async isEnabled(siteId: string): Promise<boolean> {
        // Imported only here, because this handler is registered at the start and would otherwise
        // pull the service in.
        const { CoreReportBuilder } = await import('../reportbuilder');

        return CoreReportBuilder.isEnabled(siteId);
    }
}

export const CoreReportBuilderLinkHandler = makeSingleton(CoreReportBuilderLinkHandlerService);
