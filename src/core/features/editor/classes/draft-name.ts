import type { DestroyRef } from '@angular/core';
import { getFormsWithFiles } from '@core/features/fileuploader/services/fileuploader/form-files';
import { sortAndStringify } from '@core/utils/objects';
import { ignoreErrors } from '@core/utils/promises';
import { CoreEditorOffline } from '../services/editor-offline';
import type { DraftField } from './draft';

/** The open page that owns each draft, by the draft's context and name. */
const pages = new Map<string, DestroyRef>();

/**
 * Chooses the name under which a form stores its draft.
 *
 * The same form can be open in several tabs of the main menu. So that their drafts don't overwrite each other, each
 * further page gets a numbered name ("2-name"). A name that has a stored draft and no open page is preferred, so after
 * a restart the drafts are restored one at a time. That includes drafts under the form's earlier names, from before its
 * record reached the site.
 *
 * @param name Distinguishes the form from others in its context. The names of the form's fields start with it.
 * @param component The activity's component, if the form has attachments.
 */
export async function nameDraft(
    page: DestroyRef,
    [contextLevel, contextInstanceId, name, extraParams]: DraftField,
    siteId: string,
    component?: string,
): Promise<string> {
    const [earlierNames, ...fields] = await Promise.all([
        ignoreErrors(CoreEditorOffline.getEarlierNames(name, siteId), []),
        ignoreErrors(CoreEditorOffline.getFieldsWithText(contextLevel, contextInstanceId, extraParams, siteId), []),
        component ? getFormsWithFiles(component, contextInstanceId) : [],
    ]);
    const filled = fields.flat();
    const place = sortAndStringify({ siteId, contextLevel, contextInstanceId, extraParams });
    const getNumberedNames = (base: string): string[] =>
        Array.from({ length: pages.size + filled.length + 1 }, (_, index) => (index ? `${index + 1}-${base}` : base));
    const names = getNumberedNames(name);
    const own = names.find(other => pages.get(place + other) === page);
    if (own) {
        return own;
    }

    const free = [...names, ...earlierNames.flatMap(getNumberedNames)].filter(
        other => (pages.get(place + other) ?? page) === page,
    );
    const withDraft = free.find(other => filled.some(field => `${field}_`.startsWith(`${other}_`)));
    const chosen = withDraft ?? free[0];

    if (!page.destroyed) {
        pages.set(place + chosen, page);
        page.onDestroy(() => pages.delete(place + chosen));
    }

    return chosen;
}
