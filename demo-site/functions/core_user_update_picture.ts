/*
 * Replaces or deletes the caller's profile picture and answers with the address of the picture
 * that then applies.
 */
import { contextId } from '../kit/contexts';
import { saveDraftFiles } from '../kit/drafts';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { getPictureUrl } from '../kit/people';
import { bool, int, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { draftitemid: int(), delete: bool().default(false), userid: int().default(0) },
    answer: { success: bool(), profileimageurl: text().optional(), warnings: warnings() },
    run({ draftitemid, userid, delete: isDeleted }, { site, user }) {
        if (userid && userid !== user.id) {
            throw noPermission('Change the pictures of others');
        }

        const icon = { contextid: contextId('user', user.id), component: 'user', filearea: 'icon' };
        // A deletion passes 0 instead of the draft id, so a draft sent along with it is ignored.
        const [picture] = saveDraftFiles(site, user, isDeleted ? 0 : draftitemid, icon);

        // A deletion succeeds without a saved file; otherwise an empty result means that there was
        // no picture to use.
        return picture || isDeleted
            ? { success: true, profileimageurl: getPictureUrl(site, user), warnings: [] }
            : { success: false, warnings: [] };
    },
});
