/*
 * Checks how CoreFileHelper chooses between the device's copy and the site's address, and how it
 * measures and names files. The file opener and the in-app browser are replaced by recorders that
 * append each address to `opened`, so the tests read there what the user would have got. Requests
 * are counted through the pool's fakes, which shows whether a download took place. One sign-in
 * serves all tests, while `opened` and the spies start afresh before each.
 */
import { NEVER } from 'rxjs';
import { CoreConstants } from '@core/constants';
import { CoreFileOpener } from '@core/native/file-opener';
import { CoreInAppBrowser } from '@core/native/in-app-browser';
import { useFilepool } from '../../testing/unit/filepool';
import { CoreFile } from './file';
import { CoreFileHelper, type RemoteFileInfo } from './file-helper';
import { CoreFilepool } from './filepool';
import { CoreNetwork } from './network';
import { CoreSites } from './sites';
import { CoreUtils } from './utils/utils';

const MEGABYTE = 1024 * 1024;

/** What was opened, in the app's browser or in another app. */
let opened: string[] = [];
/**
 * The push happens before the promise is returned, so the fake browser's create can ignore that
 * promise and the address is still recorded.
 */
const open = async (url: string): Promise<void> => {
    opened.push(url);
};
const pool = useFilepool([
    { provide: CoreFileOpener, useValue: { open, openWithDialog: open } },
    { provide: CoreInAppBrowser, useValue: { create: (url: string) => (void open(url), { on: () => NEVER }) } },
]);
const { connection, downloads, getUrl, network, server, signIn } = pool;

/**
 * A size left out stays undefined, which the helper treats as unknown, and a missing time of
 * change counts as 0.
 */
const getFile = (filename: string, filesize?: number, timemodified?: number): RemoteFileInfo => ({
    fileurl: getUrl(filename),
    filename,
    filesize,
    timemodified,
});
const openFile = (file: RemoteFileInfo, state?: string): Promise<void> =>
    CoreFileHelper.downloadAndOpenFile(file, 'page', 1, state);
const getCopy = ({ fileurl }: RemoteFileInfo): Promise<string> =>
    CoreFilepool.getInternalUrlByUrl(pool.siteId, fileurl!);

beforeAll(async () => {
    Object.assign(server.info, { downloadfiles: 1 });
    // Files with the extensions xls and doc now bring up the question before opening; the other
    // types used here open without it.
    server.settings['tool_mobile_filetypeexclusionlist'] = 'xls,doc';
    await signIn();
});

beforeEach(() => {
    vi.restoreAllMocks();
    opened = [];
});

it('opens a small file from the device, and again without a connection', async () => {
    const file = getFile('notes.pdf', 10);

    await openFile(file);
    connection.setOnline(false);
    await openFile(file);
    // The record now tells of a change at 5, where the download knew of 0. Offline, the helper
    // hands out the copy whatever its state.
    await openFile({ ...file, timemodified: 5 });

    expect(opened).toEqual(Array(3).fill(await getCopy(file)));
    await expect(openFile(getFile('never-seen.pdf', 10))).rejects.toThrow('no connection');
});

it('opens an older copy at once while the site has stopped answering', async () => {
    const file = getFile('plan.pdf', 10);
    await openFile(file);
    // Counted after the first opening, which has to download; the second must add nothing.
    const { length } = downloads.requests;
    vi.spyOn(await CoreSites.getSite(pool.siteId), 'isSilent').mockReturnValue(true);

    await openFile({ ...file, timemodified: 5 });
    expect(opened).toEqual(Array(2).fill(await getCopy(file)));
    expect(downloads.requests).toHaveLength(length);
});

it('plays a large film from the site, but downloads a large document', async () => {
    // On Wi-Fi the helper would also start a download in the background, and the empty list of
    // requests below would not hold.
    vi.spyOn(CoreNetwork.instance, 'isWifi').mockReturnValue(false);

    await openFile(getFile('film.mp4', 3 * MEGABYTE));
    expect(downloads.requests).toEqual([]);
    expect(opened).toEqual([expect.stringMatching(/film\.mp4.*#orvelamobile-embedded$/)]);

    // Size alone does not decide: this is ten times as large as the film and is still fetched
    // first.
    const book = getFile('book.pdf', 30 * MEGABYTE);
    await openFile(book);
    expect(opened[1]).toBe(await getCopy(book));
});

it('turns to the copy of a film that the device can not open online', async () => {
    vi.spyOn(CoreNetwork.instance, 'isWifi').mockReturnValue(false);
    // The failure sends downloadAndOpenFile to its fallback, which depends on the state: a running
    // download is an error, a missing copy is downloaded and then opened.
    vi.spyOn(CoreUtils.instance, 'openOnlineFile').mockRejectedValue(new Error('No app'));
    const film = getFile('birds.mp4', 3 * MEGABYTE);

    await expect(openFile(film, CoreConstants.DOWNLOADING)).rejects.toThrow('still being downloaded');
    expect(opened).toEqual([]);

    await openFile(film);
    expect(opened).toEqual([await getCopy(film)]);
});

it('downloads a file again whose copy has gone from the device', async () => {
    const file = getFile('gone.pdf', 10);
    await openFile(file);
    // The copy is removed through CoreFile rather than through the pool, so the next opening has
    // to cope with the loss by itself.
    await CoreFile.removeFile(await CoreFilepool.getFilePathByUrl(pool.siteId, file.fileurl!));

    await openFile(file);
    expect(opened[1]).toBe(await getCopy(file));
});

it('takes the older copy when a download fails', async () => {
    const file = getFile('plan.pdf', 10, 1);
    await openFile(file);
    // The newer time of change below calls for a download, which now fails. As an outdated copy
    // exists, downloadFile returns that; for a file without a copy it passes the error on.
    downloads.answer = () => 503;

    await openFile({ ...file, timemodified: 2 });
    expect(opened[1]).toBe(await getCopy(file));
    await expect(openFile(getFile('other.pdf', 10))).rejects.toBeDefined();
});

it('asks before it opens what the site keeps out of the app, until that is unwanted', async () => {
    const press = async (text: string, isUnwanted = false): Promise<void> => {
        // waitFor repeats the callback until nothing in it throws, so it also waits for the
        // buttons, not just for the alert element.
        const alert = await vi.waitFor(() => {
            const found = document.querySelector<HTMLElement>('ion-alert:not(.overlay-hidden)');
            expect(found?.querySelector('button.alert-button')).toBeTruthy();

            return found!;
        });
        if (isUnwanted) {
            alert.querySelector<HTMLElement>('[role=checkbox], input')!.click();
        }
        [...alert.querySelectorAll<HTMLElement>('button')].find(button => button.innerText.trim() === text)!.click();
        // Waiting until the alert has left the page keeps the next call from finding it again.
        await vi.waitFor(() => expect(alert.isConnected).toBe(false));
    };

    const cancelled = openFile(getFile('marks.xls', 10));
    // Opening waits for an answer and press waits for the alert, so both must run together;
    // awaiting the opening first would never end. The empty message is that of the
    // CoreCanceledError.
    await Promise.all([expect(cancelled).rejects.toMatchObject({ message: '' }), press('Cancel')]);
    expect(opened).toEqual([]);

    // The ticked box is stored for the extension, not for the file, so another xls file opens with
    // no one there to answer.
    await Promise.all([openFile(getFile('marks.xls', 10)), press('Open file', true)]);
    await openFile(getFile('more.xls', 10));
    expect(opened).toHaveLength(2);
});

// Only the text after the last dot counts, compared whole and case-sensitively with "xls,doc":
// "DOC" and "ls" are not in the list, and "doc" and "a." have no extension.
it.each([
    ['a.doc', false],
    ['a.DOC', true],
    ['a.ls', true],
    ['a.b.xls', false],
    ['doc', true],
    ['a.', true],
])('knows whether "%s" belongs into the app: %s', (name, isOpenable) => {
    expect(CoreFileHelper.isOpenableInApp({ filename: name })).toBe(isOpenable);
    expect(CoreFileHelper.isOpenableInApp({ name })).toBe(isOpenable);
});

// Without a mimetype the answer is false, even for an apk. The Google and OneDrive rules apply
// only to external files.
it.each([
    [{ mimetype: 'application/pdf', filename: 'a.pdf' }, false],
    [{ filename: 'a.apk' }, false],
    [{ mimetype: 'application/octet-stream', filename: 'a.APK' }, true],
    [{ mimetype: 'application/vnd.google-apps.document', isexternalfile: true }, true],
    [{ mimetype: 'application/vnd.google-apps.document' }, false],
    [{ mimetype: 'text/plain', isexternalfile: true, repositorytype: 'onedrive' }, true],
    [{ mimetype: 'text/plain', isexternalfile: true, repositorytype: 'dropbox' }, false],
])('knows which files their own service shows: %j', (file, isShownThere) => {
    expect(CoreFileHelper.shouldOpenInBrowser(file)).toBe(isShownThere);
});

it('measures files by their record, by the copy, or by asking the site', async () => {
    const entry = await CoreFile.writeFile('own.txt', 'four');
    const stored = getFile('stored.txt');
    await openFile(stored);
    // Clears what opening the stored file requested, so that the measuring below starts from none.
    network.requests = [];
    network.answer = ({ method, url }) =>
        method === 'HEAD' ? { headers: url.includes('known') ? { 'Content-Length': '100' } : undefined } : undefined;

    // 4 bytes of "four", 10 of the downloaded copy and a recorded 0 make 14. A size of 0 is a
    // valid record and must not lead to a request.
    expect(await CoreFileHelper.getTotalFilesSize([entry, stored, getFile('empty.txt', 0)])).toBe(14);
    expect(network.requests).toEqual([]);
    expect(await CoreFileHelper.getFileSize(getFile('known.txt'))).toBe(100);
    // Without the user's key it would be the size of a refusal.
    expect(network.requests.at(-1)?.url).toContain('/tokenpluginfile.php/ana-access-key/');
    await expect(CoreFileHelper.getFileSize(getFile('odd.txt'))).rejects.toThrow(
        `Couldn't determine file size: ${getUrl('odd.txt')}`,
    );
    await expect(CoreFileHelper.getFileSize({})).rejects.toThrow("Couldn't determine file size");
});

it('takes the name of a file from its path', async () => {
    const entry = await CoreFile.writeFile('a/b.txt', '');

    expect(CoreFileHelper.getFilenameFromPath(entry)).toBe('b.txt');
    // A path ending in a slash gives an empty name, while an empty path gives undefined. Both
    // kinds of slash separate, even mixed in one path.
    expect(
        ['/a/', '', 'C:\\a\\b.txt', '/a\\c/d'].map(filepath => CoreFileHelper.getFilenameFromPath({ filepath })),
    ).toEqual(['', undefined, 'b.txt', 'd']);
});
