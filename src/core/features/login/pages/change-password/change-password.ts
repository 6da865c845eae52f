/*
 * Sends people to the site's own form for a new password, then asks the site whether it answers
 * again. If it does, they go on to the page they came for; if not, they stay here. The check runs
 * by itself after the form was opened, and again whenever people ask for it. The site and the
 * redirect data are read once, when the page is created, so they hold for its whole life.
 */
import { Component } from '@angular/core';
import { CoreUserAuthenticatedSupportConfig } from '@core/classes/support/authenticated-support-config';
import { CoreButtonWithSpinnerComponent } from '@core/components/button-with-spinner/button-with-spinner';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreUserSupport } from '@core/features/user/services/support';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Translate } from '@core/singletons/translate';
import { UNFINISHED_ACCOUNT_ERROR_CODES } from '@core/site-protocol/errors';
import { CoreLoginHelper } from '../../services/login-helper';
import { getRedirectData } from '../../services/login-helper/redirect';
import { leaveRequiredPage } from '../../services/login-helper/required-pages';

/** Where people go whose site wants a new password before it answers again. */
@Component({
    selector: 'page-core-login-change-password',
    imports: [CoreButtonWithSpinnerComponent, PAGE_PARTS],
    templateUrl: './change-password.html',
    styleUrl: '../../login.scss',
})
export class CoreLoginChangePasswordPage {
    protected readonly logoutLabel = CoreLoginHelper.getLogoutLabel();
    protected isChecking = false;
    /**
     * Without a siteId in the address the page works for the current site.
     */
    private readonly siteId = CoreNavigator.getRouteParam('siteId') ?? CoreSites.getCurrentSiteId();
    private readonly redirectData = getRedirectData();

    async changePassword(): Promise<void> {
        await CoreLoginHelper.openInAppForEdit(this.siteId, '/login/change_password.php', undefined, true);
        // This check is quiet. When the password is still the old one, or the connection fails,
        // the page simply stays as it is, without an error message.
        await this.goOn(false);
    }

    /** Returns to where the user was, unless it still waits for the new password. It only says so to those who asked. */
    async goOn(isAsked = true): Promise<void> {
        this.isChecking = true;

        try {
            // The result isn't used. What counts is whether the call throws: only when it doesn't
            // is the page left.
            await CoreSites.getSiteConfig(await CoreSites.getSite(this.siteId));
            await leaveRequiredPage(this.siteId, this.redirectData);
        } catch (error) {
            // Errors without an errorcode, or with another one, give false here and are shown as
            // they are.
            const isWaiting =
                (error as { errorcode?: string }).errorcode === UNFINISHED_ACCOUNT_ERROR_CODES.PASSWORD_CHANGE;

            if (isAsked) {
                void CoreDomUtils.showErrorModal(
                    isWaiting ? Translate.instant('core.login.passwordnotchanged') : error,
                );
            }
        } finally {
            // Also runs after a failure, so that people can ask again.
            this.isChecking = false;
        }
    }

    async showHelp(): Promise<void> {
        await CoreUserSupport.showHelp(
            Translate.instant('core.login.changepasswordhelp'),
            Translate.instant('core.login.changepasswordsupportsubject'),
            CoreUserAuthenticatedSupportConfig.forCurrentSite(),
        );
    }

    async logout(): Promise<void> {
        await CoreSites.logout();
    }
}
