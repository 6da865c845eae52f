/*
 * Shows accounts grouped by site and deletes them when asked; what happens on a tap is up to the
 * function that the parent passes in. Deleting goes from a confirmation through the login helper,
 * which changes the parent's own object, to an event that tells the parent.
 */
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Translate } from '@core/singletons/translate';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreLoginHelper } from '../../services/login-helper';
import type { GroupedAccounts, ListedAccount } from '../../services/login-helper/types';
import { CoreLoginSiteNameComponent } from '../site-name/site-name';

/** The accounts on the device, by site, without the current one. */
@Component({
    selector: 'core-login-accounts-list',
    imports: [BASIC_PARTS, CoreLoginSiteNameComponent, CoreUserAvatarComponent, LIST_PARTS],
    templateUrl: './accounts-list.html',
    styleUrl: './accounts-list.scss',
})
export class CoreLoginAccountsListComponent {
    /** Changed in place when an account is deleted. */
    @Input() accounts?: GroupedAccounts;

    /** Whether accounts can be deleted, and not chosen. */
    @Input() isEditing = false;

    /** Opens an account that was tapped. */
    @Input({ required: true }) choose!: (account: ListedAccount) => Promise<void>;

    @Output() readonly deleted = new EventEmitter<ListedAccount>();

    /**
     * The groups in the order they are shown, with the current site's other accounts first. That
     * group is left out when empty: [a] and [[b, c], [d]] give three groups, [] and [[b, c], [d]]
     * give two.
     */
    protected get sites(): ListedAccount[][] {
        const { sameSite = [], otherSites = [] } = this.accounts ?? {};

        return sameSite.length ? [sameSite, ...otherSites] : otherSites;
    }

    async deleteAccount(account: ListedAccount): Promise<void> {
        if (!this.accounts) {
            return;
        }

        // The name can hold markup, which the question would show as it is.
        const sitename = await getPlainName(account.siteName);

        try {
            await CoreDomUtils.showDeleteConfirm('core.login.confirmdeletesite', { sitename });
        } catch {
            // The user has said no. This has its own try block, so that a refusal isn't reported
            // as a failed deletion.
            return;
        }

        try {
            // The event follows only once the deletion has succeeded. On failure the user sees an
            // error and the parent hears nothing.
            await CoreLoginHelper.deleteAccountFromList(this.accounts, account);
            this.deleted.emit(account);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, Translate.instant('core.login.errordeletesite'));
        }
    }
}
