import { Component, ElementRef, Input, type OnDestroy, ViewChild } from '@angular/core';
import { FormsModule, NgModel } from '@angular/forms';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreShowPasswordComponent } from '@core/components/show-password/show-password';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { CoreSites } from '@core/services/sites';
import type { PasswordPromptOptions, PasswordPromptResult } from '@core/services/utils/dom';
import { CoreForms } from '@core/singletons/forms';
import { ModalController } from '@core/singletons/ionic';
import { ignoreErrors } from '@core/utils/promises';

/** Asks for a password until it is right, or until the user gives up. */
@Component({
    selector: 'core-password-modal',
    imports: [CoreAutoFocusDirective, CoreShowPasswordComponent, FORM_PARTS, FormsModule, PAGE_PARTS],
    templateUrl: './password-modal.html',
})
export class CorePasswordModalComponent implements OnDestroy, PasswordPromptOptions {
    @Input() title = 'core.login.password';
    @Input() placeholder = 'core.login.password';
    @Input() submit = 'core.ok';
    @Input() validator?: (password: string) => Promise<PasswordPromptResult>;

    @ViewChild('passwordForm') protected form?: ElementRef<HTMLFormElement>;

    @ViewChild(NgModel) protected field?: NgModel;

    protected password = '';
    protected error?: string;
    protected isChecking = false;
    private isDestroyed = false;

    ngOnDestroy(): void {
        this.isDestroyed = true;
    }

    async submitPassword(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        if (this.isChecking) {
            return;
        }

        this.isChecking = true;

        try {
            const result = this.validator ? await this.validator(this.password) : { password: this.password };
            if (this.validator && !result.validated && !result.cancel) {
                this.error = result.error;
                // Until the user types something else.
                this.field?.control.setErrors({ refused: true });
                this.field?.control.markAsTouched();

                return;
            }

            if (this.form) {
                CoreForms.triggerFormSubmittedEvent(this.form, false, CoreSites.getCurrentSiteId());
            }
            // Closed meanwhile, it would close what is open now.
            if (!this.isDestroyed) {
                await ModalController.dismiss({ password: this.password, ...result });
            }
        } catch {
            // The validator has told the user; another try may work.
        } finally {
            this.isChecking = false;
        }
    }

    async close(): Promise<void> {
        if (this.form) {
            CoreForms.triggerFormCancelledEvent(this.form, CoreSites.getCurrentSiteId());
        }
        // Tapped while it still opens, there is nothing to close yet.
        await ignoreErrors(ModalController.dismiss());
    }
}
