import { Component, Input } from '@angular/core';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { PAGE_PARTS } from '@core/components/parts';
import { ModalController } from '@core/singletons/ionic';
import type { ScormTocEntry } from '../../services/types';
import { AddonModScormScosComponent } from './scos';

/** The panel with the parts of the package that is open. Closes with the chosen one. */
@Component({
    selector: 'addon-mod-scorm-toc',
    imports: [AddonModScormScosComponent, CoreNoticeComponent, PAGE_PARTS],
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>
                    <h1>{{ 'core.course.tableofcontents' | translate }}</h1>
                </ion-title>
                <ion-buttons slot="end">
                    <ion-button
                        fill="clear"
                        [attr.aria-label]="'core.close' | translate"
                        [core-action]="() => closeModal()"
                    >
                        <ion-icon slot="icon-only" name="fas-xmark" aria-hidden="true" />
                    </ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            @if (attemptToContinue; as number) {
                <core-notice>{{ 'addon.mod_scorm.dataattemptshown' | translate: { number } }}</core-notice>
            }
            <addon-mod-scorm-scos [toc]="toc" [selected]="selected" (choose)="closeModal($event)" />
        </ion-content>
    `,
})
export class AddonModScormTocComponent {
    @Input() toc: ScormTocEntry[] = [];

    /** The id of the part that is open. */
    @Input() selected?: number;

    /** The number of the attempt, if it isn't the user's last one. */
    @Input() attemptToContinue?: number;

    async closeModal(sco?: ScormTocEntry): Promise<void> {
        await ModalController.dismiss(sco);
    }
}
