import type { StoredDraft } from '@core/classes/outbox/store-work';
import type { SqlStatement } from '@core/native/database';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CoreEditorOffline } from '../services/editor-offline';
import type { DraftField } from './draft';

/** The longest time that input stays unsaved, in milliseconds. */
const SAVE_DELAY = 500;

/**
 * All text drafts use the same page instance, so a page that is opened again can overwrite the earlier page's draft.
 */
const PAGE_INSTANCE = 'text';

/** The draft of a plain text field or of a whole form. It is restored when the user opens the form again. */
export class TextDraft implements StoredDraft {
    text = '';

    private timeout?: ReturnType<typeof setTimeout>;
    private running?: Promise<unknown>;
    private loading?: Promise<void>;
    private sending?: ListenerHandle;

    constructor(
        private readonly field: DraftField,
        private readonly siteId: string,
    ) {}

    isOf(field: DraftField): boolean {
        return String(field) === String(this.field);
    }

    /** Restores the stored draft, once. Text that the user has typed in the meantime is kept instead. */
    load(): Promise<void> {
        this.loading ??= this.read();

        return this.loading;
    }

    change(text: string): void {
        // A field also reports a change when it loses the focus.
        if (text === this.text) {
            return;
        }

        this.text = text;
        this.resume();
        if (!text) {
            // The field may be empty because its text is being sent. Deletes the draft as soon as the work is stored:
            // if the app closed before the delayed save, the draft would be restored and the text sent twice.
            this.sending ??= CoreEvents.once('work_stored', () => this.save(), this.siteId);
        }
    }

    /**
     * Saves a form's values as the draft. Pass nothing while the form is unchanged. Cheap enough for each change
     * detection.
     */
    keep(values?: object): void {
        this.change(values ? JSON.stringify(values) : '');
    }

    /** Returns the values that were passed to `keep`. */
    getValues<Values extends object>(): Partial<Values> {
        return CoreTextUtils.parseJSON<Partial<Values>>(this.text || '{}', {});
    }

    /** Deletes the draft, and sets a text that needs no draft because it is stored elsewhere. */
    replace(text: string): void {
        this.change('');
        this.save();
        this.text = text;
    }

    /** Cancels the pending save and resolves with the statement that deletes the draft. `text` is not changed. */
    async end(): Promise<SqlStatement> {
        clearTimeout(this.timeout);
        this.timeout = undefined;
        await this.running;

        return CoreEditorOffline.getDeletion(...this.field);
    }

    resume(): void {
        // Further input doesn't restart the timer, because some users type without a pause.
        this.timeout ??= setTimeout(() => this.save(), SAVE_DELAY);
    }

    /** Saves pending changes immediately. */
    save(): void {
        if (!this.timeout) {
            return;
        }

        clearTimeout(this.timeout);
        this.timeout = undefined;
        this.sending?.off();
        this.sending = undefined;
        this.running = ignoreErrors(this.store());
    }

    private async store(): Promise<void> {
        await (this.text
            ? CoreEditorOffline.saveDraft(...this.field, PAGE_INSTANCE, this.text, undefined, this.siteId)
            : CoreEditorOffline.deleteDraft(...this.field, this.siteId));
    }

    private async read(): Promise<void> {
        const draft = await ignoreErrors(CoreEditorOffline.getDraft(...this.field, this.siteId));

        this.text ||= draft?.drafttext ?? '';
    }
}
