/** How far an attempt at a quiz is: its "state". */
export const QUIZ_ATTEMPT_STATES = {
    IN_PROGRESS: 'inprogress',

    /** The time is up and the answers can still be handed in. */
    OVERDUE: 'overdue',
    FINISHED: 'finished',
    ABANDONED: 'abandoned',
} as const;

/** Which attempt counts: the "grademethod" of a quiz. */
export const QUIZ_GRADE_METHODS = {
    HIGHEST: 1,
    AVERAGE: 2,
    FIRST_ATTEMPT: 3,
    LAST_ATTEMPT: 4,
} as const;

/** How people move between the pages: the "navmethod" of a quiz. */
export const QUIZ_NAVIGATION_METHODS = {
    FREE: 'free',

    /** Only forwards. The site shows no page again that was left. */
    SEQUENTIAL: 'sequential',
} as const;

/** What the review option "marks" allows. */
export const QUIZ_MARK_LEVELS = {
    HIDDEN: 0,
    MAX_ONLY: 1,
    MARK_AND_MAX: 2,
} as const;

/** The names of the review options that the app reads. */
export const QUIZ_REVIEW_OPTIONS = {
    MARKS: 'marks',
    OVERALL_FEEDBACK: 'overallfeedback',
} as const;

/** The rules that can guard a quiz, by the names in "activerulenames". */
export const QUIZ_ACCESS_RULES = {
    DELAY_BETWEEN_ATTEMPTS: 'quizaccess_delaybetweenattempts',
    IP_ADDRESS: 'quizaccess_ipaddress',
    NUM_ATTEMPTS: 'quizaccess_numattempts',
    OFFLINE_ATTEMPTS: 'quizaccess_offlineattempts',
    OPEN_CLOSE_DATE: 'quizaccess_openclosedate',
    PASSWORD: 'quizaccess_password',
    SAFE_BROWSER: 'quizaccess_safebrowser',
    SECURE_WINDOW: 'quizaccess_securewindow',
    TIME_LIMIT: 'quizaccess_timelimit',
} as const;

/** The preflight field in which a quiz's password travels. */
export const QUIZ_PASSWORD_FIELD = 'quizpassword';

/** The error code for a password that is wrong or missing, also in the middle of an attempt. */
export const QUIZ_PASSWORD_ERROR = 'passworderror';

/** The error code for a page that was left for good, perhaps on another device, in a quiz without a way back. */
export const QUIZ_PAGE_LEFT_ERROR = 'outofsequenceaccess';

/** Ends a page in the "layout" of an attempt, between the slots of its questions. */
export const QUIZ_PAGE_BREAK = '0';

/** The "page" of a review that has all questions. */
export const QUIZ_ALL_PAGES = -1;

/** The "nextpage" of the last page of an attempt. */
export const QUIZ_NO_NEXT_PAGE = -1;

/** The attempt may not be reviewed now. */
export const QUIZ_NO_REVIEW_ERROR_CODE = 'noreview';

/** The site's notifications about attempts: the "name" of those that come from "mod_quiz". */
export const QUIZ_NOTIFICATIONS = {
    /** To teachers: somebody has handed in an attempt. */
    SUBMISSION: 'submission',

    /** To the learner: the attempt has arrived. */
    CONFIRMATION: 'confirmation',

    /** To the learner: the time is up, and the attempt must still be handed in. */
    ATTEMPT_OVERDUE: 'attempt_overdue',
} as const;
