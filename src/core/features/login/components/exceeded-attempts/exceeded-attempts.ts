/*
 * Wraps the content it is given in a status box, which assistive technology announces politely,
 * and adds a button for contacting support if the configuration permits it.
 */
import { Component, Input, type OnInit } from '@angular/core';
import type { CoreUserSupportConfig } from '@core/classes/support/support-config';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserSupport } from '@core/features/user/services/support';

/** Offers help to those who could not sign in several times. Its content says which. */
@Component({
    selector: 'core-login-exceeded-attempts',
    imports: [BASIC_PARTS],
    template: `
        <ion-icon name="fas-life-ring" aria-hidden="true" />
        <div>
            <ng-content />
            @if (canContactSupport) {
                <ion-button fill="outline" [core-action]="() => contactSupport()">{{
                    'core.contactsupport' | translate
                }}</ion-button>
            }
        </div>
    `,
    styleUrl: './exceeded-attempts.scss',
    host: { role: 'status' },
})
export class CoreLoginExceededAttemptsComponent implements OnInit {
    @Input({ required: true }) supportConfig!: CoreUserSupportConfig;
    @Input() supportSubject?: string;

    canContactSupport = false;

    /**
     * Asked here and not in the constructor, since inputs are not set before. The answer is kept:
     * a configuration that is exchanged later doesn't show or hide the button.
     */
    ngOnInit(): void {
        this.canContactSupport = this.supportConfig.canContactSupport();
    }

    /**
     * Reads both inputs at the time of the tap. The subject is optional and may be undefined.
     */
    async contactSupport(): Promise<void> {
        await CoreUserSupport.contact({ supportConfig: this.supportConfig, subject: this.supportSubject });
    }
}
