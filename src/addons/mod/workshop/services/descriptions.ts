/*
 * Turns workshop work into text for people: a one-line label that names it, and HTML that shows it
 * beside what the site has. The describing functions are used for both sides of a comparison, so
 * that a difference in the output comes from the work and not from the layout. `getLabel` reads
 * what it needs itself, while the others take data that the caller has read. Titles and texts are
 * put into the HTML as they come, which means that a title typed as plain text has to be escaped
 * before it gets here.
 */
import { ReadingStrategy } from '@core/classes/site/types';
import { describeFiles } from '@core/components/newer-version/newer-version';
import { CoreUser } from '@core/features/user/services/user';
import type { FileItem } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { Translate } from '@core/singletons/translate';
import { AddonWorkshopAssessmentStrategyDelegate } from './strategy-delegate';
import type { WorkshopAssessmentForm, WorkshopRecord, WorkshopSubmission } from './types';
import type { getAssessmentEvaluation, getSubmissionEvaluation } from './versions';
import { AddonModWorkshop } from './workshop';

// How refused work is named, and shown beside a newer version on the site.

interface AboutSubmission {
    workshopid: number;
    courseid: number;
    submissionid: number;
}

/**
 * The label of an assessment or evaluation: the action, the title of the submission and, where the user may know it, the name
 * of the person whose work it is about.
 *
 * @param assessmentId Names the reviewer of this assessment in place of the author.
 */
export async function getLabel(
    actionKey: string,
    { courseid, submissionid, workshopid }: AboutSubmission,
    siteId: string,
    assessmentId?: number,
): Promise<string> {
    // A name for a label need not be the latest, so a copy on the device is preferred to asking
    // the site.
    const options = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
    const submission = await AddonModWorkshop.getSubmission(workshopid, submissionid, options);
    // The assessment is read only if its id is given.
    const userId = assessmentId
        ? (await AddonModWorkshop.getAssessment(workshopid, assessmentId, options)).reviewerid
        : submission.authorid;
    const title = await getPlainName(submission.title);
    // An id that is missing or 0 leaves the title alone: "Essay" instead of "Student One (Essay)".
    const text = userId ? `${await CoreUser.getUserFullNameWithDefault(userId, courseid, siteId)} (${title})` : title;

    return Translate.instant('core.labelledtext', { label: Translate.instant(actionKey), text });
}

/**
 * The title must be markup already, as it is in what the site returns. References to files in the
 * text are resolved with `contentfiles`, so the list has to belong to this text.
 */
export function describeSubmission({
    attachmentfiles,
    content,
    contentfiles,
    title,
}: Pick<WorkshopSubmission, 'title' | 'content' | 'contentfiles'> & { attachmentfiles?: FileItem[] }): string {
    return `<h3>${title}</h3>${CoreTextUtils.replacePluginfileUrls(content, contentfiles)}${describeFiles(attachmentfiles)}`;
}

/**
 * The feedback is expected as markup, and follows the answers.
 */
export async function describeAssessment(
    workshop: WorkshopRecord,
    form: WorkshopAssessmentForm,
    feedback: string,
    files?: FileItem[],
): Promise<string> {
    const strategy = await AddonWorkshopAssessmentStrategyDelegate.getStrategy(workshop.strategy);
    // A strategy that isn't found, or that can't describe its answers, adds nothing; feedback and
    // files are still shown.
    const answers = strategy?.describe?.(await strategy.getOriginalValues(form), form) ?? '';

    return answers + feedback + describeFiles(files);
}

/**
 * Stands alone because an assessment may carry a weight too, not only its evaluation.
 */
export function describeWeight(weight: number): string {
    const label = Translate.instant('addon.mod_workshop.assessmentweight');

    return `<p>${Translate.instant('core.labelledtext', { label, text: weight })}</p>`;
}

/**
 * The key `weight` tells the two kinds apart, so an evaluation of a submission must never get a
 * field of that name.
 */
export function describeEvaluation(
    evaluation: ReturnType<typeof getAssessmentEvaluation> | ReturnType<typeof getSubmissionEvaluation>,
): string {
    const translate = (key: string): string => Translate.instant(`addon.mod_workshop.${key}`);
    const describe = (key: string, grade: string): string => {
        // Only the empty string counts as not overridden. A grade of "0" is a string with a
        // character in it, and is shown as 0.
        const text = grade || translate('notoverridden');

        return `<p>${Translate.instant('core.labelledtext', { label: translate(key), text })}</p>`;
    };
    const lines =
        'weight' in evaluation
            ? describe('gradinggrade', evaluation.gradinggradeover) + describeWeight(evaluation.weight)
            : describe('givengrade', evaluation.gradeover) +
              (evaluation.published ? `<p>${translate('publishsubmission')}</p>` : '');

    return lines + evaluation.feedbacktext;
}
