import type { ActivityInstance } from '@core/features/course/classes/activity-service';
import type { RemoteFileInfo } from '@core/services/file-helper';

export interface FeedbackRecord extends ActivityInstance {
    /** Seconds since 1970; 0 for no limit. */
    timeopen?: number;
    timeclose?: number;

    /** Markup for those who have finished, with its files. */
    page_after_submit?: string;
    pageaftersubmitfiles?: RemoteFileInfo[];
}

export interface FeedbackAccessInfo {
    canviewanalysis: boolean;
    cancomplete: boolean;
    cansubmit: boolean;
    canviewreports: boolean;
    canedititems: boolean;
    isempty: boolean;
    isopen: boolean;
    isalreadysubmitted?: boolean;
    isanonymous: boolean;
}

/** A question, a text or a page break of a form. */
export interface FeedbackItem {
    id: number;
    typ: string;
    name: string;

    /** What is special about its type, packed in one text: choices, bounds, sizes. */
    presentation: string;
    options: string;
    hasvalue: number | boolean;
    required: boolean;

    /** Id of the item whose answer decides whether this one is shown; 0 for none. */
    dependitem: number;
    dependvalue: string;
    itemfiles: RemoteFileInfo[];
    otherdata?: string | null;

    /** What the user has answered. Several choices are joined. */
    rawValue?: string | number;
}

export interface FeedbackPageItems {
    items: FeedbackItem[];
    hasprevpage: boolean;
    hasnextpage: boolean;
    warnings?: { warningcode: string; message: string }[];
}

/** The answers of one page, by the names of the form's fields. */
export type FeedbackPageResponses = Record<string, number | string>;

export interface FeedbackProcessPageOptions {
    siteId?: string;
    courseId: number;
    cmId?: number;

    /** The user goes back. */
    goPrevious?: boolean;

    /** The user hands the form in with this page. */
    isLast?: boolean;

    /** Something on the page is missing or wrong, so the user stays. */
    formHasErrors?: boolean;

    /** The answers of the site that the user has seen: see `readSeenAnswers`. */
    seen?: string | null;
}

export interface FeedbackProcessPageResult {
    /** The page to show next. */
    jumpto: number;

    /** The form is finished. */
    completed: boolean;

    /** The page waits on the device. */
    offline?: boolean;
    completionpagecontents?: string;

    /** Where the site leads those who have finished. */
    siteaftersubmit?: string;
}

export interface FeedbackValue {
    item: number;
    value: string;
}

export interface FeedbackAnalysis {
    completedcount: number;
    itemscount: number;
    itemsdata: { item: FeedbackItem; data: string[] }[];
    warnings?: { warningcode: string; message: string }[];
}

interface FeedbackResponse {
    id: number;
    name: string;

    /** As people read it. */
    printval: string;
}

export interface FeedbackAttempt {
    id: number;
    courseid: number;
    responses: FeedbackResponse[];

    /** Not of anonymous ones. */
    userid?: number;
    fullname?: string;
    profileimageurl?: string;
    timemodified?: number;

    /** Of anonymous ones. */
    number?: number;
}

export interface FeedbackResponsesAnalysis {
    attempts: FeedbackAttempt[];
    totalattempts: number;
    anonattempts: FeedbackAttempt[];
    totalanonattempts: number;
}

export interface FeedbackNonRespondent {
    courseid: number;
    userid: number;
    fullname: string;
    started: boolean;
    profileimageurl?: string;
}

export interface FeedbackNonRespondents {
    users: FeedbackNonRespondent[];
    total: number;
}
