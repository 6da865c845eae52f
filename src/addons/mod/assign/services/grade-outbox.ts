import { CoreError } from '@core/classes/errors/error';
import type { Outbox } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreGradesHelper } from '@core/features/grades/services/grades-helper';
import type { GradeItemDisplay } from '@core/features/grades/services/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { AddonModAssignSubmissionStatusValues, ASSIGN_LAST_ATTEMPT } from '@core/site-protocol/assign';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { ignoreRefusal } from '@core/utils/site-refusals';
import { AssignGradeForm } from '../classes/grade-form';
import { describeFeedback, describeFields, describeOthers, describeSubmission, getTexts } from '../classes/versions';
import { type AssignFeedbackOfAttempt, getFeedbackOfAttempt, isSameGrade } from './arrived';
import { AddonModAssign } from './assign';
import { readGrade } from './assign-offline';
import { AddonModAssignSync, type AddonModAssignSyncResult } from './assign-sync';
import { type StoredGrade, SUBMISSIONS_GRADES_TABLE } from './database/assign';
import { findGradeChanges, readGradeValue } from './grade-fields';
import { getSubmissionObjectFromAttempt, isBlindMarking } from './rules';
import { addHiddenGrade, findOtherGradesInTeam, type GradeInTeam } from './grades-list';
import type { AssignRecord, AssignSubmissionRecord, AssignSubmissionStatusRecord } from './types';
import { getItem, getAssign, findStudent, getStatusOnSite, readAgain } from './stored-work';

/** Seconds by which the clocks of the site and of the app may differ. */
const CLOCK_TOLERANCE = 10;

export const GRADES: Outbox<StoredGrade, AddonModAssignSyncResult> = {
    table: SUBMISSIONS_GRADES_TABLE,
    getItem: row => ({
        ...getItem(row),
        label: siteId => getGradeLabel(row, siteId),
        text: getTexts(readGrade(row).plugindata),
        page: `submission/${row.userid}`,
        blockId: AddonModAssignSync.getGradeSyncId(row.assignid, row.userid),
    }),

    async send(row, siteId) {
        const site = await CoreSites.getSite(siteId);
        const sentAt = site.clock.isSure ? site.clock.now() / 1000 : 0;

        const { userId } = await findStudent(row, siteId);
        const given = readGrade(row);
        // `versions` has just read the status.
        const status = given.began && (await ignoreRefusal(getGradeStatus(row, siteId, ReadingStrategy.PREFER_CACHE)));
        const { grade, workflowstate } = status
            ? findGradeChanges(given, await getAssign(row, siteId), status, site.getUserId()).merged
            : given;
        const addattempt = Number(!!row.addattempt && !(await hasLaterAttempt(row, siteId)));
        await AddonModAssign.submitGradingFormOnline(
            { ...given, grade, workflowstate, userid: userId, addattempt },
            siteId,
        );
        await checkGradeArrival(row, sentAt, siteId);
    },

    async isOnSite(row, siteId) {
        const site = await CoreSites.getSite(siteId);

        return isSameGrade(readGrade(row), await readAgain(row, siteId), site.getUserId());
    },

    versions: {
        // The times of what the teacher has read are in columns of their own. This one has what they were asked about.
        column: 'seen',
        isReadBack: true,

        /**
         * The student has submitted something newer than the teacher has read, somebody has changed the same fields since, the
         * assignment has another highest grade or scale, or somebody in the team has a grade apart from the others.
         */
        async read(row, siteId) {
            const site = await CoreSites.getSite(siteId);
            const [assign, status, others, { form, hasNewScale, outcomes }] = await Promise.all([
                getAssign(row, siteId),
                getGradeStatus(row, siteId),
                findReplacedInTeam(row, siteId),
                readScales(row, siteId),
            ]);
            const given = readGrade(row);
            const unread = findUnread(row, assign, status);
            const feedback = findNewerFeedback(row, status);
            // Earlier versions of the app have stored rows without what their form began with.
            const changes = given.began
                ? findGradeChanges(given, assign, status, site.getUserId(), outcomes)
                : undefined;
            const hasConflict = changes ? changes.hasConflict || hasNewScale : !!feedback;
            if (!unread && !feedback && !others.length && !hasConflict) {
                return undefined;
            }

            return {
                id: JSON.stringify([
                    unread?.timemodified,
                    feedback?.gradeddate,
                    ...others.map(({ grade }) => [grade.userid, grade.timemodified]),
                    ...(changes ? [changes.onSite.workflowstate, hasNewScale && form.maxGrade] : []),
                ]),
                isSeenByOldRow: false,
                isHarmless: !unread && !others.length && !hasConflict,
                reason: Translate.instant(`addon.mod_assign.${getReason(!!unread, hasNewScale)}`),
                isWrittenBy: sent =>
                    !unread &&
                    !others.length &&
                    !hasNewScale &&
                    isSameGrade(readGrade(sent), status, site.getUserId()) &&
                    (!changes || changes.isGivenBy(readGrade(sent))),
                compare() {
                    const work = unread ? describeSubmission(unread) : '';
                    if (!hasConflict && !others.length) {
                        return { onSite: work, isKept: true };
                    }

                    const newest = getFeedbackOfAttempt(status, row.attemptnumber);
                    const comment = changes?.hasHiddenComment
                        ? `<p>${Translate.instant('core.comments.commentsnotworking')}</p>`
                        : describeFeedback(newest);
                    const fields = changes ?? {
                        onSite: { grade: readGradeValue(newest.grade?.grade) },
                        merged: { grade: given.grade },
                    };
                    const ownForm = hasNewScale ? new AssignGradeForm(given.began?.info) : form;
                    const hasComment = Object.keys(given.plugindata).length > 0;

                    return {
                        onSite:
                            work +
                            (hasConflict ? describeFields(form, fields.onSite, hasNewScale) + comment : '') +
                            (describeOthers(form, others) ?? ''),
                        own:
                            describeFields(ownForm, fields.merged, hasNewScale) +
                            (hasComment ? getTexts(given.plugindata) : comment),
                    };
                },
            };
        },
    },
};

/** What the student has got since the teacher has seen the feedback. */
function findNewerFeedback(
    { attemptnumber, onlinegradeddate }: StoredGrade,
    status: AssignSubmissionStatusRecord,
): AssignFeedbackOfAttempt | undefined {
    const feedback = getFeedbackOfAttempt(status, attemptnumber);

    return feedback.gradeddate > onlinegradeddate ? feedback : undefined;
}

/** Why a grade is held back, as a language key. */
function getReason(isUnread: boolean, hasNewScale: boolean): string {
    if (isUnread) {
        return 'warningsubmissionmodified';
    }

    return hasNewScale ? 'warninggradescale' : 'warningsubmissiongrademodified';
}

/** What the student has submitted since the teacher has read the submission. */
function findUnread(
    { attemptnumber, onlinesubmissiondate }: StoredGrade,
    assign: AssignRecord,
    { lastattempt }: AssignSubmissionStatusRecord,
): AssignSubmissionRecord | undefined {
    const onSite = getSubmissionObjectFromAttempt(assign, lastattempt);
    const isUnread =
        // An earlier version of the app has stored rows without the time.
        onlinesubmissiondate != null &&
        onSite?.status === AddonModAssignSubmissionStatusValues.SUBMITTED &&
        onSite.timemodified > onlinesubmissiondate &&
        // A grade for an earlier attempt stays with that.
        [ASSIGN_LAST_ATTEMPT, onSite.attemptnumber].includes(attemptnumber);

    return isUnread ? onSite : undefined;
}

/** Whether the student has got another attempt already: with one more, they would lose what they are writing. */
async function hasLaterAttempt(row: StoredGrade, siteId: string): Promise<boolean> {
    const status = await ignoreRefusal(getStatusOnSite(row, siteId));
    const submission = getSubmissionObjectFromAttempt(await getAssign(row, siteId), status?.lastattempt);

    return (submission?.attemptnumber ?? 0) > Math.max(row.attemptnumber, 0);
}

/** The separate grades of team members that a grade for the whole team would replace. */
async function findReplacedInTeam(row: StoredGrade, siteId: string): Promise<GradeInTeam[]> {
    const assign = await getAssign(row, siteId);
    if (!row.applytoall || !assign.teamsubmission) {
        return [];
    }

    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const { userId } = await findStudent(row, siteId);
    // Without a submission it is the first one.
    const attempt = Math.max(row.attemptnumber, 0);

    return (await ignoreRefusal(findOtherGradesInTeam(assign, userId, attempt, options))) ?? [];
}

/** An empty form, which knows how the assignment's grades are written. */
async function getGradeForm(row: StoredGrade, siteId: string, outcomes?: GradeItemDisplay[]): Promise<AssignGradeForm> {
    const { cmid, grade } = await getAssign(row, siteId);
    const info = await ignoreErrors(CoreCourse.getModuleBasicGradeInfo(cmid, siteId));

    return new AssignGradeForm(info ?? { grade }, outcomes);
}

/**
 * Reads what the teacher's values are compared with: the highest grade or the scale, and the student's present outcomes. What
 * the site doesn't tell holds back no grade.
 */
async function readScales(
    row: StoredGrade,
    siteId: string,
): Promise<{ form: AssignGradeForm; hasNewScale: boolean; outcomes: Record<number, number> }> {
    const { began, courseid, grade, outcomes } = readGrade(row);
    const { cmid } = await getAssign(row, siteId);
    const { isBlind, userId } = await findStudent(row, siteId);
    const hasOutcomes = !!began && !isBlind && Object.keys(outcomes).length > 0;
    const [info, items] = await Promise.all([
        began && grade >= 0 && grade !== began.fields.grade
            ? ignoreErrors(
                  CoreCourse.getModuleBasicInfo(cmid, { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId }),
              )
            : undefined,
        hasOutcomes
            ? ignoreErrors(CoreGradesHelper.getGradeModuleItems(courseid, cmid, userId, undefined, siteId, true))
            : undefined,
    ]);
    const form = await getGradeForm(row, siteId, items);
    const chosen = form.getChosen();

    return {
        form,
        hasNewScale: !!info && (info.grade ?? 0) !== began?.info.grade,
        outcomes: Object.fromEntries(Object.entries(chosen).filter(([item]) => item in outcomes)),
    };
}

/** Names the grade and the student, also when the assignment has been deleted. */
async function getGradeLabel(row: StoredGrade, siteId: string): Promise<string> {
    const { began } = readGrade(row);
    const form = began
        ? new AssignGradeForm(began.info)
        : await ignoreErrors(getGradeForm(row, siteId), new AssignGradeForm());
    const name =
        (row.isblind ?? isBlindMarking(await getAssign(row, siteId)))
            ? Translate.instant('addon.mod_assign.hiddenuser', { $a: row.userid })
            : await CoreUser.getUserFullNameWithDefault(row.userid, row.courseid, siteId);
    const value = form.describe(String(row.grade));
    if (!value) {
        return Translate.instant('core.labelledtext', { label: Translate.instant('core.grades.feedback'), text: name });
    }

    const grade = form.maxGrade ? `${value}/${form.maxGrade}` : value;

    return Translate.instant('addon.mod_assign.gradefor', { grade, name });
}

/** The status of a student, also with a grade that they may not see yet. */
async function getGradeStatus(
    row: StoredGrade,
    siteId: string,
    readingStrategy = ReadingStrategy.ONLY_NETWORK,
): Promise<AssignSubmissionStatusRecord> {
    const [assign, { userId }, status] = await Promise.all([
        getAssign(row, siteId),
        findStudent(row, siteId),
        getStatusOnSite(row, siteId, true, readingStrategy),
    ]);
    const options = { readingStrategy, siteId };

    return (await ignoreRefusal(addHiddenGrade(status, assign, userId, row.attemptnumber, options))) ?? status;
}

/** The same for grades. Where students see them later, only the teachers' list tells whether one has changed. */
async function checkGradeArrival(row: StoredGrade, sentAt: number, siteId: string): Promise<void> {
    const [site, assign, { isBlind, userId }, status] = await Promise.all([
        CoreSites.getSite(siteId),
        getAssign(row, siteId),
        findStudent(row, siteId),
        ignoreRefusal(readAgain(row, siteId)),
    ]);
    if (!status || isBlind || isSameGrade(readGrade(row), status, site.getUserId())) {
        return;
    }

    const options = { cmId: assign.cmid, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const grades = await ignoreRefusal(AddonModAssign.getAssignmentGrades(assign.id, options));
    const own = grades?.filter(({ userid }) => userid === userId) ?? [];
    // It has the last attempts only.
    const isOfEarlier =
        row.attemptnumber !== ASSIGN_LAST_ATTEMPT && own.some(({ attemptnumber }) => attemptnumber > row.attemptnumber);
    const isOld = own.every(({ timemodified }) => timemodified < sentAt - CLOCK_TOLERANCE);
    const isEmpty = row.grade < 0 && !getTexts(readGrade(row).plugindata);
    if (grades && !isEmpty && !isOfEarlier && isOld) {
        throw new CoreError('The site does not have the grade.');
    }
}
