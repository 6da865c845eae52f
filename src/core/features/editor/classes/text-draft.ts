import type { StoredDraft } from '@core/classes/outbox/store-work';
import type { SqlStatement } from '@core/native/database';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CoreEditorOffline } from '../services/editor-offline';
import type { DraftField } from './draft';

/** How long a letter may be on the screen only, in milliseconds. */
const SAVE_DELAY = 500;

/** All fields of a place are one for their drafts: who comes back goes on writing. */
const PAGE_INSTANCE = 'text';

/** What somebody has begun to write in a plain field or a whole form. It is there again when they come back. */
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

    /** Brings back what is stored, once. What was typed meanwhile stays. */
    load(): Promise<void> {
        this.loading ??= this.read();

        return this.loading;
    }

    change(text: string): void {
        // A field that loses the focus tells of it, too.
        if (text === this.text) {
            return;
        }

        this.text = text;
        this.resume();
        if (!text) {
            // It may have been sent. Should the app end now, the draft would be there beside the work, and be sent as well.
            this.sending ??= CoreEvents.once('work_stored', () => this.save(), this.siteId);
        }
    }

    /** What a form holds, or nothing while that is as it was. Cheap enough for each redraw. */
    keep(values?: object): void {
        this.change(values ? JSON.stringify(values) : '');
    }

    /** Reads what `keep` was given. */
    getValues<Values extends object>(): Partial<Values> {
        return CoreTextUtils.parseJSON<Partial<Values>>(this.text || '{}', {});
    }

    /** Puts a text into the field that is kept elsewhere. */
    replace(text: string): void {
        this.change('');
        this.save();
        this.text = text;
    }

    /** The text stays in its form. */
    async end(): Promise<SqlStatement> {
        clearTimeout(this.timeout);
        this.timeout = undefined;
        await this.running;

        return CoreEditorOffline.getDeletion(...this.field);
    }

    resume(): void {
        // Not put off by the next letter: some people write without a pause.
        this.timeout ??= setTimeout(() => this.save(), SAVE_DELAY);
    }

    /** Stores at once what has not been stored yet. */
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
