/*
 * Lets a user write a note about one person in a course and hands it to the notes service. Once
 * the person is known, from the input or by a choice in the searchable list, a draft for that
 * course and person is opened and fills in the text and the readers. Sending goes through that
 * draft and ends with a result for the opener. The same result tells the modal that it may close
 * without asking.
 */
import { type AfterViewInit, Component, ElementRef, inject, Input, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { sendForm } from '@core/features/editor/classes/send-form';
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

interface NoteDraft {
    text: string;
    type: NotePublishState;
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

    protected text = '';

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
    /**
     * Read once when the window is created, so that the draft and the sending stay with this site
     * even if another becomes the current one.
     */
    private readonly siteId = CoreSites.getCurrentSiteId();

    ngOnInit(): void {
        if (this.userId) {
            this.openDraft();
        }
    }

    ngAfterViewInit(): void {
        const modal = this.element.closest('ion-modal');

        if (modal) {
            // A result comes only after `addNote` has finished, so the window closes at once. Any
            // dismissal without one, such as a swipe or `closeModal()` with no argument, has to
            // pass `mayLeave`.
            modal.canDismiss = async (result?: AddNoteModalResult) => !!result || this.mayLeave();
        }
    }

    ngOnDestroy(): void {
        this.draft?.save();
    }

    protected choose(person: UserProfileRecord): void {
        this.person = person;
        // Has to be set before `openDraft`, which builds the key of the draft from it.
        this.userId = person.id;
        this.openDraft();
    }

    /** Who can read it is kept with the words, or a personal note would come back as one for all teachers. */
    protected keepDraft(): void {
        const { text, type } = this;

        // A text of spaces alone counts as nothing to keep. Otherwise the words are kept
        // untrimmed, just as they stand in the field.
        this.draft?.keep(text.trim() ? { text, type } : undefined);
    }

    protected async addNote(): Promise<void> {
        const { courseId, draft, siteId, type, userId } = this;
        const text = this.text.trim();
        // Without a person there is no draft, and a text of spaces is empty after trimming. In
        // these cases nothing is sent and the window stays open.
        if (!draft || !userId || !text) {
            return;
        }

        await CoreDomUtils.whileLoading(async () => {
            // Resolves with true when the site has the note and with false when it waits on the
            // device, which picks the message below. If it rejects, the error leaves `addNote`
            // here: the draft is not emptied and the window stays open with the words.
            const isOnSite = await sendForm(undefined, draft, siteId, () =>
                AddonNotes.addNote(userId, courseId, type, text, siteId),
            );

            void CoreDomUtils.showToast(
                isOnSite ? 'addon.notes.eventnotecreated' : 'core.datastoredoffline',
                true,
                ToastDuration.LONG,
            );
        }, 'core.sending');

        // Comes after the sending has succeeded, and before closing, because `ngOnDestroy` saves
        // the draft once more and the sent words should not be offered again.
        draft.replace('');
        await this.closeModal({ type, sent: true });
    }

    protected async closeModal(result?: AddNoteModalResult): Promise<void> {
        await ModalController.dismiss(result);
    }

    private openDraft(): void {
        // Course 7 and user 4 give the key `['course', 7, 'note', { userId: 4 }]`, so a note begun
        // about one person does not turn up in the window about another.
        this.draft = new TextDraft(['course', this.courseId, 'note', { userId: this.userId }], this.siteId);
        void this.restore(this.draft);
    }

    private async restore(draft: TextDraft): Promise<void> {
        await draft.load();
        // The user can type while the draft is being loaded. Those newer words win over the kept
        // ones.
        if (this.text) {
            return;
        }

        // Earlier versions have kept the words alone.
        const { text, type } = draft.text.startsWith('{') ? draft.getValues<NoteDraft>() : { text: draft.text };
        // A draft `{"text":"Hi","type":"personal"}` sets both fields. A plain `Hi`, or an empty
        // draft, has no type, so the readers that the opener has passed in stay.
        this.text = text ?? '';
        this.type = type ?? this.type;
    }

    private async mayLeave(): Promise<boolean> {
        const mayLeave =
            !this.text.trim() ||
            (await promiseWorks(CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'))));
        if (mayLeave) {
            // Whoever agrees to leave gives up the words, so the draft is emptied and the next
            // window starts blank. After a refusal of the question it stays as it is.
            this.draft?.change('');
        }

        return mayLeave;
    }
}
