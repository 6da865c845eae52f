/*
 * Adds comments in two passes: the first checks the whole list, the second stores and describes
 * each one. A refusal therefore leaves nothing half saved.
 */
import { fullName } from '../content/people';
import { now } from '../kit/clock';
import { commentItem, comments, getCommentArea } from '../kit/comments';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { getPictureUrl } from '../kit/people';
import { bool, int, list, text } from '../kit/types';

/** So that a refusal can be tried. */
const LONGEST_COMMENT = 3000;

export default defineFunction({
    parameters: { comments: list({ ...commentItem, content: text() }) },
    answer: list({
        id: int(),
        content: text(),
        format: int(),
        timecreated: int(),
        userid: int(),
        fullname: text(),
        profileimageurl: text(),
        delete: bool(),
    }),
    run({ comments: added }, call) {
        const { site, user } = call;

        for (const comment of added) {
            const area = getCommentArea(comment);
            // The returned course is not needed; the call stands here so that a throw from it
            // comes before the posting checks.
            area.getCourse(comment, site, user);

            // An area that defines no canPost accepts comments from whoever got past getCourse.
            if (!(area.canPost?.(comment, site, user) ?? true)) {
                throw refusal('nopermissiontocomment', 'You can’t write comments here.');
            }
            // A length of exactly 3000 still passes.
            if (comment.content.length > LONGEST_COMMENT) {
                throw refusal('commenttoolong', 'This comment is too long.');
            }
        }

        return added.map(comment => {
            // The row keeps the content as sent, and call.html is applied only to the answer.
            const { id, content, timecreated } = site
                .rows(comments)
                .add({ ...comment, user: user.id, timecreated: now() });

            return {
                id,
                content: call.html(content),
                format: 1,
                timecreated,
                userid: user.id,
                fullname: fullName(user),
                profileimageurl: getPictureUrl(site, user),
                delete: true,
            };
        });
    },
});
