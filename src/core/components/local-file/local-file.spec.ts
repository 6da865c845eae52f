/*
 * Drives the row with a real click or a direct call and compares the outcome with the files on the
 * mocked file system. `show` writes a file, renders a row for it and gathers what the row emits;
 * `press` and `answerAlert` then play the user. The databases and the base path have to be set up
 * before the first file is written, so `beforeAll` does both.
 */
import { FileMock } from '@core/features/emulator/services/file-system';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { NgZone } from '@core/singletons/angular';
import { useApp } from '../../../testing/unit/app';
import { openDatabases } from '../../../testing/unit/databases';
import { findByLabel, render } from '../../../testing/unit/render';
import { CoreLocalFileComponent } from './local-file';

describe('the row of a file of the device', () => {
    const app = useApp();

    // Waits for exactly one match, so a button that is still to be drawn delays the click, and two
    // with the same label fail the test.
    const press = async (row: HTMLElement, label: string): Promise<void> => {
        await vi.waitFor(() => expect(findByLabel(row, label)).toHaveLength(1));
        findByLabel(row, label)[0].click();
    };
    const getAlert = (): HTMLIonAlertElement | null => document.querySelector('ion-alert');
    // Returns only when no alert is left in the document. Otherwise the next call could find the
    // button of the alert that is just closing.
    const answerAlert = async (text: string): Promise<void> => {
        const findButton = () =>
            [...document.querySelectorAll<HTMLElement>('ion-alert:not(.overlay-hidden) button')].find(button =>
                button.textContent?.includes(text),
            );

        await vi.waitFor(() => expect(findButton()).toBeDefined());
        findButton()!.click();
        await vi.waitFor(() => expect(getAlert()).toBeNull());
    };
    const show = async (path: string) => {
        const file = await CoreFile.writeFile(path, 'Hello');
        const row = render(app, CoreLocalFileComponent);
        row.setInput('file', file);
        // Given as text, the way an attribute in a template would hand it over; the input's
        // transform makes it true.
        row.setInput('manage', '1');
        row.changeDetectorRef.detectChanges();
        const renamed: FileEntry[] = [];
        let deleted = 0;

        row.instance.onRename.subscribe(({ file }) => renamed.push(file));
        row.instance.onDelete.subscribe(() => deleted++);

        return { row, renamed, getDeleted: () => deleted, element: row.location.nativeElement as HTMLElement };
    };
    beforeAll(async () => {
        await openDatabases();
        CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(`files-${crypto.randomUUID()}`));
    });

    it('renames the file inside its folder', async () => {
        await CoreFile.writeFile('drafts/taken.txt', 'Mine');
        // The spaces and the percent sign are characters that a URL encodes, and the row works out
        // its path from the file's URL.
        const { row, renamed, element } = await show('drafts/my essay 100%.txt');

        const rename = (name: string) => NgZone.run(() => row.instance.changeName(name, new Event('click')));

        await press(element, 'Rename');
        // The first six are turned down by their form alone. The last is a fine name, but the file
        // written above already has it.
        for (const name of ['', ' ', '..', '../out.txt', 'a/b.txt', 'a\\b.txt', 'taken.txt']) {
            await rename(name);
            await answerAlert('OK');
        }
        // Neither an event nor a changed neighbour may come of the refused names.
        expect(renamed).toEqual([]);
        expect(await CoreFile.readFile('drafts/taken.txt')).toBe('Mine');

        await rename('my essay 2.pdf');
        expect(renamed.map(({ name }) => name)).toEqual(['my essay 2.pdf']);
        expect(await CoreFile.readFile('drafts/my essay 2.pdf')).toBe('Hello');
        await vi.waitFor(() => expect(element.textContent).toContain('my essay 2.pdf'));
        row.destroy();
    });

    it('deletes the file once the user agrees', async () => {
        const { row, getDeleted, element } = await show('drafts/old notes.txt');

        await press(element, 'Delete');
        // Backing out must leave both the count and the file as they were, which lets the second
        // round start from the same row.
        await answerAlert('Cancel');
        expect(getDeleted()).toBe(0);
        expect(await CoreFile.readFile('drafts/old notes.txt')).toBe('Hello');

        await press(element, 'Delete');
        await answerAlert('Delete');
        await vi.waitFor(() => expect(getDeleted()).toBe(1));
        await expect(CoreFile.getFile('drafts/old notes.txt')).rejects.toBeDefined();
        row.destroy();
    });
});
