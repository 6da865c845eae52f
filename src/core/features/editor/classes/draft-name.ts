import type { DestroyRef } from '@angular/core';
import { getFormsWithFiles } from '@core/features/fileuploader/services/fileuploader/form-files';
import { sortAndStringify } from '@core/utils/objects';
import { ignoreErrors } from '@core/utils/promises';
import { CoreEditorOffline } from '../services/editor-offline';
import type { DraftField } from './draft';

/** The pages that have a draft, by its place and name. */
const pages = new Map<string, DestroyRef>();

/**
 * Names the draft of a form. The same form can be open in another tab of the menu, and neither must write over the other: this
 * one gets a draft of its own then. After the app has ended, what was typed in each comes back one after the other, and so does
 * what was typed before the site had the thing, under the name of that time.
 *
 * @param name Tells the form apart from others of its place. The names of its fields begin with it.
 * @param component Of an activity whose form takes files.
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
    const count = (one: string): string[] =>
        Array.from({ length: pages.size + filled.length + 1 }, (_, index) => (index ? `${index + 1}-${one}` : one));
    const names = count(name);
    const own = names.find(other => pages.get(place + other) === page);
    if (own) {
        return own;
    }

    const free = [...names, ...earlierNames.flatMap(count)].filter(
        other => (pages.get(place + other) ?? page) === page,
    );
    const left = free.find(other => filled.some(field => `${field}_`.startsWith(`${other}_`)));
    const chosen = left ?? free[0];

    if (!page.destroyed) {
        pages.set(place + chosen, page);
        page.onDestroy(() => pages.delete(place + chosen));
    }

    return chosen;
}
