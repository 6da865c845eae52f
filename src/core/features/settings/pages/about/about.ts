import { Component } from '@angular/core';
import { IonBackButton } from '@ionic/angular/ion-back-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreConstants } from '@core/constants';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreUtils } from '@core/services/utils/utils';

/** Which app this is, and what it does with personal data. */
@Component({
    selector: 'page-core-settings-about',
    imports: [
        ...[CoreFaIconDirective, TranslatePipe],
        ...[
            IonBackButton,
            IonButtons,
            IonContent,
            IonHeader,
            IonIcon,
            IonItem,
            IonLabel,
            IonList,
            IonTitle,
            IonToolbar,
        ],
    ],
    templateUrl: './about.html',
})
export class CoreSettingsAboutPage {
    protected readonly config = CoreConstants.CONFIG;

    protected openPrivacyPolicy(): void {
        void CoreUtils.openInBrowser(this.config.privacypolicy);
    }
}
