/*
 * Feeds the list of preferences from the handlers that `CoreSettingsDelegate` has registered, and
 * turns each into a path and query parameters to navigate to.
 */
import type { Params } from '@angular/router';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { CoreSettingsDelegate, type SettingsHandlerData } from '../services/settings-delegate';

/** The entries of an account's preferences that open a screen. */
export class CoreSettingsHandlersSource extends CoreRoutedItemsManagerSource<SettingsHandlerData> {
    override getItemPath({ page }: SettingsHandlerData): string {
        return page;
    }

    override getItemQueryParams({ params }: SettingsHandlerData): Params {
        return params ?? {};
    }

    protected override async loadPageItems(): Promise<LoadedItemsPage<SettingsHandlerData>> {
        // `getItemPath` returns the page as the path, so handlers without one can't be items here.
        return { items: CoreSettingsDelegate.getHandlers().filter(({ page }) => page) };
    }
}
