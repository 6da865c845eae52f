import { Translate } from '@core/singletons/translate';

/** The live texts of a language by their keys. */
export type TranslationTable = Record<string, string>;

interface StringEntry {
    value: string;
    /** What the table held before. Missing when the key was. */
    original?: string;
    /** Whether the table holds the value now. */
    applied: boolean;
}

/** Texts that a site lays over those of the app. They wait for languages that aren't loaded. */
export class SiteStrings {
    private readonly languages = new Map<string, Map<string, StringEntry>>();

    has(language: string, key: string): boolean {
        return !!this.languages.get(language)?.has(key);
    }

    loadString(language: string, key: string, value: string): void {
        const entries = this.languages.get(language) ?? new Map<string, StringEntry>();
        this.languages.set(language, entries);

        const earlier = entries.get(key);
        const entry: StringEntry = { value, applied: false };
        entries.set(key, entry);

        const table = getLoadedTable(language);
        if (table) {
            // The app's own text is what counts, not the one that was laid over it before.
            apply(table, key, entry, earlier?.applied ? earlier.original : table[key]);
        }
    }

    /** Applies what waited for a language, and tells whether anything did. */
    loadLangStrings(language: string, isCovered: (key: string) => boolean = () => false): boolean {
        const table = getLoadedTable(language);
        const waiting = [...(this.languages.get(language) ?? [])].filter(
            ([key, entry]) => !entry.applied && !isCovered(key),
        );

        if (!table || !waiting.length) {
            return false;
        }

        waiting.forEach(([key, entry]) => apply(table, key, entry, table[key]));

        return true;
    }

    /** Gives the app its own texts back, and forgets these. */
    clear(): void {
        for (const [language, entries] of this.languages) {
            const table = getLoadedTable(language);

            for (const [key, { applied, original }] of entries) {
                if (!table || !applied) {
                    continue;
                }

                if (original) {
                    table[key] = original;
                } else {
                    delete table[key];
                }
            }

            showChanges(language);
        }

        this.languages.clear();
    }
}

export function getLoadedTable(language: string): TranslationTable | undefined {
    return Translate.getTranslations(language) as TranslationTable | undefined;
}

/** Shows what was changed in a language's table. */
export function showChanges(language: string): void {
    const table = getLoadedTable(language);

    if (table) {
        Translate.setCompiledTranslation(language, table);
    }
}

function apply(table: TranslationTable, key: string, entry: StringEntry, original: string | undefined): void {
    entry.original = original;
    entry.applied = true;
    table[key] = entry.value;
}
