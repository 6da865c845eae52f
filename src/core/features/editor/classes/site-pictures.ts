import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { ORIGINAL_SOURCE } from './editable-html';

/** Stands for a picture until it is known where it is. Its own address would be asked for without the user's key. */
const NOTHING = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

/** Has the site's pictures in a text come from the device. */
export function showSitePictures(root: ParentNode, component?: string, componentId?: number): void {
    const site = CoreSites.getCurrentSite();
    if (!site || !CoreSites.isLoggedIn()) {
        return;
    }

    for (const picture of root.querySelectorAll(`img[src]:not([${ORIGINAL_SOURCE}])`)) {
        const url = picture.getAttribute('src')!;
        if (!CoreUrlUtils.isDownloadableUrl(url) || (site.isSitePluginFileUrl(url) && !site.canDownloadFiles())) {
            continue;
        }

        picture.setAttribute(ORIGINAL_SOURCE, url);
        picture.setAttribute('src', NOTHING);
        void CoreFilepool.getSrcByUrl(site.getId(), url, component, componentId)
            .catch(() => url)
            .then(source => picture.setAttribute('src', source));
    }
}
