import { Injectable } from '@angular/core';
import type { SitePublicConfig } from '@core/classes/site/types';
import type { StyleHandler } from '@core/features/styles/services/styles';
import { CoreFile } from '@core/services/file';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreWS } from '@core/services/ws';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';

const COMPONENT = 'zqaRemoteStyles';

const CSS_REFERENCE = /url\(\s*(["']?)(.*?)\1\s*\)/gi;

/** Gives the app the style sheet that a site's administrator wrote for it. */
@Injectable({ providedIn: 'root' })
export class AddonRemoteThemesHandlerService implements StyleHandler {
    readonly name = 'remotethemes';

    async isEnabled(siteId: string, config?: SitePublicConfig): Promise<boolean> {
        return CoreUrlUtils.isHttpURL(await this.getUrl(siteId, config));
    }

    async getStyle(siteId: string, config?: SitePublicConfig): Promise<string> {
        const url = await this.getUrl(siteId, config);

        return config ? resolveReferences(await CoreWS.getText(url), url) : this.fetchStyle(siteId, url);
    }

    async getStoredStyle(siteId: string): Promise<string | undefined> {
        const { CoreFilepool } = await import('@core/services/filepool');
        const path = await CoreFilepool.getInternalUrlByUrl(siteId, await this.getUrl(siteId));

        return CoreFile.readFile(path);
    }

    private async getUrl(siteId: string, config?: SitePublicConfig): Promise<string> {
        const { mobilecssurl } = config ?? (await CoreSites.getSite(siteId)).getInfo() ?? {};

        return mobilecssurl ?? '';
    }

    /** The sheet with its pictures and fonts from the device. */
    private async fetchStyle(siteId: string, url: string): Promise<string> {
        const { CoreFilepool } = await import('@core/services/filepool');

        // No site tells when the sheet has changed. So it is fetched anew for its user; other accounts make do with the copy.
        const isCurrentSite = CoreSites.isCurrentSite(siteId);
        if (isCurrentSite) {
            await ignoreErrors(CoreFilepool.invalidateFileByUrl(siteId, url));
        }

        const path = await CoreFilepool.downloadUrl(siteId, url, !isCurrentSite, COMPONENT).catch(() =>
            CoreFilepool.getInternalUrlByUrl(siteId, url),
        );

        return CoreFilepool.treatCSSCode(siteId, url, await CoreFile.readFile(path), COMPONENT);
    }
}

export const AddonRemoteThemesHandler = makeSingleton(AddonRemoteThemesHandlerService);

/** In the page, relative addresses would count from the app. */
function resolveReferences(css: string, url: string): string {
    return css.replace(CSS_REFERENCE, (reference, quote: string, target: string) =>
        URL.canParse(target, url) ? `url(${quote}${new URL(target, url).href}${quote})` : reference,
    );
}
