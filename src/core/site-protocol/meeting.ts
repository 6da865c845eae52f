/** What a link to a recorded meeting leads to, as the site marks it. */
export const MEETING_PLAYBACK_TYPES = {
    NOTES: 'notes',
    PODCAST: 'podcast',
    PRESENTATION: 'presentation',
    SCREENSHARE: 'screenshare',
    STATISTICS: 'statistics',
    VIDEO: 'video',
} as const;

/** Parts of a meeting's page that a teacher can switch off. */
export const MEETING_FEATURES = { ROOM: 'showroom', RECORDINGS: 'showrecordings' } as const;

/** How a meeting is going. */
export interface MeetingState {
    statusrunning: boolean;
    statusopen: boolean;
    statusclosed: boolean;

    /** What the site says about it. */
    statusmessage: string;

    /** Whether the user can go in now. */
    canjoin: boolean;
    ismoderator: boolean;

    /** The most users that it admits. 0 means any number. */
    userlimit: number;

    /** Seconds. Missing where the teacher has set no limits. */
    openingtime?: number;
    closingtime?: number;

    /** Milliseconds. */
    startedat?: number;
    participantcount?: number;
    moderatorcount?: number;
}
