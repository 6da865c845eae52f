/*
 * Returns the blocks of a course as the current user gets them.
 */
import { blocks } from '../content/blocks';
import { getCourseFor } from '../kit/access';
import { blocksAnswer, describeBlocks } from '../kit/blocks';
import { defineFunction } from '../kit/function';
import { bool, int } from '../kit/types';

export default defineFunction({
    parameters: { courseid: int(), returncontents: bool().default(false) },
    answer: blocksAnswer,
    run({ courseid, returncontents }, call) {
        // The course is fetched for this user before any block is read. Its id serves as the place
        // under which its blocks are stored.
        const { id } = getCourseFor(call.site, call.user, courseid);

        return describeBlocks(call, call.site.rows(blocks).where({ place: id }), returncontents);
    },
});
