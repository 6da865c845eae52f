import type { DestroyRef } from '@angular/core';
import type { DraftField } from './draft';
import { nameDraft } from './draft-name';
import { TextDraft } from './text-draft';

/**
 * The draft of a form's plain fields. The editors and attachments in the form save drafts of their own, under names that
 * start with `name`.
 */
export class FieldsDraft extends TextDraft {
    private isDropped = false;

    private constructor(
        readonly name: string,
        [contextLevel, contextInstanceId, , extraParams]: DraftField,
        siteId: string,
    ) {
        super([contextLevel, contextInstanceId, `${name}_form`, extraParams], siteId);
    }

    /** Restores the draft of a form. The last changes are saved when the form's page closes. See `nameDraft`. */
    static async open(page: DestroyRef, form: DraftField, siteId: string, component?: string): Promise<FieldsDraft> {
        const draft = new FieldsDraft(await nameDraft(page, form, siteId, component), form, siteId);
        await draft.load();
        if (!page.destroyed) {
            page.onDestroy(() => draft.save());
        }

        return draft;
    }

    override change(text: string): void {
        if (!this.isDropped) {
            super.change(text);
        }
    }

    /** Deletes the draft of a form that was submitted. Its fields may still report a change when they lose the focus. */
    drop(): void {
        this.replace('');
        this.isDropped = true;
    }
}
