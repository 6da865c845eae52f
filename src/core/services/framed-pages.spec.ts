import { NgZone } from '@angular/core';
import { CoreConstants } from '@core/constants';
import {
    CoreFolderFrames,
    type FramedPage,
    type FrameRecord,
    type OpenFrame,
    type StoredValue,
} from '@core/native/folder-frames';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreFramedPages } from '@core/services/framed-pages';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../testing/unit/account';
import { openFiles } from '../../testing/unit/files';

const showPage = vi.fn<CoreFolderFrames['show']>(() => ({
    loaded: Promise.resolve(),
    post: () => undefined,
    close: () => Promise.resolve(),
}));
/**
 * Clears the name as well, because the service compares `lastStorage` with a package's folder to
 * decide whether the storage has to be emptied.
 */
const emptyStorage = vi.fn(async (): Promise<void> => void (frames.lastStorage = ''));
/**
 * Set when `initialize` registers its keeper, so nothing can be saved before that.
 */
let keep: (record: FrameRecord) => Promise<void>;
const frames = {
    lastStorage: '',
    show: showPage,
    emptyStorage,
    setKeeper: (keeper: typeof keep) => (keep = keeper),
};
const accounts = useAccounts([{ provide: CoreFolderFrames, useValue: frames }]);
let root: string;

// The order matters: the folder is that of the signed-in account.
beforeAll(async () => {
    await accounts.signIn();
    await openFiles(accounts.app);
    root = CoreFile.getSiteFolder(CoreSites.getCurrentSiteId());
    CoreFramedPages.initialize();
});

/** @param folder With all that the page can use. */
const open = async (path: string, folder = path): Promise<FramedPage & Pick<OpenFrame, 'close'>> => {
    // The file must exist: a package without files counts as removed, and its values would be
    // forgotten.
    await CoreFile.writeFile(`${root}/${path}/index.html`, 'Hello');
    const base = `${CoreFile.getBasePathInstant()}/${root}`;
    const shown = CoreFramedPages.show(document.createElement('iframe'), {
        url: `${base}/${path}/index.html`,
        folder: `${base}/${folder}`,
    });

    // The second argument of the last call carries the `owner`, `storage` and `readValues` that
    // the service has added.
    return { ...showPage.mock.lastCall![1], close: () => shown.close() };
};
/**
 * All values are handed over at once, so those for the database end up in one batch, in the order
 * given.
 */
const save = ({ owner = '' }: FramedPage, ...values: StoredValue[]): Promise<unknown> =>
    Promise.all(values.map((value, index) => keep({ id: String(index), owner, value })));

it('keeps what a package stores for it alone, until it is removed from the device', async () => {
    const first = await open('filepool/a');
    const second = await open('filepool/b');
    await save(first, ['local', 'page', '1'], ['session', 's', 'x'], ['cookie', 'c', 'c=1'], ['local', 'old', '0']);
    await save(first, ['local', 'page', '2'], ['local', 'old', null]);
    await save(second, ['local', 'page', '9']);

    // Sorted, as the database promises no order of its rows.
    expect((await (await open('filepool/a')).readValues!()).sort()).toEqual([
        ['cookie', 'c', 'c=1'],
        ['local', 'page', '2'],
        ['session', 's', 'x'],
    ]);

    // The frames are not real, so the test itself must say whose storage was in use last.
    frames.lastStorage = first.storage!;
    await CoreFile.removeDir(`${root}/filepool/a`);
    // The package `x` has nothing to do with the folder. Its status only makes the service look,
    // and the missing files decide what is forgotten.
    await CoreFilepool.storePackageStatus(CoreSites.getCurrentSiteId(), CoreConstants.DOWNLOADED, 'x', 1);
    await CoreFilepool.storePackageStatus(CoreSites.getCurrentSiteId(), CoreConstants.NOT_DOWNLOADED, 'x', 1);
    await vi.waitFor(() => expect(emptyStorage).toHaveBeenCalledOnce());
    expect(await first.readValues!()).toEqual([]);
    expect(await second.readValues!()).toEqual([['local', 'page', '9']]);

    // Its page was still open, and saves when it is left.
    await save(first, ['local', 'page', '3'], ['session', 's', 'y']);
    // Saves once more while the storage is being emptied. The value must still go, so the records
    // have to be deleted after the emptying and not before.
    emptyStorage.mockImplementationOnce(async () => void (await save(first, ['local', 'page', '4'])));
    await first.close();
    expect(await first.readValues!()).toEqual([]);
});

it('limits what a package can keep, whatever its pages say', async () => {
    const page = await open('filepool/greedy');
    // Fits into the 16,000,000 on its own, but not beside the first million: together they make
    // 16,500,000.
    const tooMuch = 'x'.repeat(15_500_000);

    // The two areas are counted in different places: cookies by the database as they are written,
    // session values in memory.
    for (const area of ['cookie', 'session'] as const) {
        await save(page, [area, 'first', 'x'.repeat(1e6)]);
        await save(page, [area, 'second', tooMuch], [area, 'third', '3']);
        // The first value shrinks, but 31,000,000 characters are too many even alone. A refused
        // change leaves the old value, so `third` stays `3`.
        await save(page, [area, 'first', '1'], [area, 'third', tooMuch + tooMuch]);
    }

    expect((await page.readValues!()).sort()).toEqual([
        ['cookie', 'first', '1'],
        ['cookie', 'third', '3'],
        ['session', 'first', '1'],
        ['session', 'third', '3'],
    ]);
});

it('keeps what packages store when a page that belongs to none was open while another was removed', async () => {
    const kept = await open('filepool/kept');
    await save(kept, ['local', 'page', '1']);
    // Lies outside of the accounts' folders, so the service finds neither an account nor a package
    // for it.
    const url = `${CoreFile.getBasePathInstant()}/tmp/page.html`;
    const other = CoreFramedPages.show(document.createElement('iframe'), { url });

    // Raises the count of removals while the page is open, which would make `close` look for
    // removed packages if the page belonged to an account.
    CoreEvents.trigger(CoreEvents.SITE_STORAGE_DELETED, {}, CoreSites.getCurrentSiteId());
    await other.close();
    expect(await kept.readValues!()).toEqual([['local', 'page', '1']]);
});

it('keeps contents apart that share a folder with their libraries', async () => {
    const first = await open('h5p/contents/a', 'h5p');
    const second = await open('h5p/contents/b', 'h5p');
    await save(first, ['local', 'page', '1']);

    expect(await second.readValues!()).toEqual([]);
    expect(await first.readValues!()).toEqual([['local', 'page', '1']]);
    expect(second.storage).not.toBe(first.storage);

    await CoreFile.removeDir(`${root}/h5p/contents/a`);
    CoreEvents.trigger(CoreEvents.SITE_STORAGE_DELETED, {}, CoreSites.getCurrentSiteId());
    await vi.waitFor(async () => expect(await first.readValues!()).toEqual([]));

    // The storage now belongs to the deleted account. It is emptied within the event, so the check
    // needs no waiting.
    frames.lastStorage = second.storage!;
    CoreEvents.trigger(CoreEvents.SITE_DELETED, CoreSites.getRequiredCurrentSite(), CoreSites.getCurrentSiteId());
    expect(emptyStorage).toHaveBeenCalledOnce();
});

it('hands results to whoever keeps those of the program, and drops those of accounts that are gone', async () => {
    // Screens that follow the result are drawn again only in Angular's zone.
    const keepResult = vi.fn(async () => expect(NgZone.isInAngularZone()).toBe(true));
    const siteId = CoreSites.getCurrentSiteId();
    const url = `${CoreFile.getBasePathInstant()}/${root}/filepool/c/index.html`;
    CoreFramedPages.show(document.createElement('iframe'), { url }, { name: 'lesson', about: { attempt: 2 } });
    const { owner = '' } = showPage.mock.lastCall![1];

    // Nobody is registered for `lesson` yet. The rejection keeps the result from being lost, as it
    // tells the frame that nothing was kept.
    await expect(keep({ id: '1', owner, data: 'half' })).rejects.toThrow();
    CoreFramedPages.registerProgram('lesson', keepResult);
    await keep({ id: '1', owner, data: 'half' });
    expect(keepResult.mock.calls).toEqual([[{ id: '1', siteId, about: { attempt: 2 }, data: 'half' }]]);

    // Resolves without calling anyone: the account `gone` does not exist, and a rejection would
    // only bring the result back.
    await keep({ id: '2', owner: owner.replace(siteId, 'gone'), data: 'all' });
    expect(keepResult).toHaveBeenCalledOnce();
});
