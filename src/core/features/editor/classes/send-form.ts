import type { ElementRef } from '@angular/core';
import { sendWithDrafts, type StoredDraft } from '@core/classes/outbox/store-work';
import { CoreEvents } from '@core/singletons/events';

/**
 * Sends a form whose work is stored first. From then on the device has no draft of it, unless the site refuses it: whoever
 * found both would send it twice.
 *
 * @param draft Of the whole form. Editors have their own.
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
