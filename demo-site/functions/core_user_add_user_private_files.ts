/*
 * Copies the files of a draft into the caller's private files, provided they fit in the quota.
 */
import { files, getFileSize } from '../content/files';
import { getDraftFiles } from '../kit/drafts';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { getPrivateArea, getQuota, getUsedSpace } from '../kit/private-files';
import { int } from '../kit/types';

/** Unlike forms, this leaves in place what was there before. */
export default defineFunction({
    parameters: { draftid: int() },
    answer: null,
    run({ draftid }, { site, user }) {
        const drafts = getDraftFiles(site, user, draftid);
        const size = drafts.reduce((sum, file) => sum + getFileSize(file), 0);
        // Checked for the whole draft before anything is copied, so a refusal changes nothing.
        // Filling the quota exactly is allowed.
        if (getUsedSpace(site, user) + size > getQuota(site)) {
            throw refusal('userquotalimit', 'You have no space left for this file.');
        }

        const area = getPrivateArea(user);
        // The draft's id is left out of the copy, and the private area is spread last so that it
        // overrides the draft's own location. A file with the same path and name is removed first.
        for (const { id: _, ...draft } of drafts) {
            site.rows(files).remove({ ...area, filepath: draft.filepath, filename: draft.filename });
            site.files.add({ ...draft, ...area });
        }
    },
});
