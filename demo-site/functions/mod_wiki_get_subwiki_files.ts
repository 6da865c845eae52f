/*
 * Answers with the attachments of one part of a wiki. The wiki is resolved from its id, then the
 * part from group and user, and the part's id is the itemid that picks its files within the wiki's
 * context.
 */
import { describeFile } from '../kit/assign';
import { defineFunction } from '../kit/function';
import { file, int, list, warnings } from '../kit/types';
import { getPart, getWikiContext, getWikiFor } from '../kit/wiki';

export default defineFunction({
    parameters: { wikiid: int(), groupid: int().default(-1), userid: int().default(0) },
    answer: { files: list(file), warnings: warnings() },
    run({ wikiid, groupid, userid }, call) {
        const wiki = getWikiFor(call, wikiid);
        const { id: itemid } = getPart(call, wiki, groupid, userid);

        return {
            files: call.site.files
                .where({
                    contextid: getWikiContext(wiki),
                    component: 'mod_wiki',
                    filearea: 'attachments',
                    itemid,
                })
                .map(stored => describeFile(call, stored)),
            warnings: [],
        };
    },
});
