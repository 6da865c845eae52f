/*
 * Keeps notes about users and hands out those that a caller may read. The rows come from a builder
 * that yields four notes for the college catalogue and none otherwise. Reading goes through
 * getNotes, which asks for the capability in the course before it selects, filters and sorts the
 * rows.
 */
import type { NotePublishState } from '../../src/core/site-protocol/notes';
import { requireCapability, defineCapabilities } from '../kit/access';
import type { Call } from '../kit/call';
import { daysAgo } from '../kit/clock';
import { defineTable } from '../kit/table';
import { COURSES } from './courses';
import { STUDENT_ID, TEACHER_ID } from './people';

/** A note about somebody in a course. */
export interface Note {
    id: number;
    /** Whom it is about. */
    user: number;
    course: number;
    state: NotePublishState;
    content: string;
    author: number;
    created: number;
}

defineCapabilities({ 'notes:manage': ['editingteacher'], 'notes:view': ['editingteacher'] });

export const notes = defineTable<Note>('post', ({ settings }) =>
    settings.catalogue === 'college'
        ? [
              note(1, STUDENT_ID, 'course', '<p>Knows her ducks. Could lead a group on the <b>field day</b>.</p>', 9),
              note(2, 6, 'course', 'Has no boots yet &amp; asks for a lift to the marsh.', 4),
              note(3, STUDENT_ID, 'personal', 'Ask about the report: late because of the trains?', 2),
              note(4, 4, 'site', 'Prefers to be written to rather than called.', 30),
          ]
        : [],
);

function note(id: number, user: number, state: NotePublishState, content: string, days: number): Note {
    return { id, user, course: COURSES.wetlands, state, content, author: TEACHER_ID, created: daysAgo(days) };
}

/** The notes that the caller may read in a course. */
export function getNotes({ site, user }: Call, courseId: number, state: NotePublishState, userId = 0): Note[] {
    requireCapability(site, user, 'notes:view', courseId);

    // Site notes are looked up without the course, and a userId of 0 adds no condition, since
    // spreading false or 0 adds no keys. Personal notes are left to their author. The newest come
    // first, and equal times fall back to the higher id: of course notes 1 and 2, note 2 leads,
    // being 4 days old against 9.
    return site
        .rows(notes)
        .where({ state, ...(state !== 'site' && { course: courseId }), ...(userId && { user: userId }) })
        .filter(({ author }) => state !== 'personal' || author === user.id)
        .sort((a, b) => b.created - a.created || b.id - a.id);
}
