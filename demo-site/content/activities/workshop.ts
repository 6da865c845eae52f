import {
    type AddonModWorkshopExampleMode,
    AddonModWorkshopPhase,
    type AddonModWorkshopOverallFeedbackMode,
    type AddonModWorkshopSubmissionType,
    type WORKSHOP_STRATEGIES,
} from '../../../src/core/site-protocol/workshop';
import { type Activity, defineActivityType } from '../../kit/activities';
import { defineTable } from '../../kit/table';

/** One thing that reviewers look at. */
export interface WorkshopAspect {
    /** HTML. */
    description: string;
    /** The highest number of points, for the form "accumulative". */
    max?: number;
    /** In place of points. */
    scale?: string[];
    /** What there is to choose from, for the form "rubric". */
    levels?: { grade: number; definition: string }[];
    /** The words for "no" and "yes", for the form "numerrors". */
    words?: [string, string];
}

export interface Workshop extends Activity {
    phase: AddonModWorkshopPhase;
    /** The last one is that of a plug-in. */
    strategy: (typeof WORKSHOP_STRATEGIES)[number] | 'stars';
    aspects: WorkshopAspect[];
    /** The highest grade for assessing others. */
    gradinggrade: number;
    text: AddonModWorkshopSubmissionType;
    attachments: AddonModWorkshopSubmissionType;
    feedbackmode: AddonModWorkshopOverallFeedbackMode;
    examplesmode?: AddonModWorkshopExampleMode;
    /** Whether teachers hand in work, too. */
    isForAll?: boolean;
    /** Authors and reviewers don't know each other. */
    isAnonymous?: boolean;
    /** HTML. */
    instructauthors?: string;
    instructreviewers?: string;
    conclusion?: string;
}

export interface WorkshopSubmission {
    id: number;
    workshop: number;
    user: number;
    title: string;
    /** HTML. */
    content: string;
    created: number;
    modified: number;
    isExample?: boolean;
    /** What a teacher has said of it. */
    published?: boolean;
    gradeover?: number;
    gradeoverby?: number;
    feedback?: string;
}

/** What a reviewer has said of one aspect. */
export interface WorkshopAnswer {
    grade?: number;
    /** HTML. */
    comment?: string;
    /** The number of a level, counted from 1. */
    level?: number;
}

export interface WorkshopAssessment {
    id: number;
    submission: number;
    reviewer: number;
    weight: number;
    modified: number;
    /** In the order of the aspects. Nothing until somebody has assessed. */
    answers: WorkshopAnswer[];
    feedback?: string;
    /** What a teacher has said of it: a part of a hundred. */
    gradinggradeover?: number;
    gradinggradeoverby?: number;
    feedbackreviewer?: string;
}

const sources: (() => { submissions: WorkshopSubmission[]; assessments: WorkshopAssessment[] })[] = [];

export const workshopSubmissions = defineTable<WorkshopSubmission>('workshop_submissions', () =>
    sources.flatMap(source => source().submissions),
);
export const workshopAssessments = defineTable<WorkshopAssessment>('workshop_assessments', () =>
    sources.flatMap(source => source().assessments),
);

/** Work that is there from the start. */
export function addWorkshopWork(source: (typeof sources)[number]): void {
    sources.push(source);
}

export const workshops = defineActivityType<Workshop>('workshop', {
    plural: 'Workshops',
    completionRule: (_rule, workshop, user, site) => ({
        done: !!site.rows(workshopSubmissions).first({ workshop: workshop.id, user: user.id }),
        description: 'Hand in your work',
    }),
    updates: (workshop, user, since, site) => {
        const submissions = site.rows(workshopSubmissions).where({ workshop: workshop.id });
        const ids = new Set(submissions.map(({ id }) => id));
        const assessments = site.rows(workshopAssessments).all.filter(({ submission }) => ids.has(submission));

        return [
            ...(submissions.some(row => row.user === user.id && row.modified > since) ? [{ name: 'submissions' }] : []),
            ...(assessments.some(row => row.reviewer === user.id && row.modified > since)
                ? [{ name: 'assessments' }]
                : []),
        ];
    },
});

export const hasBegun = ({ phase }: Workshop): boolean => phase > AddonModWorkshopPhase.PHASE_SETUP;
