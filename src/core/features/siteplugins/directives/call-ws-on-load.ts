import { Directive, type OnInit } from '@angular/core';
import { ignoreErrors } from '@core/utils/promises';
import { CoreSitePluginsCallWSBaseDirective } from '../classes/call-ws-directive';

/** Calls a function of the site when the template is shown, such as to say that somebody has seen it. */
@Directive({ selector: '[core-site-plugins-call-ws-on-load]' })
export class CoreSitePluginsCallWSOnLoadDirective extends CoreSitePluginsCallWSBaseDirective implements OnInit {
    override ngOnInit(): void {
        super.ngOnInit();
        void ignoreErrors(this.callWS());
    }
}
