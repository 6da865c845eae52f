/*
 * Checks which files are found in a text and how style sheets are treated, against a pool whose
 * downloads come from a test server. The text mixes addresses that must be found with ones that
 * must be passed over. The style sheet tests compare the returned code with the stored sheet, so
 * the order of the calls within a test matters.
 */
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { useFilepool } from '../../../testing/unit/filepool';

const pool = useFilepool();
const { downloads, server } = pool;

const files = `${server.url}/pluginfile.php/5/mod_page/content`;

it('finds the files of a text once each', () => {
    const html = `
        <img src="${files}/a.png"><a href="${files}/a.png">A</a>
        <video src="${files}/film.mp4" poster="${files}/poster.png"><track src="${files}/film.vtt"></video>
        <video poster="${files}/a.png"><source src="${files}/other.mp4"></video>
        <svg><a href="${files}/drawing.png"></a></svg>
        <img src="../..${new URL(files).pathname}/of-site.png">
        <img src="https://stranger.example/pluginfile.php/1/login.html">
        <iframe src="${files}/frame.html"></iframe>
        <a href="https://elsewhere.example">Elsewhere</a><a>No address</a>`;
    // In document order, without the repeats of a.png. Frames are not searched, the drawing's link
    // has an object as address, and the stranger's file is on another host.
    const names = ['a.png', 'film.mp4', 'poster.png', 'film.vtt', 'other.mp4', 'of-site.png'];

    expect(CoreFilepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(html)).toEqual(
        names.map(name => ({ fileurl: `${files}/${name}` })),
    );
    expect(CoreFilepool.extractDownloadableFilesFromHtml('')).toEqual([]);
});

describe('a style sheet', () => {
    const sheet = `${server.url}/theme/styles.css`;
    const treat = (css: string): Promise<string> => CoreFilepool.treatCSSCode(pool.siteId, sheet, css, 'theme');
    const getStoredSheet = async (): Promise<string> =>
        CoreFile.readFile(await CoreFilepool.getFilePathByUrl(pool.siteId, sheet));

    it('refers to the copies of its files', async () => {
        const css = `a { background: url(a.png), url("img/a.png"), url('/b.png') } b { clip-path: url(#c) }`;

        const treated = await treat(css);
        const copies = [...treated.matchAll(/url\(["']?(http.*?)["']?\)/g)].map(([, url]) => url);

        expect(await Promise.all(copies.map(url => CoreFile.readFile(url)))).toEqual(['a.png', 'a.png', 'b.png']);
        // theme/a.png and theme/img/a.png have equal contents, so the addresses have to show that
        // they are separate copies.
        expect(new Set(copies).size).toBe(3);
        expect(downloads.requests).toContain(`${server.url}/theme/img/a.png`);
        expect(treated).toContain('url(#c)');
        expect(await getStoredSheet()).toBe(treated);
        // The copies' addresses count as local, so a second treatment leaves them alone.
        expect(await treat(treated)).toBe(treated);
    });

    it('refers to the site for files that do not come', async () => {
        downloads.answer = () => 404;
        const absolute = `url(${server.url}/x.png)`;

        // Counted from /theme/styles.css, ../y.png is /y.png on the server.
        expect(await treat(`${absolute}, url(../y.png)`)).toBe(`${absolute}, url(${server.url}/y.png)`);

        const before = await getStoredSheet();
        // Unchanged code is not written, so the sheet that the treatment above stored must remain.
        for (const css of [absolute, 'url(data:image/png;base64,AA==)', '']) {
            expect(await treat(css)).toBe(css);
        }
        expect(await getStoredSheet()).toBe(before);
    });
});
