import type { WaitingRows } from '@core/classes/outbox/outbox';
import type { SiteSchema } from '@core/services/sites/schemas';

export const SUBMISSIONS_TABLE = 'addon_mod_workshop_submissions';
export const ASSESSMENTS_TABLE = 'addon_mod_workshop_assessments';
export const EVALUATE_SUBMISSIONS_TABLE = 'addon_mod_workshop_evaluate_submissions';
export const EVALUATE_ASSESSMENTS_TABLE = 'addon_mod_workshop_evaluate_assessments';

/**
 * The submission rows to send. A change that the user made before deleting the submission stays on the device, but is sent
 * only if they take the deletion back.
 */
export const SUBMISSIONS_TO_SEND: WaitingRows = {
    table: SUBMISSIONS_TABLE,
    where:
        "action = 'delete' OR workshopid NOT IN " +
        `(SELECT workshopid FROM ${SUBMISSIONS_TABLE} WHERE action = 'delete')`,
};

/** What all of the tables have. */
interface WorkshopWorkRow {
    workshopid: number;
    courseid: number;

    /** Seconds since 1970. */
    timemodified: number;

    /** The state of the site that the user has seen and changed. */
    version: string;
}

/** What both kinds of evaluation have. */
export interface WorkshopEvaluationRow extends WorkshopWorkRow {
    /** `timemodified` of the submission or assessment that the teacher has read. Rows of earlier app versions have none. */
    worktime?: number | null;
}

const COLUMNS = [
    { name: 'workshopid', type: 'INTEGER' },
    { name: 'courseid', type: 'INTEGER' },
    { name: 'timemodified', type: 'INTEGER' },
    { name: 'version', type: 'TEXT' },
] as const;

/** Work in workshops that waits to be sent. */
export const OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonModWorkshopOfflineProvider',
    version: 2,
    tables: [
        {
            name: SUBMISSIONS_TABLE,
            columns: [
                ...COLUMNS,
                { name: 'action', type: 'TEXT' },
                { name: 'submissionid', type: 'INTEGER' },
                { name: 'title', type: 'TEXT' },
                { name: 'content', type: 'TEXT' },
                { name: 'attachmentsid', type: 'TEXT' },
            ],
            primaryKeys: ['workshopid', 'action'],
        },
        {
            name: ASSESSMENTS_TABLE,
            columns: [
                ...COLUMNS,
                { name: 'assessmentid', type: 'INTEGER' },
                { name: 'submissionid', type: 'INTEGER' },
                { name: 'inputdata', type: 'TEXT' },
            ],
            primaryKeys: ['workshopid', 'assessmentid'],
        },
        {
            name: EVALUATE_SUBMISSIONS_TABLE,
            columns: [
                ...COLUMNS,
                { name: 'submissionid', type: 'INTEGER' },
                { name: 'feedbacktext', type: 'TEXT' },
                { name: 'published', type: 'INTEGER' },
                { name: 'gradeover', type: 'TEXT' },
                { name: 'worktime', type: 'INTEGER' },
            ],
            primaryKeys: ['workshopid', 'submissionid'],
        },
        {
            name: EVALUATE_ASSESSMENTS_TABLE,
            columns: [
                ...COLUMNS,
                { name: 'assessmentid', type: 'INTEGER' },
                { name: 'submissionid', type: 'INTEGER' },
                { name: 'feedbacktext', type: 'TEXT' },
                { name: 'weight', type: 'INTEGER' },
                { name: 'gradinggradeover', type: 'TEXT' },
                { name: 'worktime', type: 'INTEGER' },
            ],
            primaryKeys: ['workshopid', 'assessmentid'],
        },
    ],
};

export type WorkshopAction = 'add' | 'update' | 'delete';

/** What the user has done with the own submission. */
export interface WorkshopSubmissionRow extends WorkshopWorkRow {
    action: WorkshopAction;

    /** 0 for one that the site doesn't have yet. */
    submissionid: number;
    title: string;

    /** Markup. */
    content: string;

    /** `OfflineFilesSummary` in JSON. Nothing where the workshop takes no files. */
    attachmentsid: string | null;
}

/** What the user has said of somebody's work. */
export interface WorkshopAssessmentRow extends WorkshopWorkRow {
    assessmentid: number;
    submissionid: number;

    /** `WorkshopAssessmentData` in JSON. */
    inputdata: string;
}

/** What a teacher has said of a submission. */
export interface WorkshopSubmissionEvaluationRow extends WorkshopEvaluationRow {
    submissionid: number;

    /** Markup. */
    feedbacktext: string;
    published: number;

    /** In place of the grade that the assessments give. Empty for none. */
    gradeover: string;
}

/** What a teacher has said of an assessment. */
export interface WorkshopAssessmentEvaluationRow extends WorkshopEvaluationRow {
    assessmentid: number;
    submissionid: number;

    /** Markup. */
    feedbacktext: string;
    weight: number;

    /** In place of the grade that the site has calculated for it. Empty for none. */
    gradinggradeover: string;
}
