import { isBelowAddress, isSameAddress } from '@core/services/sites/addresses';
import { fixPluginfileURL, getSiteFilePath, isSiteFileUrl } from '@core/services/utils/url/file-scripts';
import { useApp } from '../../testing/unit/app';
import { toSiteUrl } from './web-address';

const HOST = 'https://host.example';
const SITE = `${HOST}/school`;
const FILES = `${SITE}/pluginfile.php`;

describe('An address', () => {
    useApp();

    /** "file" gets the user's secrets; "mirror" is the same file under another origin of the site, and gets none. */
    it.each<[string, 'foreign' | 'page' | 'file' | 'mirror', string?]>([
        [SITE, 'page'],
        [`${SITE}?lang=en`, 'page'],
        ['http://WWW.host.example/school/my/', 'page'],
        [`${FILES}/5/mod/area/a b.png`, 'file', '5/mod/area/a b.png'],
        [`${SITE}/webservice/pluginfile.php?file=%2F5%2Fmod%2Fa.png`, 'file', '5/mod/a.png'],
        [`${FILES}/5/mod/x/../a..png`, 'file', '5/mod/a..png'],
        [`${SITE}/local/books/pluginfile.php/5/a.png`, 'file'],
        ['http://host.example/school/pluginfile.php/5/a.png', 'mirror', '5/a.png'],

        // Other hosts.
        ['https://evil.example\\@host.example/school/pluginfile.php/5/a.png', 'foreign'],
        ['https://host.example@evil.example/school/pluginfile.php/5/a.png', 'foreign'],
        ['https://ana:secret@host.example/school/pluginfile.php/5/a.png', 'foreign'],
        ['https://host.example.evil.example/school/', 'foreign'],
        ['https://host.example:8443/school/', 'foreign'],
        ['https://Ũost.example/school/', 'foreign'],
        ['evil%2Eexample://host.example/school/', 'foreign'],
        ['javascript://host.example/school/%0Aalert(1)', 'foreign'],
        ['/host.example/school/', 'foreign'],

        // The neighbours of the site's folder.
        [`${HOST}/schools/pluginfile.php/a.png`, 'foreign'],
        [`${SITE}/../~pupil/pluginfile.php/a.png`, 'foreign'],
        [`${SITE}/%2e%2E/~pupil/pluginfile.php/a.png`, 'foreign'],
        [`${SITE}/..\\~pupil/pluginfile.php/a.png`, 'foreign'],
        [`${SITE}/.\t./~pupil/pluginfile.php/a.png`, 'foreign'],
        [`${SITE}/../~pupil/a.png?x=/pluginfile.php`, 'foreign'],
        [`${FILES}/../../~pupil/a.png`, 'foreign'],
        [`${FILES}/..%2f..%2F~pupil/a.png`, 'foreign'],

        // Other scripts of the site.
        [`${SITE}/go.php/a.pdf?x=/pluginfile.php`, 'page'],
        [`${SITE}/go.php#/pluginfile.php/a.pdf`, 'page'],
        [`${SITE}/go.php/pluginfile.php/a.pdf`, 'page'],
        [`${SITE}/go%2Ephp/pluginfile.php/a.pdf`, 'page'],
        [`${FILES}/../go.php/a.pdf`, 'page'],
        [`${FILES}.d/a.pdf`, 'page'],

        // The site chooses which of two files it sends.
        [`${FILES}/5/mod/a.pdf?file=/6/mod/a.html`, 'file'],
        [`${FILES}/5/mod/a.pdf?x=1&amp;+%66ile=/6/mod/a.html`, 'file'],
        [`${FILES}?file=/5/mod/a.pdf&file=/6/mod/a.html`, 'file'],
        [`${FILES}?file=/5/mod/../../6/mod/a.html`, 'file'],
    ])('%j is a %s', (url, kind, path) => {
        expect(isBelowAddress(url, SITE)).toBe(kind !== 'foreign');
        expect(isSiteFileUrl(url, SITE)).toBe(kind === 'file' || kind === 'mirror');
        expect(getSiteFilePath(url, SITE)?.map(decodeURIComponent).join('/')).toBe(path);
        for (const accessKey of [undefined, 'SECRET']) {
            expect(fixPluginfileURL(url, 'SECRET', SITE, accessKey).includes('SECRET')).toBe(kind === 'file');
        }
    });

    it.each([
        [' HOST.example/school/ ', SITE, true],
        ['http://www.host.example:80/school', 'http://www.host.example/school', true],
        [`${SITE}/x/..`, SITE, true],
        [`${SITE}/?redirect=0`, SITE, false],
        ['http://evil.example\\@host.example/school', 'http://evil.example/@host.example/school', false],
        ['evil%2Eexample://host.example/school', 'https://evil.example//host.example/school', false],
        ['https://evil.example@host.example/school', undefined, false],
        ['', undefined, false],
    ])('%j names the site %s', (text, siteUrl, isSame) => {
        expect(toSiteUrl(text)).toBe(siteUrl);
        expect(isSameAddress(text, SITE)).toBe(isSame);
        expect(isSameAddress(SITE, text)).toBe(isSame);
    });
});
