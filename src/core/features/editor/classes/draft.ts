import { isSameContent } from '@core/classes/outbox/same-text';
import type { StoredDraft } from '@core/classes/outbox/store-work';
import type { SqlStatement } from '@core/native/database';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { CoreEditorDraftChoiceComponent } from '../components/draft-choice/draft-choice';
import type { EditorDraftRow } from '../services/database/editor';
import { CoreEditorOffline } from '../services/editor-offline';

/** How often a text is stored while somebody goes on typing, in milliseconds. */
const DRAFT_AUTOSAVE_FREQUENCY = 5000;

/** Who stops typing for that long has it stored at once. */
const PAUSE = 1000;

/** What an editor writes into an empty field. */
const EMPTY_TEXTS = ['<p></p>', '<p><br></p>', '<br>', '<p>&nbsp;</p>', '<p><br>&nbsp;</p>'];

/** Which field it is. */
export type DraftField = [
    contextLevel: string,
    contextInstanceId: number,
    elementId: string,
    extraParams: Record<string, unknown> | undefined,
];

/** Stores the text of one field while it is edited, and brings it back when the field is opened again. */
export class EditorDraft implements StoredDraft {
    /** What the page gave. Drafts are judged against it. */
    originalContent: string;
    wasRestored = false;

    /** Last text that was stored, or that the page gave. */
    private lastDraft: string;
    /** Rises when the text gets another ground: what is still being stored then says nothing about it. */
    private round = 0;
    private running?: Promise<unknown>;
    private pause?: ReturnType<typeof setTimeout>;
    private readonly timer = setInterval(() => void this.save(), DRAFT_AUTOSAVE_FREQUENCY);
    private readonly pageInstance = `app_${Date.now()}`;

    /**
     * @param getText What the form holds now.
     * @param isTyped Whether that was typed, and doesn't come from the site: before the editor was ready, or in one that this
     *     one takes the place of.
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
     * Resolves with what was typed here before, unless the field holds it already.
     *
     * @param describe For fields that don't hold HTML: turns their text into HTML, so that the user can compare two versions.
     */
    async restore(
        describe = (text: string): string => text,
    ): Promise<{ text: string; isChanged: boolean } | undefined> {
        const { field, isTyped, originalContent, pageInstance, siteId } = this;
        const ground = isTyped ? undefined : originalContent;
        const draft = await CoreEditorOffline.resumeDraft(...field, pageInstance, ground, siteId);
        if (!draft || !(await this.isWanted(draft, describe))) {
            if (isTyped) {
                // Perhaps nobody has stored it yet.
                this.start(draft?.drafttext ?? '', draft?.originalcontent ?? '');
                await this.save();
            }

            return undefined;
        }

        const text = draft.drafttext;
        this.start(text, originalContent || (draft.originalcontent ?? ''));
        this.wasRestored = true;

        return { text, isChanged: text !== this.originalContent };
    }

    /** The page has given the field another text. */
    replace(text: string): void {
        this.start(text, text);
        void this.store(text);
    }

    saveSoon(): void {
        clearTimeout(this.pause);
        this.pause = setTimeout(() => void this.save(), PAUSE);
    }

    async save(): Promise<void> {
        const { round } = this;
        const text = this.getText();
        if (text === this.lastDraft || !(await this.store(text)) || round !== this.round) {
            return;
        }

        this.lastDraft = text;
        // Whoever is writing wants to hear nothing.
        if (text === this.getText()) {
            this.onSaved();
        }
    }

    /** What is typed from now on is a new draft. */
    async end(): Promise<SqlStatement> {
        clearTimeout(this.pause);
        this.start(this.getText(), this.originalContent);
        await this.running;

        return CoreEditorOffline.getDeletion(...this.field);
    }

    resume(): void {
        void this.store(this.getText());
    }

    /** The form was sent or left. */
    async drop(): Promise<void> {
        await this.end();
        await CoreEditorOffline.deleteDraft(...this.field, this.siteId);
    }

    /** Stores what was typed last: a page that goes without a word has not sent it. */
    destroy(): void {
        clearInterval(this.timer);
        clearTimeout(this.pause);
        void this.save();
    }

    /** Until something else is typed, a draft that isn't stays and can be chosen the next time. */
    private async isWanted(
        { drafttext, originalcontent }: EditorDraftRow,
        describe: (text: string) => string,
    ): Promise<boolean> {
        const { originalContent } = this;
        if (
            !drafttext ||
            EMPTY_TEXTS.includes(drafttext) ||
            [this.getText(), originalcontent?.trim()].includes(drafttext)
        ) {
            return false;
        }

        // What was typed is also in a text that the site has refused, with other markup around it. Of one that was sent before
        // the draft was, the site may have changed the markup as well.
        return (
            !originalContent ||
            [drafttext, originalcontent ?? ''].some(text => isSameContent(text, originalContent)) ||
            (await askForDraft(describe(drafttext), describe(originalContent)))
        );
    }

    private start(text: string, originalContent: string): void {
        this.round++;
        this.lastDraft = text;
        this.originalContent = originalContent;
        this.wasRestored = false;
    }

    /** Resolves with whether the device has it. It hasn't once another page has opened the field. */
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

/** The last question. A form can have several drafts, and each question waits until the one before is answered. */
let asking: Promise<boolean | undefined> = Promise.resolve(false);

/** Shows both versions and has the user choose: the text that the draft was made of has changed since. */
async function askForDraft(draft: string, changed: string): Promise<boolean> {
    const options = { component: CoreEditorDraftChoiceComponent, componentProps: { changed, draft } };
    asking = asking.then(() => ignoreErrors(CoreDomUtils.openModal<boolean>(options)));

    return !!(await asking);
}
