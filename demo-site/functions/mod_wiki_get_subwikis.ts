/*
 * Lists the parts of a wiki that getParts yields for the caller, and tells for each whether the
 * caller may edit it.
 */
import { defineFunction } from '../kit/function';
import { isTeacher } from '../kit/access';
import { bool, int, list, text, warnings } from '../kit/types';
import { getParts, getWikiFor } from '../kit/wiki';

export default defineFunction({
    parameters: { wikiid: int() },
    answer: {
        subwikis: list({ id: int(), wikiid: int(), groupid: text(), userid: int(), canedit: bool() }),
        warnings: warnings(),
    },
    run({ wikiid }, call) {
        const wiki = getWikiFor(call, wikiid);

        // A part with user 0 belongs to no single person and is editable; a personal one is
        // editable for its user and for teachers of the course.
        return {
            subwikis: getParts(call, wiki).map(({ id, group, user }) => ({
                ...{ id, wikiid, userid: user },
                // As a text: sites do so.
                groupid: String(group),
                canedit: !user || user === call.user.id || isTeacher(call.site, call.user, wiki.course),
            })),
            warnings: [],
        };
    },
});
