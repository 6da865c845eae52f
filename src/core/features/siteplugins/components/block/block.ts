/*
 * Shows a plug-in's content as a block once both component and method are known. The inputs go
 * straight on to the content component, and a refresh from outside reaches it through the view
 * child.
 */
import { Component, Input, ViewChild } from '@angular/core';
import { ignoreErrors } from '@core/utils/promises';
import type { ContentArguments, PluginContentResult } from '../../services/types';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** A block whose content a plug-in gives. */
@Component({
    selector: 'core-site-plugins-block',
    imports: [CoreSitePluginsPluginContentComponent],
    template: `
        @if (component && method) {
            <core-site-plugins-plugin-content
                [component]="component"
                [method]="method"
                [args]="args"
                [initResult]="initResult"
                isInline
            />
        }
    `,
})
export class CoreSitePluginsBlockComponent {
    @Input() component?: string;
    @Input() method?: string;
    @Input() args?: ContentArguments;
    @Input() initResult?: PluginContentResult | null;

    @ViewChild(CoreSitePluginsPluginContentComponent) protected content?: CoreSitePluginsPluginContentComponent;

    /** The page around it is refreshed, and doesn't wait for a plug-in that takes long. */
    async invalidateContent(): Promise<void> {
        // Resolves without waiting for the refresh, whose failure is swallowed. While nothing is
        // rendered `content` is undefined, and the call does nothing.
        void ignoreErrors(this.content?.refreshContent(false));
    }
}
