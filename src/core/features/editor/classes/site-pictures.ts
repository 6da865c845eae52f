import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { ORIGINAL_SOURCE } from './editable-html';

/**
 * A transparent image, shown until a picture's source is known. The original URL would be requested without the user's
 * token.
 */
const BLANK_IMAGE = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

/** The pictures whose source is being looked up. Undo and redo create new elements, which are looked up again. */
const pending = new WeakSet<Element>();

/**
 * Points the site's pictures in a text to sources that the app can load, such as their copies on the device.
 *
 * @param change Applies a change to the text without counting it as the user's edit.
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

    for (const picture of root.querySelectorAll(`img[src]:not([${ORIGINAL_SOURCE}]), img[src="${BLANK_IMAGE}"]`)) {
        const url = picture.getAttribute(ORIGINAL_SOURCE) ?? picture.getAttribute('src')!;
        if (
            pending.has(picture) ||
            !CoreUrlUtils.isDownloadableUrl(url) ||
            (site.isSitePluginFileUrl(url) && !site.canDownloadFiles())
        ) {
            continue;
        }

        pending.add(picture);
        change(() => {
            picture.setAttribute(ORIGINAL_SOURCE, url);
            picture.setAttribute('src', BLANK_IMAGE);
        });
        void CoreFilepool.getSrcByUrl(site.getId(), url, component, componentId)
            .catch(() => url)
            .then(source => {
                change(() => picture.setAttribute('src', source));
                pending.delete(picture);
            });
    }
}
