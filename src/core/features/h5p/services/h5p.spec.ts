/*
 * Checks how packages are accepted, unpacked, turned into pages and deleted, with real calls to
 * CoreH5P and a replaced unzip service. A test describes its libraries to `save`, which fills a
 * map with the package's files; the replaced service writes that map to the folder it is asked to
 * unpack into, or throws the failure that is set. What came of it is read back from the site's
 * folder. The map, the failure and the account's id are shared by the tests, so a test that sets
 * the failure has to clear it again.
 */
import { FileError, FileErrorCode } from '@core/native/file-system';
import { CoreZip } from '@core/native/zip';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { openFiles } from '../../../../testing/unit/files';
import { SITE_SCHEMA } from './database/h5p';
import { CoreH5P } from './h5p';
import { CoreH5PPluginFileHandler } from './handlers/plugin-file';

interface Library {
    patch?: number;
    /**
     * Names of other libraries in the same package, each taken at version 1.0.
     */
    needs?: string[];
    /**
     * The name that its library.json declares, where that should differ from its folder in the
     * package.
     */
    name?: string;
    /**
     * Paths that library.json lists. Only a.js is ever written, whatever stands here.
     */
    scripts?: string[];
    semantics?: object[];

    /** Stands in its script. */
    code?: string;
}

describe('Packages of interactive content', () => {
    /** What is in the package, by its paths. */
    const unpacked = new Map<string, string>();

    /** Why it can't be unpacked. */
    let failure: Error | undefined;
    const accounts = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
        {
            provide: CoreZip,
            useValue: {
                unzip: async (_source: string, folder: string) => {
                    // Thrown before anything is written, as for a package that can't be opened at
                    // all.
                    if (failure) {
                        throw failure;
                    }
                    for (const [path, text] of unpacked) {
                        await CoreFile.writeFile(`${folder}/${path}`, text);
                    }

                    return 0;
                },
            },
        },
    ]);
    let siteId: string;

    // Every library here has version 1.0, which is why the folders read below end in "-1.0" and
    // the content names "Widget 1.0".
    const toReference = (name: string) => ({ machineName: name, majorVersion: 1, minorVersion: 0 });

    /** Saves a package whose first library is the main one. */
    const save = async (name: string, libraries: Record<string, Library>, content: object = {}): Promise<void> => {
        const add = (path: string, value: object): unknown => unpacked.set(path, JSON.stringify(value));
        // Names like these keep the order in which they were written, so the first key is the main
        // library.
        const [mainLibrary] = Object.keys(libraries);

        // Without this, the files of the package saved before would be unpacked with this one.
        unpacked.clear();
        add('h5p.json', { title: name, mainLibrary, preloadedDependencies: [toReference(mainLibrary)] });
        add('content/content.json', content);
        for (const [
            library,
            { patch = 0, needs = [], scripts = ['a.js'], semantics = [], code = '', ...other },
        ] of Object.entries(libraries)) {
            add(`${library}/library.json`, {
                ...toReference(other.name ?? library),
                title: library,
                patchVersion: patch,
                preloadedJs: scripts.map(path => ({ path })),
                preloadedCss: [{ path: 'styles/a.css' }],
                preloadedDependencies: needs.map(toReference),
            });
            add(`${library}/semantics.json`, semantics);
            // The text tells whose copy it is: "Shared 10 of new" is patch 10 of Shared, from the
            // package "new".
            unpacked.set(`${library}/a.js`, `${library} ${patch} of ${name}${code}`);
            // One address is relative and has to be rewritten for the page; the other holds its
            // own data and has to stay.
            unpacked.set(`${library}/styles/a.css`, `.${library} { background: url('../a.png'), url(data:x) }`);
        }

        // The content's folder is named after this file, so "order.h5p" ends up in contents/order.
        const file = await CoreFile.writeFile(`${name}.h5p`, name);
        await CoreH5P.saveH5P(`https://site.example/${name}.h5p`, file, siteId);
    };
    // Worked out at each call, because the account's number is only set in beforeAll.
    const getFolder = (): string => `${CoreFile.getSiteFolder(siteId)}/h5p`;
    const readPage = (name: string): Promise<string> =>
        CoreFile.readFile(`${getFolder()}/contents/${name}/index.html`) as Promise<string>;
    const readLibrary = (name: string): Promise<string> =>
        CoreFile.readFile(`${getFolder()}/libraries/${name}-1.0/a.js`) as Promise<string>;

    beforeAll(async () => {
        siteId = (await accounts.signIn()).getId();
        await openFiles(accounts.app);
    });

    // The first two name the same file, once in the path and once in an encoded parameter. The
    // others have the right words in the wrong place: in another parameter, deeper in the path,
    // before steps that climb out again, beside a second file parameter, or on another site.
    it.each([
        ['SITE/webservice/pluginfile.php/1/core_h5p/export/a.h5p', true],
        ['SITE/webservice/pluginfile.php?file=%2F1%2Fcore_h5p%2Fexport%2Fa.h5p', true],
        ['SITE/webservice/pluginfile.php/5/mod_forum/attachment/1/a.h5p?x=/core_h5p/export/', false],
        ['SITE/webservice/pluginfile.php/5/mod_forum/attachment/1/core_h5p/export/a.h5p', false],
        ['SITE/webservice/pluginfile.php/1/core_h5p/export/../../../5/mod_forum/attachment/1/a.h5p', false],
        ['SITE/webservice/pluginfile.php/1/core_h5p/export/a.h5p?file=/5/mod_forum/attachment/1/a.h5p', false],
        ['https://other.example/webservice/pluginfile.php/1/core_h5p/export/a.h5p', false],
    ])('are installed only from where the site keeps checked copies: %s', async (address, isInstalled) => {
        // Only the decision is tested, so nothing is unpacked. The spy is restored below, as the
        // later tests need the real method.
        const install = vi.spyOn(CoreH5P.instance, 'saveH5P').mockResolvedValue();
        const file = await CoreFile.writeFile('a.h5p', 'a');

        await CoreH5PPluginFileHandler.treatDownloadedFile(address.replace('SITE', accounts.server.url), file, siteId);

        expect(install).toHaveBeenCalledTimes(isInstalled ? 1 : 0);
        install.mockRestore();
    });

    it('load what others need first, and what only their words name', async () => {
        // Main needs A, A needs B and C, and B needs C, so the scripts have to come as C, B, A,
        // Main. No library needs Widget: only the content names it, in the field that Main's
        // semantics declare as a library.
        await save(
            'order',
            {
                Main: { needs: ['A'], semantics: [{ name: 'part', type: 'library' }] },
                A: { needs: ['B', 'C'] },
                B: { needs: ['C'] },
                C: {},
                Widget: { needs: ['Main'], code: ' "</script><!--"' },
            },
            { part: { library: 'Widget 1.0', params: { text: '</script><script>' } }, unknown: 1 },
        );

        const page = await readPage('order');
        // Matches come in the order of the page, so their places in this list show which script
        // runs first.
        const scripts = [...page.matchAll(/<script>(\w+) 0 of order/g)].map(([, name]) => name);
        expect(scripts.indexOf('C')).toBeLessThan(scripts.indexOf('B'));
        expect(scripts.indexOf('B')).toBeLessThan(scripts.indexOf('A'));
        expect(scripts.indexOf('A')).toBeLessThan(scripts.indexOf('Main'));
        // Comparing the whole sorted list also fails if a library that two others need, as C is,
        // were put in twice.
        expect([...scripts].sort()).toEqual(['A', 'B', 'C', 'Main', 'Widget']);
        expect(page).not.toContain('</script><script>');
        // The semantics don't declare this field, so it is dropped from the content.
        expect(page).not.toContain('unknown');
        // Inside a script, an end tag or the start of an HTML comment would confuse the HTML
        // parser. Its first sign is written as \x3C, which a JavaScript string reads as the same
        // sign.
        expect(page).toContain('<script>Widget 0 of order "\\x3C/script>\\x3C!--"</script>');
        // The page lies in contents/order, so the way leads up two folders and then to the folder
        // of the stylesheet.
        expect(page).toContain('.A { background: url("../../libraries/A-1.0/styles/../a.png"), url(data:x) }');
    });

    it('share their libraries, of which the newest patch stays', async () => {
        // Patches 2 and 10 show that numbers are compared: as text, "10" would come before "2".
        await save('old', { First: { needs: ['Shared'] }, Shared: { patch: 2 } });
        await save('new', { Second: { needs: ['Shared'] }, Shared: { patch: 10 } });
        expect(await readLibrary('Shared')).toBe('Shared 10 of new');
        // It may load other files now, so its page is made again.
        await expect(readPage('old')).rejects.toThrow();

        // The older patch comes a second time and must not replace the newer one, yet the page has
        // to be made from what is installed.
        await save('old', { First: { needs: ['Shared'] }, Shared: { patch: 2 } });
        expect(await readLibrary('Shared')).toBe('Shared 10 of new');
        expect(await readPage('old')).toContain('Shared 10 of new');
        expect(await readPage('new')).toContain('Shared 10 of new');

        // Only the file's name counts here, not its folder. The shared library was brought by
        // "new", but must still serve "old".
        await CoreH5P.deleteContent('somewhere/new.h5p', siteId);
        await expect(readPage('new')).rejects.toThrow();
        expect(await readPage('old')).toContain('Shared 10 of new');
    });

    it.each([
        ['aren’t tried again', new Error('No package'), true],
        ['are, once there is room for them', new FileError(FileErrorCode.QUOTA_EXCEEDED, 'Full'), false],
    ])('that could not be unpacked %s', async (_, error, isBroken) => {
        const url = `https://site.example/${isBroken}.h5p`;
        // The file has to lie where the filepool expects it for this address: saving remembers a
        // failure by the file's name, while `isBroken` derives the folder from the address.
        const file = await CoreFile.writeFile(await CoreFilepool.getFilePathByUrl(siteId, url), '');

        failure = error;
        await expect(CoreH5P.saveH5P(url, file, siteId)).rejects.toBe(error);
        failure = undefined;
        expect(await CoreH5P.isBroken(url, siteId)).toBe(isBroken);
    });

    // The last column is a part of the error's message, which shows that the package was refused
    // for the expected reason.
    it.each<[string, Record<string, Library>, string]>([
        ['a library whose name leads out of its folder', { Evil: { name: '../../../filepool/x' } }, 'outside'],
        ['a script outside of its library', { Evil: { scripts: ['../../contents/old/x.js'] } }, 'outside'],
        ['a library that needs a missing one', { Evil: { needs: ['Nowhere'] } }, 'Nowhere 1.0'],
    ])('are refused with %s', async (_, libraries, reason) => {
        await expect(save('evil', libraries)).rejects.toThrow(reason);
        // A refused package must leave neither a page nor an installed library behind.
        await expect(readPage('evil')).rejects.toThrow();
        await expect(readLibrary('Evil')).rejects.toThrow();
    });
});
