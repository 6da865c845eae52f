import { Component, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreIframeComponent } from '@core/components/iframe/iframe';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreUrlUtils } from '@core/services/utils/url';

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

    ngOnInit(): void {
        const options = { route: this.route };
        const url = CoreNavigator.getRouteParam('url', options) ?? '';
        const autoLogin = CoreNavigator.getRouteParam<string | boolean>('autoLogin', options);

        this.title = CoreNavigator.getRouteParam('title', options);
        // Anybody can send a link to this page: other addresses could run scripts inside the app.
        this.url = CoreUrlUtils.isHttpURL(url) || CoreUrlUtils.isLocalFileUrl(url) ? url : undefined;
        // Older links say "yes", "no" or "check".
        this.autoLogin = typeof autoLogin === 'boolean' ? autoLogin : autoLogin !== 'no';
    }
}
