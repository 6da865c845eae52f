import { Injectable } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';

/** Tells the site what people do about its predictions. */
@Injectable({ providedIn: 'root' })
export class AddonReportInsightsProvider {
    async canSendActionInSite(siteId?: string): Promise<boolean> {
        return (await CoreSites.getSite(siteId)).wsAvailable('report_insights_action_executed');
    }

    /** @param ids The predictions that it is about. */
    async sendActionExecuted(actionName: string, ids: number[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write('report_insights_action_executed', { actionname: actionName, ids });
    }
}

export const AddonReportInsights = makeSingleton(AddonReportInsightsProvider);
