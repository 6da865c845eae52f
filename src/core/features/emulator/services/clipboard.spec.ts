/*
 * Runs ClipboardMock in a real page and checks what the copy command takes, where the focus ends
 * and how a refusal arrives. A listener on the document notes the selected text while the command
 * runs, because the area is empty again once copy() settles. Every ClipboardMock adds a text area
 * to the page, so the cleanup removes it before the next test looks for its own.
 */
import { userEvent } from 'vitest/browser';
import { ClipboardMock } from './clipboard';

describe('the clipboard of a browser', () => {
    const getArea = () => document.querySelector<HTMLTextAreaElement>('textarea.core-browser-copy-area');
    let copied: string | undefined;

    const noteCopy = (event: ClipboardEvent): void => {
        const area = event.target as HTMLTextAreaElement;
        copied = area.value.slice(area.selectionStart, area.selectionEnd);
    };

    beforeEach(() => {
        copied = undefined;
        document.addEventListener('copy', noteCopy);
    });

    afterEach(() => {
        document.removeEventListener('copy', noteCopy);
        vi.restoreAllMocks();
        getArea()?.remove();
    });

    /** Copies the way a user does: the browser refuses it without a click. */
    const copyOnClick = async (text: string): Promise<HTMLButtonElement> => {
        const clipboard = new ClipboardMock();
        const button = document.createElement('button');
        button.textContent = 'Copy';
        document.body.append(button);
        let copying: Promise<void> | undefined;
        // The handler has to call copy() itself, within the click. Its promise is kept because
        // click() doesn't wait for it.
        button.onclick = () => (copying = clipboard.copy(text));

        await userEvent.click(button);
        await copying;

        return button;
    };

    it('copies the text as it is, and gives the focus back', async () => {
        const text = `<b>view.php?id=2&section=3&amp;</b>\n${'long '.repeat(30000)}`;
        const button = await copyOnClick(text);

        expect(copied).toBe(text);
        expect(getArea()?.value).toBe('');
        expect(document.activeElement).toBe(button);
        button.remove();
    });

    it('copies from a dialog that keeps the focus to itself', async () => {
        const dialog = document.createElement('input');
        document.body.append(dialog);
        // ClipboardMock stops the event at the window, which captures it before the document does.
        // If it came this far, the input would take the focus from the area.
        const takeFocus = (event: FocusEvent) => event.target === getArea() && dialog.focus();
        document.addEventListener('focus', takeFocus, true);

        const button = await copyOnClick('from the dialog');

        expect(copied).toBe('from the dialog');
        document.removeEventListener('focus', takeFocus, true);
        dialog.remove();
        button.remove();
    });

    it('rejects without a reason when the browser refuses', async () => {
        vi.spyOn(document, 'execCommand').mockReturnValue(false);
        const clipboard = new ClipboardMock();

        // runCommand() throws undefined, so callers get no error object.
        await expect(clipboard.copy('text')).rejects.toBeUndefined();
        await expect(clipboard.paste()).rejects.toBeUndefined();
        expect(getArea()?.value).toBe('');
    });
});
