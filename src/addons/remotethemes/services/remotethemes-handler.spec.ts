/*
 * Checks how a site's style sheet is fetched, stored and turned down, with downloads served from a
 * small table of files. The first test covers a signed-in site, whose sheet and pictures are kept
 * on the device; the others pass a public config for a site without an account. The table and the
 * online switch are shared state that the first test changes as it goes.
 */
import type { CoreSite } from '@core/classes/site/site';
import type { SitePublicConfig } from '@core/classes/site/types';
import { FileMock } from '@core/features/emulator/services/file-system';
import { CoreFileTransfer } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { useAccounts } from '../../../testing/unit/account';
import { AddonRemoteThemesHandler } from './remotethemes-handler';

/** The site's files by their path. */
const files: Record<string, string> = {
    '/theme/app.css': 'a { color: red; background: url(../pix/star.svg) }',
    '/pix/star.svg': '<svg/>',
};
let isOnline = true;
const read = (url: string): string | undefined => (isOnline ? files[new URL(url).pathname] : undefined);

const accounts = useAccounts([
    {
        provide: CoreFileTransfer,
        useValue: {
            create: () => ({
                onProgress: () => undefined,
                async download(url: string, target: string) {
                    const text = read(url);
                    // Being offline and asking for an unknown path both end as a failed download.
                    if (text === undefined) {
                        throw new Error('No connection');
                    }

                    return CoreFile.writeFile(target, text);
                },
            }),
        },
    },
]);
let site: CoreSite;

beforeAll(async () => {
    // A random name gives each run file storage of its own, so no sheet from an earlier run is
    // found.
    CoreFile.setHTMLBasePath(await accounts.app.injector.get(FileMock).load(`files-${crypto.randomUUID()}`));
    await CoreFilepool.initializeDatabase();

    // Set before signing in, so that the site's info already names the sheet.
    accounts.server.info['mobilecssurl'] = `${accounts.server.url}/theme/app.css`;
    site = await accounts.signIn();
});

it('keeps the sheet and its pictures on the device, and takes over a newer one', async () => {
    const style = await AddonRemoteThemesHandler.getStyle(site.getId());
    // The picture's relative address must have been replaced by the path of a stored copy, which
    // the next line reads.
    const [, picture] = /^a \{ color: red; background: url\((.*)\) \}$/.exec(style) ?? [];
    expect(await CoreFile.readFile(picture)).toBe('<svg/>');

    // From here on downloads fail, so the same style can only come from the device.
    isOnline = false;
    expect(await AddonRemoteThemesHandler.getStoredStyle(site.getId())).toBe(style);
    expect(await AddonRemoteThemesHandler.getStyle(site.getId())).toBe(style);

    isOnline = true;
    // The address stays the same and just the content changes, so a stored copy mustn't hide the
    // new sheet.
    files['/theme/app.css'] = 'a { color: blue }';
    expect(await AddonRemoteThemesHandler.getStyle(site.getId())).toBe('a { color: blue }');
});

it('dresses a site that nobody has signed in to', async () => {
    const config = { mobilecssurl: `${accounts.server.url}/theme/login.css` } as SitePublicConfig;
    // This sheet isn't in the table and comes from the network mock. Its picture stays on the
    // site: ../pix/star.svg, seen from /theme/login.css, becomes /pix/star.svg in full.
    accounts.network.answer = () => ({ body: 'a { background: url("../pix/star.svg") }' });

    expect(await AddonRemoteThemesHandler.isEnabled('new', config)).toBe(true);
    expect(await AddonRemoteThemesHandler.getStyle('new', config)).toBe(
        `a { background: url("${accounts.server.url}/pix/star.svg") }`,
    );
});

// A blank address, none at all and one that isn't a web address all leave the handler disabled.
it.each(['', undefined, 'javascript:alert(1)'])('leaves a site alone that names "%s"', async mobilecssurl => {
    expect(await AddonRemoteThemesHandler.isEnabled('new', { mobilecssurl } as SitePublicConfig)).toBe(false);
});
