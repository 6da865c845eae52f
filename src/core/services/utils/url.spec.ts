/*
 * Pins down how addresses are read and changed: a site's files, parameters, typed addresses,
 * schemes, the device's own files, documentation and videos. Most tests are tables whose rows hold
 * an input and the result expected of it. The plain `device` object is provided as `CoreDevice`,
 * so a test changes platform by writing to it. Since that object and `CoreConstants.CONFIG` are
 * shared by the tests, `afterEach` puts both back.
 */
import { CoreConstants } from '@core/constants';
import { CoreDevice } from '@core/native/device';
import { useApp } from '../../../testing/unit/app';
import { CoreApp } from '../app';
import { CoreConfig } from '../config';
import { CoreLang } from '../lang';
import { CoreUrlUtils } from './url';

describe('CoreUrlUtils', () => {
    const device = { platform: 'browser' };
    useApp([{ provide: CoreDevice, useValue: device }]);

    afterEach(() => {
        device.platform = 'browser';
        CoreConstants.CONFIG.disableTokenFile = false;
    });

    describe("with a site's files", () => {
        const site = 'https://school.example/learn';
        const file = `${site}/pluginfile.php/9/mod/a.png`;
        const serviceFile = `${site}/webservice/pluginfile.php/9/mod/a.png`;
        const keyFile = `${site}/tokenpluginfile.php/KEY/9/mod/a.png`;

        // Each row holds a label, the address, the access key and the result. The key replaces the
        // script's folder and adds no token, but a token that is already there stays. A path given
        // as "file=" can't be loaded with the key, so that row gets the token although it has a
        // key. An address with a token and no key only has its "&amp;" decoded.
        it.each([
            ['the token', file, undefined, `${serviceFile}?token=T&offline=1`],
            ['the token and parameters', `${file}?a=1&amp;b=2`, undefined, `${serviceFile}?a=1&b=2&token=T&offline=1`],
            ['the access key', file, 'KEY', `${keyFile}?offline=1`],
            ['the access key in place of the token', `${serviceFile}?token=T`, 'KEY', `${keyFile}?token=T&offline=1`],
            ['nothing more', `${serviceFile}?token=T&amp;offline=1`, undefined, `${serviceFile}?token=T&offline=1`],
            [
                'the token',
                `${site}/pluginfile.php?file=/9/a.png`,
                'KEY',
                `${site}/webservice/pluginfile.php?file=/9/a.png&token=T&offline=1`,
            ],
            [
                'nothing on another site',
                'https://other.example/pluginfile.php/1/a.png',
                'KEY',
                'https://other.example/pluginfile.php/1/a.png',
            ],
            [
                'nothing on a site whose name only begins alike',
                'https://school.example/learning/pluginfile.php/1',
                'KEY',
                'https://school.example/learning/pluginfile.php/1',
            ],
            ['nothing on a page', `${site}/mod/page/view.php`, 'KEY', `${site}/mod/page/view.php`],
            ['nothing', '', 'KEY', ''],
        ])('adds %s to "%s"', (_, url, accessKey, fixed) => {
            expect(CoreUrlUtils.fixPluginfileURL(url, 'T', site, accessKey)).toBe(fixed);
        });

        it('plays media that iOS can not play through the service', () => {
            const video = `${site}/pluginfile.php/9/mod/a.webm`;
            expect(CoreUrlUtils.canUseTokenPluginFile(video, site, 'KEY')).toBe(true);

            // On iOS the in-app player takes over the WebM video, which rules out the access key.
            // The image isn't played, so it can still use the key.
            device.platform = 'ios';
            expect(CoreUrlUtils.canUseTokenPluginFile(video, site, 'KEY')).toBe(false);
            expect(CoreUrlUtils.canUseTokenPluginFile(file, site, 'KEY')).toBe(true);

            // The setting wins even for the image and key that were accepted just before.
            CoreConstants.CONFIG.disableTokenFile = true;
            expect(CoreUrlUtils.canUseTokenPluginFile(file, site, 'KEY')).toBe(false);
        });

        // Only the token or key goes: "offline=1" stays, and so does a "?" with nothing left
        // behind it. In the third row the "&" before the token is kept and the one after it
        // removed, which gives "?a=1&offline=1#top". The last address lies outside the site and
        // comes back unchanged.
        it.each([
            [`${keyFile}?offline=1`, `${file}?offline=1`],
            [`${serviceFile}?token=T`, `${file}?`],
            [`${serviceFile}?a=1&amp;token=T&amp;offline=1#top`, `${file}?a=1&offline=1#top`],
            [`${serviceFile}?token=T#top`, `${file}?#top`],
            [
                'https://other.example/webservice/pluginfile.php/1?token=T',
                'https://other.example/webservice/pluginfile.php/1?token=T',
            ],
        ])('shows "%s" without secrets', (url, shown) => {
            expect(CoreUrlUtils.unfixPluginfileURL(url, site)).toBe(shown);
        });

        // The address with the access key needs a check of its own, because "/tokenpluginfile.php"
        // doesn't contain "/pluginfile.php". "notgravatar.com" fails since only whole labels
        // ending in a dot may precede "gravatar.com".
        it.each([
            [file, true],
            [keyFile, true],
            [`${site}/theme/image.php/boost/core/1/u/f1`, true],
            ['https://secure.gravatar.com/avatar/0a1b?s=100', true],
            ['https://notgravatar.com/avatar/0a1b', false],
            [`${site}/mod/page/view.php`, false],
        ])('knows whether "%s" can be kept on the device', (url, downloadable) => {
            expect(CoreUrlUtils.isDownloadableUrl(url)).toBe(downloadable);
        });
    });

    it('adds parameters before the anchor, as they are', () => {
        // The null, the undefined, the array and the record are left out, while 0 counts as a
        // value.
        const params = { a: 'x y&z', b: true, c: null, d: undefined, e: [1], f: { g: 1 }, h: 0 };

        expect(CoreUrlUtils.addParamsToUrl('page.php#top#2', params, undefined, true)).toBe(
            'page.php?a=x y&z&b=1&h=0#top#2',
        );
        // Without `boolToNumber` the boolean is written as "true", and the new anchor goes behind
        // the existing one.
        expect(CoreUrlUtils.addParamsToUrl('page.php?id=1#top', { b: true }, 'end')).toBe(
            'page.php?id=1&b=true#top#end',
        );
        expect(CoreUrlUtils.addParamsToUrl('page.php')).toBe('page.php');
    });

    // The "#" that counts is the first, so the hash may hold another. In the second row everything
    // from the second "?" belongs to `url` and stays encoded: the first "%20" becomes a space and
    // the last doesn't. Of two parameters with the same name, the later wins.
    it.each([
        [
            'page.php?id=1&name=Ana%20B&empty=&none#a=1#b',
            { id: '1', name: 'Ana B', empty: '', none: '', urlHash: 'a=1#b' },
        ],
        ['app://link?a=1&url=https://s.example/%20?x=1&y=%20', { a: '1', url: 'https://s.example/ ?x=1&y=%20' }],
        ['page.php??&&a=1&a=2', { a: '2' }],
        ['page.php', {}],
    ])('reads the parameters of "%s"', (url, params) => {
        expect(CoreUrlUtils.extractUrlParams(url)).toEqual(params);
    });

    // Only the scheme is put in lower case, as the case of a path can matter.
    it.each([
        [' HTTP://School.example/Learn/ ', 'http://School.example/Learn'],
        ['school.example', 'https://school.example'],
    ])('completes the typed address "%s"', (typed, url) => {
        expect(CoreUrlUtils.formatURL(typed)).toBe(url);
    });

    it('adds and removes "www."', () => {
        expect(CoreUrlUtils.addOrRemoveWWW('https://school.example')).toBe('https://www.school.example');
        expect(CoreUrlUtils.addOrRemoveWWW('http://www.school.example')).toBe('http://school.example');
        expect(CoreUrlUtils.removeProtocolAndWWW('https://www.school.example/www.')).toBe('school.example/www.');
    });

    // A scheme has to open the address: the "https:" inside a parameter doesn't count, because a
    // "/" comes before it.
    it.each([
        ['https://school.example', 'https'],
        ['mailto:ana@school.example', 'mailto'],
        // Browsers run this one.
        [' java\nscript:alert(1)', 'javascript'],
        ['course/view.php?url=https://x', undefined],
        ['//school.example', undefined],
    ])('finds the scheme of "%s"', (url, scheme) => {
        expect(CoreUrlUtils.getUrlScheme(url)).toBe(scheme);
        expect(CoreUrlUtils.isAbsoluteURL(url)).toBe(!!scheme);
    });

    // The user reaches up to the last "@" before the first "/" or "?", which is what lets an
    // e-mail address be a user name. An "@" in the parameters is never reached.
    it.each([
        ['https://ana@school.example', 'ana'],
        ['ana@school.example/learn', 'ana'],
        ['https://ana@mail.example@school.example/learn', 'ana@mail.example'],
        ['https://school.example/?mail=ana@school.example', undefined],
        ['https://school.example', undefined],
    ])('reads the user in "%s"', (url, username) => {
        expect(CoreUrlUtils.getUsernameFromUrl(url)).toBe(username);
    });

    it("knows the device's own files", () => {
        const urls = [
            'file:///data/a.png',
            'cdvfile://localhost/a.png',
            `${location.origin}/_fs/files/a.png`,
            'http://localhost/_app_file_/a.png',
            'https://school.example/a.png',
            'a.png',
        ];

        expect(urls.map(url => CoreUrlUtils.isLocalFileUrl(url))).toEqual([true, true, true, false, false, false]);

        device.platform = 'android';
        expect(CoreUrlUtils.isLocalFileUrl(urls[3])).toBe(true);
    });

    it('finds the documentation for the release and the language', async () => {
        await Promise.all([CoreApp.initializeDatabase(), CoreConfig.initialize(), CoreConfig.initializeDatabase()]);
        await CoreLang.changeCurrentLanguage('pt-br');
        // Release 4.1.2 gives the folder "41", and "pt-br" leads to the documentation in "pt".
        expect(await CoreUrlUtils.getDocsUrl('4.1.2 (Build: 20230313)')).toMatch(/\/41\/pt\/Mobile_app$/);

        await CoreLang.changeCurrentLanguage('zh-cn');
        // Release 2.3 gives 23, which is below 24, so no version folder is added. The pattern
        // checks this by wanting a letter, not a digit, right before "/zh_cn/".
        expect(await CoreUrlUtils.getDocsUrl('2.3', 'Quiz')).toMatch(/[a-z]\/zh_cn\/Quiz$/);

        // `afterEach` doesn't restore the language, so the test does it.
        await CoreLang.changeCurrentLanguage('en');
    });

    // Start times are turned into seconds: "1m30s" is 60 + 30 = 90. An id of 12 characters is
    // refused, and so are hosts that merely resemble YouTube's.
    it.each([
        ['https://www.youtube.com/watch?v=abcdefghijk&t=1m30s', 'abcdefghijk?start=90'],
        ['https://youtu.be/abcdefghijk?t=90', 'abcdefghijk?start=90'],
        ['https://youtu.be/abcdefghijk?list=L1&amp;start=7', 'abcdefghijk?list=L1&start=7'],
        ['https://www.youtube-nocookie.com/embed/abcdefghijk', 'abcdefghijk'],
        ['https://www.youtube.com/watch?v=abcdefghijkl', undefined],
        ['https://videos.example/embed/abcdefghijk', undefined],
        ['https://youtube.com.example/embed/abcdefghijk', undefined],
        [undefined, undefined],
    ])('embeds the video "%s"', (url, video) => {
        expect(CoreUrlUtils.getYoutubeEmbedUrl(url)).toBe(video && `https://www.youtube.com/embed/${video}`);
    });
});
