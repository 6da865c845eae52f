import type { ActivityInstance } from '@core/features/course/classes/activity-service';
import type { OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import type {
    AddonModWorkshopExampleMode,
    AddonModWorkshopOverallFeedbackMode,
    AddonModWorkshopPhase,
    AddonModWorkshopSubmissionType,
} from '@core/site-protocol/workshop';

export interface WorkshopRecord extends ActivityInstance {
    phase: AddonModWorkshopPhase;

    /** The form that people assess with, such as "rubric". */
    strategy: string;

    /** The highest grade of a submission. */
    grade: number;

    /** The highest grade for assessing others. */
    gradinggrade: number;
    gradedecimals: number;
    useexamples: boolean;
    examplesmode: AddonModWorkshopExampleMode;
    overallfeedbackmode: AddonModWorkshopOverallFeedbackMode;

    /** How many files belong to what a reviewer writes, and their size. */
    overallfeedbackfiles?: number;
    overallfeedbackmaxbytes?: number;
    submissiontypetext: AddonModWorkshopSubmissionType;
    submissiontypefile: AddonModWorkshopSubmissionType;
    nattachments?: number;
    submissionfiletypes?: string;

    /** Bytes that each file may have. */
    maxbytes?: number;

    /** Markup. */
    instructauthors?: string;
    instructreviewers?: string;
    conclusion?: string;
}

export interface WorkshopAccessInfo {
    cansubmit: boolean;
    canswitchphase: boolean;
    canmanageexamples: boolean;
    canviewallsubmissions: boolean;
    canallocate: boolean;
    canoverridegrades: boolean;
    creatingsubmissionallowed: boolean;
    modifyingsubmissionallowed: boolean;
}

export interface WorkshopPhaseTask {
    code: string;
    title: string;
    link: string;
    details?: string;

    /** One of `WORKSHOP_TASK_STATES`. */
    completed?: string;
}

export interface WorkshopPhaseInfo {
    code: AddonModWorkshopPhase;
    title: string;

    /** Whether the workshop was in it when the site told of it. */
    active?: boolean;
    tasks: WorkshopPhaseTask[];
}

export interface WorkshopSubmission {
    id: number;
    workshopid: number;

    /** 0 where the user may not know. */
    authorid: number;

    /** Seconds since 1970. */
    timemodified: number;

    /** Markup, as the content. */
    title: string;
    content: string;
    contentfiles?: RemoteFileInfo[];
    attachmentfiles?: RemoteFileInfo[];
    grade?: number | null;
    gradeover?: number | null;

    /** Who has set it. */
    gradeoverby?: number | null;
    feedbackauthor?: string | null;
    published?: boolean;
}

/** A submission with what the user has done to it and the site doesn't know yet. */
export interface ShownWorkshopSubmission extends Omit<WorkshopSubmission, 'attachmentfiles'> {
    attachmentfiles: FileItem[];
    offline?: boolean;

    /** It goes with the next connection. */
    deleted?: boolean;
}

export interface WorkshopAssessment {
    id: number;
    submissionid: number;

    /** 0 where the user may not know. */
    reviewerid: number;
    weight: number;
    timemodified: number;

    /** These are parts of a hundred. */
    grade?: number | null;
    gradinggrade?: number | null;
    gradinggradeover?: number | null;

    /** Markup. */
    feedbackauthor: string;
    feedbackcontentfiles?: RemoteFileInfo[];
    feedbackattachmentfiles?: RemoteFileInfo[];
    feedbackreviewer?: string;
}

/** What somebody assesses, with the work. */
export interface WorkshopReview extends WorkshopAssessment {
    submission: WorkshopSubmission;
}

/** The user's own, in words. */
export interface WorkshopGrades {
    submissionlongstrgrade?: string;
    assessmentlongstrgrade?: string;
}

export interface WorkshopReportReview {
    userid: number;
    assessmentid: number;
    submissionid: number;
    grade: number | null;
    weight: number;
}

/** What a teacher sees of somebody. */
export interface WorkshopReportGrade {
    userid: number;

    /** 0 without one. */
    submissionid: number;
    submissiontitle?: string;
    submissionmodified?: number;
    submissiongrade?: number | null;
    submissiongradeover?: number | null;
    gradinggrade?: number | null;
    reviewedby?: WorkshopReportReview[];
    reviewerof?: WorkshopReportReview[];
}

export interface WorkshopGradesReport {
    grades: WorkshopReportGrade[];

    /** On all pages. */
    totalcount: number;
}

/** What belongs to one thing that is looked at, as the site names it. */
export interface WorkshopFormField {
    /** Counts from 1. */
    number: number;

    /** What there is to choose from. */
    fields?: WorkshopFormField[];
    dimensionid?: string;
    description?: string;
    gradeid?: string;
    grade?: string;
    grade0?: string;
    grade1?: string;
    levelid?: string;
    definition?: string;
    chosenlevelid?: string;
    peercomment?: string;
}

export interface WorkshopAssessmentForm {
    /** The site writes it so. */
    dimenssionscount: number;
    descriptionfiles: RemoteFileInfo[];
    dimensionsinfo: { id: number; min: number; max: number; scale?: string }[];

    /** What is asked. */
    fields: WorkshopFormField[];

    /** What was answered. */
    current: WorkshopFormField[];
    options: Record<string, string>;
}

/** An assessment as it is stored, by the site's names of its fields. The files are sent first. */
export interface WorkshopAssessmentData {
    fields: Record<string, string | number>;
    feedback: string;
    files: OfflineFilesSummary | null;

    /** How much the assessment counts, if the reviewer has changed that. */
    weight?: number;
}
