/*
 * Returns the blocks of the dashboard or of the page with the user's courses.
 */
import { blocks } from '../content/blocks';
import { blocksAnswer, describeBlocks } from '../kit/blocks';
import { defineFunction } from '../kit/function';
import { bool, int, oneOf } from '../kit/types';

export default defineFunction({
    parameters: {
        userid: int().default(0),
        returncontents: bool().default(false),
        mypage: oneOf('__default', '__courses').optional(),
    },
    answer: blocksAnswer,
    // The name of the page is the place under which its blocks are stored; without one, the
    // dashboard is meant.
    run: ({ returncontents, mypage }, call) =>
        describeBlocks(call, call.site.rows(blocks).where({ place: mypage ?? '__default' }), returncontents),
});
