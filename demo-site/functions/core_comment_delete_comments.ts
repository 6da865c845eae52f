/*
 * Deletes comments by id in two passes. Rows are removed only after canDeleteComment has accepted
 * every id, so one refusal keeps them all; an empty list does nothing.
 */
import { canDeleteComment, comments } from '../kit/comments';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, list } from '../kit/types';

export default defineFunction({
    parameters: { comments: list(int()) },
    answer: null,
    run({ comments: ids }, { site, user }) {
        const rows = site.rows(comments);

        for (const id of ids) {
            if (!canDeleteComment(rows.get(id), site, user)) {
                throw refusal('nopermissiontodelentry', 'You can’t delete this comment.');
            }
        }

        ids.forEach(id => rows.remove({ id }));
    },
});
