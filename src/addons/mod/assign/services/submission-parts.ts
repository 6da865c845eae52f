import { isSameContent } from '@core/classes/outbox/same-text';
import { describeFiles } from '@core/components/newer-version/newer-version';
import type { OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { CoreFile } from '@core/services/file';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import { getFileUrl } from '@core/services/file/remote-file';
import { CoreTextUtils } from '@core/services/utils/text';
import { valueIsFileEntry } from '@core/utils/values';
import { describeSubmission, getTexts } from '../classes/versions';
import { getAssignPluginFiles } from './plugin-parts';
import type { AssignPluginData, AssignPluginRecord, AssignSubmissionRecord } from './types';

/** The fields of the plug-in data that have the text and the files of a submission, by the types of their plug-ins. */
export const SUBMISSION_FIELDS: Record<string, 'onlinetext_editor' | 'files_filemanager' | undefined> = {
    onlinetext: 'onlinetext_editor',
    file: 'files_filemanager',
};

type KnownFile = Pick<RemoteFileInfo, 'filename' | 'filesize' | 'timemodified'>;

/**
 * The text and the files as a waiting submission has them. A part that the user has left alone is missing. `began` is what the
 * site had when the form was opened. Earlier versions of the app have stored parts without it.
 */
interface StoredParts {
    onlinetext_editor?: { text: string; began?: string };
    files_filemanager?: OfflineFilesSummary & { began?: KnownFile[] };
}

/**
 * Adds to changed parts what the site had of them when their form was opened.
 *
 * @param stored What waits already, and takes the new parts in.
 */
export function addBeginnings(
    pluginData: AssignPluginData,
    { plugins = [] }: AssignSubmissionRecord,
    stored: AssignPluginData = {},
): AssignPluginData {
    const result = { ...pluginData };

    for (const plugin of plugins) {
        const field = SUBMISSION_FIELDS[plugin.type];
        if (!field || !pluginData[field]) {
            continue;
        }

        const earlier = (stored as StoredParts)[field];
        const began = field === 'onlinetext_editor' ? getWrittenText(plugin) : getKnownFiles(plugin);
        result[field] = { ...(pluginData[field] as object), began: earlier ? earlier.began : began };
    }

    return result;
}

/** Describes the files of a form that sends them at once. */
export const summarizeFiles = (files: readonly FileItem[]): OfflineFilesSummary => ({
    online: files.map(file => ({
        filename: CoreFile.getFileName(file) ?? '',
        ...(valueIsFileEntry(file)
            ? { fileurl: '' }
            : { fileurl: getFileUrl(file), filesize: file.filesize, timemodified: file.timemodified }),
    })),
    offline: 0,
});

/** What others have changed in a submission, too. */
interface SubmissionConflicts {
    /** Names of fields. Those of other plug-ins are always among them, because only a submission as a whole has a version. */
    fields: string[];

    /** Whether the files differ only in their times. Each save sends them anew, also if only the text was changed. */
    hasRenewedFiles: boolean;
}

/** Compares the parts that a user has changed with what the site has now. */
export function findConflicts(
    pluginData: AssignPluginData,
    { plugins = [] }: AssignSubmissionRecord,
): SubmissionConflicts {
    const { onlinetext_editor: text, files_filemanager: files, ...others } = pluginData as StoredParts;
    const [textOnSite, filesOnSite] = ['onlinetext', 'file'].map(type => plugins.find(plugin => plugin.type === type));
    const fields = Object.keys(others);

    if (text && textOnSite) {
        const onSite = getWrittenText(textOnSite);
        if (![text.text, text.began].some(known => known !== undefined && isSameContent(known, onSite))) {
            fields.push('onlinetext_editor');
        }
    }

    const onSite = filesOnSite ? getKnownFiles(filesOnSite) : [];
    if (files && filesOnSite) {
        const isOwn = !files.offline && isSameList(files.online, onSite);
        // Of a file that stays in the list, the site's present version is sent.
        const kept = files.online.filter(({ fileurl }) => fileurl).map(({ filename }) => filename);
        if (!isOwn && !(files.began && isSameList(files.began, onSite, kept))) {
            fields.push('files_filemanager');
        }
    }

    return { fields, hasRenewedFiles: !!files?.began && isSameList(files.began, onSite, getNames(onSite)) };
}

/**
 * Describes as HTML what the site has after a submission was sent.
 *
 * @param newFiles Files of the device.
 */
export function describeResult(
    pluginData: AssignPluginData,
    { plugins = [] }: AssignSubmissionRecord,
    newFiles: FileItem[],
): string {
    const { onlinetext_editor: text, files_filemanager: files, ...others } = pluginData as StoredParts;
    const describeOnSite = (isWanted: (type: string) => boolean): string =>
        describeSubmission({ plugins: plugins.filter(({ type }) => isWanted(type)) });
    const pictures = plugins.find(({ type }) => type === 'onlinetext')?.fileareas?.at(0)?.files;

    return [
        text ? CoreTextUtils.replacePluginfileUrls(text.text, pictures) : describeOnSite(type => type === 'onlinetext'),
        files ? describeFiles([...files.online, ...newFiles]) : describeOnSite(type => type === 'file'),
        getTexts(others) || describeOnSite(type => !SUBMISSION_FIELDS[type]),
    ].join('');
}

/** As it was written, with the site's placeholders for its files. */
const getWrittenText = ({ editorfields = [] }: AssignPluginRecord): string =>
    editorfields.map(({ text }) => text).join('');

const getKnownFiles = (plugin: AssignPluginRecord): KnownFile[] =>
    getAssignPluginFiles(plugin).map(({ filename, filesize, timemodified }) => ({ filename, filesize, timemodified }));

const getNames = (files: readonly KnownFile[]): (string | undefined)[] => files.map(({ filename }) => filename);

/** @param kept The names of files whose times don't matter. */
function isSameList(
    one: readonly KnownFile[],
    other: readonly KnownFile[],
    kept: readonly (string | undefined)[] = [],
): boolean {
    const describe = (files: readonly KnownFile[]): string =>
        JSON.stringify(
            files
                .map(({ filename, filesize, timemodified }) =>
                    JSON.stringify([filename, filesize, kept.includes(filename) ? 0 : timemodified]),
                )
                .sort(),
        );

    return describe(one) === describe(other);
}
