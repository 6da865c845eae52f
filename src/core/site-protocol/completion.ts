/** How far somebody is with an activity. */
export const COMPLETION_STATE = {
    INCOMPLETE: 0,
    COMPLETE: 1,
    COMPLETE_PASS: 2,
    COMPLETE_FAIL: 3,
} as const;

/** Who decides that an activity is complete. */
export const COMPLETION_TRACKING = {
    NONE: 0,
    /** The student ticks it off. */
    MANUAL: 1,
    /** The site works it out from what the student did. */
    AUTOMATIC: 2,
} as const;
