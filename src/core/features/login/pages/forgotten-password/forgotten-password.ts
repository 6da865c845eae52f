/*
 * Sends a request for a password reset to the site, by username or by email address, and keeps the
 * site's answer for display. The site and the first username come from the route. `send` treats
 * warnings and failure statuses as errors, and only a request that passes both checks is recorded
 * for `wasPasswordResetRequestedRecently` to find.
 */
import { Component, type OnInit } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import type { SitePublicConfig } from '@core/classes/site/types';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { PASSWORD_RESET_FAILURES } from '@core/site-protocol/login';
import { CoreLoginSiteHeaderComponent } from '../../components/site-header/site-header';
import { CoreLoginHelper } from '../../services/login-helper';
import { getRouteSiteUrl } from '../../services/login-helper/site-url';

/** Where people ask their site for a new password. The site writes to them. */
@Component({
    selector: 'page-core-login-forgotten-password',
    imports: [CoreFormatTextDirective, CoreLoginSiteHeaderComponent, FORM_PARTS, PAGE_PARTS, ReactiveFormsModule],
    templateUrl: './forgotten-password.html',
    styleUrl: '../../login.scss',
})
export class CoreLoginForgottenPasswordPage implements OnInit {
    protected readonly siteUrl = getRouteSiteUrl();
    protected readonly siteConfig = CoreNavigator.getRouteObjectParam<SitePublicConfig>('siteConfig');
    /**
     * Reads `siteConfig`, so it has to stay below it. Without a configuration in the route there
     * is no logo.
     */
    protected readonly logoUrl = this.siteConfig && CoreLoginHelper.getLogoUrl(this.siteConfig);

    readonly form = new FormGroup({
        field: new FormControl<'username' | 'email'>('username', { nonNullable: true }),
        value: new FormControl(CoreNavigator.getRouteParam('username') ?? '', {
            nonNullable: true,
            validators: [Validators.required, Validators.pattern(/\S/)],
        }),
    });

    /** What the site has answered. */
    notice?: string;
    wasRequestedRecently = false;

    async ngOnInit(): Promise<void> {
        // Asked before the cleanup, so that removing records can't change the answer.
        this.wasRequestedRecently = await CoreLoginHelper.wasPasswordResetRequestedRecently(this.siteUrl);
        await CoreLoginHelper.cleanUpPasswordResets();
    }

    async send(): Promise<void> {
        // The fields count as touched from here on, so errors can show on fields the user has not
        // visited.
        this.form.markAllAsTouched();

        if (this.form.invalid) {
            return;
        }

        const { field, value } = this.form.getRawValue();
        const name = value.trim();
        const modal = await CoreDomUtils.showModalLoading('core.sending', true);

        try {
            // Just one of the two is given, the other is undefined: with `email` chosen, the name
            // goes in the last place.
            const { status, notice, warnings } = await CoreLoginHelper.requestPasswordReset(
                this.siteUrl,
                field === 'username' ? name : undefined,
                field === 'email' ? name : undefined,
            );

            if (warnings?.length) {
                throw new CoreWSError(warnings[0]);
            }
            // Here the request went through but the reset did not, and the notice says why. It is
            // thrown so that it shows as an error and is not kept as an answer.
            if (PASSWORD_RESET_FAILURES.includes(status)) {
                throw new CoreError(notice);
            }

            this.notice = notice;
            await CoreLoginHelper.passwordResetRequested(this.siteUrl);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        } finally {
            void modal.dismiss();
        }
    }

    async goBack(): Promise<void> {
        await CoreNavigator.back();
    }
}
