import type { Provider } from '@angular/core';
import { CoreFile } from '@core/services/file';
import { CoreFileTransfer } from '@core/native/file-transfer';

/** Takes the place of what sends files: each arrives, in the draft area 77. */
export class FakeUploads {
    /** The contents of the files that have arrived. */
    files: string[] = [];

    readonly provider: Provider = { provide: CoreFileTransfer, useValue: { create: () => this.makeTransfer() } };

    private makeTransfer(): object {
        return {
            onProgress: () => undefined,
            upload: async (uri: string) => {
                this.files.push(await CoreFile.readFile(uri));

                return { response: JSON.stringify([{ itemid: 77 }]) };
            },
        };
    }
}
