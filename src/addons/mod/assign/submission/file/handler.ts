/*
 * Handles assignment submissions that consist of files: it compares the form's list with what the
 * form began with, uploads or stores that list, and later sends what was stored. The form's files
 * are looked up in `CoreFileSession` by the id in the input data; waiting ones are put together
 * from the summary in the offline row and the files stored on the device. `hasDataChanged` is the
 * gate for the size and for the preparation: when it says no, no entry is written. The entry has
 * the key `files_filemanager`, under which `prepareSyncData` also finds the summary again.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { followFiles } from '@core/features/fileuploader/services/fileuploader/offline-files';
import { CoreFileHelper, type FileItem } from '@core/services/file-helper';
import { CoreFileSession } from '@core/services/file-session';
import { CoreUtils } from '@core/services/utils/utils';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import { ASSIGN_COMPONENT } from '../../component';
import { AddonModAssign } from '../../services/assign';
import { AddonModAssignHelper } from '../../services/assign-helper';
import { AddonModAssignOffline } from '../../services/assign-offline';
import type {
    AssignInputData,
    AssignOfflineSubmissionRow,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignSubmissionRecord,
} from '../../services/types';
import { AddonModAssignOwnSubmissionHandler } from '../own-handler';

/** The field that names the form's list of files, once there is one. Without it, nothing is known of the list. */
export const FILES_FIELD = 'files_filemanager';

/**
 * Submissions made of files. While the form is open, `CoreFileSession` has its list under the id that stands in `FILES_FIELD`.
 * Files that wait to be sent lie in a folder of their own.
 */
@Injectable({ providedIn: 'root' })
export class AddonModAssignSubmissionFileHandlerService extends AddonModAssignOwnSubmissionHandler {
    static readonly FOLDER_NAME = 'submission_file';

    override readonly name = 'AddonModAssignSubmissionFile';
    override readonly type = 'file';

    override async getComponent(): Promise<Type<unknown>> {
        // Imported on demand: the component imports this handler, so a static import here would
        // make a circle.
        return (await import('./file')).AddonModAssignSubmissionFileComponent;
    }

    isEmpty(_assign: AssignRecord, plugin: AssignPluginRecord): boolean {
        return !this.getFiles(plugin).length;
    }

    getSizeForCopy(_assign: AssignRecord, plugin: AssignPluginRecord): Promise<number> {
        return CoreFileHelper.getTotalFilesSize(this.getFiles(plugin));
    }

    async getSizeForEdit(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
    ): Promise<number> {
        // Counts the whole list and not just what is new, as `prepareSubmissionData` also hands
        // over the whole list.
        return (await this.hasDataChanged(assign, submission, plugin, inputData))
            ? CoreFileHelper.getTotalFilesSize(getFormFiles(inputData))
            : 0;
    }

    async hasDataChanged(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
    ): Promise<boolean> {
        // Without a list under that id, nothing is known of what the user wants, so it counts as
        // unchanged. Taken for an empty list, it would differ from a submission with two files, 0
        // against 2, and saving would remove them.
        if (!CoreFileSession.hasFiles(ASSIGN_COMPONENT, String(inputData[FILES_FIELD]))) {
            return false;
        }

        const { files, count } = await this.getStartingFiles(assign, submission, plugin);
        const current = getFormFiles(inputData);

        // The count is what there should be, not what was found. With 1 online and 2 stored files
        // of which the stored ones can't be read, `files` has 1 entry and `count` is 3, so a form
        // that shows just that 1 file counts as changed.
        return current.length !== count || CoreFileUploader.areFileListDifferent(current, files);
    }

    /**
     * What still waits, or else what the site has.
     *
     * @param isForForm With what the site has refused: the form begins with it.
     */
    async getStartingFiles(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        isForForm = true,
    ): Promise<{ files: FileItem[]; count: number; isWaiting: boolean }> {
        // A failed lookup counts as nothing waiting, and the site's files are used.
        const waiting = await ignoreErrors(
            isForForm
                ? AddonModAssignOffline.findSubmissionForForm(assign.id, submission.userid)
                : AddonModAssignOffline.getSubmission(assign.id, submission.userid),
        );
        // A row can be there without an entry for files, as `prepareSubmissionData` writes none
        // when they are unchanged. What the site has is then still the right start.
        const summary = waiting && readSummary(waiting);
        if (!summary) {
            const files = this.getFiles(plugin);

            return { files, count: files.length, isWaiting: false };
        }

        return {
            files: await this.getSubmissionFilesToSync(assign, submission, waiting),
            count: summary.online.length + summary.offline,
            isWaiting: true,
        };
    }

    /** The files of a submission that waits. */
    async getSubmissionFilesToSync(
        { id }: AssignRecord,
        { userid }: AssignSubmissionRecord,
        offlineData?: AssignOfflineSubmissionRow,
        siteId?: string,
    ): Promise<FileItem[]> {
        const summary = offlineData && readSummary(offlineData);
        if (!summary) {
            return [];
        }

        const { FOLDER_NAME } = AddonModAssignSubmissionFileHandlerService;
        // The device is asked only if the summary counts stored files. When reading them fails,
        // the online ones come back alone, so callers compare the length with the summary to
        // notice what is lacking.
        const stored = summary.offline
            ? await ignoreErrors(AddonModAssignHelper.getStoredSubmissionFiles(id, FOLDER_NAME, userid, siteId), [])
            : [];

        return [...summary.online, ...stored];
    }

    clearTmpData(...[, , , inputData]: Parameters<this['hasDataChanged']>): void {
        // The list has to be fetched before the session is cleared, because the session is where
        // it is looked up.
        const files = getFormFiles(inputData);

        CoreFileSession.clearFiles(ASSIGN_COMPONENT, String(inputData[FILES_FIELD]));
        CoreFileUploader.clearTmpFiles(files);
    }

    async copySubmissionData(
        { id }: AssignRecord,
        plugin: AssignPluginRecord,
        pluginData: AssignPluginData,
        _userId?: number,
        siteId?: string,
    ): Promise<void> {
        // There is no form here and so no check for changes: the files of the given plug-in record
        // are uploaded again as they are.
        pluginData['files_filemanager'] = await AddonModAssignHelper.uploadFiles(id, this.getFiles(plugin), siteId);
    }

    /**
     * The order matters. An unchanged form leaves early, files that were sent in the meantime are
     * exchanged for the site's, and only this final list is checked for repeated names. A repeated
     * name throws before anything is uploaded or stored.
     */
    async prepareSubmissionData(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
        pluginData: AssignPluginData,
        offline = false,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        if (!(await this.hasDataChanged(assign, submission, plugin, inputData))) {
            return;
        }

        const files = await this.followSent(assign, submission, getFormFiles(inputData), siteId);
        const problem = CoreUtils.hasRepeatedFilenames(files);
        if (problem) {
            throw new CoreError(problem);
        }

        const stored = await AddonModAssignHelper.uploadOrStoreFiles(
            assign.id,
            AddonModAssignSubmissionFileHandlerService.FOLDER_NAME,
            files,
            offline,
            userId,
            siteId,
        );
        // A number is the result of an upload and stands as it is. Anything else is the summary of
        // a list kept on the device, which also gets the names and sizes of the device's own
        // files, such as `a.txt` with 5 bytes.
        pluginData['files_filemanager'] =
            typeof stored === 'number' ? stored : { ...stored, added: await describeAdded(files) };
    }

    /** What waited when the form was opened may have been sent since: then the site has those files, and not the device. */
    private async followSent(
        assign: AssignRecord,
        { userid }: AssignSubmissionRecord,
        files: FileItem[],
        siteId?: string,
    ): Promise<FileItem[]> {
        const { FOLDER_NAME } = AddonModAssignSubmissionFileHandlerService;
        const folder = await AddonModAssignOffline.getSubmissionPluginFolder(assign.id, FOLDER_NAME, userid, siteId);
        // Files from the waiting folder are known by their path. The slashes on both sides keep
        // similar names apart: folder `a/1` is not found in `/x/a/12/f.txt`.
        const hasWaited = files.some(file => valueIsFileEntry(file) && file.fullPath.includes(`/${folder}/`));
        // The list can stay as it is if none of it came from the waiting folder, or if the offline
        // row is still there. A failed lookup counts as a row that is gone, and the site is asked.
        if (
            !hasWaited ||
            (await ignoreErrors(AddonModAssignOffline.findSubmissionForForm(assign.id, userid, siteId)))
        ) {
            return files;
        }

        const { lastattempt } = await AddonModAssign.getSubmissionStatus(assign.id, {
            userId: userid,
            cmId: assign.cmid,
            readingStrategy: ReadingStrategy.PREFER_CACHE,
            siteId,
        });
        const onSite = AddonModAssign.getSubmissionObjectFromAttempt(assign, lastattempt);
        const plugin = onSite?.plugins?.find(({ type }) => type === this.type);

        // If the site's answer lacks this plug-in, there is nothing to match the files with, and
        // the list goes on unchanged. A failed status request isn't caught, so it ends the saving.
        return plugin ? followFiles(files, folder, this.getFiles(plugin)) : files;
    }

    async prepareSyncData(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        _plugin: AssignPluginRecord,
        offlineData: AssignOfflineSubmissionRow,
        pluginData: AssignPluginData,
        siteId?: string,
    ): Promise<void> {
        const summary = readSummary(offlineData);
        if (!summary) {
            return;
        }

        // With 1 online and 2 offline files, 3 must be at hand. If just 1 is found, no entry is
        // written for the files.
        const files = await this.getSubmissionFilesToSync(assign, submission, offlineData, siteId);
        // Storage can be cleared. Without the device's files, the site would lose what it has.
        if (files.length >= summary.online.length + summary.offline) {
            pluginData['files_filemanager'] = await AddonModAssignHelper.uploadFiles(assign.id, files, siteId);
        }
    }

    async deleteOfflineData(
        { id }: AssignRecord,
        { userid }: AssignSubmissionRecord,
        _plugin: AssignPluginRecord,
        _offlineData: AssignOfflineSubmissionRow,
        siteId?: string,
    ): Promise<void> {
        const { FOLDER_NAME } = AddonModAssignSubmissionFileHandlerService;

        // A failure is ignored, as there may be no folder at all: a list with only online files
        // stores nothing that could be deleted.
        await ignoreErrors(AddonModAssignHelper.deleteStoredSubmissionFiles(id, FOLDER_NAME, userid, siteId));
    }
}

export const AddonModAssignSubmissionFileHandler = makeSingleton(AddonModAssignSubmissionFileHandlerService);

/**
 * A form without the field asks for the id "undefined", which is why `hasDataChanged` first checks
 * that there is a list.
 */
function getFormFiles({ [FILES_FIELD]: form }: AssignInputData): FileItem[] {
    return CoreFileSession.getFiles(ASSIGN_COMPONENT, String(form));
}

/** By these the site's files are recognised as the user's own, should the receipt get lost. */
function describeAdded(files: FileItem[]): Promise<{ filename: string; filesize: number }[]> {
    // Files that are already on the site are left out. The sizes are read side by side, and one
    // that can't be read makes the whole call fail.
    return Promise.all(
        files
            .filter(valueIsFileEntry)
            .map(async file => ({ filename: file.name, filesize: await CoreFileHelper.getFileSize(file) })),
    );
}

function readSummary({ plugindata }: AssignOfflineSubmissionRow): OfflineFilesSummary | undefined {
    return plugindata['files_filemanager'] as OfflineFilesSummary | undefined;
}
