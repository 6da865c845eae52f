import type { NotePublishState } from '@core/site-protocol/notes';

export type { NotePublishState };

/** A note about somebody in a course. */
export interface NoteRecord {
    /** Notes that wait on the device have none. */
    id?: number;

    /** Whom it is about. */
    userid: number;
    courseid: number;

    /** HTML; of a note that waits, the text as the user has typed it. */
    content: string;

    /** Seconds. */
    created: number;

    /** Who has changed it last. */
    usermodified?: number;

    /** It waits to be sent. */
    offline?: boolean;

    /** The site still has it, though the user has deleted it. */
    deleted?: boolean;
    userfullname?: string;
    userprofileimageurl?: string;
}

export type CourseNotesAnswer = { [S in NotePublishState as `${S}notes`]?: NoteRecord[] };

/** A note as it is sent. */
export interface NewNoteEntry {
    userid: number;
    publishstate: NotePublishState;
    courseid: number;

    /** HTML. */
    text: string;
    format: number;
}

export interface NotesAutoSyncedData {
    courseId: number;
    warnings: string[];
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        addon_notes_autom_synced: NotesAutoSyncedData & { siteId: string };
    }
}
