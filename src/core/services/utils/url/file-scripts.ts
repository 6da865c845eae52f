import { CoreConstants } from '@core/constants';
import { CoreMedia } from '@core/singletons/media';
import { CorePath } from '@core/singletons/path';
import { getPathInSite, parseWebAddress } from '@core/utils/web-address';
import { addParamsToUrl } from './parameters';

// A site serves its files by three scripts: "pluginfile.php" for browsers, "webservice/pluginfile.php" with the token,
// and "tokenpluginfile.php" with the user's access key as the first folder.

/** The first script in a path is the one that answers. Plug-ins may have a file script in their own folder. */
const FILE_SCRIPT = /^(?:[\w-]+\/)*(?:token)?pluginfile\.php(?:\/|$)/;

/** The site's own three scripts, and what follows them. */
const OWN_FILE_SCRIPT = /^(?:(?:webservice\/)?pluginfile\.php|tokenpluginfile\.php\/[^/]+)(\/.*)?$/;

/** Whether a request for the address is answered by one of the site's file scripts. */
export function isSiteFileUrl(url: string, siteUrl: string): boolean {
    return FILE_SCRIPT.test(getPathInSite(parseWebAddress(url), siteUrl) ?? '');
}

/**
 * Which file the site sends for an address: context id, component, file area, and the rest of its path. Nothing for any other
 * address, or for one that names several files.
 */
export function getSiteFilePath(address: string, siteUrl: string): string[] | undefined {
    const url = parseWebAddress(address.replace(/&(amp;)+/g, '&'));
    const script = OWN_FILE_SCRIPT.exec(getPathInSite(url, siteUrl) ?? '');
    if (!url || !script) {
        return undefined;
    }

    // Servers ignore spaces before the name of a parameter.
    const parameters = [...url.searchParams].filter(([name]) => /^\s*file\b/.test(name)).map(([, value]) => value);
    const paths = script[1] ? [script[1], ...parameters] : parameters;
    const path = paths.length === 1 ? paths[0].replace(/^\//, '').split(/[/\\]/) : undefined;

    return path?.includes('..') ? undefined : path;
}

export function canUseTokenPluginFile(url: string, siteUrl: string, accessKey?: string): boolean {
    return (
        !CoreConstants.CONFIG.disableTokenFile &&
        !!accessKey &&
        // Such a site gives the file's path as a parameter, which the script with the access key doesn't read.
        !/[?&]file=/.test(url) &&
        ['pluginfile.php', 'webservice/pluginfile.php'].some(script =>
            url.startsWith(CorePath.concatenatePaths(siteUrl, script)),
        ) &&
        isSiteFileUrl(url, siteUrl) &&
        !CoreMedia.sourceUsesInAppPlayer({ src: url })
    );
}

export function fixPluginfileURL(url: string, token: string, siteUrl: string, accessKey?: string): string {
    url = url.replaceAll('&amp;', '&');
    const useAccessKey = canUseTokenPluginFile(url, siteUrl, accessKey);

    if ((!useAccessKey && url.includes('token=')) || !isPluginFileUrl(url) || !isBelow(url, siteUrl)) {
        return url;
    }

    // The text is changed, not the parsed address: the ids of stored files are digests of the text.
    let fixed = url;
    if (useAccessKey) {
        fixed = fixed.replace(/(\/webservice)?\/pluginfile\.php/, () => `/tokenpluginfile.php/${accessKey}`);
    } else {
        if (fixed.startsWith(CorePath.concatenatePaths(siteUrl, 'pluginfile.php'))) {
            fixed = fixed.replace('/pluginfile', '/webservice/pluginfile');
        }
        fixed = addParamsToUrl(fixed, { token });
    }
    // Lets the site send files that it keeps in other places.
    fixed = addParamsToUrl(fixed, { offline: '1' });

    // The added folder changes where a ".." leads, so the address that carries the secret is checked too.
    return isSiteFileUrl(url, siteUrl) && isSiteFileUrl(fixed, siteUrl) ? fixed : url;
}

export function unfixPluginfileURL(url: string, siteUrl?: string): string {
    url = url.replaceAll('&amp;', '&');

    if (siteUrl && !isBelow(url, siteUrl)) {
        return url;
    }

    return url
        .replace(/\/tokenpluginfile\.php\/[^/]+\//, '/pluginfile.php/')
        .replace('/webservice/pluginfile.php', '/pluginfile.php')
        .replace(/([?&])token=[^&#]*&?/, '$1');
}

/** Some servers can't read the place of a file from the address and want it as a parameter. Gives the usual form. */
export function withFileInPath(url: string): string {
    const [, script, query = '', anchor = ''] = /^([^?#]*\/pluginfile\.php)\?([^#]*)(#.*)?$/s.exec(url) ?? [];
    const parameters = query.replaceAll('&amp;', '&').split('&');
    const file = parameters.find(parameter => parameter.startsWith('file='));
    if (!file) {
        return url;
    }

    const path = file
        .substring('file='.length)
        .replace(/^(\/|%2F)/i, '')
        .replace(/%2F/gi, '/');
    const others = parameters.filter(parameter => parameter !== file).join('&');

    return `${script}/${path}${others && `?${others}`}${anchor}`;
}

/** Both ways to download a site's file name the same one. */
export function withoutAccessKey(url: string): string {
    return url.replace(/\/tokenpluginfile\.php\/[^/]+\//, '/webservice/pluginfile.php/');
}

/** A file's address as it may be stored: `fixPluginfileURL` adds the user's token or access key again. */
export function withoutCredentials(url: string): string {
    const address = withoutAccessKey(url);
    if (!address.includes('/webservice/pluginfile.php')) {
        return url;
    }

    const [, script, query, anchor] = /^([^?#]*)\??([^#]*)(.*)$/s.exec(address)!;
    const parameters = query.split('&').filter(parameter => parameter && !/^(token|offline)=/.test(parameter));

    return script + (parameters.length ? `?${parameters.join('&')}` : '') + anchor;
}

/** The address at which a site lets browsers show or play a file instead of saving it. */
export function withoutForcedDownload(url: string): string {
    return url.replace(/([?&])forcedownload=\d+(&?)/, (_, start: string, end: string) => end && start);
}

export function isPluginFileUrl(url: string): boolean {
    return url.includes('/pluginfile.php');
}

function isBelow(url: string, siteUrl: string): boolean {
    return url.startsWith(siteUrl.endsWith('/') ? siteUrl : `${siteUrl}/`);
}
