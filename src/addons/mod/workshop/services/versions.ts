import { getContentKey } from '@core/classes/outbox/same-text';
import { CoreTextUtils } from '@core/services/utils/text';
import { Md5 } from 'ts-md5';
import type {
    WorkshopAssessmentEvaluationRow,
    WorkshopEvaluationRow,
    WorkshopSubmissionEvaluationRow,
} from './database/workshop';
import type { WorkshopAssessment, WorkshopRecord, WorkshopSubmission } from './types';

// What somebody has seen of something before they changed it. When the site has another version by then, somebody else, or
// the same person elsewhere, was faster. The device's clock has no say in it.

export const getVersion = (record?: Pick<WorkshopAssessment, 'timemodified'>): string =>
    String(record?.timemodified ?? 0);

/** The device doesn't know the time of what it has just sent, but what it says. */
export function getSubmissionVersion(submission?: WorkshopSubmission): string {
    if (!submission) {
        return getVersion();
    }

    const { attachmentfiles = [], content, title } = submission;
    const files = attachmentfiles.map(({ filename, filesize }) => `${filename}/${filesize}`).sort();

    return `${getVersion(submission)} ${Md5.hashStr(JSON.stringify([title, content].map(getContentKey).concat(files)))}`;
}

/** One of the two is enough: the site tells a text in one language or in all. */
export function isSameVersion(one: string, other: string): boolean {
    const [[time, text], [otherTime, otherText]] = [one, other].map(version => version.split(' '));

    return time === otherTime || (!!text && text === otherText);
}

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

/** Identifies an evaluation together with the version of the submission or assessment that it is about. */
export const getEvaluatedVersion = (
    evaluation: AssessmentEvaluation | SubmissionEvaluation,
    work: Pick<WorkshopAssessment, 'timemodified'>,
): string => `${getEvaluationVersion(evaluation)} ${getVersion(work)}`;

/** Whether the teacher has seen the evaluation that the site has now. */
export const hasSeenEvaluation = (
    { version }: WorkshopEvaluationRow,
    onSite: AssessmentEvaluation | SubmissionEvaluation,
): boolean => version.split(' ')[0] === getEvaluationVersion(onSite);

/** Whether the author has changed the evaluated submission or assessment since the teacher read it. */
export function isRewritten(
    { timemodified, version, worktime }: WorkshopEvaluationRow,
    work: Pick<WorkshopAssessment, 'timemodified'>,
): boolean {
    // Rows of earlier app versions have no `worktime`. A version that the teacher was asked about has its own.
    const [, decided = 0] = version.split(' ');

    return work.timemodified > Math.max(worktime ?? timemodified - 1, Number(decided));
}

const toWholeGrade = (grade?: number | null): string => (grade == null ? '' : String(Math.round(grade)));
