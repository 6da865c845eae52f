import type { DestroyRef } from '@angular/core';
import { sortAndStringify } from '@core/utils/objects';
import { ignoreErrors } from '@core/utils/promises';
import { CoreEditorOffline } from '../services/editor-offline';
import type { DraftField } from './draft';

/** The pages that have a draft, by its place and name. */
const pages = new Map<string, DestroyRef>();

/**
 * Names the draft of a form. The same form can be open in another tab of the menu, and neither must write over the other: this
 * one gets a draft of its own then. After the app has ended, what was typed in each comes back one after the other.
 *
 * @param name Tells the form apart from others of its place. The names of its fields begin with it.
 */
export async function nameDraft(
    page: DestroyRef,
    [contextLevel, contextInstanceId, name, extraParams]: DraftField,
    siteId: string,
): Promise<string> {
    const typed = await ignoreErrors(
        CoreEditorOffline.getFieldsWithText(contextLevel, contextInstanceId, extraParams, siteId),
        [],
    );
    const place = sortAndStringify({ siteId, contextLevel, contextInstanceId, extraParams });
    const names = Array.from({ length: pages.size + typed.length + 1 }, (_, index) =>
        index ? `${index + 1}-${name}` : name,
    );
    const own = names.find(other => pages.get(place + other) === page);
    if (own) {
        return own;
    }

    const free = names.filter(other => !pages.has(place + other));
    const left = free.find(other => typed.some(field => `${field}_`.startsWith(`${other}_`)));
    const chosen = left ?? free[0];

    if (!page.destroyed) {
        pages.set(place + chosen, page);
        page.onDestroy(() => pages.delete(place + chosen));
    }

    return chosen;
}
