import { NgTemplateOutlet } from '@angular/common';
import {
    Component,
    type ElementRef,
    EventEmitter,
    Input,
    type OnChanges,
    type OnInit,
    Output,
    type SimpleChanges,
    ViewChild,
} from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { mergeForm } from '@core/classes/outbox/form-changes';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import type { DraftField } from '@core/features/editor/classes/draft';
import { sendForm } from '@core/features/editor/classes/send-form';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreAttachmentsComponent } from '@core/features/fileuploader/components/attachments/attachments';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import type { FileItem } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreForms } from '@core/singletons/forms';
import { FORUM_COMPONENT } from '../../component';
import type { ForumRecord } from '../../services/types';

/** By the names of the fields. */
export type PostChoices = Partial<Record<string, boolean | number>>;

/** What somebody is writing. The form changes it in place. */
export interface PostDraft {
    subject: string;

    /** The subject that the form began with, also before the app was closed. */
    knownSubject?: string;

    /** HTML. */
    message: string | null;
    files: FileItem[];
    isPrivate?: boolean;
}

export function hasChanged(draft: PostDraft, original: PostDraft): boolean {
    return (
        draft.subject !== original.subject ||
        (draft.message ?? '') !== (original.message ?? '') ||
        !!draft.isPrivate !== !!original.isPrivate ||
        CoreFileUploader.areFileListDifferent(draft.files, original.files)
    );
}

/** What is kept beside the text. */
interface StoredRest {
    subject: string;
    knownSubject?: string;
    choices?: PostChoices;
}

/** Subject, text and files of a post. Further choices go inside. Who opens it deletes temporary files in the end. */
@Component({
    selector: 'addon-mod-forum-post-form',
    imports: [
        BASIC_PARTS,
        CoreAttachmentsComponent,
        CoreAutoFocusDirective,
        CoreEditorRichTextEditorComponent,
        FORM_PARTS,
        FormsModule,
        NgTemplateOutlet,
    ],
    templateUrl: './post-form.html',
    styleUrl: './post-form.scss',
})
export class AddonModForumPostFormComponent implements OnChanges, OnInit {
    @Input({ required: true }) draft!: PostDraft;
    @Input({ required: true }) forum!: ForumRecord;

    /** Tells the drafts of the editor apart, which come back after the app was closed. */
    @Input({ required: true }) editorId!: string;

    @Input() canAttach = true;

    /** Whether it has been opened inside of a page, where it can be closed again. People begin with the text then. */
    @Input() canCancel = true;

    /** What the user has chosen inside of the form. It is kept with the words, or a private reply would come back as a public one. */
    @Input() choices: PostChoices = {};

    /** Whether the choices and files are shown. Without it, they can't be folded away. */
    @Input() isAdvanced?: boolean;

    /** Language key of the button. */
    @Input() sendLabel = 'core.send';

    /** Sends it, and resolves with whether the site has it. */
    @Input({ required: true }) send!: () => Promise<boolean>;

    /** It was sent, or is stored: the form can go. Tells whether the site has it. */
    @Output() readonly sent = new EventEmitter<boolean>();
    @Output() readonly cancelled = new EventEmitter<void>();

    /** The user comes back after the app was closed. */
    @Output() readonly choicesRestored = new EventEmitter<PostChoices>();

    @ViewChild('form') protected form?: ElementRef<HTMLFormElement>;
    @ViewChild('details') private details?: ElementRef<HTMLDetailsElement>;

    protected readonly component = FORUM_COMPONENT;
    protected readonly message = new FormControl<string | null>(null);

    /** The editor keeps the text, and this the rest, for who comes back after the app was closed. */
    private rest?: TextDraft;

    ngOnInit(): void {
        void this.restore(['module', this.forum.cmid, `${this.editorId}_subject`, undefined]);
    }

    ngOnChanges({ draft, choices }: SimpleChanges): void {
        if (choices && !choices.firstChange) {
            this.keep();
        }
        if (draft) {
            this.draft.knownSubject ??= this.draft.subject;
            this.message.setValue(this.draft.message);
        }
    }

    /** Forgets what the editor has kept. For who leaves without sending. */
    forget(): void {
        CoreForms.triggerFormCancelledEvent(this.form, CoreSites.getCurrentSiteId());
        this.rest?.replace('');
    }

    protected changeSubject(subject: string): void {
        this.draft.subject = subject;
        this.keep();
    }

    /** Its text alone could come back with another subject, and for all instead of a group. */
    protected changeMessage(message: string | null): void {
        this.draft.message = message;
        this.keep();
    }

    protected changeFiles(files: FileItem[]): void {
        this.draft.files = files;
        // Files of a draft come back by themselves, and are not to be overlooked.
        if (this.details) {
            this.details.nativeElement.open = true;
        }
    }

    protected readonly cancel = async (): Promise<void> => this.cancelled.emit();

    protected async submit(): Promise<void> {
        const { subject, message } = this.draft;

        if (!subject.trim() || !message) {
            await CoreDomUtils.showErrorModal(
                subject.trim() ? 'addon.mod_forum.erroremptymessage' : 'addon.mod_forum.erroremptysubject',
                true,
            );

            return;
        }

        await CoreDomUtils.whileLoading(async () => {
            const isOnSite = await sendForm(this.form, this.rest, CoreSites.getCurrentSiteId(), this.send);
            // The editor forgets its draft.
            CoreForms.triggerFormSubmittedEvent(this.form, isOnSite, CoreSites.getCurrentSiteId());
            this.rest?.replace('');
            this.sent.emit(isOnSite);
        }, 'core.sending');
    }

    private keep(): void {
        const { subject, knownSubject } = this.draft;

        this.rest?.change(JSON.stringify({ subject, knownSubject, choices: this.choices }));
    }

    private async restore(field: DraftField): Promise<void> {
        const { draft } = this;
        const shown = draft.subject;
        const rest = new TextDraft(field, CoreSites.getCurrentSiteId());

        await rest.load();
        this.rest = rest;
        const isTyped = draft.subject !== shown;
        if (rest.text) {
            // Earlier versions have kept the subject alone.
            const { subject, knownSubject, choices } = CoreTextUtils.parseJSON<StoredRest>(
                rest.text.startsWith('{') ? rest.text : '',
                { subject: rest.text },
            );

            if (subject && !isTyped) {
                const { merged, began } = mergeForm({
                    began: { subject: knownSubject },
                    own: { subject },
                    onSite: { subject: shown },
                });
                draft.subject = merged.subject;
                draft.knownSubject = began.subject ?? shown;
            }
            if (choices) {
                this.choicesRestored.emit(choices);
            }
        }
        if (isTyped) {
            this.keep();
        }
    }
}
