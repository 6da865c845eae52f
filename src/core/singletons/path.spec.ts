/*
 * Checks how two paths are joined and how a relative URL changes when its style sheet moves. The
 * second group compares the file that is reached, not the spelling of the result.
 */
import { CorePath } from './path';

describe('CorePath', () => {
    // Only the joint is touched: one slash is taken from each side, so doubled slashes elsewhere
    // stay.
    it.each([
        ['folder', 'file.txt', 'folder/file.txt'],
        ['folder/', 'file.txt', 'folder/file.txt'],
        ['folder', '/file.txt', 'folder/file.txt'],
        ['folder/', '/file.txt', 'folder/file.txt'],
        ['https://site.example//', 'a//b/', 'https://site.example//a//b/'],
        ['/', 'main', '/main'],
        ['', '/main', '/main'],
        ['folder/', '', 'folder/'],
    ])('joins "%s" and "%s" with one slash', (left, right, joined) => {
        expect(CorePath.concatenatePaths(left, right)).toBe(joined);
    });

    it.each([
        ['libraries/timeline/css', '../img/star.png', 'libraries/timeline/img/star.png'],
        [
            'libraries/timeline/css/',
            './fonts/icons.woff?v=2#iefix',
            'libraries/timeline/css/fonts/icons.woff?v=2#iefix',
        ],
        ['cache/css', '../star.png', 'cache/star.png'],
        ['cache/img', 'star.png', 'cache/img/star.png'],
        ['/site/cache', 'star.png', '/site/cache/star.png'],
    ])('keeps the file that a style sheet in "%s" names "%s"', (folder, url, target) => {
        // Both folders must start at the same place, so an absolute one gets an absolute
        // counterpart.
        const newFolder = `${folder.startsWith('/') ? '/site/' : ''}cache/joined`;
        const changed = CorePath.changeRelativePath(folder, url, newFolder);

        const root = 'https://files.example/';
        // Resolving drops the last name of the base; without "sheet.css" that would be "joined".
        expect(new URL(changed, new URL(`${newFolder}/sheet.css`, root)).href).toBe(new URL(target, root).href);
    });
});
