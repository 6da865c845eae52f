import { CoreConstants } from '@core/constants';
import { CoreMedia } from '@core/singletons/media';
import { CorePath } from '@core/singletons/path';
import { addParamsToUrl } from './parameters';

// A site serves its files by three scripts: "pluginfile.php" for browsers, "webservice/pluginfile.php" with the token,
// and "tokenpluginfile.php" with the user's access key as the first folder.

export function canUseTokenPluginFile(url: string, siteUrl: string, accessKey?: string): boolean {
    return (
        !CoreConstants.CONFIG.disableTokenFile &&
        !!accessKey &&
        // Such a site gives the file's path as a parameter, which the script with the access key doesn't read.
        !/[?&]file=/.test(url) &&
        ['pluginfile.php', 'webservice/pluginfile.php'].some(script =>
            url.startsWith(CorePath.concatenatePaths(siteUrl, script)),
        ) &&
        !CoreMedia.sourceUsesInAppPlayer({ src: url })
    );
}

export function fixPluginfileURL(url: string, token: string, siteUrl: string, accessKey?: string): string {
    url = url.replaceAll('&amp;', '&');
    const useAccessKey = canUseTokenPluginFile(url, siteUrl, accessKey);

    if ((!useAccessKey && url.includes('token=')) || !isPluginFileUrl(url) || !isBelow(url, siteUrl)) {
        return url;
    }

    if (useAccessKey) {
        url = url.replace(/(\/webservice)?\/pluginfile\.php/, () => `/tokenpluginfile.php/${accessKey}`);
    } else {
        if (url.startsWith(CorePath.concatenatePaths(siteUrl, 'pluginfile.php'))) {
            url = url.replace('/pluginfile', '/webservice/pluginfile');
        }
        url = addParamsToUrl(url, { token });
    }

    // Lets the site send files that it keeps in other places.
    return addParamsToUrl(url, { offline: '1' });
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

export function isPluginFileUrl(url: string): boolean {
    return url.includes('/pluginfile.php');
}

function isBelow(url: string, siteUrl: string): boolean {
    return url.startsWith(siteUrl.endsWith('/') ? siteUrl : `${siteUrl}/`);
}
