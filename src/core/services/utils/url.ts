import { Injectable } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { LOCAL_FILES_PATH } from '@core/native/file-system';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreUrl } from '@core/singletons/url';
import { getMajorReleaseNumber } from '@core/utils/releases';
import { CoreLang } from '../lang';
import { CorePlatform } from '../platform';
import * as fileScripts from './url/file-scripts';
import * as parameters from './url/parameters';
import { getYoutubeEmbedUrl } from './url/youtube';

const DOCS_URL = 'https://docs.orvela.example/en/';

/** Reads and changes addresses, above all those of a site's files. No operation fails on a bad one. */
@Injectable({ providedIn: 'root' })
export class CoreUrlUtilsProvider {
    // The site's files.

    /** Whether a file can be loaded with the user's access key instead of the token. */
    canUseTokenPluginFile(url: string, siteUrl: string, accessKey?: string): boolean {
        return fileScripts.canUseTokenPluginFile(url, siteUrl, accessKey);
    }

    /** The address under which the app can load a file of the site. It holds the user's access key or token. */
    fixPluginfileURL(url: string | null | undefined, token: string, siteUrl: string, accessKey?: string): string {
        return fileScripts.fixPluginfileURL(url ?? '', token, siteUrl, accessKey);
    }

    /** The address of a file in the browser, without token or access key. */
    unfixPluginfileURL(url?: string | null, siteUrl?: string): string {
        return fileScripts.unfixPluginfileURL(url ?? '', siteUrl);
    }

    /** Gives a file's address its usual form on sites where the place of a file is a parameter. */
    withFileInPath(url: string): string {
        return fileScripts.withFileInPath(url);
    }

    isPluginFileUrl(url: string): boolean {
        return fileScripts.isPluginFileUrl(url);
    }

    /** Whether the address holds the user's access key. */
    isTokenPluginFileUrl(url: string): boolean {
        return url.includes('/tokenpluginfile.php');
    }

    isThemeImageUrl(url: string): boolean {
        return url.includes('/theme/image.php');
    }

    isGravatarUrl(url: string): boolean {
        return /^(?:https?:)?\/\/(?:[\w-]+\.)*gravatar\.com\//i.test(url);
    }

    /** Whether the file is kept on the device for use without a connection. */
    isDownloadableUrl(url: string): boolean {
        return (
            this.isPluginFileUrl(url) ||
            this.isTokenPluginFileUrl(url) ||
            this.isThemeImageUrl(url) ||
            this.isGravatarUrl(url)
        );
    }

    getLastFileWithoutParams(url: string): string {
        return this.removeUrlParams(url).split('/').at(-1)!;
    }

    // Parameters and shape.

    /** Adds parameters as they are: encode them first where that is needed. Records and missing values are left out. */
    addParamsToUrl(url: string, params?: Record<string, unknown>, anchor?: string, boolToNumber?: boolean): string {
        return parameters.addParamsToUrl(url, params, anchor, boolToNumber);
    }

    /** The decoded parameters by name, and what follows the "#" as `urlHash`. */
    extractUrlParams(url: string): Record<string, string> {
        return parameters.extractUrlParams(url);
    }

    removeUrlParams(url: string): string {
        return url.split('?', 1)[0];
    }

    /** Completes a typed address. */
    formatURL(url: string): string {
        const address = url.trim();

        return (/^https?:\/\//i.test(address) ? address : `https://${address}`)
            .replace(/^https?/i, scheme => scheme.toLowerCase())
            .replace(/\/$/, '');
    }

    /** Adds "www." to an address, or removes it. */
    addOrRemoveWWW(url: string): string {
        return /^https?:\/\/www\./.test(url) ? url.replace('www.', '') : url.replace(/^https?:\/\//, '$&www.');
    }

    removeProtocolAndWWW(url: string): string {
        return CoreUrl.removeProtocol(url).replace(/^www\./i, '');
    }

    isAbsoluteURL(url: string): boolean {
        return this.getUrlScheme(url) !== undefined;
    }

    isHttpURL(url: string): boolean {
        return /^https?:\/\/./i.test(url);
    }

    /** In lower case, and read as browsers do, which ignore line breaks and tabs inside. A relative address has none. */
    getUrlScheme(url: string): string | undefined {
        return /^[\0-\x20]*([a-z][a-z\d+.-]*):/i.exec(url.replace(/[\t\r\n]/g, ''))?.[1].toLowerCase();
    }

    /** The scheme of a text that may be an address or not. */
    getUrlProtocol(text: string): string | undefined {
        return /^([a-z][a-z\d+.-]*):\S/i.exec(text.trim())?.[1].toLowerCase();
    }

    /** Reads the user of an address in the form "https://user@site". Many are called by their e-mail address. */
    getUsernameFromUrl(url: string): string | undefined {
        return /^([^/|?]+)@/.exec(url.replace(/^[^?@/]*:\/\//, ''))?.[1];
    }

    // Files of the device.

    isLocalFileUrlScheme(scheme?: string, domain?: string): boolean {
        const name = scheme?.toLowerCase() ?? '';

        return (
            !!name &&
            (['cdvfile', 'file', 'filesystem', CoreConstants.CONFIG.ioswebviewscheme].includes(name) ||
                (name === 'http' && domain === 'localhost' && CorePlatform.isMobile()))
        );
    }

    isLocalFileUrl(url: string): boolean {
        if (!URL.canParse(url)) {
            return false;
        }

        const { href, protocol, hostname } = new URL(url);

        return (
            href.startsWith(location.origin + LOCAL_FILES_PATH) ||
            // Where frames show them.
            href.startsWith(`${CoreConstants.CONFIG.framesorigin}/`) ||
            this.isLocalFileUrlScheme(protocol.slice(0, -1), hostname)
        );
    }

    // Outside addresses.

    /** The documentation in the user's language, of the release if one is given. */
    async getDocsUrl(release?: string, page = 'Mobile_app'): Promise<string> {
        const version = Number((release && getMajorReleaseNumber(release))?.replace('.', ''));
        const docsUrl = (version >= 24 ? DOCS_URL.replace('/en/', `/${version}/en/`) : DOCS_URL) + page;

        try {
            const lang = CoreLang.getParentLanguage() || (await CoreLang.getCurrentLanguage('lms'));

            return docsUrl.replace('/en/', `/${lang}/`);
        } catch {
            return docsUrl;
        }
    }

    /** The player's address for a YouTube video, or nothing for any other address. */
    getYoutubeEmbedUrl(url?: string): string | undefined {
        return getYoutubeEmbedUrl(url);
    }
}

export const CoreUrlUtils = makeSingleton(CoreUrlUtilsProvider);
