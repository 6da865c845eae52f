/** Who may read a note: its author, the teachers of the course, or those of all courses. */
export const NOTE_PUBLISH_STATES = ['personal', 'course', 'site'] as const;

export type NotePublishState = (typeof NOTE_PUBLISH_STATES)[number];

/** In place of the id of a note that the site has refused. */
export const REFUSED_NOTE_ID = -1;
