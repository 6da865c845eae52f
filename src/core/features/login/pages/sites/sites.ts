/*
 * Shows the accounts on the device, opens the chosen one and leads to adding another. The route's
 * parameters are followed from the start and can ask for a new site while the list is still
 * loading. Once the last account has been deleted, the page gives way to adding a site.
 */
import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { followParams } from '@core/utils/routes';
import { CoreLoginAccountsListComponent } from '../../components/accounts-list/accounts-list';
import { CoreLoginHelper } from '../../services/login-helper';
import { getRedirectData } from '../../services/login-helper/redirect';
import type { GroupedAccounts } from '../../services/login-helper/types';

/** Where people choose one of the accounts on the device, or add another. */
@Component({
    selector: 'page-core-login-sites',
    imports: [CoreLoadingComponent, CoreLoginAccountsListComponent, PAGE_PARTS],
    templateUrl: './sites.html',
    host: { '[class.core-passed]': 'isPassed' },
    styles: `
        :host(.core-passed) {
            animation: core-stay 1ms 400ms backwards;
        }

        @keyframes core-stay {
            from {
                visibility: hidden;
            }
        }
    `,
})
export class CoreLoginSitesPage implements OnDestroy, OnInit {
    /** From one open account to another the way leads through here, too fast for anything to read. */
    protected readonly isPassed = CoreSites.isLoggedIn();

    /**
     * Undefined until the helper has gathered the list.
     */
    accounts?: GroupedAccounts;
    protected isEditing = false;
    private readonly route = inject(ActivatedRoute);
    private links?: Subscription;

    async ngOnInit(): Promise<void> {
        // After a restart of the app, they arrive when the page is already open.
        this.links = followParams(this.route).subscribe(params => {
            if (CoreNavigator.getRouteBooleanParam('openAddSite', { params })) {
                // Without the parameter, undefined is passed, and add falls back to its default of
                // true.
                void this.add(CoreNavigator.getRouteBooleanParam('showKeyboard', { params }));
            }
        });

        // Loaded after subscribing, so that a request to add a site doesn't wait for the list.
        this.accounts = await CoreLoginHelper.getAccountsList();
    }

    ngOnDestroy(): void {
        this.links?.unsubscribe();
    }

    async choose({ id }: SiteSummary): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();

        try {
            // Read once before the site loads, so that loading and navigating work with the same
            // target.
            const redirectData = getRedirectData();

            // Those who must sign in again are asked to by now.
            if (await CoreSites.loadSite(id, redirectData)) {
                // Skipped when loadSite answers false, because another page has taken over by
                // then.
                await CoreNavigator.navigateToSiteHome({ params: redirectData });
            }
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errorloadingcontent', true);
        } finally {
            void modal.dismiss();
        }
    }

    async add(showKeyboard = true): Promise<void> {
        await CoreLoginHelper.goToAddSite(false, showKeyboard);
    }

    async onDeleted(): Promise<void> {
        // The count already lacks the deleted account, so 0 means that nothing is left to choose.
        // A list that hasn't loaded is treated alike.
        if (!this.accounts?.count) {
            await CoreLoginHelper.goToAddSite(true);
        }
    }

    async openSettings(): Promise<void> {
        await CoreNavigator.navigate('/settings');
    }

    protected toggleEdit(): void {
        this.isEditing = !this.isEditing;
    }
}
