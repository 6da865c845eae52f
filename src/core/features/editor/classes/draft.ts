import { isSameContent } from '@core/classes/outbox/same-text';
import type { StoredDraft } from '@core/classes/outbox/store-work';
import type { SqlStatement } from '@core/native/database';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { CoreEditorDraftChoiceComponent } from '../components/draft-choice/draft-choice';
import type { EditorDraftRow } from '../services/database/editor';
import { CoreEditorOffline } from '../services/editor-offline';

/** How often the draft is saved while the user keeps typing, in milliseconds. */
const DRAFT_AUTOSAVE_FREQUENCY = 5000;

/** The draft is also saved when the user has stopped typing for this many milliseconds. */
const TYPING_PAUSE = 1000;

/** Markup that editors produce for an empty field. */
const EMPTY_TEXTS = ['<p></p>', '<p><br></p>', '<br>', '<p>&nbsp;</p>', '<p><br>&nbsp;</p>'];

/** Identifies the field that a draft belongs to. */
export type DraftField = [
    contextLevel: string,
    contextInstanceId: number,
    elementId: string,
    extraParams: Record<string, unknown> | undefined,
];

/** Saves a field's text as a draft while it is edited, and restores the draft when the field is opened again. */
export class EditorDraft implements StoredDraft {
    /** The text that the page put into the field. A stored draft is compared with it to detect a newer version. */
    originalContent: string;
    wasRestored = false;

    /** The text that was last saved, or that the page last put into the field. */
    private lastDraft: string;
    /** Incremented by `start`, so that a save that began earlier doesn't update `lastDraft` when it finishes. */
    private generation = 0;
    private running?: Promise<unknown>;
    private pause?: ReturnType<typeof setTimeout>;
    private readonly timer = setInterval(() => void this.save(), DRAFT_AUTOSAVE_FREQUENCY);
    private readonly pageInstance = `app_${Date.now()}`;

    /**
     * @param getText Returns the field's current text.
     * @param isTyped Whether the initial text was typed by the user instead of loaded from the site: either before the
     * editor was ready, or in an earlier editor that this one replaces.
     */
    constructor(
        private readonly field: DraftField,
        private readonly siteId: string,
        private readonly getText: () => string,
        private readonly onSaved: () => void,
        private readonly isTyped = false,
    ) {
        this.originalContent = this.lastDraft = getText();
    }

    /**
     * Resolves with the stored draft and the text that it began with, unless the field already holds the draft or the user
     * declines it.
     *
     * @param describe For fields that don't hold HTML: turns their text into HTML, so that the user can compare two
     * versions.
     * @param isSame For the same fields: whether a stored text is the field's present one.
     */
    async restore(
        describe = (text: string): string => text,
        isSame = isSameContent,
    ): Promise<{ text: string; original?: string; isChanged: boolean } | undefined> {
        const { field, isTyped, originalContent, pageInstance, siteId } = this;
        const baseText = isTyped ? undefined : originalContent;
        const draft = await CoreEditorOffline.resumeDraft(...field, pageInstance, baseText, siteId);
        if (!draft || !(await this.shouldRestore(draft, describe, isSame))) {
            if (isTyped) {
                // The typed text may not have been saved yet.
                this.start(draft?.drafttext ?? '', draft?.originalcontent ?? '');
                await this.save();
            }

            return undefined;
        }

        const text = draft.drafttext;
        const original = draft.originalcontent ?? undefined;
        this.start(text, originalContent || (original ?? ''));
        this.wasRestored = true;

        return { text, original, isChanged: text !== this.originalContent };
    }

    /** Starts a new draft from a text that the page has put into the field. */
    replace(text: string): void {
        this.start(text, text);
        void this.store(text);
    }

    saveSoon(): void {
        clearTimeout(this.pause);
        this.pause = setTimeout(() => void this.save(), TYPING_PAUSE);
    }

    async save(): Promise<void> {
        const { generation } = this;
        const text = this.getText();
        if (text === this.lastDraft || !(await this.store(text)) || generation !== this.generation) {
            return;
        }

        this.lastDraft = text;
        // Shows no "saved" message if the user has typed more in the meantime.
        if (text === this.getText()) {
            this.onSaved();
        }
    }

    /** Ends the draft and resolves with the statement that deletes it. Later input starts a new draft. */
    async end(): Promise<SqlStatement> {
        clearTimeout(this.pause);
        this.start(this.getText(), this.originalContent);
        await this.running;

        return CoreEditorOffline.getDeletion(...this.field);
    }

    resume(): void {
        void this.store(this.getText());
    }

    /** Deletes the draft after the form was submitted or cancelled. */
    async drop(): Promise<void> {
        await this.end();
        await CoreEditorOffline.deleteDraft(...this.field, this.siteId);
    }

    /** Saves the latest input, in case the page closes without having submitted or cancelled its form. */
    destroy(): void {
        clearInterval(this.timer);
        clearTimeout(this.pause);
        void this.save();
    }

    /**
     * Decides whether to restore a draft, and asks the user if the original text has changed since the draft began. A
     * declined draft stays stored until the user types again, so it is offered again the next time.
     */
    private async shouldRestore(
        { drafttext, originalcontent }: EditorDraftRow,
        describe: (text: string) => string,
        isSame: (stored: string, present: string) => boolean,
    ): Promise<boolean> {
        const { originalContent } = this;
        if (
            !drafttext ||
            EMPTY_TEXTS.includes(drafttext) ||
            [this.getText(), originalcontent?.trim()].includes(drafttext)
        ) {
            return false;
        }

        // Compares content, not markup. A text that the site has refused holds the draft's words in other markup, and
        // the site may have changed the markup of the text that the draft started from.
        return (
            !originalContent ||
            [drafttext, originalcontent ?? ''].some(text => isSame(text, originalContent)) ||
            (await askForDraft(describe(drafttext), describe(originalContent)))
        );
    }

    private start(text: string, originalContent: string): void {
        this.generation++;
        this.lastDraft = text;
        this.originalContent = originalContent;
        this.wasRestored = false;
    }

    /** Resolves with whether the text was saved. Saving fails once another page has opened the same field. */
    private store(text: string): Promise<boolean> {
        const { field, pageInstance, originalContent, siteId } = this;
        const stored = CoreEditorOffline.saveDraft(...field, pageInstance, text, originalContent, siteId).then(
            () => true,
            () => false,
        );
        this.running = stored;

        return stored;
    }
}

/** The latest dialog. A form can have several drafts, and each dialog waits until the previous one has closed. */
let lastDialog: Promise<boolean | undefined> = Promise.resolve(false);

/**
 * Shows the draft and the text that has changed since the draft began. Resolves with whether the user chose the draft.
 */
async function askForDraft(draft: string, changed: string): Promise<boolean> {
    const options = { component: CoreEditorDraftChoiceComponent, componentProps: { changed, draft } };
    lastDialog = lastDialog.then(() => ignoreErrors(CoreDomUtils.openModal<boolean>(options)));

    return !!(await lastDialog);
}
