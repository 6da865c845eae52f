/*
 * Ties the site's "myoverview" block to the component that draws it. The delegate holds the
 * singleton at the end, whose display data gives a language key for the title, a style class and
 * the component class.
 */
import { Injectable } from '@angular/core';
import { CoreBlockBaseHandler } from '@core/features/block/classes/base-block-handler';
import type { BlockDisplayData } from '@core/features/block/services/block-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonBlockMyOverviewHandlerService extends CoreBlockBaseHandler {
    override readonly name = 'AddonBlockMyOverview';
    override readonly blockName = 'myoverview';

    override async getDisplayData(): Promise<BlockDisplayData> {
        // Imported at this point so that the component's code is loaded on first display, not when
        // the handler is registered.
        const { AddonBlockMyOverviewComponent } = await import('../components/myoverview/myoverview');

        return {
            title: 'addon.block_myoverview.pluginname',
            class: 'addon-block-myoverview',
            component: AddonBlockMyOverviewComponent,
        };
    }
}

export const AddonBlockMyOverviewHandler = makeSingleton(AddonBlockMyOverviewHandlerService);
