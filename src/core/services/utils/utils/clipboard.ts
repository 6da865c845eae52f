/*
 * Copies a text through the native clipboard plugin and falls back to a text field in the page
 * when that rejects. The user learns the outcome from a toast or an error dialog, while the
 * returned promise doesn't tell callers which one it was.
 */
import { Clipboard } from '@core/native/clipboard';
import { CoreDomUtils } from '../dom';

export async function copyToClipboard(text: string): Promise<void> {
    let copied = true;

    try {
        await Clipboard.copy(text);
    } catch {
        copied = copyThroughPage(text);
    }

    if (copied) {
        await CoreDomUtils.showToast('core.copiedtoclipboard', true);
    } else {
        await CoreDomUtils.showErrorModal('core.errorcopytoclipboard', true);
    }
}

function copyThroughPage(text: string): boolean {
    const area = document.createElement('textarea');
    area.className = 'core-browser-copy-area';
    area.setAttribute('aria-hidden', 'true');
    area.value = text;

    // An open dialog takes the focus back from anything outside it.
    (document.activeElement?.closest('ion-modal') ?? document.body).append(area);

    try {
        area.select();
        area.setSelectionRange(0, text.length);

        return document.execCommand('copy');
    } catch {
        return false;
    } finally {
        // Runs whether the copy worked, was refused or threw, so no field stays behind.
        area.remove();
    }
}
