export const GLOSSARY_ENTRY_ADDED = 'addon_mod_glossary_entry_added';
export const GLOSSARY_ENTRY_UPDATED = 'addon_mod_glossary_entry_updated';
export const GLOSSARY_ENTRY_DELETED = 'addon_mod_glossary_entry_deleted';

/** Names the entry: by its id, or by the time of its creation where the site doesn't have it yet. By both when it gets there. */
export interface GlossaryEntryChange {
    glossaryId: number;
    entryId?: number;
    timecreated?: number;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        [GLOSSARY_ENTRY_ADDED]: GlossaryEntryChange;
        [GLOSSARY_ENTRY_UPDATED]: GlossaryEntryChange;
        [GLOSSARY_ENTRY_DELETED]: GlossaryEntryChange;
    }
}
