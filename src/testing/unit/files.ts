import type { Provider } from '@angular/core';
import { FileMock } from '@core/features/emulator/services/file-system';
import type { FileEntry } from '@core/native/file-system';
import { CoreFileTransfer, FileTransferError, type FileTransferObject } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CorePromisedValue } from '@core/utils/promised-value';
import type { TestApp } from './app';

/** Opens a store of files that no other tests see, as the app's start does. */
export async function openFiles(app: TestApp, folder = `files-${crypto.randomUUID()}`): Promise<void> {
    CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(folder));
}

/** Stands in for the files that sites offer. Put its `provider` into `useApp` or `useAccounts`. */
export class FakeDownloads extends CoreFileTransfer {
    readonly provider: Provider = { provide: CoreFileTransfer, useValue: this };
    /** Addresses of all transfers so far. */
    requests: string[] = [];
    /** The largest size that the latest transfer allows. */
    maxSize?: number;
    /** The content of a file, the status of a refusal, or nothing when no answer comes. */
    answer: (url: string) => string | number | undefined | Promise<string | number | undefined> = () => undefined;

    /** What the site says to send; phones don't tell. */
    contentType?: string;

    override create(): FileTransferObject {
        const aborted = new CorePromisedValue<undefined>();
        let onProgress: (event: ProgressEvent) => void;

        return {
            contentType: this.contentType,
            abort: () => aborted.resolve(undefined),
            onProgress: listener => (onProgress = listener),
            upload: () => Promise.reject(new Error('Not a download')),
            download: (url, target, _, options) => {
                this.maxSize = options?.maxSize;

                return this.download(url, target, aborted, event => onProgress?.(event));
            },
        };
    }

    private async download(
        url: string,
        target: string,
        aborted: Promise<undefined>,
        onProgress: (event: ProgressEvent) => void,
    ): Promise<FileEntry> {
        this.requests.push(url);

        const answer = await Promise.race([this.answer(url), aborted]);
        if (answer !== undefined) {
            // The body of a refusal comes the same way.
            onProgress(new ProgressEvent('progress', { lengthComputable: true, loaded: 9, total: 9 }));
        }
        if (typeof answer === 'string') {
            return CoreFile.writeFile(target, answer);
        }

        throw new FileTransferError(-1, url, target, answer ?? 0, '', '');
    }
}
