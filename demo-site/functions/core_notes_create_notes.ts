/*
 * Stores notes about users in courses and answers with one entry per requested note, in the same
 * order. The caller's access to the course and right to manage notes are checked for each note,
 * since every entry names its own course. An unsuitable subject gives an entry with an error
 * instead of ending the call.
 */
import { NOTE_PUBLISH_STATES, REFUSED_NOTE_ID } from '../../src/core/site-protocol/notes';
import { notes } from '../content/notes';
import { getCourseFor, getRole, requireCapability } from '../kit/access';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { int, list, oneOf, text } from '../kit/types';

export default defineFunction({
    parameters: {
        notes: list({
            userid: int(),
            publishstate: oneOf(...NOTE_PUBLISH_STATES),
            courseid: int(),
            text: text(),
            format: int().default(1),
            clientnoteid: text().optional(),
        }),
    },
    answer: list({ clientnoteid: text().optional(), noteid: int(), errormessage: text().optional() }),
    run: (parameters, { site, user }) =>
        parameters.notes.map(({ userid, publishstate, courseid, text: content }) => {
            getCourseFor(site, user, courseid);
            requireCapability(site, user, 'notes:manage', courseid);

            // The subject needs both an account and a role in the course. Returning here lets the
            // remaining notes still be stored.
            const person = site.users.find(userid);
            if (!person || !getRole(site, person, courseid)) {
                return { noteid: REFUSED_NOTE_ID, errormessage: 'Invalid user' };
            }

            const { id } = site.rows(notes).add({
                user: userid,
                course: courseid,
                state: publishstate,
                content,
                author: user.id,
                created: now(),
            });

            return { noteid: id };
        }),
});
