import { Injectable } from '@angular/core';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreFileOpener } from '@core/native/file-opener';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Translate } from '@core/singletons/translate';

/** Opens files in a new tab, which shows or saves them. */
@Injectable({ providedIn: 'root' })
export class FileOpenerMock extends CoreFileOpener {
    async open(url: string): Promise<void> {
        if (openTab(url)) {
            return;
        }

        // Browsers block tabs that come long after the click, as after a download: another click is needed.
        try {
            await CoreDomUtils.showConfirm(
                Translate.instant('core.emulator.fileready'),
                undefined,
                Translate.instant('core.openfile'),
            );
        } catch {
            return;
        }

        if (!openTab(url)) {
            throw new CoreInternalError('The browser did not open a new tab.');
        }
    }

    openWithDialog(url: string): Promise<void> {
        return this.open(url);
    }
}

function openTab(url: string): boolean {
    const tab = window.open(url, '_blank');
    if (tab) {
        // A page that the file links to could lead the app elsewhere.
        tab.opener = null;
    }

    return !!tab;
}
