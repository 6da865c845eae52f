/*
 * Checks for values of uncertain type, such as flags that arrive as a boolean, a number or a text.
 */
import type { FileEntry } from '@core/native/file-system';

export function isTrueOrOne(value: unknown): boolean {
    return value === true || value === 1 || value === '1' || value === 'true';
}

export function isFalseOrZero(value: unknown): boolean {
    return value === false || value === 0 || value === '0' || value === 'false';
}

export function notNullOrUndefined<T>(value: T): value is NonNullable<T> {
    return value !== null && value !== undefined;
}

export function valueIsFileEntry(value: unknown): value is FileEntry {
    // The null check has to come before "in", which throws on null, whose typeof is "object" too.
    return typeof value === 'object' && value !== null && 'isFile' in value && 'isDirectory' in value;
}
