import type { Provider } from '@angular/core';
import { CoreFile } from '@core/services/file';
import { CoreFileTransfer } from '@core/native/file-transfer';

const FIRST_DRAFT_ID = 77;

/** Takes the place of what sends files: each arrives, in a draft area of its own. */
export class FakeUploads {
    /** The contents of the files that have arrived. */
    files: string[] = [];

    readonly provider: Provider = { provide: CoreFileTransfer, useValue: { create: () => this.makeTransfer() } };

    /** The content of the file in a draft area, if there is one. */
    get(draftId: unknown): string | undefined {
        return this.files[Number(draftId) - FIRST_DRAFT_ID];
    }

    private makeTransfer(): object {
        return {
            onProgress: () => undefined,
            upload: async (uri: string) => {
                const itemid = FIRST_DRAFT_ID - 1 + this.files.push(await CoreFile.readFile(uri));

                return { response: JSON.stringify([{ itemid }]) };
            },
        };
    }
}
