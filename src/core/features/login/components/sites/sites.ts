/*
 * Lists the accounts on the device and leads to another one, or to adding one. Both ways share an
 * order: confirm, close the modal with true, then navigate. Whoever opened the modal learns from
 * that value whether the user is leaving. The list can be switched to editing, where accounts are
 * deleted instead of chosen.
 */
import { Component, type OnInit } from '@angular/core';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { ModalController } from '@core/singletons/ionic';
import { CoreLoginHelper } from '../../services/login-helper';
import { confirmBeingLockedOut } from '../../services/login-helper/session';
import type { GroupedAccounts } from '../../services/login-helper/types';
import { CoreLoginAccountsListComponent } from '../accounts-list/accounts-list';
import { CoreLoginSiteNameComponent } from '../site-name/site-name';

/** Lets somebody who is signed in go on with another account. A modal: closes with true when they do. */
@Component({
    selector: 'core-login-sites',
    imports: [
        CoreLoadingComponent,
        CoreLoginAccountsListComponent,
        CoreLoginSiteNameComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './sites.html',
})
export class CoreLoginSitesComponent implements OnInit {
    /**
     * Undefined until the list has been read. Deleting an account changes this same object.
     */
    accounts?: GroupedAccounts;
    protected isEditing = false;

    async ngOnInit(): Promise<void> {
        this.accounts = await CoreLoginHelper.getAccountsList(CoreSites.getCurrentSiteId());
    }

    async choose({ id }: SiteSummary): Promise<void> {
        // Asked while the modal is still open, so that somebody who declines is back at the list
        // with nothing changed.
        if (!(await confirmBeingLockedOut())) {
            return;
        }

        // The modal has to be gone before the app navigates, or it would lie over the page that
        // comes next.
        await this.close(true);
        await CoreNavigator.navigateToSiteHome({ siteId: id });
    }

    async add(): Promise<void> {
        if (!(await confirmBeingLockedOut())) {
            return;
        }

        await this.close(true);
        await CoreLoginHelper.goToAddSite(true, true);
    }

    /**
     * Closing without a choice yields false, so callers can tell it from leaving.
     */
    async close(hasLeft = false): Promise<void> {
        await ModalController.dismiss(hasLeft);
    }

    protected toggleEdit(): void {
        this.isEditing = !this.isEditing;
    }

    /**
     * The current account is part of the count. With one, a count of 1 means no others and 2 means
     * one other; without one, a count of 1 is enough. False while the list is still loading.
     */
    protected get hasOthers(): boolean {
        return !!this.accounts && this.accounts.count > (this.accounts.currentSite ? 1 : 0);
    }
}
