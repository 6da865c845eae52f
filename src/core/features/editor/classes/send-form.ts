import type { ElementRef } from '@angular/core';
import { sendWithDrafts, type StoredDraft } from '@core/classes/outbox/store-work';
import { CoreEvents } from '@core/singletons/events';

/**
 * Sends a form through an outbox. The form's drafts are deleted when the work is stored, and saved again if the site
 * refuses it. A user who found both the draft and the stored work would send the text twice.
 *
 * @param draft The draft of the whole form. Editors in the form add their own drafts.
 */
export function sendForm<Result>(
    form: ElementRef<HTMLElement> | undefined,
    draft: StoredDraft | undefined,
    siteId: string,
    send: () => Promise<Result>,
): Promise<Result> {
    const drafts = draft ? [draft] : [];
    if (form) {
        CoreEvents.trigger('form_sending', { form: form.nativeElement, drafts }, siteId);
    }

    return sendWithDrafts(siteId, drafts, send);
}
