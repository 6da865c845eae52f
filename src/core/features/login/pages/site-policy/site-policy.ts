import { Component, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreIframeComponent } from '@core/components/iframe/iframe';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { CoreLoginHelper } from '../../services/login-helper';
import { getRedirectData } from '../../services/login-helper/redirect';

/** Shows the policy of a site that wants people to agree to it before it answers. */
@Component({
    selector: 'page-core-login-site-policy',
    imports: [CoreEmptyBoxComponent, CoreIframeComponent, CoreLoadingComponent, PAGE_PARTS],
    templateUrl: './site-policy.html',
    styleUrl: './site-policy.scss',
})
export class CoreLoginSitePolicyPage implements OnInit {
    policyUrl?: string;
    loaded = false;
    /** Why there is no policy to show. */
    protected problem = '';
    private readonly siteId = CoreNavigator.getRouteParam('siteId') ?? CoreSites.getCurrentSiteId();
    private readonly redirectData = getRedirectData();

    ngOnInit(): Promise<void> {
        return this.load();
    }

    async load(): Promise<void> {
        this.loaded = false;

        try {
            this.policyUrl = await CoreLoginHelper.getSitePolicy(this.siteId);
        } catch (error) {
            this.problem = getErrorMessageFromError(error) ?? '';
        } finally {
            this.loaded = true;
        }
    }

    async accept(): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading('core.sending', true);

        try {
            await CoreLoginHelper.acceptSitePolicy(this.siteId);
            await CoreNavigator.navigateToSiteHome({ siteId: this.siteId, params: this.redirectData });
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.unexpectederror', true);
        } finally {
            void modal.dismiss();
        }
    }

    openInBrowser(): void {
        if (this.policyUrl) {
            CoreUtils.openInApp(this.policyUrl);
        }
    }

    async cancel(): Promise<void> {
        await CoreSites.logout();
    }
}
