import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { getFreeNames } from '@core/features/fileuploader/services/fileuploader/free-names';
import type { FileEntry } from '@core/native/file-system';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';

/** What has been done to a draft area of the site. */
interface Draft {
    id: number;

    /** Files of the device by the names that they have there. */
    sent: Map<FileEntry, string>;

    /** Paths of the files that were taken out. Others may have their names by now. */
    deleted: Set<string>;
}

/**
 * Brings the files of essays where they belong. A page can be saved several times: when the connection fails, and every few
 * seconds while somebody writes. So it remembers what has been done, and files travel once.
 */
export class EssayFiles {
    /** The newest draft area of each answer. */
    private readonly drafts = new Map<string, Draft>();

    /** The names of the copies that wait on the device. */
    private readonly copies = new WeakMap<FileEntry, string>();

    /**
     * Makes a draft area hold the files of a form.
     *
     * @param answer Names the answer.
     * @param siteFiles What the area held when the site made it.
     */
    async send(
        answer: string,
        draftId: number,
        siteFiles: RemoteFileInfo[],
        files: FileItem[],
        siteId?: string,
    ): Promise<void> {
        let draft = this.drafts.get(answer);
        if (draft?.id !== draftId) {
            draft = { id: draftId, sent: new Map(), deleted: new Set() };
            this.drafts.set(answer, draft);
        }

        const { sent, deleted } = draft;
        const dropped = [...sent].filter(([file]) => !files.includes(file));
        const removed = [
            ...CoreFileUploader.getFilesToDelete(siteFiles, files).filter(file => !deleted.has(getPath(file))),
            ...dropped.map(([, filename]) => ({ filepath: '/', filename })),
        ];
        if (removed.length) {
            await CoreFileUploader.deleteDraftFiles(draftId, removed, siteId);
            removed.forEach(file => deleted.add(getPath(file)));
            dropped.forEach(([file]) => sent.delete(file));
        }

        // What is there already only keeps its name.
        const list = files.map(file => {
            const filename = valueIsFileEntry(file) ? sent.get(file) : undefined;

            return filename === undefined ? file : { filename };
        });
        const names = getFreeNames(list, file => !valueIsFileEntry(file));

        await CoreFileUploader.uploadFiles(draftId, list, siteId);
        list.filter(valueIsFileEntry).forEach(file => sent.set(file, names.get(file)!));
    }

    /** Makes a folder of the device hold the files of a form. */
    async store(folder: string, files: FileItem[]): Promise<OfflineFilesSummary> {
        const stored: FileEntry[] = await ignoreErrors(CoreFileUploader.getStoredFiles(folder), []);
        const findCopy = (file: FileItem): FileEntry | undefined => {
            const name = valueIsFileEntry(file) ? this.copies.get(file) : undefined;

            return stored.find(copy => copy.name === name);
        };

        const list = files.map(file => findCopy(file) ?? file);
        const names = getFreeNames(list, file => !valueIsFileEntry(file) || stored.includes(file));
        const summary = await CoreFileUploader.storeFilesToUpload(folder, list);
        files.forEach((file, index) => valueIsFileEntry(file) && this.copies.set(file, names.get(list[index])!));

        return summary;
    }
}

function getPath({ filepath, filename }: { filepath?: string; filename?: string }): string {
    return `${filepath || '/'}${filename}`;
}
