import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreWS } from '@core/services/ws';
import { CorePath } from '@core/singletons/path';
import { ignoreErrors } from '@core/utils/promises';
import { CoreSitePluginsProvider } from '../siteplugins';
import type { PluginHandlerDeclaration } from '../types';

const { COMPONENT } = CoreSitePluginsProvider;

/** Developers switch the elements off and on by it. */
const ID_PREFIX = 'siteplugin-';

/**
 * Gives the style sheet of a declaration, from the device unless its version is new; nothing without one. The declaration then
 * has its whole address.
 */
export async function downloadStyles(
    uniqueName: string,
    { styles }: PluginHandlerDeclaration,
    siteId: string,
): Promise<string> {
    const site = await CoreSites.getSite(siteId);
    const componentId = `${uniqueName}#main`;
    const url = getStylesUrl(styles, site.getURL());

    void ignoreErrors(removeOldStyles(siteId, componentId, url));
    if (!url || !styles) {
        return '';
    }

    styles.url = url;
    const path = await CoreFilepool.downloadUrl(
        siteId,
        url,
        false,
        COMPONENT,
        componentId,
        0,
        undefined,
        undefined,
        undefined,
        Number(styles.version) || undefined,
    );

    return CoreWS.getText(path);
}

/** Puts the styles into the page, in the order of the names, whichever comes first. */
export function loadStyles(
    uniqueName: string,
    fileUrl: string,
    cssCode: string,
    version: number | undefined,
    siteId: string,
): void {
    const element = Object.assign(document.createElement('style'), {
        id: ID_PREFIX + uniqueName,
        textContent: cssCode,
    });
    const next = [...document.head.querySelectorAll(`style[id^="${ID_PREFIX}"]`)]
        .filter(({ id }) => id > element.id)
        .sort((a, b) => (a.id < b.id ? -1 : 1))[0];

    document.head.querySelector(`style[id="${CSS.escape(element.id)}"]`)?.remove();
    document.head.insertBefore(element, next ?? null);

    // For the next time, with the pictures on the device.
    void ignoreErrors(CoreFilepool.treatCSSCode(siteId, fileUrl, cssCode, COMPONENT, uniqueName, version));
}

function getStylesUrl(styles: PluginHandlerDeclaration['styles'], siteUrl: string): string {
    if (!styles?.url) {
        return '';
    }

    const url = CoreUrlUtils.isAbsoluteURL(styles.url) ? styles.url : CorePath.concatenatePaths(siteUrl, styles.url);

    return styles.version ? `${url}${url.includes('?') ? '&' : '?'}version=${styles.version}` : url;
}

async function removeOldStyles(siteId: string, componentId: string, currentUrl: string): Promise<void> {
    const files = await CoreFilepool.getFilesByComponent(siteId, COMPONENT, componentId);

    await Promise.all(
        files.filter(({ url }) => url !== currentUrl).map(({ url }) => CoreFilepool.removeFileByUrl(siteId, url)),
    );
}
