/*
 * Checks how the helper classifies a resource's main file and which address it gives a frame. The
 * first test goes through combinations of name, type and display setting without any download. The
 * others use a signed-in account and a file system of their own: one writes a file where a
 * download would put it, the next leaves the folder out to reach the fallback.
 */
import { CoreConstants } from '@core/constants';
import type { CourseModuleRecord, ModuleContentFile } from '@core/features/course/services/types';
import { FileMock } from '@core/features/emulator/services/file-system';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../../../testing/unit/account';
import { AddonModResourceHelper } from './resource-helper';

const { RESOURCELIB_DISPLAY_AUTO, RESOURCELIB_DISPLAY_EMBED, RESOURCELIB_DISPLAY_POPUP } = CoreConstants;

/**
 * Without a filename the list of files is empty. Without a mimetype `contentsinfo` is undefined,
 * which makes the helper go by the extension.
 */
const makeModule = (filename?: string, filepath = '/', mimetype?: string): CourseModuleRecord =>
    ({
        id: 1,
        url: 'https://campus.example/mod/resource/view.php?id=1',
        contents: filename ? [{ filename, filepath, fileurl: 'x' } as ModuleContentFile] : [],
        contentsinfo: mimetype && { mimetypes: [mimetype] },
    }) as CourseModuleRecord;

describe('the main file of a resource', () => {
    const { app, signIn, server } = useAccounts();

    beforeAll(async () => {
        // A random name gives each run its own storage, so no file from an earlier run can be
        // found.
        CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(`files-${crypto.randomUUID()}`));
        await signIn();
    });

    // Pages are framed even when set to open in a popup, and `a` shows that the type is enough
    // without an extension. The display may come as text. In the last row the type from the site
    // beats the extension `jpg`, so the picture isn't embedded.
    test.each([
        { module: makeModule('index.html'), display: RESOURCELIB_DISPLAY_POPUP, isFramed: true, isEmbedded: false },
        { module: makeModule('a', '/', 'application/xhtml+xml'), display: 9, isFramed: true, isEmbedded: false },
        { module: makeModule('a.jpg'), display: RESOURCELIB_DISPLAY_AUTO, isFramed: false, isEmbedded: true },
        { module: makeModule('a.mp4'), display: `${RESOURCELIB_DISPLAY_EMBED}`, isFramed: false, isEmbedded: true },
        { module: makeModule('a.jpg'), display: RESOURCELIB_DISPLAY_POPUP, isFramed: false, isEmbedded: false },
        { module: makeModule('a.zip'), display: RESOURCELIB_DISPLAY_EMBED, isFramed: false, isEmbedded: false },
        { module: makeModule(), display: RESOURCELIB_DISPLAY_AUTO, isFramed: false, isEmbedded: false },
        {
            module: makeModule('a.jpg', '/', 'application/x-forcedownload'),
            display: RESOURCELIB_DISPLAY_AUTO,
            isFramed: false,
            isEmbedded: false,
        },
    ])('$module.contents.0.filename, display $display', ({ module, display, isFramed, isEmbedded }) => {
        expect(AddonModResourceHelper.isDisplayedInIframe(module)).toBe(isFramed);
        expect(AddonModResourceHelper.isDisplayedEmbedded(module, display)).toBe(isEmbedded);
    });

    test('has its address in the folder of the download, whatever its name', async () => {
        // Space, `%` and `#` all have a meaning in addresses or aren't allowed there. Unencoded,
        // everything from `#` on would be read as a fragment and the file not found.
        const module = makeModule('100 % mud #1.html', '/a b/');
        const siteId = CoreSites.getCurrentSiteId();
        const folder = await CoreFilepool.getPackageDirPathByUrl(siteId, module.url!);

        await CoreFile.writeFile(`${folder}/a b/100 % mud #1.html`, 'Mud');
        const file = await CoreFile.getFile(`${folder}/a b/100 % mud #1.html`);

        // The file system's own address is the measure, so folder, subfolder and encoding all have
        // to agree.
        expect(await AddonModResourceHelper.getIframeSrc(module)).toBe(file.toURL());
    });

    test('comes from the site as long as there is no download', async () => {
        const module = makeModule('index.html');
        // An address for which nothing was written, so the search for the folder fails and the
        // file's address on the site is used.
        Object.assign(module, { url: `${server.url}/mod/resource/view.php?id=2` });
        module.contents![0].fileurl = `${server.url}/webservice/pluginfile.php/5/mod_resource/content/1/index.html`;

        expect(await AddonModResourceHelper.getIframeSrc(module)).toContain('/mod_resource/content/1/index.html');

        // Offline the site is no way out, and the error of the search has to come through.
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        await expect(AddonModResourceHelper.getIframeSrc(module)).rejects.toBeDefined();
        connection.mockRestore();
        // Fails on the empty list, before any folder is looked up.
        await expect(AddonModResourceHelper.getIframeSrc(makeModule())).rejects.toThrow('No contents available');
    });
});
