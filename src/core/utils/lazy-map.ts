/**
 * Makes a record whose entries are made when they are read first.
 * Asking for the keys, or whether a key is there, makes nothing.
 */
export function lazyMap<Entry>(makeEntry: (key: string) => Entry): Record<string, Entry> {
    return new Proxy(Object.create(null) as Record<string, Entry>, {
        get: (entries, key) => {
            if (typeof key === 'symbol') {
                return undefined;
            }
            if (!(key in entries)) {
                entries[key] = makeEntry(key);
            }

            return entries[key];
        },
    });
}
