const LIFETIME = 300000;

interface CachedValue {
    value: unknown;
    /** Milliseconds since 1970, 0 once it is invalidated. */
    timemodified: number;
}

type CacheEntry = Record<string, CachedValue>;

/** Keeps values in memory for five minutes, grouped in entries. */
export class CoreCache {
    private readonly entries = new Map<string, CacheEntry>();

    clear(): void {
        this.entries.clear();
    }

    /** The values of an entry by name. The entry is made when it is missing. */
    getEntry(id: string): CacheEntry {
        let entry = this.entries.get(id);
        if (!entry) {
            entry = {};
            this.entries.set(id, entry);
        }

        return entry;
    }

    /** @param ignoreInvalidate Gives the last known value, however old it is. */
    getValue<T>(id: string, name: string, ignoreInvalidate = false): T | undefined {
        const cached = this.getEntry(id)[name];
        if (cached?.value === undefined || cached.value === null) {
            return undefined;
        }

        return ignoreInvalidate || cached.timemodified + LIFETIME >= Date.now() ? (cached.value as T) : undefined;
    }

    /** Makes the values of an entry too old for ordinary reads. */
    invalidate(id: string): void {
        for (const cached of Object.values(this.getEntry(id))) {
            cached.timemodified = 0;
        }
    }

    setValue<T>(id: string, name: string, value: T): T {
        this.getEntry(id)[name] = { value, timemodified: Date.now() };

        return value;
    }
}
