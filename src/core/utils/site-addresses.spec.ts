/*
 * Puts pieces of HTML through `completeAddresses` and looks for the finished address in the
 * result, or for the unchanged text where nothing counts from the site.
 */
import { completeAddresses } from './site-addresses';

const SITE = 'https://site.example/learn';

it.each([
    ['a picture of the host', '<img src="/pluginfile.php/1/a.png">', 'https://site.example/pluginfile.php/1/a.png'],
    ['a file above the page', "<a href='../../pluginfile.php/1/a b.pdf'>A</a>", `${SITE}/pluginfile.php/1/a%20b.pdf`],
    ['a page beside the page', '<iframe src=./embed.php?id=1></iframe>', `${SITE}/embed.php?id=1`],
    ['another host', '<video poster="//cdn.example/a.png"></video>', 'https://cdn.example/a.png'],
    ['a drawing', '<svg><image xlink:href="/a.png"></image></svg>', 'https://site.example/a.png'],
])('completes the address of %s', (_name, html, address) => {
    // Both spellings have to give the same base: without an ending "/", URL rules would drop
    // "learn" from relative addresses.
    for (const siteUrl of [SITE, `${SITE}/`]) {
        expect(completeAddresses(html, siteUrl)).toContain(`="${address}"`);
    }
});

it('leaves all other addresses as they are', () => {
    const html =
        '<a href="#top">A</a><a href="mailto:a@b.example">B</a><img src="data:image/png;base64,AA=="><img src=" https://b.example/a">' +
        '<ion-icon src="assets/check.svg"></ion-icon><svg><use href="#a"></use></svg><img src=""><p>src = a</p>';

    // The icon's address passes the quick look, so this text is really parsed and written out
    // again.
    expect(completeAddresses(html, SITE)).toBe(html);
    expect(completeAddresses('<img src="/a.png">')).toBe('<img src="/a.png">');
});
