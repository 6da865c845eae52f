/*
 * Provides the block of recently opened items and, from app start, listens for viewed activities
 * so that the cached list follows them even when the block is not on screen.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { provideBlockType } from '@core/features/block/block-type';
import { CoreEvents } from '@core/singletons/events';
import { onAppStart } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';

export const AddonBlockRecentlyAccessedItemsModule = makeEnvironmentProviders([
    provideBlockType({
        name: 'AddonBlockRecentlyAccessedItems',
        blockName: 'recentlyaccesseditems',
        title: 'addon.block_recentlyaccesseditems.pluginname',
        class: 'addon-block-recentlyaccesseditems',
        loadComponent: async () =>
            (await import('./components/recentlyaccesseditems/recentlyaccesseditems'))
                .AddonBlockRecentlyAccessedItemsComponent,
    }),
    onAppStart(() => {
        CoreEvents.on(CoreEvents.COURSE_MODULE_VIEWED, async view => {
            // The service is loaded with the first view. A failure to store that view is ignored,
            // as the list is a convenience and the activity itself is already open.
            const { AddonBlockRecentlyAccessedItems } = await import('./services/recentlyaccesseditems');
            await ignoreErrors(AddonBlockRecentlyAccessedItems.storeView(view, view.siteId));
        });
    }),
]);
