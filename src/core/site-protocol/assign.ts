/** How far a submission is. */
export const AddonModAssignSubmissionStatusValues = {
    NEW: 'new',
    DRAFT: 'draft',
    SUBMITTED: 'submitted',
    REOPENED: 'reopened',
    NO_ATTEMPT: 'noattempt',
    NO_ONLINE_SUBMISSIONS: 'noonlinesubmissions',
    NO_SUBMISSION: 'nosubmission',
    GRADED_FOLLOWUP_SUBMIT: 'gradedfollowupsubmit',
} as const;

/** How far its grading is. With a marking workflow it is one of `ASSIGN_WORKFLOW_STATES` instead. */
export const AddonModAssignGradingStates = {
    GRADED: 'graded',
    NOT_GRADED: 'notgraded',
    GRADED_FOLLOWUP_SUBMIT: 'gradedfollowupsubmit',
    MARKING_WORKFLOW_STATE_RELEASED: 'released',
} as const;

/** The steps of a marking workflow, in their order. Students see the grade after the last. */
export const ASSIGN_WORKFLOW_STATES = [
    'notmarked',
    'inmarking',
    'readyforreview',
    'inreview',
    'readyforrelease',
    'released',
] as const;

/** What a grading summary says about people in no group, or in several. Older sites say true or false. */
export const ASSIGN_GROUP_WARNINGS = {
    /** They can't submit. */
    REQUIRED: 'warnrequired',

    /** They submit as members of the default group. */
    OPTIONAL: 'warnoptional',
} as const;

/** Who gets another attempt. */
export const ASSIGN_REOPEN_METHODS = {
    NONE: 'none',
    /** Whom the teacher gives one. */
    MANUAL: 'manual',
    UNTIL_PASS: 'untilpass',
} as const;

export const ASSIGN_UNLIMITED_ATTEMPTS = -1;

/** Error code for who may not see a submission, also when it is their own. */
export const ASSIGN_NO_PERMISSION = 'nopermission';

/** The grade of nobody, in points and on a scale. */
export const ASSIGN_NO_GRADE = -1;

/** The attempt that a grade is for when there is no submission. */
export const ASSIGN_LAST_ATTEMPT = -1;

/** What the settings of an assignment call its plug-ins. */
export const ASSIGN_PLUGIN_SUBTYPES = { SUBMISSION: 'assignsubmission', FEEDBACK: 'assignfeedback' } as const;

/** With these warnings the site answers in place of data, or of doing something. */
export const ASSIGN_WARNINGS = {
    /** The user may not see the submissions. */
    NO_PERMISSION: '1',
    NO_GRADES: '3',
    /** To who starts a submission: there is no limit that would begin to run. */
    NO_TIME_LIMIT: 'timelimitnotenabled',
    /** Also to who starts one: it was started before. */
    ALREADY_STARTED: 'opensubmissionexists',
} as const;

/** The area of the comments on a submission. */
export const ASSIGN_COMMENTS_AREA = 'submission_comments';
