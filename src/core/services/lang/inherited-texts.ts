import { getLoadedTable, showChanges } from './site-strings';

/** What languages such as "en-us" lack is taken from their parent, with the texts that a site has laid over it. */
export class InheritedTexts {
    /** Keys by language. */
    private readonly keys = new Map<string, Set<string>>();

    /**
     * Takes the parent's texts as they are now.
     *
     * @param isCovered Whether a site has given the language itself a text for the key.
     */
    update(language: string, parent: string, isCovered: (key: string) => boolean): void {
        const table = getLoadedTable(language);
        const parentTable = getLoadedTable(parent);
        if (!table || !parentTable) {
            return;
        }

        const keys = this.keys.get(language) ?? new Set<string>();
        this.keys.set(language, keys);

        for (const key of keys) {
            const text = parentTable[key];
            if (table[key] === text || isCovered(key)) {
                continue;
            }

            if (text === undefined) {
                delete table[key];
            } else {
                table[key] = text;
            }
        }
        for (const [key, text] of Object.entries(parentTable)) {
            if (!(key in table)) {
                table[key] = text;
                keys.add(key);
            }
        }

        showChanges(language);
    }
}
