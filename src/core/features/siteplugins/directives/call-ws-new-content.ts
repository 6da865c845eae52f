import { Directive, Input } from '@angular/core';
import type { WSPreSets } from '@core/classes/site/types';
import type { ContentArguments } from '../services/types';
import { CoreSitePluginsCallWSDirective } from './call-ws';
import { collectData } from './form-data';
import { openNewContent } from './open-content';

/** Calls a function of the site when the element is tapped, and then opens other content of the plug-in. */
@Directive({ selector: '[core-site-plugins-call-ws-new-content]' })
export class CoreSitePluginsCallWSNewContentDirective extends CoreSitePluginsCallWSDirective {
    @Input() component?: string;
    @Input() method?: string;
    @Input() args?: ContentArguments;
    @Input() title?: string;
    @Input() useOtherData?: unknown;
    @Input() jsData?: Record<string, unknown> | true;
    @Input() samePage?: unknown;
    /** Of the new content; `preSets` are those of the call. */
    @Input() newContentPreSets?: WSPreSets;
    @Input() ptrEnabled?: unknown;

    /** The members of the function's answer become arguments of the content. */
    protected override async goOn(result: unknown): Promise<void> {
        const { component, method, title, jsData, samePage, ptrEnabled, newContentPreSets: preSets } = this;
        const args = collectData(this.element, this.parentContent, this.args, this.useOtherData, this.form);

        if (result && typeof result === 'object' && !Array.isArray(result)) {
            Object.assign(args, result);
        }

        openNewContent(this.parentContent, { component, method, title, jsData, samePage, ptrEnabled, preSets, args });
    }
}
