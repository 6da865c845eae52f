/*
 * Keeps glossaries and their entries, and tells whether a user has finished a glossary and what is
 * new in it. Other content hands in functions that return entries without ids; the table's own
 * function calls them all and numbers the result. Both rules below read that table by the
 * glossary's id.
 */
import { GLOSSARY_BROWSE_MODES } from '../../../src/core/site-protocol/glossary';
import { type Activity, defineActivityType } from '../../kit/activities';
import { defineTable } from '../../kit/table';

export interface Glossary extends Activity {
    /** All of them unless given. */
    browsemodes?: readonly (typeof GLOSSARY_BROWSE_MODES)[number][];
    displayformat?: string;
    categories?: string[];
    allowcomments?: boolean;
    allowduplicates?: boolean;
    /** Teachers approve what learners write. */
    needsApproval?: boolean;
    /** Words in texts lead to their entries. */
    usedynalink?: boolean;
    /** Points that entries are rated with. */
    rated?: number;
}

export interface GlossaryEntry {
    id: number;
    glossary: number;
    user: number;
    concept: string;
    /** HTML. */
    definition: string;
    created: number;
    modified: number;
    /** The number of a category, counted from 1. */
    categories?: number[];
    aliases?: string[];
    tags?: string[];
    approved?: boolean;
    usedynalink?: boolean;
    casesensitive?: boolean;
    fullmatch?: boolean;
}

const sources: (() => Omit<GlossaryEntry, 'id'>[])[] = [];

/**
 * Ids run on across the sources in the order they were added: after a source with two entries, the
 * next one starts at 3. Adding a source earlier shifts the ids behind it.
 */
export const glossaryEntries = defineTable<GlossaryEntry>('glossary_entries', () =>
    sources.flatMap(source => source()).map((entry, index) => ({ ...entry, id: index + 1 })),
);

/** Entries that are there from the start. */
export function addGlossaryEntries(source: () => Omit<GlossaryEntry, 'id'>[]): void {
    sources.push(source);
}

export const glossaries = defineActivityType<Glossary>('glossary', {
    plural: 'Glossaries',
    // One entry of the user's own is enough, approved or not.
    completionRule: (_rule, glossary, user, site) => ({
        done: !!site.rows(glossaryEntries).first({ glossary: glossary.id, user: user.id }),
        description: 'Write an entry',
    }),
    // Entries by anybody count, not just the user's. One modified exactly at `since` is left out.
    updates: (glossary, _user, since, site) => {
        const changed = site
            .rows(glossaryEntries)
            .where({ glossary: glossary.id })
            .filter(({ modified }) => modified > since);

        return changed.length ? [{ name: 'entries', itemids: changed.map(({ id }) => id) }] : [];
    },
});
