/*
 * Supplies the fixed list of settings sections to the code that manages routed items. Nothing is
 * fetched: `loadPageItems` hands out the same array on each call, and `getItemPath` gives the path
 * of an entry.
 */
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';

export interface SettingsSection {
    path: string;
    /** Language key. */
    title: string;
    icon: string;
}

/**
 * Shared by all instances of the source, so changing the array or an entry in place would show in
 * each of them. Items are handed over in this order.
 */
const SECTIONS: SettingsSection[] = [
    { path: 'general', title: 'core.settings.general', icon: 'fas-sliders' },
    { path: 'sync', title: 'core.settings.synchronization', icon: 'fas-arrows-rotate' },
    { path: 'spaceusage', title: 'core.settings.spaceusage', icon: 'fas-hard-drive' },
    { path: 'deviceinfo', title: 'core.settings.deviceinfo', icon: 'fas-mobile-screen' },
    { path: 'about', title: 'core.settings.about', icon: 'fas-circle-info' },
];

/** The sections of the app's settings. */
export class CoreSettingsSectionsSource extends CoreRoutedItemsManagerSource<SettingsSection> {
    override getItemPath({ path }: SettingsSection): string {
        return path;
    }

    protected override async loadPageItems(): Promise<LoadedItemsPage<SettingsSection>> {
        return { items: SECTIONS };
    }
}
