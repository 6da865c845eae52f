/** Indexes the entries by one of their members, or by themselves. */
export function arrayToObject<T>(
    array: readonly T[],
    propertyName?: string,
    result: Record<string, T> = {},
): Record<string, T> {
    for (const entry of array) {
        result[getKey(entry, propertyName)] = entry;
    }

    return result;
}

/** Groups the entries by one of their members, or by themselves. */
export function arrayToObjectMultiple<T>(
    array: readonly T[],
    propertyName?: string,
    result: Record<string, T[]> = {},
): Record<string, T[]> {
    for (const entry of array) {
        (result[getKey(entry, propertyName)] ??= []).push(entry);
    }

    return result;
}

/** Keeps the first entry of each text form: 1 and "1" are the same. */
export function uniqueArray<T>(array: readonly T[], key?: string): T[] {
    const known = new Set<string>();

    return array.filter(entry => {
        const text = getKey(entry, key);

        return !known.has(text) && known.add(text);
    });
}

export function indexOfRegexp(array: readonly string[], regex: RegExp): number {
    // Unlike `test`, `search` does not remember where a global pattern stopped.
    return array.findIndex(text => text.search(regex) >= 0);
}

function getKey(entry: unknown, propertyName?: string): string {
    return String(propertyName ? (entry as Record<string, unknown>)[propertyName] : entry);
}
