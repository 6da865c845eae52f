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

/** What a course can ask for before it counts as complete. */
export const COURSE_COMPLETION_CRITERIA = {
    /** The student says so. */
    SELF: 1,
    DATE: 2,
    UNENROL: 3,
    ACTIVITY: 4,
    DURATION: 5,
    GRADE: 6,
    ROLE: 7,
    COURSE: 8,
} as const;

export const COURSE_COMPLETION_AGGREGATION = { ALL: 1, ANY: 2 } as const;

/** The site's refusal to tell how far somebody is whose progress in the course it doesn't follow. */
export const NOT_TRACKED_ERROR = 'notenroled';
