import type { StoredDraft } from '@core/classes/outbox/store-work';
import type { DraftField } from '@core/features/editor/classes/draft';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import type { SqlStatement } from '@core/native/database';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { CoreTextUtils } from '@core/services/utils/text';
import { ignoreErrors } from '@core/utils/promises';
import { CoreFileUploader } from '../../services/fileuploader';

/** The next form opens while the files of the last one are being deleted. It waits for that. */
let clearing: Promise<unknown> = Promise.resolve();

/**
 * Notes which files of a form are stored with its work, in the step that stores it: files can't go in that step. Should the
 * app end before the form does, they don't come back as a draft.
 */
export class SentFiles implements StoredDraft {
    private readonly field: DraftField;

    /** @param folder Where the form keeps its files. */
    constructor(
        private readonly folder: string,
        private readonly siteId: string,
    ) {
        this.field = ['files', 0, folder, undefined];
    }

    async end(): Promise<SqlStatement> {
        const names = [...(await this.getFiles()).keys()];

        return names.length
            ? CoreEditorOffline.getReplacement(this.field, JSON.stringify(names))
            : CoreEditorOffline.getDeletion(...this.field);
    }

    resume(): void {
        void CoreEditorOffline.deleteDraft(...this.field, this.siteId);
    }

    /** Deletes the files that are stored with the work. Never rejects. */
    async clear(): Promise<void> {
        clearing = clearing.then(() => ignoreErrors(this.deleteSent()));
        await clearing;
    }

    private async deleteSent(): Promise<void> {
        const note = await ignoreErrors(CoreEditorOffline.getDraft(...this.field, this.siteId));
        if (!note) {
            return;
        }

        const files = await this.getFiles();
        await Promise.all(
            CoreTextUtils.parseJSON<string[]>(note.drafttext, [])
                .flatMap(name => files.get(name) ?? [])
                .map(file => ignoreErrors(CoreFile.removeFileByFileEntry(file))),
        );
        await CoreEditorOffline.deleteDraft(...this.field, this.siteId);
    }

    /** By name and time: the next file may have the name of one that was sent. */
    private async getFiles(): Promise<Map<string, FileEntry>> {
        const files = await ignoreErrors(CoreFileUploader.getStoredFiles(this.folder), []);

        return new Map(
            await Promise.all(
                files.map(async file => {
                    const { modificationTime } = await CoreFile.getMetadata(file);

                    return [`${modificationTime.getTime()} ${file.name}`, file] as const;
                }),
            ),
        );
    }
}
