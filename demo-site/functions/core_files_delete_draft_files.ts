/*
 * Removes the named files from one of the caller's draft areas and answers the folders they were
 * in.
 */
import { files } from '../content/files';
import { getDraftFiles } from '../kit/drafts';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { draftitemid: int(), files: list({ filepath: text(), filename: text() }) },
    answer: { parentpaths: list(text()), warnings: warnings() },
    run({ draftitemid, files: places }, { site, user }) {
        for (const { filepath, filename } of places) {
            // An empty path means the root folder. A file that isn't in the draft area is skipped
            // without a warning.
            const file = getDraftFiles(site, user, draftitemid).find(
                draft => draft.filepath === (filepath || '/') && draft.filename === filename,
            );

            if (file) {
                site.rows(files).remove({ id: file.id });
            }
        }

        // Each folder is given once, also when nothing was removed from it.
        return { parentpaths: [...new Set(places.map(({ filepath }) => filepath || '/'))], warnings: [] };
    },
});
