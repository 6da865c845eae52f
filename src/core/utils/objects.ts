/*
 * Copies, flattens, sorts and serialises plain data objects. The flattening functions all start
 * from `getLeaves`, which walks a value and pairs each leaf with its path of keys; `formatPath`
 * then turns that path into a key. What counts as a branch differs: with `isRecord` an array stays
 * one value, with `isObject` it is opened up as well. `sortValues` chains two of the exported
 * functions, flattening to a sorted list and building an object from it again. No function here
 * changes its input.
 */
import { CoreLogger } from '@core/singletons/logger';
import { valueIsFileEntry } from './values';

const logger = CoreLogger.getInstance('CoreUtilsProvider');

/**
 * Recursion has to end somewhere, since an object that refers to itself would otherwise be
 * followed until the stack overflows.
 */
const MAX_CLONE_DEPTH = 20;

/** Text forms of the device's file-system objects. */
const DONT_CLONE = ['[object FileEntry]', '[object DirectoryEntry]', '[object DOMFileSystem]'];

type DynamicRecord = Record<string, unknown>;

function isObject(value: unknown): value is DynamicRecord {
    return typeof value === 'object' && value !== null;
}

function isRecord(value: unknown): value is DynamicRecord {
    return isObject(value) && !Array.isArray(value);
}

/**
 * Only null and undefined count as absent: 0, false and an empty text are kept by the filters
 * below.
 */
function isPresent(value: unknown): boolean {
    return value !== undefined && value !== null;
}

/** Compares numbers by value and texts code unit by code unit, whatever the language. */
function compare(a: string | number, b: string | number): number {
    return a < b ? -1 : a > b ? 1 : 0;
}

/** Gives a deep copy; file entries are shared, and so is what lies deeper than 20 levels. */
export function clone<T>(source: T, level = 0): T {
    if (level >= MAX_CLONE_DEPTH) {
        logger.error('Max depth reached when cloning object.', source);

        return source;
    }

    if (Array.isArray(source)) {
        return source.map(item => clone(item, level + 1)) as T;
    }

    if (source instanceof Date) {
        return new Date(source) as T;
    }

    // Primitives and functions leave here too, because `isObject` refuses them.
    if (!isObject(source) || source instanceof Blob || valueIsFileEntry(source)) {
        return source;
    }

    if (DONT_CLONE.includes(Object.prototype.toString.call(source))) {
        return source;
    }

    // The copy is a plain object, so an instance of a class loses its prototype.
    const copy: DynamicRecord = {};

    // Members that come from the object's class are copied too.
    for (const key in source) {
        copy[key] = clone(source[key], level + 1);
    }

    return copy as T;
}

interface Leaf {
    path: string[];
    value: unknown;
}

/** Lists the values inside a record, each with the keys that lead to it. */
function getLeaves(obj: object, isBranch: (value: unknown) => boolean, parentPath: string[] = []): Leaf[] {
    // `{ a: { b: 1 }, c: 2 }` gives the paths `['a', 'b']` and `['c']`. An empty branch has no
    // entries and therefore leaves no trace in the list.
    return Object.entries(obj).flatMap(([key, value]) => {
        const path = [...parentPath, key];

        return isBranch(value) ? getLeaves(value, isBranch, path) : [{ path, value }];
    });
}

/** Writes a path the way PHP reads it back: `a[b][c]`. */
function formatPath([first, ...others]: string[]): string {
    return first + others.map(key => `[${key}]`).join('');
}

/**
 * `{ a: { b: { c: 1 } } }` becomes `a[b][c]`, or `a.b[c]` with dot notation, where only the first
 * two keys are joined by a dot. Arrays stay whole as values, and members that are null or
 * undefined are dropped.
 */
export function flattenObject(obj: object, useDotNotation?: boolean): DynamicRecord {
    const leaves = getLeaves(obj, isRecord)
        .filter(({ value }) => isPresent(value))
        .map(({ path, value }) => {
            const [first, second, ...others] = path;
            const key =
                useDotNotation && path.length > 1 ? formatPath([`${first}.${second}`, ...others]) : formatPath(path);

            return [key, value];
        });

    return Object.fromEntries(leaves);
}

export function objectToArrayOfObjects<T>(
    obj: object | undefined | null,
    keyName: string,
    valueName: string,
    sortByKey?: boolean,
    sortByValue?: boolean,
): T[] {
    // Arrays are branches here: `{ ids: [7, 8] }` gives one entry named `ids[0]` and one named
    // `ids[1]`. A missing object gives an empty list.
    const entries = getLeaves(obj ?? {}, isObject)
        .filter(({ value }) => isPresent(value))
        .map(({ path, value }) => ({ [keyName]: formatPath(path), [valueName]: value as string | number }));

    if (sortByKey || sortByValue) {
        // The key wins when both sort flags are set.
        const sortName = sortByKey ? keyName : valueName;
        entries.sort((a, b) => compare(a[sortName], b[sortName]));
    }

    return entries as T[];
}

/**
 * The prefix is cut off by its length alone, without a check that the name starts with it. When
 * two objects end up with the same key, the later one wins.
 */
export function objectToKeyValueMap<T>(
    objects: readonly object[],
    keyName: string,
    valueName: string,
    keyPrefix: string,
): Record<string, T> {
    return Object.fromEntries(
        (objects as DynamicRecord[]).map(item => [String(item[keyName]).slice(keyPrefix.length), item[valueName] as T]),
    );
}

export function objectToGetParams(obj: object, removeEmpty: boolean): string {
    return getLeaves(obj, isRecord)
        .filter(({ value }) => !removeEmpty || isPresent(value))
        .map(({ path, value }) => {
            // Booleans are sent as 1 and 0. Null and undefined get this far only when
            // `removeEmpty` is false, and then leave an empty text after the equals sign.
            const text = typeof value === 'boolean' ? Number(value) : (value ?? '');

            return `${encodeURIComponent(formatPath(path))}=${encodeURIComponent(String(text))}`;
        })
        .join('&');
}

/**
 * Goes down into nested records, but returns arrays as they are, including the records inside
 * them.
 */
export function sortProperties<T>(obj: T): T {
    if (!isRecord(obj)) {
        return obj;
    }

    return Object.fromEntries(
        Object.entries(obj)
            .sort(([a], [b]) => compare(a, b))
            .map(([key, value]) => [key, sortProperties(value)]),
    ) as T;
}

/**
 * The result is flat: nested members come back under keys such as `a[b]`, and absent values are
 * gone.
 */
export function sortValues<T>(obj: T): T {
    if (!isRecord(obj)) {
        return obj;
    }

    return objectToKeyValueMap(
        objectToArrayOfObjects<object>(obj, 'name', 'value', false, true),
        'name',
        'value',
        '',
    ) as T;
}

/** Gives equal texts for records with equal members, in whatever order these were added. */
export function sortAndStringify(value: unknown): string {
    // `JSON.stringify` calls this function for the value itself and then for the members of
    // whatever it returned, so sorting one level at a time reaches nested records, also those in
    // arrays. Arrays keep their order.
    return JSON.stringify(value, (_, member) =>
        isRecord(member) ? Object.fromEntries(Object.entries(member).sort(([a], [b]) => compare(a, b))) : member,
    );
}
