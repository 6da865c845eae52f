/*
 * Checks how addresses become file ids, and how revisions, path parts and component ids are read.
 * Most cases are tables of plain strings passed to `CoreFilepool`, with expectations on the
 * returned values alone. The case about look-alike hosts also downloads a file through the shared
 * pool fixture, since it compares the paths found for addresses.
 */
import { Md5 } from 'ts-md5';
import { CoreFilepool } from '@core/services/filepool';
import { useFilepool } from '../../../testing/unit/filepool';

const pool = useFilepool();

const site = 'https://campus.example';
const file = `${site}/webservice/pluginfile.php/5/mod_resource/content`;

describe('the id of a file', () => {
    // Decoding happens once, after the anchor is cut. So `%231` and `%232` still count as part of
    // the name, and `a%2520b` becomes `a%20b` while `a%20b` becomes `a b`.
    it.each([
        { difference: 'revision', urls: [`${file}/3/a.pdf`, `${file}/4/a.pdf`], isSame: true },
        {
            difference: 'script and credentials',
            urls: [
                `${site}/tokenpluginfile.php/KEY/5/mod_resource/content/3/a.pdf?offline=1`,
                `${file}/3/a.pdf?token=abc&forcedownload=1&offline=1`,
            ],
            isSame: true,
        },
        { difference: 'anchor', urls: [`${file}/3/a.pdf#page=2`, `${file}/3/a.pdf`], isSame: true },
        { difference: 'number', urls: [`${file}/3/Test%20%231.pdf`, `${file}/3/Test%20%232.pdf`], isSame: false },
        { difference: 'escaped name', urls: [`${file}/3/a%2520b.svg`, `${file}/3/a%20b.svg`], isSame: false },
        {
            difference: 'way to tell the place',
            urls: [
                `${file}/3/Test%20%231.pdf`,
                `${site}/webservice/pluginfile.php?file=%2F5%2Fmod_resource%2Fcontent%2F4%2FTest%20%231.pdf&token=a`,
            ],
            isSame: true,
        },
        { difference: 'name', urls: [`${file}/3/a.pdf`, `${file}/3/b.pdf`], isSame: false },
        {
            difference: 'parameters of another script',
            urls: [`${site}/pluginfile.php/5/x/y/a.pdf?token=abc`, `${site}/pluginfile.php/5/x/y/a.pdf`],
            isSame: false,
        },
    ])('with another $difference is the same: $isSame', ({ urls, isSame }) => {
        // Equal ids collapse in the set, so its size is 1 for one file and 2 for two.
        expect(new Set(urls.map(url => CoreFilepool.getFileIdByUrl(url))).size).toBe(isSame ? 1 : 2);
    });

    it.each([
        [`${file}/3/My%20File.PDF`, 'My File'],
        [`${file}/3/Exercise%20%231.pdf`, 'Exercise _1'],
        [`${site}/webservice/pluginfile.php?file=/5/x/y/notes.txt&token=a`, 'notes'],
        ['https://www.gravatar.com/avatar/0a1b?s=64', 'gravatar_0a1b'],
        [`${site}/theme/image.php/boost/core/1700/u/f1`, 'default_1700_f1'],
    ])('%s begins with a readable name', (url, name) => {
        // The name goes into the pattern unescaped, so a new row needs one without special regular
        // expression characters.
        expect(CoreFilepool.getFileIdByUrl(url)).toMatch(new RegExp(`^${name}_[0-9a-f]{32}$`));
    });

    it('fits into the name of a file, however long the title', () => {
        // One repetition takes 139 bytes, so the 210 that are kept end halfway through the
        // two-byte "р" of the second "курсовой".
        const title = 'Методические указания к выполнению курсовой работы по теории вероятностей '.repeat(3);
        const [first, second] = [1, 2].map(number => CoreFilepool.getFileIdByUrl(`${file}/3/${title}${number}.pdf`));

        expect(new TextEncoder().encode(`${first}.pdf`).length).toBeLessThanOrEqual(255);
        // A letter or space must stand before the digest, which fails if the mark left by a halved
        // letter stays.
        expect(first).toMatch(/^Методические указания .*[а-я ]_[0-9a-f]{32}$/);
        // The numbers lie beyond the cut, so only the digest, taken over the whole address,
        // differs.
        expect(second).not.toBe(first);
    });

    it("is not that of the site's file on a host whose letters have the same low bytes", async () => {
        const url = pool.getUrl('a.txt');
        const host = new URL(url).host;
        // For example, "a" (0x61) becomes "š" (0x161). The digest reads low bytes only, so it
        // can't tell the two apart.
        const letter = String.fromCharCode(0x100 + host.charCodeAt(0));

        await CoreFilepool.downloadUrl(pool.siteId, url);
        for (const start of [letter, encodeURIComponent(letter)]) {
            expect(await CoreFilepool.getFilePathByUrl(pool.siteId, url.replace(host, start + host.slice(1)))).not.toBe(
                await CoreFilepool.getFilePathByUrl(pool.siteId, url),
            );
        }
    });

    it('stays when a downloaded file is uploaded again', () => {
        const hash = Md5.hashAsciiStr('url:https://a.example/photo.jpg');

        // Without its digest the address is the original one again, whose digest matches, so no
        // second one is added.
        expect(CoreFilepool.addHashToFilename(`https://a.example/photo_${hash}.jpg`, `photo_${hash}`)).toBe(
            `photo_${hash}`,
        );
        expect(CoreFilepool.addHashToFilename('https://a.example/photo.jpg', 'photo')).toBe(`photo_${hash}`);
    });
});

it('reads the parts and the revision of an address', () => {
    expect(CoreFilepool.getPluginFileArgs(`${file}/3/a.pdf`)).toEqual(['5', 'mod_resource', 'content', '3', 'a.pdf']);
    expect(CoreFilepool.getPluginFileArgs(`${site}/pluginfile.php/5/mod_resource`)).toBeUndefined();

    // Revisions compare as numbers, since as text "3" would beat "12". The entry without an
    // address is left out.
    const files = [{ fileurl: `${file}/3/a.pdf` }, { url: `${file}/12/a.pdf` }, { filename: 'a.pdf' }];
    expect(CoreFilepool.getRevisionFromFileList(files)).toBe(12);
    expect(CoreFilepool.getRevisionFromFileList([])).toBe(0);
});

// Leading digits are enough for a number; text without them stays as it is, even when empty.
it.each([
    [5, 5],
    [' 7', 7],
    ['12abc', 12],
    ['abc', 'abc'],
    ['', ''],
    [undefined, -1],
    [null, -1],
])('keeps the component id %j as %j', (id, fixedId) => {
    expect(CoreFilepool.fixComponentId(id)).toBe(fixedId);
});
