/*
 * Checks how a book's file list becomes numbered chapters and a map of files for each chapter. The
 * small builders make only the fields that the two functions read, and cast the rest away.
 */
import type { ModuleContentFile } from '@core/features/course/services/types';
import { useApp } from '../../../../testing/unit/app';
import { getContentsMap, getTocList } from './book-contents';

const SITE = 'https://site.example/webservice/pluginfile.php/5/mod_book/chapter';

function makeStructure(toc: unknown): ModuleContentFile[] {
    return [{ type: 'content', filename: 'structure', filepath: '/', content: toc }] as ModuleContentFile[];
}

function makeFile(filepath: string, filename: string, fileurl: string, type = 'file'): ModuleContentFile {
    return { type, filepath, filename, fileurl } as ModuleContentFile;
}

describe('the contents of a book', () => {
    useApp();

    test('count visible chapters, and cross out hidden ones', () => {
        const chapter = (id: number, hidden: unknown, subitems: unknown[] = []): object => ({
            title: `Chapter ${id}`,
            href: `${id}/index.html`,
            level: 0,
            hidden,
            subitems,
        });
        // Hidden chapters at the top don't use up a number: 5 becomes "x." and 7 still gets "2.".
        // Below a chapter the place counts instead, so after the hidden 3 comes "1.3.", not
        // "1.2.". The hidden marks 'no', '' and undefined don't parse to a number and count as
        // visible.
        const toc = [
            chapter(1, '0', [chapter(2, 0), chapter(3, '1'), chapter(4, undefined)]),
            chapter(5, 1, [chapter(6, 'no')]),
            chapter(7, ''),
        ];

        expect(
            getTocList(makeStructure(JSON.stringify(toc))).map(({ id, indexNumber }) => `${id} ${indexNumber}`),
        ).toEqual(['1 1.', '2 1.1.', '3 1.x.', '4 1.3.', '5 x.', '6 x.1.', '7 2.']);
    });

    // In turn: no list, an empty list, a first entry without content, and content that can't be
    // parsed. The last one relies on the fallback given to the JSON parser.
    test.each([[undefined], [[]], [makeStructure(undefined)], [makeStructure('[oh')]])('are none for %j', contents => {
        expect(getTocList(contents)).toEqual([]);
    });

    test('find the files of each chapter by what its text calls them', () => {
        const index = `${SITE}/12/index.html?forcedownload=1`;
        // Only the first is the chapter's text, since the second lies in a subfolder. The third
        // takes its folder from the address, and the fourth has no such part in its address and
        // keeps its bare name. The last two yield nothing: one has no chapter number in its path,
        // the other isn't of type 'file'.
        const files = [
            makeFile('/12/', 'index.html', index),
            makeFile('/12/sub/', 'index.html', 'sub'),
            makeFile('/12/', 'a b.png', `${SITE}/12/old%20pictures/a%20b.png?forcedownload=1`),
            makeFile('/12/', 'elsewhere.png', 'https://files.example/1'),
            makeFile('/', 'loose.png', 'loose'),
            makeFile('/13/', 'link', 'link', 'url'),
        ];

        expect(getContentsMap(files)).toEqual({
            12: {
                indexUrl: index,
                tags: undefined,
                paths: {
                    'sub/index.html': 'sub',
                    'old pictures/a b.png': files[2].fileurl,
                    'elsewhere.png': 'https://files.example/1',
                },
            },
        });
    });
});
