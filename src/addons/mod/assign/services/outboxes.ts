import type { Outbox } from '@core/classes/outbox/outbox';
import { getBegunRows } from '@core/classes/outbox/rows';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { AddonModAssignSubmissionStatusValues, ASSIGN_PLUGIN_SUBTYPES } from '@core/site-protocol/assign';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { getFeedbackOfAttempt, isSameGrade, isSameSubmission } from './arrived';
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
import { getSubmissionObjectFromAttempt, isBlindMarking } from './rules';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';
import type {
    AssignOfflineSubmissionRow,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignSubmissionRecord,
    AssignSubmissionStatusRecord,
} from './types';

/** What a row belongs to. */
type OfAssignment = Pick<StoredSubmission, 'assignid' | 'courseid' | 'userid'>;

/** The site has these, and perhaps not yet the word that they are submitted: their files aren't sent again. */
const saved = new WeakSet<StoredSubmission>();

export const SUBMISSIONS: Outbox<StoredSubmission, AddonModAssignSyncResult> = {
    table: SUBMISSIONS_TABLE,
    getItem: row => ({
        ...getItem(row),
        text: getTexts(readSubmission(row).plugindata),
        folder: getFilesFolder(row.assignid, row.userid),
        userId: row.userid,
    }),

    async send(row, siteId) {
        const submission = readSubmission(row);
        const assign = await getAssign(row, siteId);
        const hasFiles = !!submission.plugindata['files_filemanager'];
        let hasLostFiles = false;

        if (!saved.has(row)) {
            const pluginData = await prepareForSite(assign, submission, siteId);

            if (Object.keys(pluginData).length) {
                await AddonModAssign.saveSubmissionOnline(assign.id, pluginData, siteId);
            }
            hasLostFiles = hasFiles && !('files_filemanager' in pluginData);
        }
        if (submission.submitted && assign.submissiondrafts) {
            await AddonModAssign.submitForGradingOnline(assign.id, !!submission.submissionstatement, siteId);
        }
        void readAgain(row, siteId);

        return hasLostFiles ? { warnings: [await getFilesWarning(assign)] } : {};
    },

    async isOnSite(row, siteId) {
        const [{ submissiondrafts }, onSite] = await Promise.all([
            getAssign(row, siteId),
            getSubmissionOnSite(row, siteId),
        ]);
        const submission = readSubmission(row);
        if (!isSameSubmission(submission, onSite)) {
            return false;
        }

        // Files look like those of a version that was sent before, when they have the same names.
        const begun = submission.plugindata['files_filemanager'] ? await getBegun(SUBMISSIONS, row, siteId) : [];
        if (begun.some(({ timecreated }) => timecreated !== row.timecreated)) {
            return false;
        }

        saved.add(row);

        return !row.submitted || !submissiondrafts || onSite?.status === AddonModAssignSubmissionStatusValues.SUBMITTED;
    },

    /** The user has changed it elsewhere, or somebody in the team. What was sent without a receipt is no such change. */
    async findNewer(row, siteId) {
        const onSite = await getSubmissionOnSite(row, siteId);
        if (!onSite || onSite.timemodified === row.onlinetimemodified) {
            return undefined;
        }
        // Somebody has opened the form on the site, and written nothing.
        if (
            onSite.status === AddonModAssignSubmissionStatusValues.NEW &&
            AddonModAssignHelper.isSubmissionEmpty(await getAssign(row, siteId), onSite)
        ) {
            return undefined;
        }

        const isOwn = (await getBegun(SUBMISSIONS, row, siteId))
            .map(readSubmission)
            .some(other => Object.keys(other.plugindata).length > 0 && isSameSubmission(other, onSite));

        return isOwn ? undefined : Translate.instant('addon.mod_assign.warningsubmissionmodified');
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
        text: getTexts(readGrade(row).plugindata),
        blockId: AddonModAssignSync.getGradeSyncId(row.assignid, row.userid),
    }),

    async send(row, siteId) {
        await AddonModAssign.submitGradingFormOnline(readGrade(row), siteId);
        void readAgain(row, siteId);
    },

    async isOnSite(row, siteId) {
        const site = await CoreSites.getSite(siteId);

        return isSameGrade(readGrade(row), await getStatusOnSite(row, siteId), site.getUserId());
    },

    /** Somebody else has graded it since, or the teacher elsewhere. */
    async findNewer(row, siteId) {
        const status = await getStatusOnSite(row, siteId);
        if (getFeedbackOfAttempt(status, row.attemptnumber).gradeddate <= row.onlinegradeddate) {
            return undefined;
        }

        const site = await CoreSites.getSite(siteId);
        const isOwn = (await getBegun(GRADES, row, siteId)).some(other =>
            isSameGrade(readGrade(other), status, site.getUserId()),
        );

        return isOwn ? undefined : Translate.instant('addon.mod_assign.warningsubmissiongrademodified');
    },
};

function getItem(row: OfAssignment): ReturnType<Outbox<StoredSubmission>['getItem']> {
    return {
        syncId: row.assignid,
        instanceId: row.assignid,
        name: async siteId => getPlainName((await getAssign(row, siteId)).name),
        courseId: row.courseid,
        event: { assignId: row.assignid },
    };
}

/** What somebody has written into the editors of the plug-ins. */
function getTexts(plugindata: AssignPluginData): string {
    return Object.values(plugindata)
        .map(value => (value as { text?: string } | null)?.text ?? '')
        .join('');
}

async function getFilesWarning({ name }: AssignRecord): Promise<string> {
    return Translate.instant('addon.mod_assign_submission_file.fileslost', { $a: await getPlainName(name) });
}

/** What may have arrived of the same user's work on the assignment: the row itself, and those that it has replaced. */
async function getBegun<Row extends OfAssignment>(
    outbox: Outbox<Row, AddonModAssignSyncResult>,
    row: Row,
    siteId: string,
) {
    const rows = await getBegunRows<Row>(await CoreSites.getSiteDb(siteId), outbox);

    return rows.filter(({ assignid, userid }) => assignid === row.assignid && userid === row.userid);
}

function getAssign({ courseid, assignid }: OfAssignment, siteId: string): Promise<AssignRecord> {
    return AddonModAssign.getAssignmentById(courseid, assignid, {
        readingStrategy: ReadingStrategy.PREFER_CACHE,
        siteId,
    });
}

/** As the site has it now. @param filter False for the texts as they were written. */
async function getStatusOnSite(
    row: OfAssignment,
    siteId: string,
    filter = true,
): Promise<AssignSubmissionStatusRecord> {
    const assign = await getAssign(row, siteId);

    return AddonModAssign.getSubmissionStatus(assign.id, {
        userId: row.userid,
        // Nobody is hidden from himself.
        isBlind: 'grade' in row && isBlindMarking(assign),
        cmId: assign.cmid,
        readingStrategy: ReadingStrategy.ONLY_NETWORK,
        filter,
        siteId,
    });
}

async function getSubmissionOnSite(row: OfAssignment, siteId: string): Promise<AssignSubmissionRecord | undefined> {
    const assign = await getAssign(row, siteId);

    return getSubmissionObjectFromAttempt(assign, (await getStatusOnSite(row, siteId)).lastattempt);
}

/** So that the device shows what the site has now, and people can go on with it, also when the connection ends. */
async function readAgain(row: OfAssignment, siteId: string): Promise<void> {
    await Promise.allSettled([getStatusOnSite(row, siteId), getStatusOnSite(row, siteId, false)]);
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

    return pluginData;
}
