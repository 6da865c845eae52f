import { files, type StoredFile } from '../content/files';
import type { User } from '../content/people';
import type { Site } from '../site';
import { contextId } from './contexts';
import { defineTable } from './table';

/** Draft numbers look like the site's: far from any other id. */
const FIRST_DRAFT = 700_000_000;

const drafts = defineTable('drafts');

/** Bytes that a file may have at most. Tests change it with the setting "maxbytes". */
export function getUploadLimit(site: Site): number {
    return Number(site.config.maxbytes ?? 20 * 1024 * 1024);
}

/** The number of a new, empty draft area. */
export function createDraftId(site: Site): number {
    return FIRST_DRAFT + site.rows(drafts).add({}).id;
}

/** The files that a user has uploaded into a draft area. */
export function getDraftFiles(site: Site, user: User, draftId: number): StoredFile[] {
    return site.files.where({
        contextid: contextId('user', user.id),
        component: 'user',
        filearea: 'draft',
        itemid: draftId,
    });
}

/** Puts copies of draft files in the place of what an area holds, as saving a form does. */
export function saveDraftFiles(
    site: Site,
    user: User,
    draftId: number,
    area: Pick<StoredFile, 'contextid' | 'component' | 'filearea' | 'itemid'>,
): StoredFile[] {
    const drafts = getDraftFiles(site, user, draftId);
    site.rows(files).remove(area);

    return drafts.map(({ id: _, ...draft }) => site.files.add({ ...draft, ...area }));
}

/** Makes a draft area that holds copies of an area's files, for a form that changes them. */
export function createDraft(
    site: Site,
    user: User,
    area: Pick<StoredFile, 'contextid' | 'component' | 'filearea' | 'itemid'>,
): number {
    const draft = {
        contextid: contextId('user', user.id),
        component: 'user',
        filearea: 'draft',
        itemid: createDraftId(site),
    };

    for (const { id: _, ...file } of site.files.where(area)) {
        site.files.add({ ...file, ...draft });
    }

    return draft.itemid;
}
