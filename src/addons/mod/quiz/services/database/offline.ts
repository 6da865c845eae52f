import type { SiteSchema } from '@core/services/sites/schemas';

/** Attempts that are made on the device. Their answers are in the tables of the questions. */
export const ATTEMPTS_TABLE_NAME = 'addon_mod_quiz_attempts';

/** What was typed in attempts that are made on the site, until the site has it. */
export const TYPED_ANSWERS_TABLE_NAME = 'addon_mod_quiz_typed_answers';

/** What was last sent of an attempt, until the site has confirmed it: it may have it all the same. */
export const SENT_ANSWERS_TABLE_NAME = 'addon_mod_quiz_sent_answers';

export const SITE_SCHEMA: SiteSchema = {
    name: 'AddonModQuizOfflineProvider',
    version: 1,
    tables: [
        {
            name: ATTEMPTS_TABLE_NAME,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'attempt', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'userid', type: 'INTEGER' },
                { name: 'quizid', type: 'INTEGER' },
                { name: 'currentpage', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER' },
                { name: 'finished', type: 'INTEGER' },
            ],
        },
        {
            name: TYPED_ANSWERS_TABLE_NAME,
            columns: [
                { name: 'attemptid', type: 'INTEGER' },
                { name: 'page', type: 'INTEGER' },
                { name: 'quizid', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'userid', type: 'INTEGER' },
                { name: 'answers', type: 'TEXT' },
                { name: 'finish', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER' },
            ],
            primaryKeys: ['attemptid', 'page'],
        },
        {
            name: SENT_ANSWERS_TABLE_NAME,
            columns: [
                { name: 'attemptid', type: 'INTEGER', primaryKey: true },
                { name: 'answers', type: 'TEXT' },
            ],
        },
    ],
};

export type OfflineQuizAttemptRow = {
    /** The site's: attempts always start there. */
    id: number;

    /** Its number among the user's attempts at the quiz, or 0. */
    attempt: number;
    courseid: number;
    userid: number;
    quizid: number;

    /** Counts from 0. */
    currentpage: number;

    /** Seconds, of the first and the last save. */
    timecreated: number;
    timemodified: number;

    /** 1 when the user has handed it in. */
    finished: number;
};

/** What the user wanted with the answers. */
export const TYPED_ANSWERS_FINISH = {
    /** To go on. */
    NO: 0,

    /** To hand in the attempt. */
    BY_USER: 1,

    /** The time was up. */
    TIME_UP: 2,
} as const;

export type TypedAnswersRow = {
    attemptid: number;
    page: number;
    quizid: number;
    courseid: number;
    userid: number;

    /** A `QuestionAnswersMap` with prefixes, in JSON. */
    answers: string;

    /** One of `TYPED_ANSWERS_FINISH`. */
    finish: number;

    /** Milliseconds. */
    timemodified: number;
};

export type SentAnswersRow = Pick<TypedAnswersRow, 'attemptid' | 'answers'>;
