import { Component, Input } from '@angular/core';
import { PAGE_PARTS } from '@core/components/parts';
import { ModalController } from '@core/singletons/ionic';
import { CoreCourseTableOfContentsComponent, type TocEntry } from './table-of-contents';

/** The panel that lists what is in something long while it is read. Closes with the id of the chosen entry. */
@Component({
    selector: 'core-course-toc-panel',
    imports: [CoreCourseTableOfContentsComponent, PAGE_PARTS],
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>
                    <h1>{{ title | translate }}</h1>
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
            <core-course-table-of-contents [entries]="entries" [selected]="selected" (choose)="closeModal($event)" />
        </ion-content>
    `,
})
export class CoreCourseTocPanelComponent {
    /** Text or language key. */
    @Input() title = 'core.course.tableofcontents';
    @Input() entries: TocEntry[] = [];

    /** The one that is being read. */
    @Input() selected?: unknown;

    async closeModal(id?: unknown): Promise<void> {
        await ModalController.dismiss(id);
    }
}
