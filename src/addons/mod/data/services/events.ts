export const DATA_ENTRY_CHANGED = 'addon_mod_data_entry_changed';

export interface DatabaseEntryChange {
    dataId: number;
    entryId: number;
    deleted?: boolean;

    /** What the device called the entry before the site had it. */
    offlineEntryId?: number;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        [DATA_ENTRY_CHANGED]: DatabaseEntryChange;
    }
}
