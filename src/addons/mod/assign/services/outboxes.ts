import { CoreError } from '@core/classes/errors/error';
import { CoreOutdatedWorkError, type Outbox } from '@core/classes/outbox/outbox';
import { getAttemptedRows } from '@core/classes/outbox/rows';
import { ReadingStrategy } from '@core/classes/site/types';
import { confirmVersion, describeFiles } from '@core/components/newer-version/newer-version';
import { CoreCourse } from '@core/features/course/services/course';
import type { OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { CoreGradesHelper } from '@core/features/grades/services/grades-helper';
import type { GradeItemDisplay } from '@core/features/grades/services/types';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { CoreUser } from '@core/features/user/services/user';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import {
    AddonModAssignSubmissionStatusValues,
    ASSIGN_LAST_ATTEMPT,
    ASSIGN_PLUGIN_SUBTYPES,
} from '@core/site-protocol/assign';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { ignoreRefusal, isGoneFromSite } from '@core/utils/site-refusals';
import { AssignGradeForm } from '../classes/grade-form';
import { describeFeedback, describeFields, describeOthers, describeSubmission } from '../classes/versions';
import { type AssignFeedbackOfAttempt, getFeedbackOfAttempt, isSameGrade, isSameSubmission } from './arrived';
import { AddonModAssign } from './assign';
import { AddonModAssignHelper } from './assign-helper';
import { getFilesFolder, readGrade, readSubmission } from './assign-offline';
import { AddonModAssignSync, type AddonModAssignSyncResult } from './assign-sync';
import {
    type StoredGrade,
    type StoredSubmission,
    SUBMISSIONS_GRADES_TABLE,
    SUBMISSIONS_TABLE,
} from './database/assign';
import { addHiddenGrade, findGradeChanges, readGradeValue } from './grade-fields';
import { getSubmissionObjectFromAttempt, isBlindMarking } from './rules';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';
import { findOtherGradesInTeam, type GradeInTeam } from './team-grades';
import type {
    AssignOfflineSubmissionRow,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignSubmissionRecord,
    AssignSubmissionStatusRecord,
} from './types';

/** Seconds by which the clocks of the site and of the app may differ. */
const CLOCK_TOLERANCE = 10;

/** What a row belongs to. */
type OfAssignment = Pick<StoredSubmission, 'assignid' | 'courseid' | 'userid'>;

/** The site has these, and perhaps not yet the word that they are submitted: their files aren't sent again. */
const saved = new WeakSet<StoredSubmission>();

export const SUBMISSIONS: Outbox<StoredSubmission, AddonModAssignSyncResult> = {
    table: SUBMISSIONS_TABLE,
    getItem: row => ({
        ...getItem(row),
        // Without drafts, saving and handing in are the same action.
        label: async siteId =>
            row.submitted && (await getAssign(row, siteId)).submissiondrafts
                ? Translate.instant('addon.mod_assign.submitassignment')
                : '',
        text: getTexts(readSubmission(row).plugindata),
        folder: getFilesFolder(row.assignid, row.userid),
        userId: row.userid,
        page: 'edit',
    }),

    async send(row, siteId, compare) {
        const submission = readSubmission(row);
        const assign = await getAssign(row, siteId);
        const hasFiles = !!submission.plugindata['files_filemanager'];
        let hasLostFiles = false;

        if (!saved.has(row)) {
            const pluginData = await prepareForSite(assign, submission, siteId);

            if (hasFiles) {
                // They have been uploaded meanwhile.
                await compare();
            }
            if (Object.keys(pluginData).length) {
                await AddonModAssign.saveSubmissionOnline(assign.id, pluginData, siteId);
            }
            hasLostFiles = hasFiles && !('files_filemanager' in pluginData);
        }
        if (submission.submitted && assign.submissiondrafts) {
            await AddonModAssign.submitForGradingOnline(assign.id, !!submission.submissionstatement, siteId);
        }
        await checkArrival(row, submission, siteId);

        return hasLostFiles ? { warnings: [await getFilesWarning(assign)] } : {};
    },

    async isOnSite(row, siteId) {
        const assign = await getAssign(row, siteId);
        const onSite = getSubmissionObjectFromAttempt(assign, (await readAgain(row, siteId)).lastattempt);
        const submission = readSubmission(row);
        if (!isSameSubmission(submission, onSite)) {
            return false;
        }

        // Files look like those of a version that was sent before, when they have the same names.
        const begun = submission.plugindata['files_filemanager'] ? await getBegun(row, siteId) : [];
        if (begun.some(({ timecreated }) => timecreated !== row.timecreated)) {
            return false;
        }

        saved.add(row);

        return (
            !row.submitted ||
            !assign.submissiondrafts ||
            onSite?.status === AddonModAssignSubmissionStatusValues.SUBMITTED
        );
    },

    versions: {
        column: 'onlinetimemodified',
        isReadBack: true,

        /** Another device can have changed it, or somebody in the team. */
        async read(row, siteId) {
            const assign = await getAssign(row, siteId);
            const onSite = getSubmissionObjectFromAttempt(assign, (await getStatusOnSite(row, siteId)).lastattempt);
            const { plugindata } = readSubmission(row);
            const hasData = Object.keys(plugindata).length > 0;
            if (!onSite || (hasData && AddonModAssignHelper.isSubmissionEmpty(assign, onSite))) {
                return undefined;
            }

            return {
                id: onSite.timemodified,
                reason: Translate.instant('addon.mod_assign.warningsubmissionmodified'),
                isWrittenBy: sent => canCompare(sent) && isSameSubmission(readSubmission(sent), onSite),
                async compare() {
                    const files = plugindata['files_filemanager'] as OfflineFilesSummary | undefined;
                    const folder = getFilesFolder(row.assignid, row.userid);
                    const newFiles = hasData ? await CoreRefusedWork.getFiles({ folder }, siteId) : [];

                    return {
                        onSite: describeSubmission(onSite),
                        own: hasData
                            ? getTexts(plugindata) + describeFiles([...(files?.online ?? []), ...newFiles])
                            : undefined,
                    };
                },
            };
        },
    },

    async removeFiles(row, siteId) {
        const submission = readSubmission(row);
        const assign = await getAssign(row, siteId);
        const { record, plugins } = await getPlugins(assign, submission, siteId);

        await Promise.all(
            plugins.map(plugin =>
                AddonModAssignSubmissionDelegate.deletePluginOfflineData(assign, record, plugin, submission, siteId),
            ),
        );
    },
};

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
        const { clock } = await CoreSites.getSite(siteId);
        const sentAt = clock.isSure ? clock.now() / 1000 : 0;

        const { userId } = await findStudent(row, siteId);
        const given = readGrade(row);
        // `versions` has just read the status.
        const status = given.began && (await ignoreRefusal(getGradeStatus(row, siteId, ReadingStrategy.PREFER_CACHE)));
        const { grade, workflowstate } = status
            ? findGradeChanges(given, await getAssign(row, siteId), status).merged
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
            const changes = given.began ? findGradeChanges(given, assign, status, outcomes) : undefined;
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
                    const comment = describeFeedback(newest);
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

/** For a submission that can't wait on the device: asks before it replaces a newer one. */
export async function confirmSubmission(
    { course, id }: AssignRecord,
    { timemodified }: AssignSubmissionRecord,
    pluginData: AssignPluginData,
    siteId: string,
): Promise<void> {
    const row: StoredSubmission = {
        assignid: id,
        courseid: course,
        userid: (await CoreSites.getSite(siteId)).getUserId(),
        plugindata: JSON.stringify(pluginData),
        onlinetimemodified: timemodified,
        ...{ timecreated: 0, timemodified: 0, submitted: 0, submissionstatement: 0 },
    };

    await confirmVersion(SUBMISSIONS.versions!, row, siteId);
}

/** Whether all that a row has sent can be found again on the site. What other plug-ins have can't. */
function canCompare(row: StoredSubmission): boolean {
    const names = Object.keys(readSubmission(row).plugindata);

    return names.length > 0 && names.every(name => ['onlinetext_editor', 'files_filemanager'].includes(name));
}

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

function getItem(row: OfAssignment): ReturnType<Outbox<StoredSubmission>['getItem']> {
    return {
        syncId: row.assignid,
        instanceId: row.assignid,
        name: async siteId => getPlainName((await getAssign(row, siteId)).name),
        courseId: row.courseid,
        event: { assignId: row.assignid },
    };
}

/** What somebody has written into the editors and fields of the plug-ins. */
function getTexts(plugindata: AssignPluginData): string {
    return Object.values(plugindata)
        .map(value =>
            typeof value === 'string'
                ? `<p>${CoreTextUtils.escapeHTML(value)}</p>`
                : ((value as { text?: string } | null)?.text ?? ''),
        )
        .join('');
}

async function getFilesWarning({ name }: AssignRecord): Promise<string> {
    return Translate.instant('addon.mod_assign_submission_file.fileslost', {
        $a: CoreTextUtils.escapeHTML(await getPlainName(name)),
    });
}

/** What may have arrived of the same user's submission: the row itself, and those that it has replaced. */
async function getBegun({ assignid, userid }: StoredSubmission, siteId: string): Promise<StoredSubmission[]> {
    const rows = await getAttemptedRows<StoredSubmission>(await CoreSites.getSiteDb(siteId), SUBMISSIONS);

    return rows.filter(row => row.assignid === assignid && row.userid === userid);
}

async function getAssign({ courseid, assignid }: OfAssignment, siteId: string): Promise<AssignRecord> {
    const read = (readingStrategy: ReadingStrategy): Promise<AssignRecord> =>
        AddonModAssign.getAssignmentById(courseid, assignid, { readingStrategy, siteId });

    try {
        return await read(ReadingStrategy.PREFER_CACHE);
    } catch (error) {
        if (!isGoneFromSite(error)) {
            throw error;
        }

        // It may only have been hidden when the device read the list.
        return read(ReadingStrategy.ONLY_NETWORK);
    }
}

/** Whom a grade is for. By now, the id that has hidden a student may be that of somebody else. */
async function findStudent(
    { assignid, courseid, isblind, userid }: OfAssignment & Pick<StoredGrade, 'isblind'>,
    siteId: string,
): Promise<{ userId: number; isBlind: boolean }> {
    if (!(isblind ?? isBlindMarking(await getAssign({ assignid, courseid, userid }, siteId)))) {
        return { userId: userid, isBlind: false };
    }

    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const isBlind = isBlindMarking(await AddonModAssign.getAssignmentById(courseid, assignid, options));

    return {
        userId: isBlind ? userid : await AddonModAssign.getRevealedUser(assignid, userid, options),
        isBlind,
    };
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

/** As the site has it now. @param filter False for the texts as they were written. */
async function getStatusOnSite(
    row: OfAssignment,
    siteId: string,
    filter = true,
    readingStrategy = ReadingStrategy.ONLY_NETWORK,
): Promise<AssignSubmissionStatusRecord> {
    // Nobody is hidden from himself.
    const student = 'onlinegradeddate' in row ? await findStudent(row, siteId) : { userId: row.userid };
    const assign = await getAssign(row, siteId);

    return AddonModAssign.getSubmissionStatus(assign.id, {
        ...student,
        cmId: assign.cmid,
        readingStrategy,
        filter,
        siteId,
    });
}

/**
 * Has the device know what the site has made of the work, so that people can go on with it when the connection ends. Until
 * then the row stays: without it, the next one would begin with an older text, and be taken for a conflict with this one.
 */
async function readAgain(row: OfAssignment, siteId: string): Promise<AssignSubmissionStatusRecord> {
    const [shown] = await Promise.all([getStatusOnSite(row, siteId), getStatusOnSite(row, siteId, false)]);

    return shown;
}

/** Whatever stands between the app and the site may answer with nothing, which is also what the site says when all is well. */
async function checkArrival(
    row: StoredSubmission,
    submission: AssignOfflineSubmissionRow,
    siteId: string,
): Promise<void> {
    // Who may not see what they have sent can't go on with it, either.
    const attempt = (await ignoreRefusal(readAgain(row, siteId)))?.lastattempt;
    const assign = await getAssign(row, siteId);
    const onSite = getSubmissionObjectFromAttempt(assign, attempt);

    // That of a team may wait for the others.
    if (
        submission.submitted &&
        assign.submissiondrafts &&
        !assign.teamsubmission &&
        onSite?.status === AddonModAssignSubmissionStatusValues.DRAFT
    ) {
        throw new CoreError('The site still has a draft.');
    }
    if (
        attempt &&
        (onSite?.timemodified ?? 0) === row.onlinetimemodified &&
        Object.keys(submission.plugindata).length &&
        !isSameSubmission(submission, onSite)
    ) {
        throw new CoreError('The site still has the former submission.');
    }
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

/** Without a submission on the site, the plug-ins of the assignment's settings have the data. */
async function getPlugins(
    assign: AssignRecord,
    { userid }: AssignOfflineSubmissionRow,
    siteId: string,
): Promise<{ record: AssignSubmissionRecord; plugins: AssignPluginRecord[] }> {
    const status = await ignoreErrors(
        AddonModAssign.getSubmissionStatus(assign.id, {
            userId: userid,
            cmId: assign.cmid,
            readingStrategy: ReadingStrategy.PREFER_CACHE,
            siteId,
        }),
    );
    const submission = getSubmissionObjectFromAttempt(assign, status?.lastattempt);

    return {
        record: submission ?? { ...AddonModAssignHelper.createEmptySubmission(), userid },
        plugins:
            submission?.plugins ?? AddonModAssignHelper.getPluginsEnabled(assign, ASSIGN_PLUGIN_SUBTYPES.SUBMISSION),
    };
}

async function prepareForSite(
    assign: AssignRecord,
    submission: AssignOfflineSubmissionRow,
    siteId: string,
): Promise<AssignPluginData> {
    const { record, plugins } = await getPlugins(assign, submission, siteId);
    const pluginData: AssignPluginData = {};
    if (CoreSites.isCurrentSite(siteId)) {
        await untilSitePluginsLoaded();
    }

    await Promise.all(
        plugins.map(plugin =>
            AddonModAssignSubmissionDelegate.preparePluginSyncData(
                assign,
                record,
                plugin,
                submission,
                pluginData,
                siteId,
            ),
        ),
    );

    // Files say themselves what is missing of them, where the teacher still takes any.
    const takesFiles = plugins.some(({ type }) => type === 'file');
    const isMissing = (name: string): boolean => !(name in pluginData) && !(name === 'files_filemanager' && takesFiles);
    if (Object.keys(submission.plugindata).some(isMissing)) {
        // What nobody sends would be gone with the row.
        throw plugins.every(({ type }) => AddonModAssignSubmissionDelegate.hasHandler(type))
            ? new CoreOutdatedWorkError(Translate.instant('addon.mod_assign.warningsubmissionmodified'))
            : // Plug-ins belong to the account in use: their scripts must not run beside those of another.
              new CoreError(
                  Translate.instant(
                      CoreSites.isCurrentSite(siteId) ? 'core.errorsync' : 'core.settings.cannotsyncloggedout',
                  ),
              );
    }

    return pluginData;
}
