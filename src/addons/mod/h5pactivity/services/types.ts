import type { ActivityInstance } from '@core/features/course/classes/activity-service';
import type { RemoteFileInfo } from '@core/services/file-helper';

export interface H5PActivityRecord extends ActivityInstance {
    /** Its context: names it in results and states. */
    context: number;

    /** What the teacher has uploaded. */
    package?: RemoteFileInfo[];

    /** The copy that the site has checked. Missing until somebody has opened the activity. */
    deployedfile?: RemoteFileInfo;

    /** Bits of `H5P_HIDDEN_PARTS`. */
    displayoptions: number;
    enabletracking: boolean | number;

    /** One of `H5P_GRADE_METHODS`. */
    grademethod?: number;

    /** Missing on sites that tell it by `savestatefreq` alone. */
    enablesavestate?: boolean | number;

    /** Seconds between two states that are saved. */
    savestatefreq?: number;
}

export interface H5PActivityAccessInfo {
    /** Whether the user's own results count. */
    cansubmit?: boolean;

    /** Whether the user sees what others have done. */
    canreviewattempts?: boolean;
}

export interface H5PActivityAttempt {
    id: number;
    userid: number;

    /** The user's first one is 1. */
    attempt: number;
    rawscore: number;
    maxscore: number;

    /** Seconds. */
    timecreated: number;
    timemodified: number;
    duration?: number;
    completion?: number | null;
    success?: number | null;
}

export interface H5PActivityUserAttempts {
    userid: number;
    attempts: H5PActivityAttempt[];

    /** What makes the grade. */
    scored?: { attempts: H5PActivityAttempt[] };
}

/** One attempt, question by question. */
export interface H5PActivityAttemptResults extends H5PActivityAttempt {
    results?: H5PActivityResult[];
}

export interface H5PActivityResult {
    id: number;
    interactiontype: string;
    description?: string;
    content?: string;
    rawscore: number;
    maxscore: number;

    /** Whether the site could make sense of the answers. */
    track?: boolean;

    // What stands above the columns.
    optionslabel?: string;
    correctlabel?: string;
    answerlabel?: string;
    options?: H5PActivityResultOption[];
}

export interface H5PActivityResultOption {
    id?: number;
    description?: string;
    correctanswer?: H5PActivityAnswer;
    useranswer?: H5PActivityAnswer;
}

export interface H5PActivityAnswer {
    /** Words, where the answer is made of them. */
    answer?: string;
    text?: boolean;
    correct?: boolean;
    incorrect?: boolean;
    checked?: boolean;
    unchecked?: boolean;
    pass?: boolean;
    fail?: boolean;
}
