/*
 * Follows the status of packages through downloads, failures and removals, and checks the rules
 * for groups and for folder names. An observer collects the status events of each test in
 * "changes", so the tests compare what was announced, in its order, as well as what is stored.
 * Some tests empty the list halfway to look at the later steps alone.
 */
import { CoreConstants } from '@core/constants';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useFilepool } from '../../../testing/unit/filepool';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADABLE, NOT_DOWNLOADED, OUTDATED } = CoreConstants;

const pool = useFilepool();
const { connection, downloads, getUrl } = pool;

let changes: unknown[];
let observer: { off(): void };

beforeEach(() => {
    changes = [];
    observer = CoreEvents.on(CoreEvents.PACKAGE_STATUS_CHANGED, ({ componentId, status }) => {
        // Ids arrive here in their fixed form: a package stored under the text "1" is announced
        // with the number 1.
        changes.push([componentId, status]);
    });
});

afterEach(() => observer.off());

// The id is part of the file names and of the package's id, so the two runs share neither files
// nor status.
describe.each([
    { road: 'the queue', prefetch: true, id: 1 },
    { road: 'direct downloads', prefetch: false, id: 2 },
])('a package by $road', ({ prefetch, id }) => {
    const download = (revision: number): Promise<void> =>
        CoreFilepool.downloadOrPrefetchPackage(
            pool.siteId,
            ['a', 'b'].map(name => ({ fileurl: getUrl(`${name}-${id}.txt`, revision) })),
            prefetch,
            'book',
            `${id}`,
            `Revision ${revision}`,
        );

    it('is downloaded again and loses the connection: it is what it was', async () => {
        await download(1);
        expect(changes).toEqual([
            [id, DOWNLOADING],
            [id, DOWNLOADED],
        ]);

        // A time far from the present, in seconds, while the clock counts milliseconds. Otherwise
        // a restored download time could not be told from the one of the failed attempt.
        const time = 1700000000;
        const clock = vi.spyOn(CoreSites.getRequiredCurrentSite().clock, 'now').mockReturnValue(time * 1000);
        await CoreFilepool.updatePackageDownloadTime(pool.siteId, 'book', id);
        clock.mockRestore();

        changes = [];
        const { answer } = downloads;
        downloads.answer = () => {
            // The connection goes while a request is being answered, so that the transfer has
            // already begun when it fails.
            connection.setOnline(false);

            return undefined;
        };
        const failure = new CorePromisedValue<void>();
        const actions = CoreEvents.on(CoreEvents.COMPONENT_FILE_ACTION, ({ success }) => {
            if (success === false) {
                failure.resolve();
            }
        });
        // The expectation is attached before anything is awaited, so that an early rejection does
        // not go unhandled.
        const outcome = expect(download(2)).rejects.toBeDefined();
        await failure;
        actions.off();

        // Only the file in transfer fails. The queue downloads the others after the next connection.
        downloads.answer = answer;
        // The old answer has to be back before the connection is, or the next request would cut it
        // again.
        connection.setOnline(true);
        CoreFilepool.checkQueueProcessing();
        await outcome;

        // The second change is the return to the former status, not a success of revision 2: the
        // extra and the download time below are still those of the first download.
        expect(changes).toEqual([
            [id, DOWNLOADING],
            [id, DOWNLOADED],
        ]);
        expect(await CoreFilepool.getPackageData(pool.siteId, 'book', id)).toMatchObject({
            status: DOWNLOADED,
            downloadTime: time,
            extra: 'Revision 1',
        });
    });
});

it('fails for the first time: it is not downloaded', async () => {
    downloads.answer = () => 404;
    const download = (): Promise<void> =>
        CoreFilepool.downloadOrPrefetchPackage(pool.siteId, [{ fileurl: getUrl('new.txt') }], false, 'book', 3);

    // Both calls run at once and both fail, yet the package changes to DOWNLOADING and back a
    // single time.
    const [first, second] = await Promise.allSettled([download(), download()]);

    expect([first.status, second.status]).toEqual(['rejected', 'rejected']);
    expect(CoreFilepool.getPackageDownloadPromise(pool.siteId, 'book', 3)).toBeUndefined();
    expect(changes).toEqual([
        [3, DOWNLOADING],
        [3, NOT_DOWNLOADED],
    ]);
});

it('stays removed if somebody removed its files during the download', async () => {
    await CoreFilepool.storePackageStatus(pool.siteId, DOWNLOADING, 'book', 8);
    // The row now has NOT_DOWNLOADED as status and DOWNLOADING as previous status. Going back to
    // the previous one would revive a download that the removal has ended.
    await CoreFilepool.storePackageStatus(pool.siteId, NOT_DOWNLOADED, 'book', 8);

    expect(await CoreFilepool.setPackagePreviousStatus(pool.siteId, 'book', 8)).toBe(NOT_DOWNLOADED);
});

it('keeps what was stored with a status when the same one is stored again', async () => {
    // "4 ", 4 and "4" are fixed to the same id and so share one row.
    await CoreFilepool.storePackageStatus(pool.siteId, DOWNLOADED, 'book', '4 ', 'first');
    // Storing an equal status ends early: "second" is dropped and no event is sent.
    await CoreFilepool.storePackageStatus(pool.siteId, DOWNLOADED, 'book', 4, 'second');
    expect(await CoreFilepool.getPackageExtra(pool.siteId, 'book', '4')).toBe('first');
    expect(changes).toEqual([[4, DOWNLOADED]]);

    // An empty extra is a value and replaces the old one; leaving the argument out would keep
    // "first".
    await CoreFilepool.storePackageStatus(pool.siteId, OUTDATED, 'book', 4, '');
    expect(await CoreFilepool.getPackageExtra(pool.siteId, 'book', 4)).toBe('');
    expect(await CoreFilepool.getPackagePreviousStatus(pool.siteId, 'book', 4)).toBe(DOWNLOADED);

    // Without a row there is nothing to take back, which is an error, whereas reading the status
    // falls back to NOT_DOWNLOADED.
    await expect(CoreFilepool.setPackagePreviousStatus(pool.siteId, 'book', 5)).rejects.toBeDefined();
    expect(await CoreFilepool.getPackageStatus(pool.siteId, 'book', 5)).toBe(NOT_DOWNLOADED);
});

it('forgets all packages of an account, and says so', async () => {
    await CoreFilepool.storePackageStatus(pool.siteId, DOWNLOADED, 'book');
    await CoreFilepool.storePackageStatus(pool.siteId, DOWNLOADED, '', 6);
    changes = [];

    await CoreFilepool.clearAllPackagesStatus(pool.siteId);

    expect(changes).toContainEqual([-1, NOT_DOWNLOADED]);
    // A row without a component is deleted too, but no event is sent for it.
    expect(changes).not.toContainEqual([6, NOT_DOWNLOADED]);
    expect(await CoreFilepool.getPackageStatus(pool.siteId, '', 6)).toBe(NOT_DOWNLOADED);
});

it('gives a group the status of the member that lacks most', () => {
    // From lacking least to lacking most, so the later position of a pair wins, whichever argument
    // it comes from.
    const order = [NOT_DOWNLOADABLE, DOWNLOADED, DOWNLOADING, OUTDATED, NOT_DOWNLOADED];

    order.forEach((status, position) => {
        order.forEach((other, otherPosition) => {
            const result = order[Math.max(position, otherPosition)];
            expect(CoreFilepool.determinePackagesStatus(status, other)).toBe(result);
        });
        // An empty group status counts as NOT_DOWNLOADABLE, the lowest, and an unknown package
        // status never replaces a known one.
        expect(CoreFilepool.determinePackagesStatus('', status)).toBe(status);
        expect(CoreFilepool.determinePackagesStatus(status, 'unheard of')).toBe(status);
    });
});

it('names the folder of a package after its address, whatever the credentials', async () => {
    const url = getUrl('scorm.zip', 2);
    const name = CoreFilepool.getPackageDirNameByUrl(url);

    expect(name).toMatch(/^[0-9a-f]{32}\.zip$/);
    // Revision, token and offline mark are left out of the digest, so a new revision is unpacked
    // to the same place.
    expect(CoreFilepool.getPackageDirNameByUrl(`${getUrl('scorm.zip', 3)}?token=abc&offline=1`)).toBe(name);
    // Other addresses are digested without adding an extension.
    expect(CoreFilepool.getPackageDirNameByUrl('https://a.example/scorm.zip')).toMatch(/^[0-9a-f]{32}$/);
    await expect(CoreFilepool.getPackageDirUrlByUrl(pool.siteId, url)).rejects.toMatchObject({ code: 1 });
});
