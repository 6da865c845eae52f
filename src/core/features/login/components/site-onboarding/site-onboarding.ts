import { Component, type OnDestroy } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreConfig } from '@core/services/config';
import { ModalController } from '@core/singletons/ionic';
import { CoreLoginHelperProvider } from '../../services/login-helper';

/** Tells new users in one look what the app does for them. Shown until it has been closed once. */
@Component({
    selector: 'core-login-site-onboarding',
    imports: [CoreFaIconDirective, IonButton, IonContent, IonFooter, IonIcon, TranslatePipe],
    templateUrl: './site-onboarding.html',
    styleUrl: './site-onboarding.scss',
})
export class CoreLoginSiteOnboardingComponent implements OnDestroy {
    ngOnDestroy(): void {
        void CoreConfig.set(CoreLoginHelperProvider.ONBOARDING_DONE, 1);
    }

    async close(): Promise<void> {
        await ModalController.dismiss();
    }
}
