import { CoreTextUtils } from '@core/services/utils/text';
import type { WorkshopSubmissionEvaluationRow, WorkshopAssessmentEvaluationRow } from './database/workshop';
import type { WorkshopAssessment, WorkshopRecord, WorkshopSubmission } from './types';

// What somebody has seen of something before they changed it. When the site has another version by then, somebody else, or
// the same person elsewhere, was faster. The device's clock has no say in it.

export const getVersion = (record?: Pick<WorkshopAssessment | WorkshopSubmission, 'timemodified'>): string =>
    String(record?.timemodified ?? 0);

type SubmissionEvaluation = Pick<WorkshopSubmissionEvaluationRow, 'feedbacktext' | 'gradeover' | 'published'>;
type AssessmentEvaluation = Pick<WorkshopAssessmentEvaluationRow, 'feedbacktext' | 'gradinggradeover' | 'weight'>;

/** What a teacher has said of a submission, in the form in which it is stored and sent. */
export const getSubmissionEvaluation = ({
    feedbackauthor,
    gradeover,
    published,
}: WorkshopSubmission): SubmissionEvaluation => ({
    feedbacktext: feedbackauthor ?? '',
    gradeover: toWholeGrade(gradeover),
    published: Number(!!published),
});

export const getAssessmentEvaluation = (
    { feedbackreviewer = '', gradinggradeover, weight }: WorkshopAssessment,
    { gradinggrade }: Pick<WorkshopRecord, 'gradinggrade'>,
): AssessmentEvaluation => ({
    feedbacktext: feedbackreviewer,
    // The site tells a part of a hundred, and takes a grade.
    gradinggradeover: toWholeGrade(gradinggradeover == null ? undefined : (gradinggradeover * gradinggrade) / 100),
    weight,
});

/** Markup doesn't count: the site may have added some. */
export function getEvaluationVersion({
    feedbacktext,
    ...evaluation
}: AssessmentEvaluation | SubmissionEvaluation): string {
    const words = CoreTextUtils.cleanTags(feedbacktext, { singleLine: true }).replace(/\s+/g, '');
    const { gradeover, gradinggradeover, published, weight } = evaluation as Partial<
        AssessmentEvaluation & SubmissionEvaluation
    >;

    return JSON.stringify([words, gradeover ?? gradinggradeover, published ?? weight]);
}

const toWholeGrade = (grade?: number | null): string => (grade == null ? '' : String(Math.round(grade)));
