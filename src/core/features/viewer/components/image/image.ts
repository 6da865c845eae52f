import { Component, Input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { ModalController } from '@core/singletons/ionic';

/** Shows a picture as large as the screen, or in its own size after a click. `CoreDomUtils.viewImage` opens it. */
@Component({
    selector: 'core-viewer-image',
    imports: [
        CoreExternalContentDirective,
        CoreFaIconDirective,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonIcon,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
    templateUrl: './image.html',
    styleUrl: './image.scss',
})
export class CoreViewerImageComponent {
    @Input() title?: string;
    @Input({ required: true }) image!: string;
    @Input() component?: string;
    @Input() componentId?: string | number;

    protected isFullSize = false;

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }
}
