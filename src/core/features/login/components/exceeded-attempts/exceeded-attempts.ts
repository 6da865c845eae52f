import { Component, Input, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreUserSupportConfig } from '@core/classes/support/support-config';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreUserSupport } from '@core/features/user/services/support';

/** Offers help to those who could not sign in several times. Its content says which. */
@Component({
    selector: 'core-login-exceeded-attempts',
    imports: [CoreFaIconDirective, IonButton, IonIcon, TranslatePipe],
    template: `
        <ion-icon name="fas-life-ring" aria-hidden="true" />
        <div>
            <ng-content />
            @if (canContactSupport) {
                <ion-button fill="outline" (click)="contactSupport()">{{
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

    ngOnInit(): void {
        this.canContactSupport = this.supportConfig.canContactSupport();
    }

    async contactSupport(): Promise<void> {
        await CoreUserSupport.contact({ supportConfig: this.supportConfig, subject: this.supportSubject });
    }
}
