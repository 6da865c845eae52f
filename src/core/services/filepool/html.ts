import { CoreFile } from '@core/services/file';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreLogger } from '@core/singletons/logger';
import { completeAddresses } from '@core/utils/site-addresses';
import type { FilepoolDownloads } from './downloads';
import type { FilepoolPaths } from './paths';

const CSS_REFERENCE = /url\(\s*(["']?)(.*?)\1\s*\)/gim;

/** Addresses of the files that a text of the site embeds or links to. */
export function extractDownloadableFilesFromHtml(html: string): string[] {
    const site = CoreSites.getCurrentSite();
    const container = CoreDomUtils.convertToElement(completeAddresses(html, site?.getURL()));
    const urls = new Set<string>();

    const elements = container.querySelectorAll<HTMLElement & { href?: string; src?: string }>(
        'a, img, audio, video, source, track',
    );
    for (const element of elements) {
        const poster = element.tagName === 'VIDEO' ? element.getAttribute('poster') : undefined;

        for (const url of ['href' in element ? element.href : element.src, poster]) {
            // Links inside of drawings have an object as address.
            if (!url || typeof url !== 'string' || !CoreUrlUtils.isDownloadableUrl(url)) {
                continue;
            }

            // Strangers can call their files as the site does.
            if (!site || site.containsUrl(url) || CoreUrlUtils.isGravatarUrl(url)) {
                urls.add(url);
            }
        }
    }

    return [...urls, ...CorePluginFileDelegate.getDownloadableFilesFromHTML(container)];
}

/** Downloads what a style sheet refers to and gives the sheet with the copies' addresses, stored as well. */
export async function treatCSSCode(
    paths: FilepoolPaths,
    downloads: FilepoolDownloads,
    siteId: string,
    fileUrl: string,
    cssCode: string,
    component?: string,
    componentId?: string | number,
    revision?: number,
): Promise<string> {
    const path = await paths.getFilePathByUrl(siteId, fileUrl);
    // A target such as "#shape" is in the page itself.
    const targets = new Set(CoreDomUtils.extractUrlsFromCSS(cssCode).filter(target => !/^\s*(#|$)/.test(target)));
    const newTargets = new Map<string, string>();

    await Promise.all(
        [...targets].map(async target => {
            let absoluteUrl = target;
            try {
                // Targets count from the sheet's folder.
                absoluteUrl = new URL(target, fileUrl).href;
                const url = CoreUrlUtils.isLocalFileUrl(absoluteUrl)
                    ? absoluteUrl
                    : await downloads.downloadUrl(
                          siteId,
                          absoluteUrl,
                          false,
                          component,
                          componentId,
                          0,
                          undefined,
                          undefined,
                          undefined,
                          revision,
                      );
                newTargets.set(target, CoreFile.convertFileSrc(url));
            } catch (error) {
                CoreLogger.getInstance('CoreFilepoolProvider').warn('Error treating file ', target, error);
                newTargets.set(target, absoluteUrl);
            }
        }),
    );

    // Whole references are replaced: one target can be the end of another.
    const newCode = cssCode.replace(CSS_REFERENCE, (reference, quote: string, target: string) => {
        const newTarget = newTargets.get(target.trim());

        return newTarget && newTarget !== target ? `url(${quote}${newTarget}${quote})` : reference;
    });

    if (newCode !== cssCode) {
        await CoreFile.writeFile(path, newCode);
    }

    return newCode;
}
