/*
 * Lets the user pick the account in which a link is opened. On start it looks up the action for
 * the address and then the accounts listed in that action. The action is kept, so that a later tap
 * runs it with the chosen account's id.
 */
import { Component, Input, type OnInit } from '@angular/core';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreLoginSiteNameComponent } from '@core/features/login/components/site-name/site-name';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ModalController } from '@core/singletons/ionic';
import type { ContentLinkAction } from '../../services/contentlinks-delegate';
import { CoreContentLinksHelper } from '../../services/contentlinks-helper';

/** Lists the accounts that can open a link. */
@Component({
    selector: 'core-content-links-choose-site-modal',
    imports: [CoreLoadingComponent, CoreLoginSiteNameComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './choose-site.html',
})
export class CoreContentLinksChooseSiteModalComponent implements OnInit {
    @Input() url = '';

    protected sites: SiteSummary[] = [];
    protected loaded = false;
    private action?: ContentLinkAction;

    async ngOnInit(): Promise<void> {
        try {
            this.action = await CoreContentLinksHelper.getFirstValidActionFor(this.url);
            this.sites = await CoreSites.getSites(this.action?.sites ?? []);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errorloadingcontent', true);
        }

        // Reached after a failure too, so that the loading state ends and the dialog stays usable
        // with an empty list.
        this.loaded = true;
    }

    async siteClicked(siteId: string): Promise<void> {
        // The dialog goes first, so that whatever the action opens doesn't have to appear while it
        // is still there.
        await ModalController.dismiss();
        await this.action?.action(siteId);
    }

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }
}
