import { mergeForm } from '@core/classes/outbox/form-changes';
import { ASSIGN_NO_GRADE } from '@core/site-protocol/assign';
import { type AssignFeedbackOfAttempt, getFeedbackOfAttempt } from './arrived';
import type { AssignGradeFields, AssignGrading, AssignRecord, AssignSubmissionStatusRecord } from './types';

const COMMENT = 'assignfeedbackcomments_editor';

/** Reads a number as the site writes it. */
export const readGradeValue = (grade?: string | number): number =>
    grade === undefined || grade === '' ? ASSIGN_NO_GRADE : Number(grade);

/** What a teacher has given. A comment that they haven't changed is missing. */
export function getGivenFields({
    grade,
    outcomes,
    plugindata,
    workflowstate,
}: Pick<AssignGrading, 'grade' | 'outcomes' | 'plugindata' | 'workflowstate'>): AssignGradeFields {
    const comment = plugindata[COMMENT] as { text: string } | undefined;

    return { ...outcomes, grade, workflowstate, ...(comment && { comment: comment.text }) };
}

/** The comment in a feedback, as HTML. Undefined where the site doesn't tell it. */
export const getComment = ({ plugins }: Partial<AssignFeedbackOfAttempt>): string | undefined =>
    plugins
        ?.find(({ type }) => type === 'comments')
        ?.editorfields?.map(({ text }) => text)
        .join('');

/** Two versions of what a teacher can change, and what becomes of them. */
interface GradeChanges {
    onSite: Partial<AssignGradeFields>;

    /** What the teacher has changed, and the site's version of all else. */
    merged: AssignGradeFields;

    /** Whether others have changed, or may have changed, what the teacher has changed, too. */
    hasConflict: boolean;

    /** Whether the teacher's comment may replace one that the site shows to nobody but its author. */
    hasHiddenComment: boolean;

    /** Whether the site has these fields from an earlier row of the same teacher. `isSameGrade` compares the comment. */
    isGivenBy(sent: AssignGrading): boolean;
}

/**
 * Compares what a teacher has given with what the site has now.
 *
 * @param status As `addHiddenGrade` returns it.
 * @param teacherId Who gives the grade.
 * @param outcomes Chosen values on the site, by item numbers.
 */
export function findGradeChanges(
    given: AssignGrading,
    { markingworkflow }: AssignRecord,
    status: AssignSubmissionStatusRecord,
    teacherId: number,
    outcomes: Record<number, number> = {},
): GradeChanges {
    const feedback = getFeedbackOfAttempt(status, given.attemptnumber);
    const comment = getComment(feedback);
    const onSite: Partial<AssignGradeFields> = {
        ...outcomes,
        // With a marking workflow, a missing grade can be one that nobody may know.
        ...((feedback.grade || !markingworkflow) && { grade: readGradeValue(feedback.grade?.grade) }),
        ...(status.lastattempt && { workflowstate: markingworkflow ? status.lastattempt.gradingstatus : '' }),
        ...(comment !== undefined && { comment }),
    };
    const { merged, conflicts } = mergeForm<AssignGradeFields>({
        began: given.began?.fields ?? {},
        own: getGivenFields(given),
        onSite,
    });
    const isNewer = feedback.gradeddate > given.onlinegradeddate;
    const hasUnknown = Object.keys(given.plugindata).some(name => name !== COMMENT || comment === undefined);
    // A site can hide the comments of markers from each other until their release. Then the form began without it.
    const { grader = 0 } = feedback.grade ?? {};
    const hasHiddenComment = COMMENT in given.plugindata && comment === undefined && grader > 0 && grader !== teacherId;

    return {
        onSite,
        merged,
        hasConflict: conflicts.length > 0 || (isNewer && hasUnknown) || hasHiddenComment,
        hasHiddenComment,
        isGivenBy(sent) {
            const fields = getGivenFields(sent);

            return (conflicts as (keyof AssignGradeFields)[]).every(name =>
                name === 'comment' ? name in fields : fields[name] === onSite[name],
            );
        },
    };
}
