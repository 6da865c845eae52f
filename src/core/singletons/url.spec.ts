import { CoreUrl } from './url';

describe('CoreUrl', () => {
    it('takes a URL apart and puts it together', () => {
        const url = 'https://ana:secret@School.example:8080/courses/view.php?id=2&a=b#top';
        const parts = CoreUrl.parse(url);

        expect(parts).toEqual({
            protocol: 'https',
            domain: 'School.example',
            port: '8080',
            credentials: 'ana:secret',
            username: 'ana',
            password: 'secret',
            path: '/courses/view.php',
            query: 'id=2&a=b',
            fragment: 'top',
        });
        expect(CoreUrl.assemble(parts!)).toBe(url);
    });

    it.each([
        ['school.example/courses?id=2', { path: 'school.example/courses', query: 'id=2' }],
        ['Room 3: Main Street 5', { protocol: 'Room 3', path: ' Main Street 5' }],
        [
            ' https://a@b@school.example/?# ',
            { protocol: 'https', credentials: 'b', username: 'b', domain: 'school.example', path: '/' },
        ],
    ])('parses "%s"', (url, parts) => {
        expect(CoreUrl.parse(url)).toEqual(parts);
    });

    it.each([
        ['https://school.example/learn/login/index.php', 'school.example/learn'],
        ['school.example/my', 'school.example'],
        ['http://school.example/?redirect=0', 'school.example'],
        ['HTTPS://school.example/some/page.html', 'school.example'],
        // A folder that begins with "my" is taken for the dashboard.
        ['school.example/mysite/index.php', 'school.example'],
        ['school.example', 'school.example'],
        ['', null],
    ])('guesses the site of "%s"', (url, site) => {
        expect(CoreUrl.guessOrvelaDomain(url)).toBe(site);
    });

    it.each([
        ['https://school.example/learn/', 'SCHOOL.example/Learn', true],
        ['http://school.example', 'https://school.example/?lang=en', true],
        ['https://school.example/learn', 'https://school.example/teach', false],
        ['https://school.example', 'https://other.example', false],
    ])('compares the sites "%s" and "%s"', (a, b, same) => {
        expect(CoreUrl.sameDomainAndPath(a, b)).toBe(same);
    });

    it.each([
        ['http://school.example/theme/styles.css?v=1', '//cdn.example/a.png', 'http://cdn.example/a.png'],
        ['https://school.example:81/theme/styles.css', '/img/a.png', 'https://school.example:81/img/a.png'],
        ['https://school.example/theme', 'img/a.png', 'https://school.example/theme/img/a.png'],
        ['https://school.example/theme', 'data:image/png;base64,AA', 'data:image/png;base64,AA'],
    ])('makes URLs absolute on "%s"', (parent, url, absolute) => {
        expect(CoreUrl.toAbsoluteURL(parent, url)).toBe(absolute);
    });

    it('makes URLs relative to their parent only', () => {
        expect(CoreUrl.toRelativeURL('https://school.example', 'http://school.example/my/')).toBe('my/');
        expect(CoreUrl.toRelativeURL('https://school.example', 'https://other.example/my/')).toBe(
            'https://other.example/my/',
        );
    });

    it.each([
        ['https://player.vimeo.com/video/123', 'video=123&token=T'],
        ['https://player.vimeo.com/video/123?h=ab12&autoplay=1', 'video=123&token=T&h=ab12'],
        ['https://player.vimeo.com/video/123/ab12', 'video=123&token=T&h=ab12'],
        ['https://player.vimeo.com/video/123?autoplay=1&h=ab12', 'video=123&token=T'],
        ['https://vimeo.example/video/123', undefined],
    ])('plays "%s" through the site', (url, query) => {
        const site = { getURL: () => 'https://school.example/', getToken: () => 'T' };

        expect(CoreUrl.getVimeoPlayerUrl(url, site)).toBe(
            query && `https://school.example/media/player/vimeo/wsplayer.php?${query}`,
        );
        expect(CoreUrl.isVimeoVideoUrl(url)).toBe(!!query);
    });

    it.each([
        ['school.example', true],
        ['localhost:8101', true],
        ['https://école.example/learn', true],
        ['http://192.168.1.20/', true],
        ['ana@school.example', true],
        ['my school', false],
        ['ftp://school.example', false],
        ['school..example', false],
        ['what!', false],
    ])('knows whether "%s" can be a site address', (text, valid) => {
        expect(CoreUrl.isValidOrvelaUrl(text)).toBe(valid);
    });
});
