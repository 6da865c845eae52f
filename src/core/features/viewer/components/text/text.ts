import { Component, Input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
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
import { CoreDownloadFileDirective } from '@core/directives/download-file';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import type { ViewTextOptions } from '@core/services/utils/text';
import { CoreUtils } from '@core/services/utils/utils';
import { ModalController } from '@core/singletons/ionic';

/** Shows a text in full, with its files. `CoreTextUtils.viewText` opens it. */
@Component({
    selector: 'page-core-viewer-text',
    imports: [
        CoreDownloadFileDirective,
        CoreFaIconDirective,
        CoreFormatTextDirective,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonIcon,
        IonItem,
        IonLabel,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
    templateUrl: './text.html',
})
export class CoreViewerTextComponent implements ViewTextOptions {
    @Input() title = '';
    @Input() content?: string;
    @Input() component?: string;
    @Input() componentId?: string | number;
    @Input() files?: RemoteFileInfo[];
    @Input() filter?: boolean;
    @Input() contextLevel?: string;
    @Input() instanceId?: number;
    @Input() courseId?: number;
    @Input() displayCopyButton = false;

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }

    async copyText(): Promise<void> {
        await CoreUtils.copyToClipboard(this.content ?? '');
    }

    protected getIcon(file: RemoteFileInfo): string {
        return CoreMimetypeUtils.getFileIcon(file.filename ?? '');
    }
}
