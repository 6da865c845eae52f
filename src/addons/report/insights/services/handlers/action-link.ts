/*
 * Turns a link from a prediction notification into an action that the app carries out itself. The
 * link's parameters pass from getActions to execute, which sends the chosen answer to the site and
 * goes on only if that worked. A known answer then gets a toast with its name, another action
 * leads to its forward address, and one without an address gets a general message of success.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { INSIGHT_ACTION_PAGE } from '@core/site-protocol/insights';

/** Actions that need no more than a word of thanks, with the language keys of their names. */
const BULK_ACTIONS: Record<string, string> = {
    fixed: 'addon.report_insights.fixedack',
    incorrectlyflagged: 'addon.report_insights.incorrectlyflagged',
    notapplicable: 'addon.report_insights.notapplicable',
    notuseful: 'addon.report_insights.notuseful',
    useful: 'addon.report_insights.useful',
};

/** Does what a link in a notification about a prediction offers. */
@Injectable({ providedIn: 'root' })
export class AddonReportInsightsActionLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonReportInsightsActionLinkHandler';
    /**
     * The dot is escaped to match only a dot. With a string as its first argument, replace changes
     * just the first one.
     */
    override pattern = new RegExp(INSIGHT_ACTION_PAGE.replace('.', '\\.'));

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): ContentLinkAction[] {
        const { action } = params;
        // Own keys only: an action such as toString gives false here, and the general question is
        // asked.
        const name = Object.hasOwn(BULK_ACTIONS, action) && Translate.instant(BULK_ACTIONS[action]);

        return [
            {
                action: siteId => this.execute(params, siteId),
                question: name
                    ? Translate.instant('addon.report_insights.confirmanswer', { $a: name })
                    : Translate.instant('addon.report_insights.confirmaction'),
            },
        ];
    }

    override async isEnabled(
        siteId: string,
        _url: string,
        { action, predictionid }: Record<string, string>,
    ): Promise<boolean> {
        // Both values are needed for the call, so an empty or missing one leaves the link to
        // others.
        if (!action || !predictionid) {
            return false;
        }

        const { AddonReportInsights } = await import('../insights');

        return AddonReportInsights.canSendActionInSite(siteId);
    }

    protected async execute(
        { action, predictionid, forwardurl }: Record<string, string>,
        siteId?: string,
    ): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading('core.sending', true);

        try {
            const { AddonReportInsights } = await import('../insights');

            await AddonReportInsights.sendActionExecuted(action, [Number(predictionid)], siteId);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);

            // Ends here, so a failed call brings neither thanks nor a new page. The finally block
            // still closes the loading message.
            return;
        } finally {
            void modal.dismiss();
        }

        // Known answers come first: their forward address is ignored, even when the link has one.
        if (Object.hasOwn(BULK_ACTIONS, action)) {
            const name = Translate.instant(BULK_ACTIONS[action]);

            void CoreDomUtils.showToast(Translate.instant('addon.report_insights.actionsaved', { $a: name }));
        } else if (forwardurl) {
            await this.forward(forwardurl, siteId);
        } else {
            void CoreDomUtils.showToast('core.success', true);
        }
    }

    private async forward(address: string, siteId?: string): Promise<void> {
        // Reading the link has decoded it once already.
        const url = isWebAddress(address) ? address : CoreTextUtils.decodeURIComponent(address);

        // The app gets the first try. The browser opens only what the app didn't handle and what
        // starts with http or https, so javascript:alert(1) ends here.
        if (!(await CoreContentLinksHelper.handleLink(url)) && isWebAddress(url)) {
            const site = await CoreSites.getSite(siteId);

            await site.openInBrowserWithAutoLogin(url);
        }
    }
}

export const AddonReportInsightsActionLinkHandler = makeSingleton(AddonReportInsightsActionLinkHandlerService);

const isWebAddress = (url: string): boolean => /^https?:\/\//i.test(url);
