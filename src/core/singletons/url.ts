import { parseSiteAddress } from '@core/utils/web-address';
import { CorePath } from './path';
import { CoreText } from './text';

/** The parts of a URL. An empty part is missing. */
export interface UrlParts {
    /** The scheme, without ":". */
    protocol?: string;
    domain?: string;
    port?: string;
    /** User name and password as written before the "@". */
    credentials?: string;
    username?: string;
    password?: string;
    path?: string;
    /** Without its "?". */
    query?: string;
    /** Without its "#". */
    fragment?: string;
}

/** From appendix B of RFC 3986. */
const URL_PARTS = /^(?:([^:/?#]+):)?(?:\/\/([^/?#]*))?([^?#]*)(?:\?([^#]*))?(?:#(.*))?/s;

const SCHEME = /^[^/:.?#]+:\/\//;

/** Pages that people copy the address of when they are asked for their site's. */
const KNOWN_PAGES = [
    '/my/?',
    '/\\?redirect=0',
    '/index\\.php',
    '/course/view\\.php',
    '/login/index\\.php',
    '/mod/page/view\\.php',
];
const SITE_OF_KNOWN_PAGE = new RegExp(`^(.+?)(?:${KNOWN_PAGES.join('|')})`);

const VIMEO_PLAYER = /https?:\/\/player\.vimeo\.com\/video\/(\d+)(?:[?&]+h=([a-z\d]*)|\/([a-z\d]+))?/i;

/** Takes URLs apart and puts them together. */
export class CoreUrl {
    /** Splits the text as it is written. Browsers may read it differently: use `parseWebAddress` to decide on trust. */
    static parse(url: string): UrlParts | null {
        const match = URL_PARTS.exec(url.trim());

        if (!match) {
            return null;
        }

        const [, protocol, authority = '', path, query, fragment] = match;
        const [host, credentials] = authority.split('@').reverse();
        const [domain, port] = host.split(':');
        const [username, password] = credentials?.split(':') ?? [];

        return {
            protocol: protocol || undefined,
            domain: domain || undefined,
            port: port || undefined,
            credentials: credentials || undefined,
            username: username || undefined,
            password: password || undefined,
            path: path || undefined,
            query: query || undefined,
            fragment: fragment || undefined,
        };
    }

    /** Only `credentials` counts for the user: `username` and `password` are its halves. */
    static assemble(parts: UrlParts): string {
        return [
            parts.protocol && `${parts.protocol}://`,
            parts.credentials && `${parts.credentials}@`,
            parts.domain,
            parts.port && `:${parts.port}`,
            parts.path,
            parts.query && `?${parts.query}`,
            parts.fragment && `#${parts.fragment}`,
        ]
            .filter(Boolean)
            .join('');
    }

    /** Guesses a site's address, without its scheme, from the address of one of its pages. */
    static guessOrvelaDomain(url: string): string | null {
        const address = url.trim().replace(/^https?:\/\//i, '');

        return SITE_OF_KNOWN_PAGE.exec(address)?.[1] ?? this.parse(`https://${address}`)?.domain ?? null;
    }

    /** Whether two addresses mean the same site, however they are written. */
    static sameDomainAndPath(urlA: string, urlB: string): boolean {
        const [a, b] = [urlA, urlB].map(url => parseSiteAddress(url));
        const getPath = ({ pathname }: URL): string => CoreText.removeEndingSlash(pathname.toLowerCase());

        return !!a && !!b && a.hostname === b.hostname && getPath(a) === getPath(b);
    }

    /**
     * Puts a URL behind the whole path of its parent. Use `new URL(url, parentUrl)` to find what a page or a style sheet
     * refers to.
     */
    static toAbsoluteURL(parentUrl: string, url: string): string {
        if (this.parse(url)?.protocol) {
            return url;
        }

        const parent = this.parse(parentUrl);
        const protocol = parent?.protocol ?? 'https';

        if (url.startsWith('//')) {
            return `${protocol}:${url}`;
        }

        const base = this.assemble({
            protocol,
            domain: parent?.domain,
            port: parent?.port,
            credentials: parent?.credentials,
            path: url.startsWith('/') ? undefined : parent?.path,
        });

        return CorePath.concatenatePaths(base, url);
    }

    /** What follows the parent's address, or the URL itself when it lies elsewhere. */
    static toRelativeURL(parentUrl: string, url: string): string {
        const parent = this.removeProtocol(parentUrl);

        return url.includes(parent) ? CoreText.removeStartingSlash(this.removeProtocol(url).replace(parent, '')) : url;
    }

    /** The address under which the user's site plays a Vimeo video, with the token that the site asks for. */
    static getVimeoPlayerUrl(
        url: string,
        site: { getURL(): string; getToken(): string | undefined },
    ): string | undefined {
        const match = VIMEO_PLAYER.exec(url);

        if (!match) {
            return;
        }

        const [, id, parameterHash, pathHash] = match;
        const hash = parameterHash || pathHash;
        const player = CorePath.concatenatePaths(site.getURL(), '/media/player/vimeo/wsplayer.php?video=');

        return `${player}${id}&token=${site.getToken() ?? ''}${hash ? `&h=${hash}` : ''}`;
    }

    static isVimeoVideoUrl(url: string): boolean {
        return VIMEO_PLAYER.test(url);
    }

    static removeUrlAnchor(url: string): string {
        return url.replace(/#.*$/s, '');
    }

    static removeProtocol(url: string): string {
        return url.replace(SCHEME, '');
    }

    /** Whether a typed text can be the address of a site, with or without "https://". */
    static isValidOrvelaUrl(text: string): boolean {
        try {
            const { protocol, hostname } = new URL(SCHEME.test(text) ? text : `https://${text}`);

            return /^https?:$/.test(protocol) && /^(\[[\da-f:.]+\]|[\w-]+(\.[\w-]+)*\.?)$/.test(hostname);
        } catch {
            return false;
        }
    }
}
