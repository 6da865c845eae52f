import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import { ignoreErrors } from '@core/utils/promises';
import type { DiscussionPlace } from './open-discussion';

/** Milliseconds without a further letter, until the text is stored. */
const SAVE_DELAY = 500;

/** What somebody has begun to write in a conversation. It is there again when they come back. */
export class AddonMessagesDraft {
    text = '';

    private timeout?: ReturnType<typeof setTimeout>;

    constructor(
        private readonly place: DiscussionPlace,
        private readonly siteId: string,
    ) {}

    async load(): Promise<void> {
        const draft = await ignoreErrors(CoreEditorOffline.getDraft(...this.getKey(), undefined, this.siteId));

        this.text ||= draft?.drafttext ?? '';
    }

    change(text: string): void {
        this.text = text;
        clearTimeout(this.timeout);
        this.timeout = setTimeout(() => this.save(), SAVE_DELAY);
    }

    /** Stores at once what has not been stored yet. */
    save(): void {
        if (!this.timeout) {
            return;
        }

        clearTimeout(this.timeout);
        this.timeout = undefined;
        void ignoreErrors(
            this.text
                ? CoreEditorOffline.saveDraft(
                      ...this.getKey(),
                      undefined,
                      'conversation',
                      this.text,
                      undefined,
                      this.siteId,
                  )
                : CoreEditorOffline.deleteDraft(...this.getKey(), undefined, this.siteId),
        );
    }

    private getKey(): [string, number, string] {
        const { conversationId, userId } = this.place;

        return conversationId ? ['user', conversationId, 'conversation'] : ['user', userId ?? 0, 'message'];
    }
}
