import type { ActivityInstance } from '@core/features/course/classes/activity-service';
import type { RemoteFileInfo } from '@core/services/file-helper';

type Flag = boolean | number;

export interface LessonRecord extends ActivityInstance {
    mediafiles?: RemoteFileInfo[];

    /** Seconds; 0 for none. */
    timelimit?: number;

    /** When it closes, in seconds; 0 for never. */
    deadline?: number;

    /** Answers have points of their own. Without that, one is correct when it leads on. */
    custom?: Flag;

    /** The result so far is shown. Missing while the site wants a password first. */
    ongoing?: Flag;
    progressbar?: Flag;

    /** Who was wrong may try again at once. */
    review?: Flag;

    /** People may take it more than once. */
    retake?: Flag;

    /** How many questions must be answered for the full grade; 0 for any number. */
    minquestions?: number;

    /** The highest grade; 0 for none. */
    grade?: number;

    /** Tries at each question in one attempt; 0 for any number. */
    maxattempts?: number;

    /** Says whether an answer was right where the teacher has written nothing. */
    feedback?: Flag;
    allowofflineattempts?: Flag;
}

export interface LessonAccessReason {
    /** Such as "lessonclosed". */
    reason: string;
    message: string;
}

export interface LessonAccessInfo {
    canmanage: boolean;
    canviewreports: boolean;
    reviewmode: boolean;

    /** Finished attempts, and so the number of the one that is being made: they count from 0. */
    attemptscount: number;
    firstpageid: number;
    lastpageseen: number;

    /** An attempt was left before its end. */
    leftduringtimedsession: boolean;
    preventaccessreasons: LessonAccessReason[];
}

export interface LessonPage {
    id: number;
    title: string;
    type: number;
    qtype: number;

    /** Several choices may be right. The answers to short questions are regular expressions. */
    qoption?: Flag;

    /** 0 behind the last page. */
    nextpageid: number;
    contents?: string;
    displayinmenublock?: Flag;
}

export interface LessonPageListEntry {
    page: LessonPage;
    jumps: number[];
    filessizetotal: number;
}

export interface LessonPageAnswer {
    id: number;
    answer?: string;

    /** What is said to who has chosen it. */
    response?: string;
    jumpto?: number;
    score?: number;
    answerfiles?: RemoteFileInfo[];
    responsefiles?: RemoteFileInfo[];
}

/** What the site or the app says above a page. */
export interface LessonMessage {
    message: string;
    type: string;
}

export interface LessonPageData {
    /** Missing when there is no page to show. */
    page?: LessonPage;
    newpageid: number;

    /** The page with its form, as the site shows it. */
    pagecontent?: string;
    answers: LessonPageAnswer[];
    contentfiles: RemoteFileInfo[];
    messages: LessonMessage[];
    displaymenu: boolean;
    ongoingscore: string;

    /** 0 to 100. */
    progress?: number | null;
}

export interface LessonPossibleJump {
    pageid: number;
    jumpto: number;

    /** The page that it leads to for this user. */
    calculatedjump: number;
}

/** By page, and by jump. */
export type LessonPossibleJumps = Record<number, Record<number, LessonPossibleJump>>;

export type LessonPagesIndex = ReadonlyMap<number, LessonPage>;

/** The fields of a page's form. */
export type LessonPageFields = Record<string, unknown>;

/** What comes of an answer. */
export interface LessonProcessResult {
    newpageid: number;

    /** There is nothing to say before the next page. */
    inmediatejump: boolean;
    nodefaultresponse: boolean;

    /** Markup. */
    feedback: string;
    attemptsremaining?: number | null;
    correctanswer: boolean;
    noanswer: boolean;
    isessayquestion: boolean;
    maxattemptsreached: boolean;
    ongoingscore: string;
    progress?: number | null;
    displaymenu: boolean;
    messages: LessonMessage[];
}

export interface LessonResultEntry {
    name: string;
    value: unknown;
    message: string;
}

export interface LessonFinishResult {
    /** By name. */
    data: Record<string, LessonResultEntry>;
    messages: LessonMessage[];

    /** The attempt waits on the device. */
    offline?: boolean;
}

export interface LessonContentPageViewed {
    pageid: number;

    /** Seconds. */
    timeseen: number;
}

export interface LessonQuestionAttempt {
    pageid: number;
    correct: Flag;
    answerid: number;

    /** Of an essay: JSON with its points. */
    useranswer?: string | null;
    timeseen: number;
}

export interface LessonTimer {
    /** Seconds. */
    starttime: number;

    /** When the user last did something in the lesson. */
    lessontime: number;
}

export interface LessonRetake {
    try: number;

    /** In percent. */
    grade: number | null;
    timestart: number;
    timeend: number;
    end: number;
}

export interface LessonStudent {
    id: number;
    fullname: string;
    bestgrade: number;

    /** The latest comes last. */
    attempts: LessonRetake[];
    profileimageurl?: string;
}

export interface LessonRetakesOverview {
    lessonscored: boolean;
    numofattempts: number;

    // Nothing before somebody has finished.
    avescore: number | null;
    highscore: number | null;
    lowscore: number | null;

    /** Seconds. */
    avetime: number | null;
    hightime: number | null;
    lowtime: number | null;
    students?: LessonStudent[];
}

export interface LessonAnswerPage {
    page?: LessonPage;
    title: string;
    contents: string;

    /** The type's name, in the user's language. */
    qtype: string;
    grayout: Flag;
    answerdata?: {
        score: string;
        response: string;

        /** Each with its markup and, behind questions, how many have chosen it. */
        answers?: [string, string?][];
    };
}

export interface LessonUserRetake {
    answerpages: LessonAnswerPage[];
    userstats: {
        grade: number;
        completed: number;

        /** Seconds. */
        timetotake: number;

        /** Only of finished ones. */
        gradeinfo?: object;
    };
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** The app has got the password of a lesson, outside of the lesson's own page. */
        addon_mod_lesson_password_known: { siteId: string; lessonId: number };
    }
}
