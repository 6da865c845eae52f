import { type AfterViewInit, Component, ElementRef, inject, Input, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { readParticipants } from '@core/features/user/classes/participants-source';
import type { UserProfileRecord } from '@core/features/user/services/types';
import { CoreUser } from '@core/features/user/services/user';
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
    imports: [
        CoreAutoFocusDirective,
        CoreLoadedComponent,
        CoreSearchBoxComponent,
        CoreUserAvatarComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './add.html',
    styleUrl: './add.scss',
})
export class AddonNotesAddComponent implements AfterViewInit, OnDestroy, OnInit {
    /** Whom it is about. Without it the user chooses. */
    @Input() userId?: number;
    @Input({ required: true }) courseId!: number;

    /** Who can read it. */
    @Input() type: NotePublishState = 'course';

    /** Who was chosen. */
    protected person?: UserProfileRecord;

    /** There is nothing to write before it is clear about whom. */
    protected draft?: TextDraft;
    protected canSearch = CoreUser.canSearchParticipantsInSite();
    protected readonly people = new CorePages<UserProfileRecord, { search: string }>(
        (page, { search }) => readParticipants(this.courseId, search, page),
        ({ id }) => id,
    );
    protected readonly loader = new CoreLoader({
        list: this.people,
        choice: { search: '' },
        errorText: 'core.user.errorloadparticipants',
    });
    protected readonly types = NOTE_PUBLISH_STATES;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        if (this.userId) {
            this.openDraft();
        }
    }

    ngAfterViewInit(): void {
        const modal = this.element.closest('ion-modal');

        if (modal) {
            modal.canDismiss = async (result?: AddNoteModalResult) => !!result || this.mayLeave();
        }
    }

    ngOnDestroy(): void {
        this.draft?.save();
    }

    protected choose(person: UserProfileRecord): void {
        this.person = person;
        this.userId = person.id;
        this.openDraft();
    }

    protected async addNote(): Promise<void> {
        const { draft, userId } = this;
        const text = draft?.text.trim();
        if (!draft || !userId || !text) {
            return;
        }

        const loading = await CoreDomUtils.showModalLoading('core.sending', true);

        try {
            const sending = AddonNotes.addNote(userId, this.courseId, this.type, text);
            // It is stored as a note now. Should the app close before the site answers, half a note would be a second one.
            draft.replace(text);
            const isOnSite = await sending;

            void CoreDomUtils.showToast(
                isOnSite ? 'addon.notes.eventnotecreated' : 'core.savedoffline',
                true,
                ToastDuration.LONG,
            );
        } catch (error) {
            draft.resume();
            draft.save();

            throw error;
        } finally {
            await loading.dismiss();
        }

        draft.change('');
        await this.closeModal({ type: this.type, sent: true });
    }

    protected async closeModal(result?: AddNoteModalResult): Promise<void> {
        await ModalController.dismiss(result);
    }

    private openDraft(): void {
        const { courseId, userId } = this;

        this.draft = new TextDraft(['course', courseId, 'note', { userId }], CoreSites.getCurrentSiteId());
        void this.draft.load();
    }

    private async mayLeave(): Promise<boolean> {
        const mayLeave =
            !this.draft?.text.trim() ||
            (await promiseWorks(CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'))));
        if (mayLeave) {
            this.draft?.change('');
        }

        return mayLeave;
    }
}
