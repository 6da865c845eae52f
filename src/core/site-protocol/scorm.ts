/** The only version of packages that the app plays, as the site names it. */
export const SCORM_VERSION = 'SCORM_1.2';

/** How the parts of one attempt make its grade: the "grademethod" of a learning package. */
export const SCORM_GRADE_METHODS = {
    /** The number of parts that are done. */
    PARTS: 0,
    HIGHEST: 1,
    AVERAGE: 2,
    SUM: 3,
} as const;

/** Which attempt counts: "whatgrade". */
export const SCORM_COUNTED_ATTEMPTS = {
    HIGHEST: 0,
    AVERAGE: 1,
    FIRST: 2,
    LAST: 3,
} as const;

/** Whether opening a package begins a new attempt: "forcenewattempt". */
export const SCORM_FORCED_ATTEMPTS = {
    NEVER: 0,
    AFTER_LAST: 1,
    ALWAYS: 2,
} as const;

/** Whether a package opens without its overview: "skipview". */
export const SCORM_SKIP_VIEW = {
    NEVER: 0,
    FIRST_TIME: 1,
    ALWAYS: 2,
} as const;

/** What somebody does with a package. Packages know these words too. */
export const SCORM_MODES = {
    NORMAL: 'normal',

    /** A look before it counts. */
    BROWSE: 'browse',

    /** A look at an attempt that is over. */
    REVIEW: 'review',
} as const;

/** Kept with the first part that was opened: the seconds at which the attempt began. */
export const SCORM_START_TIME = 'x.start.time';
