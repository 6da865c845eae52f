import { CoreConstants } from '@core/constants';
import { FileTransferError } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreEvents } from '@core/singletons/events';
import { useFilepool } from '../../../testing/unit/filepool';

const MEGABYTE = 1024 * 1024;
const PAGE = '<html><form>Sign in</form></html>';
const PICTURE = 'GIF89a';
const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED } = CoreConstants;

const pool = useFilepool();
const { connection, downloads, getUrl, network, server } = pool;

/** The size that the site tells for every file, or none. */
let size: number | undefined;
/** The site is also asked once whether it gives files to those who have the access key. */
const countSizeRequests = (): number =>
    network.requests.filter(({ method, url }) => method === 'HEAD' && !url.includes('/tokenpluginfile.php')).length;

beforeEach(() => {
    vi.restoreAllMocks();
    network.requests = [];
    network.answer = request =>
        request.method === 'HEAD'
            ? { headers: size === undefined ? undefined : { 'Content-Length': String(size) } }
            : server.answer(request);
});

it.each([
    { name: 'a', bytes: MEGABYTE, isWifi: false, isFetched: true },
    { name: 'b', bytes: 3 * MEGABYTE, isWifi: false, isFetched: false },
    { name: 'c', bytes: 3 * MEGABYTE, isWifi: true, isFetched: true },
    { name: 'd', bytes: 25 * MEGABYTE, isWifi: true, isFetched: false },
    { name: 'e', bytes: 25 * MEGABYTE, isWifi: false, checkSize: false, isFetched: true },
    { name: 'f', bytes: undefined, isWifi: true, isFetched: false },
    { name: 'g', bytes: undefined, isWifi: true, isUnknownWanted: true, isFetched: true },
    { name: 'h', bytes: undefined, isWifi: false, isUnknownWanted: true, isFetched: false },
])('fetches a file by itself if it is small enough: $isFetched for $bytes bytes, on Wi-Fi: $isWifi', async options => {
    const { name, bytes, isWifi, checkSize = true, isUnknownWanted, isFetched } = options;
    vi.spyOn(CoreNetwork.instance, 'isWifi').mockReturnValue(isWifi);
    size = bytes;

    await CoreFilepool.addToQueueIfNeeded(
        pool.siteId,
        getUrl(name),
        undefined,
        undefined,
        0,
        checkSize,
        isUnknownWanted,
    );

    expect(downloads.requests).toHaveLength(isFetched ? 1 : 0);
    expect(countSizeRequests()).toBe(checkSize ? 1 : 0);
});

it('asks for the size of a file until it is known', async () => {
    const add = (): Promise<void> => CoreFilepool.addToQueueIfNeeded(pool.siteId, getUrl('size.txt'));

    size = undefined;
    await add();
    size = 30 * MEGABYTE;
    await add();
    await add();
    expect(countSizeRequests()).toBe(2);

    connection.setOnline(false);
    await add();
    await expect(CoreFilepool.addToQueueIfNeeded(pool.siteId, getUrl('other.txt'))).rejects.toThrow();
});

it('downloads a list into a folder, to the last file, and tells the first failure', async () => {
    const list = (...names: string[]) =>
        names.map(name => ({ fileurl: getUrl(name), filename: name, filepath: name === 'deep.txt' ? '/a/b/' : '/' }));
    const get = (names: string[], isQueued = false): Promise<void> =>
        CoreFilepool.downloadOrPrefetchFiles(pool.siteId, list(...names), isQueued, false, 'page', 3, 'package');

    await get([]);
    await get(['top.txt', 'deep.txt']);
    expect(await CoreFile.readFile('package/top.txt')).toBe('top.txt');
    expect(await CoreFile.readFile('package/a/b/deep.txt')).toBe('deep.txt');

    downloads.answer = async url => {
        if (url.includes('first')) {
            // The second one fails earlier.
            await vi.waitFor(() => expect(downloads.requests).toHaveLength(5));

            return '{"errorcode":"hidden","error":"The first one is hidden"}';
        }

        return url.includes('missing') ? 404 : 'late';
    };
    await expect(get(['first.txt', 'missing.txt', 'late.txt'])).rejects.toThrow('The first one is hidden');
    expect(await CoreFile.readFile('package/late.txt')).toBe('late');

    await expect(get(['../../outside.txt'])).rejects.toThrow('Invalid file path');
});

it('has few files of a large package on their way at once: browsers refuse more than a thousand', async () => {
    let running = 0;
    let most = 0;
    downloads.answer = async () => {
        most = Math.max(most, ++running);
        await new Promise(resolve => setTimeout(resolve));
        running--;

        return 'text';
    };
    const files = Array.from({ length: 120 }, (_, index) => ({ fileurl: getUrl(`${index}.txt`) }));

    await CoreFilepool.downloadOrPrefetchFiles(pool.siteId, files, false);

    expect(downloads.requests).toHaveLength(120);
    expect(most).toBeLessThan(100);
});

it('downloads a package once at a time, and tells its status', async () => {
    const { siteId } = pool;
    const statuses: string[] = [];
    const observer = CoreEvents.on(CoreEvents.PACKAGE_STATUS_CHANGED, ({ status }) => statuses.push(status));
    const download = (name: string, extra?: string): Promise<void> =>
        CoreFilepool.downloadOrPrefetchPackage(siteId, [{ fileurl: getUrl(name) }], false, 'page', '7', extra);

    downloads.answer = () => 404;
    const failing = download('package.txt');
    expect(download('package.txt')).toBe(failing);
    expect(CoreFilepool.getPackageDownloadPromise(siteId, 'page', 7)).toBe(failing);
    await expect(failing).rejects.toBeDefined();
    expect(CoreFilepool.getPackageDownloadPromise(siteId, 'page', 7)).toBeUndefined();

    downloads.answer = () => 'text';
    await download('package.txt', 'more');
    observer.off();

    expect(statuses).toEqual([DOWNLOADING, NOT_DOWNLOADED, DOWNLOADING, DOWNLOADED]);
    expect(await CoreFilepool.getPackageExtra(siteId, 'page', 7)).toBe('more');
});

it('shows the copy of a file, or the site while there is no current one', async () => {
    const { siteId } = pool;
    const url = getUrl('image.png');
    const getAddress = (timemodified?: number): Promise<string> =>
        CoreFilepool.getSrcByUrl(siteId, url, 'page', 1, timemodified);
    size = 100;
    downloads.answer = () => PICTURE;

    expect(await getAddress()).toContain(server.url);
    await vi.waitFor(async () =>
        expect(await CoreFilepool.getFileStateByUrl(siteId, url), 'in the background').toBe(DOWNLOADED),
    );
    const copy = await getAddress();
    expect(await CoreFilepool.getInternalSrcById(siteId, CoreFilepool.getFileIdByUrl(url))).toBe(copy);

    // A site that doesn't answer keeps nobody from what is here.
    await pool.restart();
    network.answer = () => new Promise(() => undefined);
    expect(await getAddress()).toBe(copy);
    expect(await CoreFilepool.getFileStateByUrl(siteId, url)).toBe(DOWNLOADED);

    // An old copy is better than none.
    connection.setOnline(false);
    expect(await getAddress(5)).toBe(copy);
    connection.setOnline(true);
    network.answer = server.answer;
    expect(await getAddress(5)).toContain(server.url);
});

it.each([
    { name: 'login.html', content: PAGE },
    { name: 'login.png', content: PAGE },
    { name: 'camera.html', content: PICTURE, copy: /\.gif$/ },
    { name: 'camera.png', content: PICTURE, copy: /\.png$/ },
])('stores nothing but pictures for a picture: $name', async ({ name, content, copy }) => {
    const url = `https://stranger.example/${name}`;
    downloads.answer = () => content;
    downloads.contentType = name.endsWith('png') ? 'image/png' : 'text/html';
    size = 100;

    const options = { isMedia: true };
    const request = CoreFilepool.addToQueueIfNeeded(pool.siteId, url, 'page', 1, 0, true, false, options);
    await Promise.allSettled([request]);

    expect(downloads.requests).toEqual([url]);
    expect(await CoreFilepool.getFileStateByUrl(pool.siteId, url)).toBe(copy ? DOWNLOADED : NOT_DOWNLOADED);
    if (copy) {
        expect(await CoreFilepool.getSrcByUrl(pool.siteId, url)).toMatch(copy);
    }
});

it('limits what may arrive of a file that nobody has asked for, until somebody does', async () => {
    vi.spyOn(CoreNetwork.instance, 'isWifi').mockReturnValue(false);
    const url = 'https://stranger.example/film.mp4';
    const limits: (number | undefined)[] = [];
    downloads.answer = async () => {
        limits.push(downloads.maxSize);
        if (downloads.maxSize) {
            // Somebody presses "Play" meanwhile.
            void CoreFilepool.getUrlByUrl(pool.siteId, url, 'page', 1, 0, false, false, { isMedia: true });
            await vi.waitFor(async () => {
                const fileId = CoreFilepool.getFileIdByUrl(url);
                expect((await CoreFilepool.hasFileInQueue(pool.siteId, fileId)).isunasked).toBe(0);
            });
            throw new FileTransferError(FileTransferError.SIZE_ERR, url, '', 200, '', '');
        }

        return PICTURE;
    };
    size = 100;

    await CoreFilepool.getUrlByUrl(pool.siteId, url, 'page', 1, 0, true, false, { isMedia: true });
    await vi.waitFor(async () => expect(await CoreFilepool.getFileStateByUrl(pool.siteId, url)).toBe(DOWNLOADED));

    expect(limits).toEqual([2 * MEGABYTE, undefined]);
});

it('transfers a file that was too large once only, however often a text shows it', async () => {
    const url = 'https://stranger.example/flood.png';
    downloads.answer = () => {
        throw new FileTransferError(FileTransferError.SIZE_ERR, url, '', 200, '', '');
    };
    size = 100;

    for (let i = 0; i < 2; i++) {
        await expect(CoreFilepool.addToQueueIfNeeded(pool.siteId, url)).rejects.toBeDefined();
    }

    expect(downloads.requests).toEqual([url]);
});

it('fetches a file anew whose copy has gone from the device', async () => {
    const { siteId } = pool;
    const lose = async (url: string): Promise<void> => {
        await CoreFilepool.downloadUrl(siteId, url);
        await CoreFile.removeFile(await CoreFilepool.getFilePathByUrl(siteId, url));
    };
    const [shown, prefetched] = [getUrl('shown.png'), getUrl('prefetched.txt')];
    size = 100;
    downloads.answer = () => PICTURE;
    await Promise.all([lose(shown), lose(prefetched)]);

    expect(await CoreFilepool.getSrcByUrl(siteId, shown)).toContain(server.url);
    await vi.waitFor(async () => expect(await pool.read(shown)).toBe(PICTURE));
    await CoreFilepool.addToQueueByUrl(siteId, prefetched);
    expect(await pool.read(prefetched)).toBe(PICTURE);
});

it('knows the files of a component, whatever the form of its id', async () => {
    const { siteId } = pool;
    const url = getUrl('linked.txt');
    const fileId = CoreFilepool.getFileIdByUrl(url);
    await CoreFilepool.downloadUrl(siteId, url, false, 'quiz', 0);
    await CoreFilepool.addFileLinkByUrl(siteId, url, 'quiz', '5');
    await CoreFilepool.addFileLink(siteId, fileId, 'quiz', 5);
    await CoreFilepool.addFileLink(siteId, fileId, 'quiz');

    const links = await CoreFilepool.getFileLinks(siteId, fileId);
    expect(links.map(({ componentId }) => componentId).sort()).toEqual([-1, 0, 5]);

    await CoreFilepool.componentHasFiles(siteId, 'quiz', 0);
    await expect(CoreFilepool.componentHasFiles(siteId, 'quiz', 6)).rejects.toThrow("Component doesn't have files");
    await expect(CoreFilepool.addFileLink(siteId, fileId, '')).rejects.toThrow('component is invalid');

    expect(await CoreFilepool.getFilesSizeByComponent(siteId, 'quiz', '5')).toBe('linked.txt'.length);
    await CoreFile.removeFile(await CoreFilepool.getFilePathByUrl(siteId, url));
    expect(await CoreFilepool.getFilesSizeByComponent(siteId, 'quiz', 5)).toBe(0);
});
