/** The kind of a page: its "type". */
export const TYPE_QUESTION = 0;
export const TYPE_STRUCTURE = 1;

// What a page is: its "qtype".

export const LESSON_PAGE_SHORTANSWER = 1;
export const LESSON_PAGE_TRUEFALSE = 2;
export const LESSON_PAGE_MULTICHOICE = 3;
export const LESSON_PAGE_MATCHING = 5;
export const LESSON_PAGE_NUMERICAL = 8;
export const LESSON_PAGE_ESSAY = 10;

/** A text with buttons that lead elsewhere. */
export const LESSON_PAGE_BRANCHTABLE = 20;
export const LESSON_PAGE_ENDOFBRANCH = 21;

/** Begins questions that are asked in any order. */
export const LESSON_PAGE_CLUSTER = 30;
export const LESSON_PAGE_ENDOFCLUSTER = 31;

// Where an answer or a button leads: its "jumpto". 0 is the page itself, a higher number the id of another one.

export const LESSON_NEXTPAGE = -1;
export const LESSON_EOL = -9;

/** A question behind a text that the learner hasn't answered. */
export const LESSON_UNSEENBRANCHPAGE = -50;
export const LESSON_RANDOMPAGE = -60;
export const LESSON_RANDOMBRANCH = -70;

/** A question of the same cluster that the learner hasn't answered. */
export const LESSON_CLUSTERJUMP = -80;

/** Stands in the text of the last answer, when it is the one for all that no other fits. */
export const LESSON_OTHER_ANSWERS = '@#wronganswer#@';

/** Why somebody can't begin: the "reason" of an entry in "preventaccessreasons", and the code of the site's refusals. */
export const LESSON_ACCESS_REASONS = {
    NOT_YET_OPEN: 'lessonopen',
    CLOSED: 'lessonclosed',
    PASSWORD: 'passwordprotectedlesson',
    NO_RETAKE: 'noretake',
} as const;

/** What the end of an attempt says of it: names in its "data" that the app knows. */
export const LESSON_RESULTS = {
    /** Its value is the address of the first page to look at again. */
    REVIEW: 'reviewlesson',

    /** A link to the activity that the teacher recommends next. */
    NEXT_ACTIVITY: 'activitylink',
} as const;

/** The "name" of the notification that an essay was graded. */
export const LESSON_GRADED_ESSAY = 'graded_essay';
