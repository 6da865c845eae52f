/*
 * Tests the file row against a test site, with the real file pool and a mocked file system
 * underneath. Only the transfer is replaced: it stays pending until a test lets it finish, so the
 * state in between can be seen. The tests follow the buttons of the rows through download, opening
 * and removal, through a change of the file in a row, and through the cases in which no download
 * is offered. Since states arrive asynchronously, most checks wait for the expected buttons.
 */
import { Component } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { FileMock } from '@core/features/emulator/services/file-system';
import { CoreFileTransfer } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { NgZone } from '@core/singletons/angular';
import { useAccounts } from '../../../testing/unit/account';
import { findByLabel, render } from '../../../testing/unit/render';
import { CoreFileComponent } from './file';

/**
 * Rows are tracked by index, so another file at the same place reaches the existing row as a
 * changed input. The settings are strings, which the row's transforms turn into booleans.
 */
@Component({
    imports: [CoreFileComponent],
    template: `
        @for (file of files; track $index) {
            <core-file [file]="file" [canDownload]="canDownload" canDelete="1" (onDelete)="deleted = deleted + 1" />
        }
    `,
})
class ListComponent {
    files: CoreFileComponent['file'][] = [];
    canDownload = '1';
    deleted = 0;
}

describe('the row of a file of the site', () => {
    let finishDownload: () => void;
    const transfer = {
        create: () => ({
            onProgress: () => undefined,
            abort: () => undefined,
            download: async (_source: string, target: string) => {
                // Each download puts its own resolver into finishDownload. A test must therefore
                // wait until the download has begun before it calls it, and with two at once only
                // the later one could be finished.
                await new Promise<void>(resolve => (finishDownload = resolve));

                // The file is really written, so the pool finds a copy afterwards. The target
                // comes with the base path, which writeFile is given without.
                return CoreFile.writeFile(CoreFile.removeBasePath(target), 'text');
            },
        }),
    };
    const { app, server, signIn } = useAccounts([{ provide: CoreFileTransfer, useValue: transfer }]);

    // The site has to allow downloads before anybody signs in, and the pool needs its tables
    // before it is initialized. The random folder name keeps files of other runs out.
    beforeAll(async () => {
        Object.assign(server.info, { downloadfiles: 1 });
        await CoreFilepool.initializeDatabase();
        CoreFilepool.initialize();
        CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(`files-${crypto.randomUUID()}`));
    });

    // Drawing happens inside Angular's zone, so later changes are drawn without a call from the
    // test. The rows are collected once, whereas getButtons searches them anew each time.
    const show = (members: Partial<ListComponent>) => {
        const list = NgZone.run(() => render(app, ListComponent, members));
        const rows: HTMLElement[] = [...list.location.nativeElement.querySelectorAll('core-file')];
        const getButtons = (label: string): HTMLElement[] => rows.flatMap(row => findByLabel(row, label));

        return { list, rows, getButtons };
    };

    it('follows the copy on the device in every row of the same file', async () => {
        await signIn();
        const fileurl = `${server.url}/webservice/pluginfile.php/5/mod_resource/content/1/notes.txt`;
        const file = { fileurl, filename: 'notes.txt', filesize: 2048, timemodified: 0 };
        // Twice the same file, to see both rows change together, and a row without a file, which
        // has to stay empty.
        const { list, rows, getButtons } = show({ files: [file, file, undefined] });

        await vi.waitFor(() => expect(getButtons('Download')).toHaveLength(2));
        // 2048 bytes are shown as 2 KB. A time of 0 adds no date to the text.
        expect(rows.map(row => row.innerText.replace(/\s+/g, ' '))).toEqual(['notes.txt 2 KB', 'notes.txt 2 KB', '']);

        // Only the first row is tapped. The second learns of it through the event that belongs to
        // the file's address.
        getButtons('Download')[0].click();
        await vi.waitFor(() => expect(getButtons('Downloading')).toHaveLength(2));
        finishDownload();
        await vi.waitFor(() => expect(getButtons('Downloaded')).toHaveLength(2));
        expect(getButtons('Download')).toEqual([]);

        // Stubbed, so that nothing is handed to the device. Opening a file that is already there
        // must leave both rows as downloaded.
        const openFile = vi.spyOn(CoreUtils.instance, 'openFile').mockResolvedValue();
        rows[0].querySelector<HTMLElement>('.core-file-open')?.click();
        await vi.waitFor(() => expect(openFile).toHaveBeenCalled());
        await vi.waitFor(() => expect(getButtons('Downloaded')).toHaveLength(2));

        // The copy is removed behind the rows' back, and both have to offer the download again.
        await NgZone.run(() => CoreFilepool.removeFileByUrl(CoreSites.getCurrentSiteId(), fileurl));
        await vi.waitFor(() => expect(getButtons('Download')).toHaveLength(2));

        // The row only emits; taking the file off the list is up to the page, which here just
        // counts.
        getButtons('Delete')[1].click();
        expect(list.instance.deleted).toBe(1);
        list.destroy();
    });

    it('shows the file that stands in its place now', async () => {
        await signIn();
        const folder = `${server.url}/webservice/pluginfile.php/5/mod_forum/attachment/1`;
        const before = { fileurl: `${folder}/plan.txt`, filename: 'plan.txt', filesize: 2048, timemodified: 0 };
        const { list, rows, getButtons } = show({ files: [before] });
        await vi.waitFor(() => expect(getButtons('Download')).toHaveLength(1));
        getButtons('Download')[0].click();
        await vi.waitFor(() => expect(getButtons('Downloading')).toHaveLength(1));
        finishDownload();
        await vi.waitFor(() => expect(getButtons('Downloaded')).toHaveLength(1));

        // The row component stays and gets a file with another address and no size, so its text is
        // the bare name.
        NgZone.run(() => (list.instance.files = [{ fileurl: `${folder}/new.txt`, filename: 'new.txt' }]));
        await vi.waitFor(() => expect(rows[0].innerText).toBe('new.txt'));
        await vi.waitFor(() => expect(getButtons('Download: new.txt')).toHaveLength(1));
        // The state of the file before must not stick to the new one.
        expect(getButtons('Downloaded')).toEqual([]);
        list.destroy();
    });

    it('offers no download where the site allows none, but for files of other places', async () => {
        await signIn();
        const file = { fileurl: `${server.url}/webservice/pluginfile.php/5/a/b/1/a.txt`, filename: 'a.txt' };
        const { list, rows, getButtons } = show({ files: [file, { ...file, isexternalfile: true }], canDownload: '0' });

        // A wrong button in the first row might appear late, so the check waits a moment. Only
        // index 1, the external file, may have one.
        await new Promise(resolve => setTimeout(resolve, 50));
        await vi.waitFor(() =>
            expect(getButtons('Download').map(button => rows.indexOf(button.closest('core-file')!))).toEqual([1]),
        );
        list.destroy();
    });

    it('offers no download of a file that can only be opened on the site', async () => {
        await signIn();
        // Both rows get this answer, whatever the pool knows about the address.
        const state = vi
            .spyOn(CoreFilepool.instance, 'getFileStateByUrl')
            .mockResolvedValue(CoreConstants.NOT_DOWNLOADABLE);
        const file = { fileurl: `${server.url}/webservice/pluginfile.php/5/a/b/1/b.txt`, filename: 'b.txt' };
        const { list, getButtons } = show({ files: [file, { ...file, isexternalfile: true }] });

        // Missing buttons prove something only after both rows have asked for their state.
        await vi.waitFor(() => expect(state).toHaveBeenCalledTimes(2));
        await vi.waitFor(() => expect(getButtons('Download')).toEqual([]));
        list.destroy();
        // The spy sits on the shared instance and would otherwise outlast this test.
        state.mockRestore();
    });
});
