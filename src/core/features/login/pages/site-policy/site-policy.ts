/*
 * Gets the address of the site's policy, or else a text that says why there is none to show. From
 * there the user agrees in the app, or agrees on the site's own pages and then goes on, or logs
 * out. Both ways forward end in leaveRequiredPage with the redirect data read at creation, and
 * only after the site has answered without an error.
 */
import { Component, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreIframeComponent } from '@core/components/iframe/iframe';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { Translate } from '@core/singletons/translate';
import { UNFINISHED_ACCOUNT_ERROR_CODES } from '@core/site-protocol/errors';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { CoreLoginHelper } from '../../services/login-helper';
import { getRedirectData } from '../../services/login-helper/redirect';
import { leaveRequiredPage } from '../../services/login-helper/required-pages';
import { NoSitePolicyError } from '../../services/login-helper/site-policy';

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
    /** The site has a policy that only its own pages show. */
    protected isOnlyOnSite = false;
    /**
     * A route without a site's id means the current site. The id is fixed at creation, so all
     * calls of the page concern the same site.
     */
    private readonly siteId = CoreNavigator.getRouteParam('siteId') ?? CoreSites.getCurrentSiteId();
    private readonly redirectData = getRedirectData();

    ngOnInit(): Promise<void> {
        return this.load();
    }

    async load(): Promise<void> {
        // Set again here because load can also run after the first time, and the spinner should
        // then return.
        this.loaded = false;

        try {
            this.policyUrl = await CoreLoginHelper.getSitePolicy(this.siteId);
        } catch (error) {
            // This one error means that a policy exists but has to be read on the site, so it gets
            // its own text. Other errors show their own message, or an empty one if they carry
            // none.
            this.isOnlyOnSite = error instanceof NoSitePolicyError;
            this.problem = this.isOnlyOnSite
                ? Translate.instant('core.login.policyonsite')
                : (getErrorMessageFromError(error) ?? '');
        } finally {
            this.loaded = true;
        }
    }

    async accept(): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading('core.sending', true);

        try {
            // Leaving waits for this: if the site refuses, the error is shown and the user stays
            // on the page.
            await CoreLoginHelper.acceptSitePolicy(this.siteId);
            await leaveRequiredPage(this.siteId, this.redirectData);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.unexpectederror', true);
        } finally {
            void modal.dismiss();
        }
    }

    openSite(): Promise<void> {
        return CoreLoginHelper.openInAppForEdit(this.siteId, '/', undefined, true);
    }

    /** For those who have agreed on the site. */
    async goOn(): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();

        try {
            // Asking for the config serves as the test. While the agreement is still missing, the
            // request fails with the policy code, and leaveRequiredPage isn't reached.
            await CoreSites.getSiteConfig(await CoreSites.getSite(this.siteId));
            await leaveRequiredPage(this.siteId, this.redirectData);
        } catch (error) {
            // The policy code gets the text that nothing has been agreed yet; other errors, such
            // as a lost connection, are shown as they are.
            const isWaiting = (error as { errorcode?: string }).errorcode === UNFINISHED_ACCOUNT_ERROR_CODES.POLICY;

            void CoreDomUtils.showErrorModal(isWaiting ? Translate.instant('core.login.policynotagreed') : error);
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
