import { type AfterViewInit, Component, ElementRef, inject, Input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { ModalController } from '@core/singletons/ionic';
import { Translate } from '@core/singletons/translate';
import { NOTE_PUBLISH_STATES } from '@core/site-protocol/notes';
import { promiseWorks } from '@core/utils/promises';
import { AddonNotes } from '../../services/notes';
import type { NotePublishState } from '../../services/types';

export interface AddNoteModalResult {
    type: NotePublishState;

    /** The note is on the site, or waits on the device. */
    sent: boolean;
}

/** The window in which a note about somebody is written. */
@Component({
    selector: 'addon-notes-add',
    imports: [CoreAutoFocusDirective, FORM_PARTS, FormsModule, LIST_PARTS, PAGE_PARTS],
    templateUrl: './add.html',
    styleUrl: './add.scss',
})
export class AddonNotesAddComponent implements AfterViewInit {
    @Input({ required: true }) userId!: number;
    @Input({ required: true }) courseId!: number;

    /** Who can read it. */
    @Input() type: NotePublishState = 'course';

    protected text = '';
    protected readonly types = NOTE_PUBLISH_STATES;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngAfterViewInit(): void {
        const modal = this.element.closest('ion-modal');

        if (modal) {
            modal.canDismiss = async (result?: AddNoteModalResult) => !!result || this.mayLeave();
        }
    }

    protected async addNote(): Promise<void> {
        const text = this.text.trim();
        if (!text) {
            return;
        }

        const loading = await CoreDomUtils.showModalLoading('core.sending', true);

        try {
            const isOnSite = await AddonNotes.addNote(this.userId, this.courseId, this.type, text);

            void CoreDomUtils.showToast(
                isOnSite ? 'addon.notes.eventnotecreated' : 'core.savedoffline',
                true,
                ToastDuration.LONG,
            );
        } finally {
            await loading.dismiss();
        }

        await this.closeModal({ type: this.type, sent: true });
    }

    protected async closeModal(result?: AddNoteModalResult): Promise<void> {
        await ModalController.dismiss(result);
    }

    private async mayLeave(): Promise<boolean> {
        return !this.text.trim() || promiseWorks(CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit')));
    }
}
