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
        .replace('/webservice/pluginfile.php/', '/pluginfile.php/')
        .replace(/([?&])token=[^&#]*&?/, '$1');
}

export function isPluginFileUrl(url: string): boolean {
    return url.includes('/pluginfile.php');
}

function isBelow(url: string, siteUrl: string): boolean {
    return url.startsWith(siteUrl.endsWith('/') ? siteUrl : `${siteUrl}/`);
}
