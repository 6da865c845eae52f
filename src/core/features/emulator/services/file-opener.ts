import { Injectable } from '@angular/core';
import { CoreFileOpener } from '@core/native/file-opener';

/** Opens files in a new tab, which shows or saves them. */
@Injectable({ providedIn: 'root' })
export class FileOpenerMock extends CoreFileOpener {
    async open(url: string): Promise<void> {
        if (!window.open(url, '_blank')) {
            throw new Error('The browser did not open a new tab.');
        }
    }

    openWithDialog(url: string): Promise<void> {
        return this.open(url);
    }
}
