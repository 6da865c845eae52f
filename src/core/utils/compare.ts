type Members = Record<string, unknown>;

/**
 * Whether the right value has all that the left one has; what only the right one has doesn't matter.
 * Records deeper than the given level count as equal.
 */
export function basicLeftCompare(
    itemA: unknown,
    itemB: unknown,
    maxLevels = 0,
    level = 0,
    undefinedIsNull = true,
): boolean {
    if (typeof itemA === 'function' || typeof itemB === 'function') {
        return true;
    }

    if (typeof itemA === 'object' && typeof itemB === 'object') {
        if (level >= maxLevels) {
            return true;
        }

        for (const name in itemA) {
            const valueB = (itemB as Members | null)?.[name];

            if (
                name !== '$$hashKey' &&
                !basicLeftCompare((itemA as Members)[name], valueB, maxLevels, level + 1, undefinedIsNull)
            ) {
                return false;
            }
        }

        return true;
    }

    if (undefinedIsNull && (itemA ?? null) === null && (itemB ?? null) === null) {
        return true;
    }

    if (itemA === itemB) {
        return true;
    }

    // Two texts are numbers only when nothing else is in them, or the edit of "3 apples" to "3 pears" would go unnoticed.
    const wholeText = typeof itemA === 'string' && typeof itemB === 'string';

    return readNumber(itemA, wholeText) === readNumber(itemB, wholeText);
}

function readNumber(value: unknown, wholeText: boolean): number {
    return wholeText && isNaN(Number(value)) ? NaN : parseFloat(String(value));
}

export function sameAtKeyMissingIsBlank(obj1: object, obj2: object, key: string): boolean {
    return getComparableMember(obj1, key) === getComparableMember(obj2, key);
}

function getComparableMember(obj: object, key: string): unknown {
    const member = (obj as Members)[key];
    const value = member === undefined ? '' : member;

    return typeof value === 'number' || typeof value === 'boolean' ? String(value) : value;
}
