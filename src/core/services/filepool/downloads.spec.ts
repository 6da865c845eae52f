/*
 * Runs downloads through `CoreFilepool` and checks what the pool holds afterwards: the copy, its
 * row, its state and its links. A test first sets `downloads.answer` (a text, a status, a promise
 * or a thrown error) and perhaps `downloads.contentType`, then asks for a file, and reads from
 * `downloads.requests` what was really transferred. Several tests go both ways, through
 * `addToQueueByUrl` and `downloadUrl`, because a file must end up the same whether it waited in
 * the queue or not.
 */
import { CoreConstants } from '@core/constants';
import { FileError, FileErrorCode } from '@core/native/file-system';
import { FILES_TABLE_NAME, SITE_SCHEMA } from '@core/services/database/filepool';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useFilepool } from '../../../testing/unit/filepool';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED, OUTDATED } = CoreConstants;

/**
 * `siteId` is read from `pool` at the time of use: taken here, it would keep the value from before
 * the tests run.
 */
const pool = useFilepool();
const { downloads, getUrl, read, server } = pool;

const getState = (url: string, timemodified?: number): Promise<string> =>
    CoreFilepool.getFileStateByUrl(pool.siteId, url, timemodified);
const getRow = (url: string) => CoreFilepool.hasFileInPool(pool.siteId, CoreFilepool.getFileIdByUrl(url));

it('knows a newer revision by its address, whatever the form of the address', async () => {
    const url = getUrl('a b.txt', 3);
    // Differs from `url` in script, access key, encoded space and revision (4, not 3), yet must
    // give the same file id.
    const newerUrl = `${server.url}/tokenpluginfile.php/ana-access-key/5/mod_resource/content/4/a%20b.txt`;
    downloads.answer = address => `Revision ${CoreFilepool.getRevisionFromUrl(address)}`;

    await CoreFilepool.addToQueueByUrl(pool.siteId, url);
    expect(CoreFilepool.getFileIdByUrl(newerUrl)).toBe(CoreFilepool.getFileIdByUrl(url));
    expect([await getState(url), await getState(newerUrl)]).toEqual([DOWNLOADED, OUTDATED]);

    await CoreFilepool.addToQueueByUrl(pool.siteId, newerUrl);
    // A copy of revision 4 also serves a request for revision 3, so the older address does not
    // count as outdated.
    expect([await getState(url), await getState(newerUrl)]).toEqual([DOWNLOADED, DOWNLOADED]);
    expect(await read(url)).toBe('Revision 4');
    // One entry means that the newer copy took the place of the older one.
    expect(await CoreFile.getDirectoryContents(CoreFilepool.getFilepoolFolderPath(pool.siteId))).toHaveLength(1);
});

it('keeps the copy and its time when a refresh fails', async () => {
    const url = getUrl('lake.txt');
    await CoreFilepool.downloadUrl(pool.siteId, url, false, 'page', 1, 100);

    downloads.answer = () => 500;
    const reason = 'The file could not be downloaded.';
    await expect(CoreFilepool.downloadUrl(pool.siteId, url, false, 'page', 1, 200)).rejects.toThrow(reason);
    await expect(CoreFilepool.addToQueueByUrl(pool.siteId, url, 'page', 1, 200)).rejects.toThrow(reason);

    // The content is the file's own name, which a download brings when the test sets no answer.
    expect(await read(url)).toBe('lake.txt');
    // Had the failed refresh stored its time of 200, the old copy would pass for current and not
    // be fetched again.
    expect(await getRow(url)).toMatchObject({ timemodified: 100, stale: 0 });
    expect([await getState(url, 100), await getState(url, 200)]).toEqual([DOWNLOADED, OUTDATED]);
    expect(await CoreFile.getDirectoryContents('tmp')).toEqual([]);
});

// The first refusal is known by its content, a record with `errorcode` and a message; the second
// by its type, since a page is no PDF.
it.each([
    { answer: '{"error":"Invalid token","errorcode":"invalidtoken"}', reason: 'Invalid token' },
    { answer: '<form>Sign in</form>', type: 'text/html; charset=utf-8', reason: 'The file could not be downloaded.' },
])('takes no refusal for the file, whatever the status: $answer', async ({ answer, type, reason }) => {
    // The extension matters: for a `.txt` address the wanted type starts with `text/`, and the
    // HTML page would be accepted.
    const url = getUrl('refused.pdf');
    downloads.answer = () => answer;
    downloads.contentType = type;

    await expect(CoreFilepool.downloadUrl(pool.siteId, url)).rejects.toThrow(reason);
    await expect(CoreFilepool.addToQueueByUrl(pool.siteId, url)).rejects.toThrow(reason);
    expect(await getState(url)).toBe(NOT_DOWNLOADED);
});

it('says that the disk is full', async () => {
    downloads.answer = () => {
        throw new FileError(FileErrorCode.QUOTA_EXCEEDED, 'Full');
    };
    const show = (error: unknown): string => CoreDomUtils.getFailureText(error, 'core.errordownloading');

    const reason = expect.stringContaining('There is not enough free space on this device.');
    // `show` runs only on a rejection, so a download that went through would give something other
    // than the message and fail here.
    expect(await CoreFilepool.downloadUrl(pool.siteId, getUrl('film.mp4')).catch(show)).toEqual(reason);
    expect(await CoreFilepool.addToQueueByUrl(pool.siteId, getUrl('film.mp4')).catch(show)).toEqual(reason);
});

// The type gives the first extension; the second type tells nothing, so the copy gets none; the
// third comes from the `file` parameter, without a type.
it.each([
    { address: '5/x/y/picture', type: 'image/svg+xml', extension: 'svg' },
    { address: '5/x/y/unknown', type: 'application/octet-stream', extension: '' },
    { address: '?file=%2F5%2Fx%2Fy%2Fnotes.pdf&forcedownload=1', type: undefined, extension: 'pdf' },
])('gives a copy the extension by which it opens: $address', async ({ address, type, extension }) => {
    // An address that starts with "?" follows the script name directly; the others need a slash
    // between.
    const url = `${server.url}/webservice/pluginfile.php${address.startsWith('?') ? '' : '/'}${address}`;
    downloads.contentType = type;

    const copy = await CoreFilepool.downloadUrl(pool.siteId, url);

    expect(/\.(\w+)$/.exec(copy)?.[1] ?? '').toBe(extension);
    // This lookup has only the address to go by, so an extension learnt from the type must have
    // been kept with the file.
    expect(await CoreFilepool.getInternalUrlByUrl(pool.siteId, url)).toBe(copy);
    expect(await getState(url)).toBe(DOWNLOADED);
});

it('stores no address that opens the files of the user, and mends those of older versions', async () => {
    const url = getUrl('secret.txt');
    const fileId = CoreFilepool.getFileIdByUrl(url);
    const stored: string[] = [];
    // Runs during the transfer, while the file still waits in the queue; later `hasFileInQueue`
    // would reject.
    downloads.answer = async () => {
        stored.push((await CoreFilepool.hasFileInQueue(pool.siteId, fileId)).url);

        return 'Secret';
    };
    CorePluginFileDelegate.registerHandler({
        name: 'Curious',
        component: 'mod_curious',
        isEnabled: () => true,
        shouldHandleFile: ({ fileurl }) => !!fileurl?.includes('secret'),
        treatDownloadedFile: async address => void stored.push(address),
    });
    await CorePluginFileDelegate.updateHandlers();

    await CoreFilepool.addToQueueByUrl(pool.siteId, url);
    stored.push((await getRow(url)).url);
    expect(downloads.requests).toEqual([expect.stringContaining('/tokenpluginfile.php/ana-access-key/')]);
    // The three places are the queue's row, the address given to the handler and the pool's row;
    // only the request itself carries the access key.
    expect(stored).toEqual([url, url, url]);

    const database = (await CoreSites.getSite(pool.siteId)).getDb();
    // Old rows with an access key in the path, with `token` and `offline` parameters, and from
    // another site, whose `token` is not ours to remove.
    const oldUrls = [downloads.requests[0], `${url}?preview=thumb&token=abc&offline=1`, 'https://a.example/x?token=1'];
    await database.insertRecords(
        FILES_TABLE_NAME,
        oldUrls.map((oldUrl, index) => ({ fileId: `old-${index}`, url: oldUrl })),
    );
    await SITE_SCHEMA.migrate?.(database, 1, pool.siteId);
    // The pattern leaves out the row that the download above has stored.
    const rows = await database.getRecordsSelect<{ url: string }>(FILES_TABLE_NAME, "fileId LIKE 'old-%'");
    expect(rows.map(row => row.url)).toEqual([url, `${url}?preview=thumb`, 'https://a.example/x?token=1']);
});

it('leaves nothing of an account that was removed during a download', async () => {
    const { siteId, signIn } = pool;
    const other = (await signIn('bo')).getId();
    // Makes the first account current again, so that the removed one is not the account in use.
    await signIn();
    const answer = new CorePromisedValue<string>();
    downloads.answer = () => answer;

    const download = CoreFilepool.downloadUrl(other, getUrl('late.txt'));
    // The request must be under way before the account is deleted, and its answer comes only after
    // that.
    await vi.waitFor(() => expect(downloads.requests).toHaveLength(1));
    await CoreSites.deleteSite(other);
    answer.resolve('Late');

    await expect(download).rejects.toBeDefined();
    // Storing the late file would have made the deleted folder again.
    await expect(CoreFile.getDir(CoreFile.getSiteFolder(other))).rejects.toMatchObject({
        code: FileErrorCode.NOT_FOUND,
    });
    expect(CoreSites.getCurrentSiteId()).toBe(siteId);
});

it('transfers a file once for all who need it now, and links it to each', async () => {
    const url = getUrl('both.txt');
    const answer = new CorePromisedValue<string>();
    downloads.answer = () => answer;

    // Both calls start before the answer exists, so the second has to join the transfer of the
    // first.
    const copies = Promise.all([1, 2].map(id => CoreFilepool.downloadUrl(pool.siteId, url, false, 'page', id)));
    await vi.waitFor(async () => expect(await getState(url)).toBe(DOWNLOADING));
    answer.resolve('Both');

    const [first, second] = await copies;
    expect(first).toBe(second);
    expect(downloads.requests).toHaveLength(1);
    expect(await CoreFilepool.getFileLinks(pool.siteId, CoreFilepool.getFileIdByUrl(url))).toHaveLength(2);
});

it('downloads a stale copy again, unless a stale one will do', async () => {
    const url = getUrl('stale.txt');
    await CoreFilepool.downloadUrl(pool.siteId, url);
    await CoreFilepool.invalidateFileByUrl(pool.siteId, url);
    expect(await getState(url)).toBe(OUTDATED);

    // With `ignoreStale` the outdated copy is enough, and the count of requests stays at 1; the
    // next call, without it, raises it to 2.
    await CoreFilepool.downloadUrl(pool.siteId, url, true);
    expect(downloads.requests).toHaveLength(1);
    await CoreFilepool.downloadUrl(pool.siteId, url);
    expect(downloads.requests).toHaveLength(2);
    expect(await getState(url)).toBe(DOWNLOADED);
});

it.each(['queue', 'now'])('brings a file into the folder that needs it, though the pool has it (%s)', async way => {
    const url = getUrl(`${way}.txt`);
    const path = `${CoreFilepool.getFilepoolFolderPath(pool.siteId)}/package/${way}/picture.txt`;
    // Puts a copy in the pool without a path first, so the next request finds a current file in
    // the wrong place.
    await CoreFilepool.downloadUrl(pool.siteId, url);

    await (way === 'queue'
        ? CoreFilepool.addToQueueByUrl(pool.siteId, url, undefined, undefined, 0, path)
        : CoreFilepool.downloadUrl(pool.siteId, url, false, undefined, undefined, 0, undefined, path));

    expect(await CoreFile.readFile(path)).toBe(`${way}.txt`);
    // The pool must now point to the copy in the package's folder, or the removal below would miss
    // it.
    expect(await CoreFilepool.getInternalUrlByUrl(pool.siteId, url)).toBe((await CoreFile.getFile(path)).toURL());

    await CoreFilepool.removeFileByUrl(pool.siteId, url);
    await expect(CoreFile.getFile(path)).rejects.toMatchObject({ code: 1 });
    expect(await getState(url)).toBe(NOT_DOWNLOADED);
});

it("takes over rows of the pool's first version", async () => {
    const url = getUrl('old.txt');
    await CoreFilepool.downloadUrl(pool.siteId, url, false, 'page', 1);
    // An old row has no `extension` and carries it in the id instead, as in "id.txt".
    const { extension: _, ...row } = await getRow(url);
    const oldRow = { ...row, fileId: `${row.fileId}.txt` } as Awaited<ReturnType<typeof getRow>>;

    await CoreFilepool.fillExtensionInFile(oldRow, pool.siteId);

    // `fillExtensionInFile` changes the row it is given, so `oldRow` itself must now equal the
    // stored one, with the plain id and separate extension.
    expect(oldRow).toEqual(await getRow(url));
});
