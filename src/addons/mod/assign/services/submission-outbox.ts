import { CoreError } from '@core/classes/errors/error';
import { CoreOutdatedWorkError, type Outbox } from '@core/classes/outbox/outbox';
import { getAttemptedRows } from '@core/classes/outbox/rows';
import { ReadingStrategy } from '@core/classes/site/types';
import { confirmVersion } from '@core/components/newer-version/newer-version';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import type { FileItem } from '@core/services/file-helper';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { AddonModAssignSubmissionStatusValues, ASSIGN_PLUGIN_SUBTYPES } from '@core/site-protocol/assign';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { ignoreRefusal } from '@core/utils/site-refusals';
import { describeSubmission, getTexts } from '../classes/versions';
import { isSameSubmission } from './arrived';
import { AddonModAssign } from './assign';
import { AddonModAssignHelper } from './assign-helper';
import { getFilesFolder, readSubmission } from './assign-offline';
import type { AddonModAssignSyncResult } from './assign-sync';
import { type StoredSubmission, SUBMISSIONS_TABLE } from './database/assign';
import { getSubmissionObjectFromAttempt } from './rules';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';
import { addBeginnings, describeResult, findConflicts, SUBMISSION_FIELDS, summarizeFiles } from './submission-parts';
import type {
    AssignOfflineSubmissionRow,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignSubmissionRecord,
} from './types';
import { getItem, getAssign, getStatusOnSite, readAgain } from './stored-work';

/**
 * What the site had of a row when it was looked up last: nothing, its contents, or also that the student has handed them in. `send`
 * goes on from there, so that no file is uploaded twice.
 */
const progress = new WeakMap<StoredSubmission, 'none' | 'saved' | 'submitted'>();

/** The site's submission, with its texts as they were written, as `versions` has read it last for a row. */
const latest = new WeakMap<StoredSubmission, AssignSubmissionRecord>();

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
        let hasLostFiles = false;

        if ((progress.get(row) ?? 'none') === 'none') {
            const pluginData = await prepareForSite(assign, submission, siteId, latest.get(row));

            if (Object.keys(pluginData).length) {
                const readAgain = async (): Promise<AssignSubmissionRecord | undefined> => {
                    await compare();

                    return latest.get(row);
                };
                const completeData = await addUnchangedParts(assign, pluginData, latest.get(row), readAgain, siteId);
                await AddonModAssign.saveSubmissionOnline(assign.id, completeData, siteId);
            }
            hasLostFiles = !!submission.plugindata['files_filemanager'] && !('files_filemanager' in pluginData);
        }
        if (submission.submitted && assign.submissiondrafts) {
            await AddonModAssign.submitForGradingOnline(assign.id, !!submission.submissionstatement, siteId);
        }
        await checkArrival(row, submission, siteId);

        return hasLostFiles ? { warnings: [await getFilesWarning(assign)] } : {};
    },

    async isOnSite(row, siteId) {
        progress.set(row, await readProgress(row, siteId));

        return progress.get(row) === 'submitted';
    },

    versions: {
        column: 'onlinetimemodified',
        isReadBack: true,

        /** Another device can have changed it, or somebody in the team. What the user has left alone follows them. */
        async read(row, siteId) {
            latest.delete(row);
            const assign = await getAssign(row, siteId);
            const { lastattempt } = await getStatusOnSite(row, siteId, false);
            const onSite = getSubmissionObjectFromAttempt(assign, lastattempt);
            if (!onSite) {
                return undefined;
            }

            latest.set(row, onSite);
            const { plugindata, submitted } = readSubmission(row);
            const hasData = Object.keys(plugindata).length > 0;
            if (hasData && AddonModAssignHelper.isSubmissionEmpty(assign, onSite)) {
                return undefined;
            }

            const { fields, hasRenewedFiles } = findConflicts(plugindata, onSite);
            const isSentIn = (sent: AssignPluginData, field: string): boolean =>
                field in sent || (field === 'files_filemanager' && hasRenewedFiles);

            return {
                id: onSite.timemodified,
                reason: Translate.instant('addon.mod_assign.warningsubmissionmodified'),
                // Whoever submits a draft for grading submits all of it.
                isHarmless: hasData && !(submitted && assign.submissiondrafts) && !fields.length,
                isWrittenBy: sent =>
                    canCompare(sent) &&
                    fields.every(field => isSentIn(readSubmission(sent).plugindata, field)) &&
                    isSameSubmission(readSubmission(sent), onSite),
                async compare() {
                    const folder = getFilesFolder(row.assignid, row.userid);
                    const newFiles = hasData ? await CoreRefusedWork.getFiles({ folder }, siteId) : [];

                    return {
                        onSite: describeSubmission(onSite),
                        own: hasData ? describeResult(plugindata, onSite, newFiles) : undefined,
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

/**
 * Saves a submission that can't wait on the device. Asks before it replaces what others have changed, too.
 *
 * @param pluginData For the site, without the text and the files if the user has left them alone.
 * @param files Those of the form.
 */
export async function saveAtOnce(
    assign: AssignRecord,
    submission: AssignSubmissionRecord,
    pluginData: AssignPluginData,
    files: readonly FileItem[],
    siteId: string,
): Promise<void> {
    const hasFiles = 'files_filemanager' in pluginData;
    const changes = { ...pluginData, ...(hasFiles && { files_filemanager: summarizeFiles(files) }) };
    let row: StoredSubmission = {
        assignid: assign.id,
        courseid: assign.course,
        userid: (await CoreSites.getSite(siteId)).getUserId(),
        plugindata: JSON.stringify(addBeginnings(changes, submission)),
        onlinetimemodified: submission.timemodified,
        ...{ timecreated: 0, timemodified: 0, submitted: 0, submissionstatement: 0 },
    };
    const confirm = async (): Promise<AssignSubmissionRecord | undefined> => {
        row = await confirmVersion(SUBMISSIONS.versions!, row, siteId);

        return latest.get(row);
    };

    const completeData = await addUnchangedParts(assign, pluginData, await confirm(), confirm, siteId);
    await AddonModAssign.saveSubmissionOnline(assign.id, completeData, siteId);
}

/**
 * Adds the site's present version of the text and the files that the user has left alone: sites may take a missing part for an
 * empty one.
 *
 * @param readAgain Compares with the site once more, and resolves with what it has by then: uploads can take minutes.
 */
async function addUnchangedParts(
    assign: AssignRecord,
    pluginData: AssignPluginData,
    onSite: AssignSubmissionRecord | undefined,
    readAgain: () => Promise<AssignSubmissionRecord | undefined>,
    siteId: string,
): Promise<AssignPluginData> {
    const completeData = { ...pluginData };
    const unchanged = (onSite?.plugins ?? []).filter(plugin => {
        const field = SUBMISSION_FIELDS[plugin.type];
        const isMissing = !!field && !(field in pluginData);

        return isMissing && (plugin.type !== 'file' || !AddonModAssignSubmissionDelegate.isPluginEmpty(assign, plugin));
    });
    await Promise.all(
        unchanged.map(plugin =>
            AddonModAssignSubmissionDelegate.copyPluginSubmissionData(assign, plugin, completeData, undefined, siteId),
        ),
    );

    const { files_filemanager: files, onlinetext_editor: text } = completeData;
    if (files === undefined && !(text as { itemid?: number } | undefined)?.itemid) {
        return completeData;
    }
    const newest = await readAgain();

    return newest?.timemodified === onSite?.timemodified
        ? completeData
        : addUnchangedParts(assign, pluginData, newest, readAgain, siteId);
}

/** Whether all that a row has sent can be found again on the site. What other plug-ins have can't. */
function canCompare(row: StoredSubmission): boolean {
    const names = Object.keys(readSubmission(row).plugindata);

    return names.length > 0 && names.every(name => ['onlinetext_editor', 'files_filemanager'].includes(name));
}

async function getFilesWarning({ name }: AssignRecord): Promise<string> {
    return Translate.instant('addon.mod_assign_submission_file.fileslost', {
        $a: CoreTextUtils.escapeHTML(await getPlainName(name)),
    });
}

async function readProgress(row: StoredSubmission, siteId: string): Promise<'none' | 'saved' | 'submitted'> {
    const assign = await getAssign(row, siteId);
    const onSite = getSubmissionObjectFromAttempt(assign, (await readAgain(row, siteId)).lastattempt);
    const submission = readSubmission(row);
    if (!isSameSubmission(submission, onSite)) {
        return 'none';
    }

    // Files look like those of a version that was sent before, when they have the same names.
    const begun = submission.plugindata['files_filemanager'] ? await getBegun(row, siteId) : [];
    if (begun.some(({ timecreated }) => timecreated !== row.timecreated)) {
        return 'none';
    }

    // Without drafts, saving and handing in are the same action.
    const isSubmitted =
        !row.submitted || !assign.submissiondrafts || onSite?.status === AddonModAssignSubmissionStatusValues.SUBMITTED;

    return isSubmitted ? 'submitted' : 'saved';
}

/** What may have arrived of the same user's submission: the row itself, and those that it has replaced. */
async function getBegun({ assignid, userid }: StoredSubmission, siteId: string): Promise<StoredSubmission[]> {
    const rows = await getAttemptedRows<StoredSubmission>(await CoreSites.getSiteDb(siteId), SUBMISSIONS);

    return rows.filter(row => row.assignid === assignid && row.userid === userid);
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
        (onSite?.timemodified ?? 0) === (latest.get(row)?.timemodified ?? row.onlinetimemodified) &&
        Object.keys(submission.plugindata).length &&
        !isSameSubmission(submission, onSite)
    ) {
        throw new CoreError('The site still has the former submission.');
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

/** @param onSite As the site has it now, if it tells. */
async function prepareForSite(
    assign: AssignRecord,
    submission: AssignOfflineSubmissionRow,
    siteId: string,
    onSite?: AssignSubmissionRecord,
): Promise<AssignPluginData> {
    const { record, plugins } = onSite?.plugins
        ? { record: onSite, plugins: onSite.plugins }
        : await getPlugins(assign, submission, siteId);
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
