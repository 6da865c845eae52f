import type { ActivityInstance } from '@core/features/course/classes/activity-service';
import type { ActivityWsOptions, ModuleGradeInfo } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';

// Times of the site are in seconds, and 0 stands for none. Its flags are 0 or 1.

export interface AssignRecord extends ActivityInstance {
    /** Course module id. */
    cmid: number;
    introattachments?: RemoteFileInfo[];

    /** What to do, in more words than the description. Markup. */
    activity?: string;
    activityattachments?: RemoteFileInfo[];
    allowsubmissionsfromdate?: number;
    duedate?: number;
    cutoffdate?: number;

    /** Seconds for each attempt, from its start. */
    timelimit?: number;

    /** Students say when they are done. What they save before is a draft. */
    submissiondrafts?: number;
    requiresubmissionstatement?: number;

    /** Markup. */
    submissionstatement?: string;
    teamsubmission?: number;
    preventsubmissionnotingroup?: number;

    /** Graders see ids in place of names, until the identities are revealed. */
    blindmarking?: number;
    revealidentities?: number;
    markingworkflow?: number;

    /** The highest grade. Below 0 it is the id of a scale. */
    grade?: number;

    /** See `ASSIGN_UNLIMITED_ATTEMPTS`. */
    maxattempts?: number;

    /** One of `ASSIGN_REOPEN_METHODS`. */
    attemptreopenmethod?: string;

    /** Of the plug-ins. One is in use when its setting "enabled" is "1". */
    configs?: { plugin: string; subtype: string; name: string; value: string }[];
}

/** What one plug-in has of a submission or of a feedback. */
export interface AssignPluginRecord {
    /** Such as "onlinetext". */
    type: string;
    name: string;
    fileareas?: { area: string; files?: RemoteFileInfo[] }[];
    editorfields?: { name: string; description?: string; text: string; format?: number }[];
}

export interface AssignSubmissionRecord {
    id: number;

    /** 0 for a team's, and with blind marking. */
    userid: number;

    /** Only with blind marking: the id that hides the user. */
    blindid?: number;
    groupid?: number;
    attemptnumber: number;
    timecreated: number;
    timemodified: number;
    timestarted?: number | null;

    /** One of `AddonModAssignSubmissionStatusValues`. */
    status: string;

    /** See `AddonModAssignGradingStates`. Only lists of submissions tell. */
    gradingstatus?: string;
    plugins?: AssignPluginRecord[];
}

/** A row of the graders' list: what a participant has handed in, or an empty submission. */
export interface AssignParticipantSubmission extends Omit<AssignSubmissionRecord, 'userid'> {
    /** The participant's id, by which the submission is opened. With blind marking, the one that hides them. */
    submitid: number;
    userid?: number;
    userfullname?: string;
    userprofileimageurl?: string;
    groupname?: string;
    manyGroups: boolean;
    noGroups: boolean;
}

/** The attempt that the user works on, and what they may do with it. */
export interface AssignAttemptRecord {
    submission?: AssignSubmissionRecord;
    teamsubmission?: AssignSubmissionRecord;

    /** The group that the user submits for, if any. */
    submissiongroup?: number;

    /** Ids of those in the team who have not yet submitted. */
    submissiongroupmemberswhoneedtosubmit?: number[];

    /** Whether there is anything that can be handed in. */
    submissionsenabled: boolean;
    locked: boolean;
    graded: boolean;
    canedit: boolean;
    cansubmit: boolean;
    extensionduedate?: number | null;
    timelimit?: number;
    blindmarking: boolean;

    /** See `AddonModAssignGradingStates`. */
    gradingstatus: string;
    usergroups?: number[];
}

export interface AssignGradeRecord {
    id: number;
    assignment?: number;
    userid: number;
    attemptnumber: number;
    timecreated: number;
    timemodified: number;
    grader: number;

    /** A number as text. Empty or below 0 without a grade. */
    grade: string;
}

export interface AssignFeedbackRecord {
    grade?: AssignGradeRecord;

    /** Markup. */
    gradefordisplay: string;
    gradeddate: number;
    plugins?: AssignPluginRecord[];

    /** Whether the grade is made of several, by a rubric or the like. */
    advancedgrade?: boolean;
}

export interface AssignGradingSummary {
    participantcount: number;
    submissiondraftscount: number;
    submissionsenabled: boolean;
    submissionssubmittedcount: number;
    submissionsneedgradingcount: number;

    /** One of `ASSIGN_GROUP_WARNINGS`, an empty text, or a flag. */
    warnofungroupedusers: string | boolean;
}

export interface AssignSubmissionStatusRecord {
    /** For those who see all submissions. */
    gradingsummary?: AssignGradingSummary;
    lastattempt?: AssignAttemptRecord;
    feedback?: AssignFeedbackRecord;
    previousattempts?: {
        attemptnumber: number;
        submission?: AssignSubmissionRecord;
        grade?: AssignGradeRecord;
        feedbackplugins?: AssignPluginRecord[];
    }[];
    assignmentdata?: {
        attachments?: { intro?: RemoteFileInfo[]; activity?: RemoteFileInfo[] };

        /** Markup. */
        activity?: string;
    };
}

export interface AssignParticipantRecord {
    /** With blind marking, the one that hides the user. */
    id: number;
    fullname: string;
    profileimageurl?: string;
    submitted: boolean;
    requiregrading?: boolean;
    grantedextension?: boolean;

    /** Of a team. */
    groupid?: number;
    groupname?: string;
    groups?: { id: number; name?: string }[];
}

/** Which status of a submission to read. */
export interface AssignStatusOptions extends ActivityWsOptions {
    /** The account's own unless given. */
    userId?: number;

    /** Without it, or with 0, all participants. */
    groupId?: number;

    /** Whether the id of the user is one that hides them. */
    isBlind?: boolean;

    /** False for texts as they were written, to edit them. */
    filter?: boolean;
}

export interface AssignSubmissions {
    canviewsubmissions: boolean;

    /** Missing for those who may not see them. */
    submissions?: AssignSubmissionRecord[];
}

/** Fields for the site, under its names. Each plug-in adds its own, and leaves those of others alone. */
export type AssignPluginData = Record<string, unknown>;

/** What somebody has entered in a form, by the names of its fields. */
export type AssignInputData = Record<string, unknown>;

/** A submission that waits to be sent. */
export interface AssignOfflineSubmissionRow {
    assignid: number;
    userid: number;
    courseid: number;

    /** As the plug-ins have prepared it for the device. Empty when only the submitting waits. */
    plugindata: AssignPluginData;

    /** When the site's submission had changed last, as the user saw it. */
    onlinetimemodified: number;
    timecreated: number;
    timemodified: number;

    /** It is to be submitted for grading. */
    submitted: number;

    /** The user has accepted the submission statement. */
    submissionstatement: number;
}

/** What a teacher can change for a student, as the site has it. Chosen values of outcomes are named by their item numbers. */
export interface AssignGradeFields {
    grade: number;
    workflowstate: string;

    /** HTML. */
    comment?: string;
    [itemNumber: number]: number;
}

/** What the form for a grade began with. */
export interface AssignGradeStart {
    fields: Partial<AssignGradeFields>;

    /** The highest grade or the scale, without which a grade says nothing. */
    info: Pick<ModuleGradeInfo, 'grade' | 'scale'>;
}

/** What a teacher gives for a submission. */
export interface AssignGrading {
    assignid: number;
    courseid: number;

    /** Who gets it, as the graders' list names them. */
    userid: number;

    /** `ASSIGN_NO_GRADE` for none on a scale. */
    grade: number;

    /** `ASSIGN_LAST_ATTEMPT` without a submission. */
    attemptnumber: number;

    /** 1 gives the student another attempt. */
    addattempt: number;

    /** One of `ASSIGN_WORKFLOW_STATES`, or an empty text. */
    workflowstate: string;

    /** 1 gives it to the whole team. */
    applytoall: number;

    /** Chosen values of outcomes, by their item numbers. */
    outcomes: Record<number, number>;

    /** Of the feedback plug-ins. */
    plugindata: AssignPluginData;

    /** `gradeddate` of the feedback that the teacher has seen. Without it, 0. */
    onlinegradeddate: number;

    /** `timemodified` of the submission that the teacher has seen. Without it, 0. */
    onlinesubmissiondate?: number | null;

    /** 1 if `userid` hides the student. Names may be revealed before the grade is sent. */
    isblind?: number | null;

    /** Rows of earlier versions of the app have none: all of their fields are sent. */
    began?: AssignGradeStart | null;
}

/** What a teacher has just given. */
export interface AssignGivenGrade extends AssignGrading {
    /** Otherwise it waits on the device. */
    isOnSite: boolean;
}

/** A grade that waits to be sent. */
export interface AssignOfflineGradeRow extends AssignGrading {
    timemodified: number;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** A submission with a time limit has begun. */
        addon_mod_assign_submission_started: { assignmentId: number };
        addon_mod_assign_submission_saved: { assignmentId: number; userId: number };
        addon_mod_assign_submitted_for_grading: { assignmentId: number; submissionId: number; userId: number };
        /** `submissionId` names the student, and `userId` the teacher. */
        addon_mod_assign_graded: { assignmentId: number; submissionId: number; userId: number };
        /** Work has reached the site, or was refused. */
        addon_mod_assign_autom_synced: AssignSyncEventData;
        addon_mod_assign_manual_synced: AssignSyncEventData;
    }
}

export interface AssignSyncEventData {
    siteId: string;
    assignId: number;
    warnings: string[];

    /** Whose grades wait because somebody is changing them. */
    gradesBlocked: number[];

    /** Which screen has asked for it. */
    context?: string;
}
