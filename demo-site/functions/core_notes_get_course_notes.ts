/*
 * Answers with the notes of a course in three lists, one for each publish state. Access to the
 * course is checked once, then the same helper runs for every state, so the lists differ only in
 * which notes they hold. The optional user id goes to the lookup unchanged.
 */
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import type { NotePublishState } from '../../src/core/site-protocol/notes';
import { getNotes } from '../content/notes';
import { getCourseFor } from '../kit/access';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

const noteRecord = {
    id: int(),
    courseid: int(),
    userid: int(),
    content: text(),
    format: int(),
    created: int(),
    lastmodified: int(),
    usermodified: int(),
    publishstate: text(),
};

export default defineFunction({
    parameters: { courseid: int(), userid: int().default(0) },
    answer: {
        sitenotes: list(noteRecord).optional(),
        coursenotes: list(noteRecord).optional(),
        personalnotes: list(noteRecord).optional(),
        canmanagesystemnotes: int().optional(),
        warnings: warnings(),
    },
    run({ courseid, userid }, call) {
        getCourseFor(call.site, call.user, courseid);

        // Turns the notes of one state into records. The content has been through call.html, which
        // is why the format is given as HTML. Creation time and author also fill the fields for
        // the last change.
        const describe = (state: NotePublishState) =>
            getNotes(call, courseid, state, userid).map(({ id, course, user, content, created, author }) => ({
                id,
                courseid: course,
                userid: user,
                content: call.html(content),
                format: CoreTextFormat.FORMAT_HTML,
                created,
                lastmodified: created,
                usermodified: author,
                publishstate: state,
            }));

        return {
            sitenotes: describe('site'),
            coursenotes: describe('course'),
            personalnotes: describe('personal'),
            warnings: [],
        };
    },
});
