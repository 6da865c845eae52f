import { type AfterViewInit, Component, ElementRef, inject, Input, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CoreSites } from '@core/services/sites';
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
export class AddonNotesAddComponent implements AfterViewInit, OnDestroy, OnInit {
    @Input({ required: true }) userId!: number;
    @Input({ required: true }) courseId!: number;

    /** Who can read it. */
    @Input() type: NotePublishState = 'course';

    protected draft!: TextDraft;
    protected readonly types = NOTE_PUBLISH_STATES;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        this.draft = new TextDraft(
            ['course', this.courseId, 'note', { userId: this.userId }],
            CoreSites.getCurrentSiteId(),
        );
        void this.draft.load();
    }

    ngAfterViewInit(): void {
        const modal = this.element.closest('ion-modal');

        if (modal) {
            modal.canDismiss = async (result?: AddNoteModalResult) => !!result || this.mayLeave();
        }
    }

    ngOnDestroy(): void {
        this.draft.save();
    }

    protected async addNote(): Promise<void> {
        const text = this.draft.text.trim();
        if (!text) {
            return;
        }

        const loading = await CoreDomUtils.showModalLoading('core.sending', true);

        try {
            const sending = AddonNotes.addNote(this.userId, this.courseId, this.type, text);
            // It is stored as a note now. Should the app close before the site answers, half a note would be a second one.
            this.draft.replace(text);
            const isOnSite = await sending;

            void CoreDomUtils.showToast(
                isOnSite ? 'addon.notes.eventnotecreated' : 'core.savedoffline',
                true,
                ToastDuration.LONG,
            );
        } catch (error) {
            this.draft.change(text);

            throw error;
        } finally {
            await loading.dismiss();
        }

        this.draft.change('');
        await this.closeModal({ type: this.type, sent: true });
    }

    protected async closeModal(result?: AddNoteModalResult): Promise<void> {
        await ModalController.dismiss(result);
    }

    private async mayLeave(): Promise<boolean> {
        const mayLeave =
            !this.draft.text.trim() ||
            (await promiseWorks(CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'))));
        if (mayLeave) {
            this.draft.change('');
        }

        return mayLeave;
    }
}
