/*
 * Checks the two functions that read a package's list of files: one flattens the table of
 * contents, the other finds the file behind an `href`. The files are made by hand with just the
 * fields that these functions read.
 */
import type { ModuleContentFile } from '@core/features/course/services/types';
import { useApp } from '../../../../testing/unit/app';
import { createItemList, findPackageFile } from './package-contents';

/**
 * The `fileurl` is simply folder and name put together, so a result shows at once which file was
 * found.
 */
const getFile = (filepath: string, filename: string, type = 'file'): ModuleContentFile =>
    ({ type, filepath, filename, fileurl: filepath + filename }) as ModuleContentFile;

describe('the contents of a package', () => {
    useApp();

    test('are listed with what lies below, however deep, and with headings', () => {
        const page = (href: string, level: number, ...subitems: object[]): object => ({
            href,
            title: href,
            level,
            subitems,
        });
        // Three levels deep on one side, and at the end an entry with an empty `href`, which has
        // to come out as a heading without an id.
        const toc = [page('a', 0, page('a1', 1, page('a1a', 2)), page('a2', 1)), page('', 0)];
        const contents = [{ type: 'content', content: JSON.stringify(toc) }] as ModuleContentFile[];

        expect(createItemList(contents).map(({ id, level }) => [id, level])).toEqual([
            ['a', 0],
            ['a1', 1],
            ['a1a', 2],
            ['a2', 1],
            [undefined, 0],
        ]);
        // No contents at all means an empty list, but a first entry that lacks its table of
        // contents has to throw.
        expect(createItemList()).toEqual([]);
        expect(() => createItemList([{ type: 'content' } as ModuleContentFile])).toThrow();
    });

    // The rows cover a plain name, a leading slash with a space, an encoded path with query and
    // anchor, and a name that has '#' in it. The last of these must be found whole, so its anchor
    // is empty.
    test.each([
        { href: 'index.html', fileurl: '/index.html', address: 'index.html', anchor: '' },
        { href: '/sub/my page.html', fileurl: '/sub/my page.html', address: 'sub/my%20page.html', anchor: '' },
        {
            href: 'sub/my%20page.html?a=1#part',
            fileurl: '/sub/my page.html',
            address: 'sub/my%20page.html?a=1#part',
            anchor: '#part',
        },
        { href: 'odd#name.html', fileurl: '/odd#name.html', address: 'odd%23name.html', anchor: '' },
        { href: 'only/a/link.html', fileurl: undefined },
    ])('have the file for $href', ({ href, fileurl, ...found }) => {
        // Entries of type 'file' count and others don't: 'link.html' is listed as a 'url', so its
        // row expects undefined.
        const contents = [
            getFile('/', 'index.html', 'content'),
            getFile('/', 'index.html'),
            getFile('/sub/', 'my page.html'),
            getFile('/', 'odd#name.html'),
            getFile('/only/a/', 'link.html', 'url'),
        ];

        expect(findPackageFile(contents, href)).toEqual(fileurl ? { fileurl, ...found } : undefined);
    });
});
