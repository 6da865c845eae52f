import type { FileEntry } from '@core/native/file-system';

export function isTrueOrOne(value: unknown): boolean {
    return value === true || value === 1 || value === '1' || value === 'true';
}

/** Nothing at all is neither false nor true. */
export function isFalseOrZero(value: unknown): boolean {
    return value === false || value === 0 || value === '0' || value === 'false';
}

const uniqueIds: Record<string, number> = {};

/** Gives the next number for a name, to make an element's id from. */
export function getUniqueId(name: string): number {
    return (uniqueIds[name] = (uniqueIds[name] ?? 0) + 1);
}

export function notNullOrUndefined<T>(value: T): value is NonNullable<T> {
    return value !== null && value !== undefined;
}

/** Tells a file of the device from the site's record of a file. */
export function valueIsFileEntry(value: unknown): value is FileEntry {
    return typeof value === 'object' && value !== null && 'isFile' in value && 'isDirectory' in value;
}
