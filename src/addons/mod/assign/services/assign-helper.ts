import { Injectable } from '@angular/core';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { ReadingStrategy } from '@core/classes/site/types';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { CoreFileSession } from '@core/services/file-session';
import { CoreGroups } from '@core/services/groups';
import { CoreSites } from '@core/services/sites';
import { AddonModAssignSubmissionStatusValues } from '@core/site-protocol/assign';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { ASSIGN_COMPONENT } from '../component';
import { AddonModAssign } from './assign';
import { AddonModAssignOffline, type WorkInForm } from './assign-offline';
import { AddonModAssignFeedbackDelegate } from './feedback-delegate';
import { createEmptySubmission, getParticipantSubmissions } from './participants';
import { saveAtOnce } from './submission-outbox';
import { isBlindMarking } from './rules';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';
import { addBeginnings, SUBMISSION_FIELDS } from './submission-parts';
import type {
    AssignFeedbackRecord,
    AssignInputData,
    AssignOfflineGradeRow,
    AssignParticipantRecord,
    AssignParticipantSubmission,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignStatusOptions,
    AssignSubmissionRecord,
    AssignSubmissionStatusRecord,
} from './types';

const { NEW, REOPENED } = AddonModAssignSubmissionStatusValues;

/** What screens and plug-ins share: it asks all plug-ins of a submission or a feedback, and joins their answers. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignHelperProvider {
    // Submissions.

    /**
     * Saves what the user has entered in the form of a submission. It is on the device before it is sent, unless one of the
     * plug-ins can't send it later. Rejects when it isn't saved.
     *
     * @returns Whether the site has it. If not, it gets it later.
     */
    async saveSubmission(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        inputData: AssignInputData,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<boolean> {
        const canWait = await this.canSubmissionWait(assign, submission);
        const prepare = (): Promise<AssignPluginData> =>
            this.prepareSubmissionPluginData(assign, submission, inputData, canWait, siteId);
        let isOnSite = true;

        if (canWait) {
            const { course, submissiondrafts } = assign;
            isOnSite = await AddonModAssign.saveSubmission(
                assign.id,
                course,
                async () => {
                    const stored = await AddonModAssignOffline.findSubmissionForForm(assign.id, undefined, siteId);

                    return addBeginnings(await prepare(), submission, stored?.plugindata);
                },
                submission.timemodified,
                !!submissiondrafts,
                siteId,
            );
        } else {
            const pluginData = await prepare();
            for (const plugin of getPlugins(submission)) {
                const field = SUBMISSION_FIELDS[plugin.type];
                if (
                    field &&
                    !(await AddonModAssignSubmissionDelegate.hasPluginDataChanged(
                        assign,
                        submission,
                        plugin,
                        inputData,
                    ))
                ) {
                    delete pluginData[field];
                }
            }
            const files = CoreFileSession.getFiles(ASSIGN_COMPONENT, String(inputData['files_filemanager']));
            await saveAtOnce(assign, submission, pluginData, files, siteId);
        }
        this.clearSubmissionPluginTmpData(assign, submission, inputData);

        return isOnSite;
    }

    /**
     * Reads a submission for its form: the texts as they were written, and as the site has them now. Without a connection,
     * rejects when the device has only older ones, unless the form has something newer of its own.
     */
    async getStatusToEdit(assign: AssignRecord, options: AssignStatusOptions): Promise<AssignSubmissionStatusRecord> {
        const newest = { ...options, readingStrategy: ReadingStrategy.PREFER_NETWORK };
        const [written, shown] = await Promise.allSettled([
            AddonModAssign.getSubmissionStatus(assign.id, { ...newest, filter: false }),
            AddonModAssign.getSubmissionStatus(assign.id, newest),
        ]);
        const getSubmission = (result: typeof written): AssignSubmissionRecord | undefined =>
            result.status === 'fulfilled'
                ? AddonModAssign.getSubmissionObjectFromAttempt(assign, result.value.lastattempt)
                : undefined;
        const getTime = (result: typeof written): number => getSubmission(result)?.timemodified ?? 0;

        if (written.status === 'fulfilled' && getTime(written) >= getTime(shown)) {
            return written.value;
        }
        const own = await ignoreErrors(AddonModAssignOffline.findSubmissionForForm(assign.id, options.userId));
        const hasText = !!own?.plugindata['onlinetext_editor'];
        // What was only looked at so far can still be begun. Other texts would come back with the site's filters in them.
        if (shown.status === 'fulfilled' && (hasText || this.isSubmissionEmpty(assign, getSubmission(shown)))) {
            return shown.value;
        }
        if (hasText) {
            return {};
        }
        // The form shows the files that wait. An older text is sent only if the user changes it, and is compared then.
        if (own?.plugindata['files_filemanager'] && written.status === 'fulfilled') {
            return written.value;
        }

        throw written.status === 'rejected' ? written.reason : new CoreNetworkError();
    }

    /**
     * Reads the feedback for its form: the texts as they were written. Those on the device may be from before somebody else has
     * graded: whoever went on with them would replace words that nobody has shown to them.
     */
    async getFeedbackToEdit(assignId: number, options: AssignStatusOptions): Promise<AssignFeedbackRecord | undefined> {
        const asWritten = { ...options, filter: false };
        const [written, shown] = await Promise.all([
            AddonModAssign.getSubmissionStatus(assignId, asWritten),
            AddonModAssign.getSubmissionStatus(assignId, options),
        ]);
        const isOld = (written.feedback?.gradeddate ?? 0) < (shown.feedback?.gradeddate ?? 0);
        const newest = { ...asWritten, readingStrategy: ReadingStrategy.ONLY_NETWORK };

        return (isOld ? await AddonModAssign.getSubmissionStatus(assignId, newest) : written).feedback;
    }

    async canEditSubmissionOffline(assign: AssignRecord, submission?: AssignSubmissionRecord): Promise<boolean> {
        if (!submission) {
            return false;
        }
        if (submission.status === NEW || submission.status === REOPENED) {
            return true;
        }

        const answers = await Promise.all(
            getPlugins(submission).map(plugin =>
                AddonModAssignSubmissionDelegate.canPluginEditOffline(assign, submission, plugin),
            ),
        );

        return answers.every(Boolean);
    }

    isSubmissionEmpty(assign: AssignRecord, submission?: AssignSubmissionRecord): boolean {
        return getPlugins(submission).every(plugin => AddonModAssignSubmissionDelegate.isPluginEmpty(assign, plugin));
    }

    /** A plug-in that can't tell may hold something that is to be sent. */
    async hasSubmissionDataChanged(
        assign: AssignRecord,
        submission: AssignSubmissionRecord | undefined,
        inputData: AssignInputData,
    ): Promise<boolean> {
        const answers = await Promise.all(
            getPlugins(submission).map(plugin =>
                ignoreErrors(
                    AddonModAssignSubmissionDelegate.hasPluginDataChanged(assign, submission!, plugin, inputData),
                    true,
                ),
            ),
        );

        return answers.some(Boolean);
    }

    /** @param offline Whether it is for the device. Otherwise files are sent ahead. */
    async prepareSubmissionPluginData(
        assign: AssignRecord,
        submission: AssignSubmissionRecord | undefined,
        inputData: AssignInputData,
        offline = false,
        siteId?: string,
    ): Promise<AssignPluginData> {
        const pluginData: AssignPluginData = {};

        await Promise.all(
            getPlugins(submission).map(plugin =>
                AddonModAssignSubmissionDelegate.preparePluginSubmissionData(
                    assign,
                    submission!,
                    plugin,
                    inputData,
                    pluginData,
                    offline,
                    undefined,
                    siteId,
                ),
            ),
        );

        return pluginData;
    }

    /** For the end of every form, saved or not. */
    clearSubmissionPluginTmpData(
        assign: AssignRecord,
        submission: AssignSubmissionRecord | undefined,
        inputData: AssignInputData,
    ): void {
        for (const plugin of getPlugins(submission)) {
            AddonModAssignSubmissionDelegate.clearTmpData(assign, submission!, plugin, inputData);
        }
    }

    /** Bytes that saving the form sends. */
    async getSubmissionSizeForEdit(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        inputData: AssignInputData,
    ): Promise<number> {
        return sum(
            await Promise.all(
                getPlugins(submission).map(plugin =>
                    AddonModAssignSubmissionDelegate.getPluginSizeForEdit(assign, submission, plugin, inputData),
                ),
            ),
        );
    }

    /** Saves the content of the last attempt as that of the new one. That needs a connection. */
    async copyPreviousAttempt(assign: AssignRecord, previousSubmission: AssignSubmissionRecord): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();
        // The texts as they were written, without the site's filters.
        const { previousattempts } = await AddonModAssign.getSubmissionStatus(assign.id, {
            cmId: assign.cmid,
            filter: false,
            siteId,
        });
        const written = previousattempts?.find(
            ({ attemptnumber }) => attemptnumber === previousSubmission.attemptnumber,
        );
        const pluginData: AssignPluginData = {};

        await Promise.all(
            getPlugins(written?.submission ?? previousSubmission).map(plugin =>
                AddonModAssignSubmissionDelegate.copyPluginSubmissionData(
                    assign,
                    plugin,
                    pluginData,
                    undefined,
                    siteId,
                ),
            ),
        );
        if (Object.keys(pluginData).length) {
            await AddonModAssign.saveSubmissionOnline(assign.id, pluginData, siteId);
        }
    }

    /** Bytes that `copyPreviousAttempt` sends. */
    async getSubmissionSizeForCopy(assign: AssignRecord, previousSubmission: AssignSubmissionRecord): Promise<number> {
        return sum(
            await Promise.all(
                getPlugins(previousSubmission).map(plugin =>
                    AddonModAssignSubmissionDelegate.getPluginSizeForCopy(assign, plugin),
                ),
            ),
        );
    }

    /**
     * When the time for an attempt is over, in seconds.
     *
     * @param extension The student's own last date, if the teacher has given more time.
     */
    calculateEndTime(assign: AssignRecord, submission?: AssignSubmissionRecord, extension?: number | null): number {
        const start = submission?.timestarted ?? 0;
        const end = start + (assign.timelimit ?? 0);
        const lastDate = Math.max(assign.duedate || assign.cutoffdate || Infinity, extension ?? 0);

        // Who begins late has the whole time: the site takes it, and marks it so.
        return lastDate > start ? Math.min(end, lastDate) : end;
    }

    // Participants.

    /** With group 0, those of all groups. */
    async getParticipants(
        assign: AssignRecord,
        groupId = 0,
        options: ActivityWsOptions = {},
    ): Promise<AssignParticipantRecord[]> {
        const allOptions = { cmId: assign.cmid, ...options };
        const participants = await AddonModAssign.listParticipants(assign.id, groupId, allOptions);
        if (groupId || participants.length) {
            return participants;
        }

        // Who may see only some groups gets no list of all.
        const { groups } = await CoreGroups.getActivityGroupInfo(assign.cmid, false, undefined, options.siteId);
        const lists = await Promise.all(
            groups.map(({ id }) => AddonModAssign.listParticipants(assign.id, id, allOptions)),
        );
        const byId = new Map(lists.flat().map(participant => [participant.id, participant]));

        return [...byId.values()].sort((a, b) => a.id - b.id);
    }

    /** What each participant has handed in, or an empty submission. */
    async getSubmissionsUserData(
        assign: AssignRecord,
        submissions: AssignSubmissionRecord[] = [],
        groupId?: number,
        options?: ActivityWsOptions,
    ): Promise<AssignParticipantSubmission[]> {
        return getParticipantSubmissions(assign, submissions, await this.getParticipants(assign, groupId, options));
    }

    createEmptySubmission(): AssignSubmissionRecord {
        return createEmptySubmission();
    }

    // Feedback. `userId` names the student like the graders' list does.

    /** Whether the teacher has entered something that is not yet sent. */
    async hasFeedbackDataChanged(
        assign: AssignRecord,
        submission: AssignSubmissionRecord | undefined,
        feedback: AssignFeedbackRecord,
        userId: number,
    ): Promise<boolean> {
        if (!submission || !feedback.plugins) {
            return false;
        }

        const pluginData = await this.prepareFeedbackPluginData(assign.id, userId, feedback);
        const answers = await Promise.all(
            feedback.plugins.map(plugin =>
                ignoreErrors(
                    AddonModAssignFeedbackDelegate.hasPluginDataChanged(assign, submission, plugin, pluginData, userId),
                    true,
                ),
            ),
        );

        return answers.some(Boolean);
    }

    async prepareFeedbackPluginData(
        assignId: number,
        userId: number,
        feedback: AssignFeedbackRecord,
        siteId?: string,
    ): Promise<AssignPluginData> {
        // What still waits to be sent goes on to wait, also if the teacher changes only the grade.
        const waiting = await ignoreErrors(this.findGradeForForm(assignId, userId, siteId));
        const pluginData: AssignPluginData = { ...waiting?.plugindata };

        await Promise.all(
            getPlugins(feedback).map(plugin =>
                AddonModAssignFeedbackDelegate.preparePluginFeedbackData(assignId, userId, plugin, pluginData, siteId),
            ),
        );

        return pluginData;
    }

    /** Forgets what was entered: it is sent, or given up. */
    async discardFeedbackPluginData(
        assignId: number,
        userId: number,
        feedback: AssignFeedbackRecord,
        siteId?: string,
    ): Promise<void> {
        await Promise.all(
            getPlugins(feedback).map(plugin =>
                AddonModAssignFeedbackDelegate.discardPluginFeedbackData(assignId, userId, plugin, siteId),
            ),
        );
    }

    // Settings of plug-ins. Subtypes are those of `ASSIGN_PLUGIN_SUBTYPES`.

    getPluginConfig({ configs = [] }: AssignRecord, subtype: string, pluginType: string): Record<string, string> {
        return Object.fromEntries(
            configs
                .filter(config => config.subtype === subtype && config.plugin === pluginType)
                .map(({ name, value }) => [name, value]),
        );
    }

    getPluginsEnabled({ configs = [] }: AssignRecord, subtype: string): AssignPluginRecord[] {
        return configs
            .filter(config => config.subtype === subtype && config.name === 'enabled' && parseInt(config.value) === 1)
            .map(({ plugin }) => ({ type: plugin, name: plugin }));
    }

    // Files of plug-ins. Folders are those of `AddonModAssignOffline.getSubmissionPluginFolder`.

    /**
     * The grade that a form begins with: for the student's attempt of now, and not for somebody who was hidden by the same id,
     * until names were revealed.
     */
    async findGradeForForm(
        assignId: number,
        userId?: number,
        siteId?: string,
    ): Promise<WorkInForm<AssignOfflineGradeRow> | undefined> {
        const grades = await AddonModAssignOffline.findGradesForForm(assignId, userId, siteId);
        if (!grades.length) {
            return undefined;
        }

        const assign = await AddonModAssign.getAssignmentById(grades[0].courseid, assignId, { siteId });
        const isBlind = isBlindMarking(assign);
        const { lastattempt } = await AddonModAssign.getSubmissionStatus(assignId, {
            ...{ userId, isBlind, cmId: assign.cmid, siteId },
            readingStrategy: ReadingStrategy.PREFER_CACHE,
        });
        const attempt = AddonModAssign.getSubmissionObjectFromAttempt(assign, lastattempt)?.attemptnumber ?? 0;

        return grades.find(grade => (isBlind || !grade.isblind) && Math.max(grade.attemptnumber, 0) === attempt);
    }

    /** Puts files into a new draft area of the site, also those that it has elsewhere. Resolves with its id. */
    uploadFiles(assignId: number, files: readonly FileItem[], siteId?: string): Promise<number> {
        return CoreFileUploader.uploadOrReuploadFiles(files, ASSIGN_COMPONENT, assignId, siteId);
    }

    /** Copies files into the folder, and removes from there what is no longer in the list. */
    async storeSubmissionFiles(
        assignId: number,
        folderName: string,
        files: readonly FileItem[],
        userId?: number,
        siteId?: string,
    ): Promise<OfflineFilesSummary> {
        const folder = await AddonModAssignOffline.getSubmissionPluginFolder(assignId, folderName, userId, siteId);

        return CoreFileUploader.storeFilesToUpload(folder, files);
    }

    uploadOrStoreFiles(
        assignId: number,
        folderName: string,
        files: readonly FileItem[],
        offline = false,
        userId?: number,
        siteId?: string,
    ): Promise<OfflineFilesSummary | number> {
        return offline
            ? this.storeSubmissionFiles(assignId, folderName, files, userId, siteId)
            : this.uploadFiles(assignId, files, siteId);
    }

    /** Rejects when there is no such folder. */
    async getStoredSubmissionFiles(
        assignId: number,
        folderName: string,
        userId?: number,
        siteId?: string,
    ): Promise<FileEntry[]> {
        return CoreFileUploader.getStoredFiles(
            await AddonModAssignOffline.getSubmissionPluginFolder(assignId, folderName, userId, siteId),
        );
    }

    /** Rejects when there is no such folder. */
    async deleteStoredSubmissionFiles(
        assignId: number,
        folderName: string,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        await CoreFile.removeDir(
            await AddonModAssignOffline.getSubmissionPluginFolder(assignId, folderName, userId, siteId),
        );
    }

    /** Whether each plug-in that the user can edit in the app can send later what was stored. */
    private async canSubmissionWait(assign: AssignRecord, submission: AssignSubmissionRecord): Promise<boolean> {
        const answers = await Promise.all([
            this.canEditSubmissionOffline(assign, submission),
            ...getPlugins(submission).map(
                async plugin =>
                    !(await AddonModAssignSubmissionDelegate.isPluginSupportedForEdit(plugin.type)) ||
                    AddonModAssignSubmissionDelegate.canPluginEditOffline(assign, submission, plugin),
            ),
        ]);

        return answers.every(Boolean);
    }
}

export const AddonModAssignHelper = makeSingleton(AddonModAssignHelperProvider);

function getPlugins(record?: { plugins?: AssignPluginRecord[] }): AssignPluginRecord[] {
    return record?.plugins ?? [];
}

function sum(numbers: number[]): number {
    return numbers.reduce((total, number) => total + number, 0);
}
