import { CoreConstants } from '@core/constants';
import { CoreFolderFrames, type FramedPage, type FrameRecord, type StoredValue } from '@core/native/folder-frames';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreFramedPages } from '@core/services/framed-pages';
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../testing/unit/account';
import { openFiles } from '../../testing/unit/files';

const showPage = vi.fn<CoreFolderFrames['show']>();
let keep: (record: FrameRecord) => Promise<void>;
const accounts = useAccounts([
    {
        provide: CoreFolderFrames,
        useValue: { show: showPage, setKeeper: (keeper: typeof keep) => (keep = keeper) },
    },
]);
let pool: string;

beforeAll(async () => {
    await accounts.signIn();
    await openFiles(accounts.app);
    pool = `${CoreFile.getSiteFolder(CoreSites.getCurrentSiteId())}/filepool`;
    CoreFramedPages.initialize();
});

const open = async (path: string): Promise<FramedPage> => {
    await CoreFile.writeFile(`${pool}/${path}/index.html`, 'Hello');
    const folder = `${CoreFile.getBasePathInstant()}/${pool}/${path}`;
    CoreFramedPages.show(document.createElement('iframe'), { url: `${folder}/index.html`, folder });

    return showPage.mock.lastCall![1];
};
const save = ({ owner = '' }: FramedPage, ...values: StoredValue[]): Promise<unknown> =>
    Promise.all(values.map((value, index) => keep({ id: String(index), owner, value })));

it('keeps what a package stores for it alone, until it is removed from the device', async () => {
    const first = await open('a');
    const second = await open('b');
    await save(first, ['local', 'page', '1'], ['session', 's', 'x'], ['cookie', 'c', 'c=1'], ['local', 'old', '0']);
    await save(first, ['local', 'page', '2'], ['local', 'old', null]);
    await save(second, ['local', 'page', '9']);

    expect((await (await open('a')).readValues!()).sort()).toEqual([
        ['cookie', 'c', 'c=1'],
        ['local', 'page', '2'],
        ['session', 's', 'x'],
    ]);

    await CoreFile.removeDir(`${pool}/a`);
    await CoreFilepool.storePackageStatus(CoreSites.getCurrentSiteId(), CoreConstants.DOWNLOADED, 'x', 1);
    await CoreFilepool.storePackageStatus(CoreSites.getCurrentSiteId(), CoreConstants.NOT_DOWNLOADED, 'x', 1);
    await vi.waitFor(async () => expect(await first.readValues!()).toEqual([]));
    expect(await second.readValues!()).toEqual([['local', 'page', '9']]);
});

it('hands results to whoever keeps those of the program, and drops those of accounts that are gone', async () => {
    const keepResult = vi.fn(async () => undefined);
    const siteId = CoreSites.getCurrentSiteId();
    const url = `${CoreFile.getBasePathInstant()}/${pool}/c/index.html`;
    CoreFramedPages.show(document.createElement('iframe'), { url }, { name: 'lesson', about: { attempt: 2 } });
    const { owner = '' } = showPage.mock.lastCall![1];

    await expect(keep({ id: '1', owner, data: 'half' })).rejects.toThrow();
    CoreFramedPages.registerProgram('lesson', keepResult);
    await keep({ id: '1', owner, data: 'half' });
    expect(keepResult.mock.calls).toEqual([[{ id: '1', siteId, about: { attempt: 2 }, data: 'half' }]]);

    await keep({ id: '2', owner: owner.replace(siteId, 'gone'), data: 'all' });
    expect(keepResult).toHaveBeenCalledOnce();
});
