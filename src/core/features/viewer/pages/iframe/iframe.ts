import { Component, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreIframeComponent } from '@core/components/iframe/iframe';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreMainMenu } from '@core/features/mainmenu/services/mainmenu';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { parseWebAddress } from '@core/utils/web-address';

/** Shows a web page under a title. */
@Component({
    selector: 'core-viewer-iframe',
    imports: [CoreEmptyBoxComponent, CoreIframeComponent, PAGE_PARTS],
    templateUrl: './iframe.html',
})
export class CoreViewerIframePage implements OnInit {
    title?: string;
    url?: string;
    autoLogin = true;

    private readonly route = inject(ActivatedRoute);

    async ngOnInit(): Promise<void> {
        const options = { route: this.route };
        const url = CoreNavigator.getRouteParam('url', options) ?? '';
        const autoLogin = CoreNavigator.getRouteParam<string | boolean>('autoLogin', options);

        // Anybody can send a link to this page: other addresses could run scripts inside the app, and the app also keeps files
        // of strangers.
        const isFile = CoreUrlUtils.isLocalFileUrl(url);
        const page = parseWebAddress(url);
        this.url = isFile ? await CoreFilepool.findCopyFromSite(CoreSites.getCurrentSiteId(), url) : page?.href;
        // Older links say "yes", "no" or "check".
        this.autoLogin = typeof autoLogin === 'boolean' ? autoLogin : autoLogin !== 'no';

        const title = CoreNavigator.getRouteParam('title', options);
        this.title = isFile || (await this.isOfSite(url)) ? title : page?.host;
    }

    /** Strangers' pages stand under their address: a link could give them any title. */
    private async isOfSite(url: string): Promise<boolean> {
        return (
            !!CoreSites.getCurrentSite()?.containsUrl(url) ||
            (await CoreMainMenu.getCustomMenuItems()).some(item => item.url === url)
        );
    }
}
