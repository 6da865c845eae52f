import type { AttemptQuestion } from '@core/features/question/services/types';

// The site's times are in seconds.

/** A quiz as the site gives it. */
export interface QuizRecord {
    id: number;
    course: number;

    /** Course module id: what the app files everything of the quiz under. */
    coursemodule: number;
    name: string;
    intro: string;
    introfiles?: QuizFile[];
    timeopen?: number;
    timeclose?: number;

    /** Seconds; 0 for no limit. */
    timelimit?: number;

    /** Seconds after the end in which an overdue attempt can still be handed in. */
    graceperiod?: number;

    /** How many attempts a user has; 0 for any number. */
    attempts?: number;

    /** One of `QUIZ_GRADE_METHODS`. Some sites send it as text. */
    grademethod?: number | string;

    /** The highest grade. */
    grade?: number;

    /** The sum of the highest marks of all questions. */
    sumgrades?: number | null;
    decimalpoints?: number;

    /** For marks of questions; -1 for the same as `decimalpoints`. */
    questiondecimalpoints?: number;
    hasfeedback?: number;
    hasquestions?: number;
    allowofflineattempts?: number;

    /** Seconds; 0 for never. */
    autosaveperiod?: number;

    /** One of `QUIZ_NAVIGATION_METHODS`. */
    navmethod?: string;

    /** How questions behave: a name of a question behaviour. */
    preferredbehaviour?: string;

    // Added by `setQuizCalculatedData` of `AddonModQuizHelper`.
    gradeFormatted?: string;
    sumGradesFormatted?: string;
    showAttemptColumn?: boolean;
    showGradeColumn?: boolean;
    showMarkColumn?: boolean;
    showFeedbackColumn?: boolean;
}

export interface QuizFile {
    fileurl?: string;
    filename?: string;
    filepath?: string;
    filesize?: number;
    timemodified?: number;
    mimetype?: string;
    isexternalfile?: boolean;
    repositorytype?: string;
}

/** A user's attempt at a quiz. */
export interface QuizAttempt {
    id: number;
    quiz?: number;
    userid?: number;

    /** Its number among the user's attempts. */
    attempt?: number;

    /** Id of the question usage: files of its questions are found by it. */
    uniqueid?: number;

    /** The slots of its questions, with `QUIZ_PAGE_BREAK` at the end of each page. */
    layout?: string;

    /** Counts from 0. The app notes here which page it shows. */
    currentpage?: number;

    /** One of `QUIZ_ATTEMPT_STATES`. */
    state?: string;
    timestart?: number;
    timefinish?: number;
    timemodified?: number;

    /** Raw marks; null while it isn't graded. */
    sumgrades?: number | null;

    /** A teacher's trial. */
    preview?: number | boolean;

    // Added by `setAttemptCalculatedData` of `AddonModQuizHelper`.
    /** Out of the quiz's highest grade, unformatted. */
    rescaledGrade?: string;
    finished?: boolean;
    readableState?: string[];
    readableMark?: string;
    readableGrade?: string;
    highlightGrade?: boolean;

    /** Handed in on the device; the site doesn't know yet. */
    finishedOffline?: boolean;
}

/** What the user may do with a quiz. */
export interface QuizAccessInfo {
    canattempt?: boolean;
    canmanage?: boolean;
    canpreview?: boolean;
    canreviewmyattempts?: boolean;
    canviewreports?: boolean;

    /** Sentences that describe the rules. */
    accessrules: string[];

    /** The names of the rules, see `QUIZ_ACCESS_RULES`. */
    activerulenames: string[];

    /** Why the quiz can't be entered now. */
    preventaccessreasons: string[];
}

/** What the user may do with one attempt. */
export interface AttemptAccessInfo {
    /** Absent, 0 or less for an attempt without an end. */
    endtime?: number;

    /** No further attempt is possible. */
    isfinished: boolean;
    ispreflightcheckrequired?: boolean;
    preventnewattemptreasons: string[];
}

/** The levels of review options by their names, see `QUIZ_REVIEW_OPTIONS`. */
export interface QuizReviewOptions {
    /** The highest level that any of the user's attempts has. */
    someoptions: Record<string, number>;

    /** The level that all of them have. */
    alloptions: Record<string, number>;
    warnings?: QuizWarning[];
}

export interface QuizBestGrade {
    hasgrade: boolean;
    grade?: number;
    gradetopass?: number;
}

/** The quiz's feedback on a grade. */
export interface QuizFeedback {
    /** Markup. */
    feedbacktext: string;
    feedbacktextformat?: number;
    feedbackinlinefiles?: QuizFile[];
}

export interface QuizWarning {
    warningcode: string;
    message: string;
}

/** What the access rules want to hear before the site lets anybody into an attempt, by the names of the fields. */
export type QuizPreflightData = Record<string, string>;

/** What the learner has chosen when the player opens. */
export interface QuizStartChoice {
    /** The attempt after which a new one is wanted: 0 for none. */
    after: number;
}

/** One page of an attempt. */
export interface QuizAttemptData {
    attempt: QuizAttempt;
    messages?: string[];

    /** `QUIZ_NO_NEXT_PAGE` after the last one. */
    nextpage: number;
    questions: AttemptQuestion[];
    warnings?: QuizWarning[];
}

export interface QuizAttemptReview {
    /** Formatted by the site. */
    grade: string;
    attempt: QuizAttempt;

    /** What the site lists above the questions, such as "Feedback". */
    additionaldata: { id: string; title: string; content: string }[];
    questions: AttemptQuestion[];
    warnings?: QuizWarning[];
}

/** How a sync of a quiz ended. */
export interface QuizSyncOutcome {
    /** Sentences for the user. */
    warnings: string[];

    /** The sync has handed in the attempt. */
    attemptFinished: boolean;

    /** Something was sent, or dropped from the device. */
    updated: boolean;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** An attempt was handed in, on the site or only on the device. */
        addon_mod_quiz_attempt_finished: { quizId: number; attemptId: number; synced: boolean };

        /** Answers were sent while no screen waited for it. */
        addon_mod_quiz_autom_synced: {
            siteId: string;
            quizId: number;
            attemptFinished: boolean;
            warnings: string[];
        };
    }
}
