import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { ORIGINAL_SOURCE } from './editable-html';

/** Stands for a picture until it is known where it is. Its own address would be asked for without the user's key. */
const NOTHING = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

/** Those that are still looked for. A text that was brought back has new ones. */
const awaited = new WeakSet<Element>();

/**
 * Has the site's pictures in a text come from the device.
 *
 * @param change Makes a change that isn't the writer's.
 */
export function showSitePictures(
    root: ParentNode,
    change: (action: () => void) => void,
    component?: string,
    componentId?: number,
): void {
    const site = CoreSites.getCurrentSite();
    if (!site || !CoreSites.isLoggedIn()) {
        return;
    }

    for (const picture of root.querySelectorAll(`img[src]:not([${ORIGINAL_SOURCE}]), img[src="${NOTHING}"]`)) {
        const url = picture.getAttribute(ORIGINAL_SOURCE) ?? picture.getAttribute('src')!;
        if (
            awaited.has(picture) ||
            !CoreUrlUtils.isDownloadableUrl(url) ||
            (site.isSitePluginFileUrl(url) && !site.canDownloadFiles())
        ) {
            continue;
        }

        awaited.add(picture);
        change(() => {
            picture.setAttribute(ORIGINAL_SOURCE, url);
            picture.setAttribute('src', NOTHING);
        });
        void CoreFilepool.getSrcByUrl(site.getId(), url, component, componentId)
            .catch(() => url)
            .then(source => {
                change(() => picture.setAttribute('src', source));
                awaited.delete(picture);
            });
    }
}
