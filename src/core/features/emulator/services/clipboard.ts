import { Injectable } from '@angular/core';
import { CoreClipboard } from '@core/native/clipboard';

/** Copies and pastes through a text area that nobody sees. */
@Injectable({ providedIn: 'root' })
export class ClipboardMock extends CoreClipboard {
    private readonly copyArea = document.createElement('textarea');

    constructor() {
        super();

        this.copyArea.className = 'core-browser-copy-area';
        this.copyArea.setAttribute('aria-hidden', 'true');
        this.copyArea.tabIndex = -1;
        document.body.append(this.copyArea);

        // An open dialog would take the focus back before the command runs.
        window.addEventListener('focus', event => event.target === this.copyArea && event.stopPropagation(), true);
    }

    async copy(text: string): Promise<void> {
        this.runCommand('copy', text);
    }

    async paste(): Promise<string> {
        return this.runCommand('paste', '');
    }

    /** Gives the area's text after the command. */
    private runCommand(command: 'copy' | 'paste', text: string): string {
        const focused = document.activeElement;

        try {
            this.copyArea.value = text;
            this.copyArea.select();

            if (!document.execCommand(command)) {
                throw undefined;
            }

            return this.copyArea.value;
        } finally {
            this.copyArea.value = '';

            if (focused instanceof HTMLElement) {
                focused.focus({ preventScroll: true });
            }
        }
    }
}
