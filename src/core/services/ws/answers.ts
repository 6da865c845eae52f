/*
 * Checks the body of an answer against the type that the call expects and converts scalars. An
 * unsuitable body gives a symbol instead of an exception, so that the caller can build an error
 * with the site and the function in it. Errors sent by the site are thrown at once.
 */
import { CoreWSError, type WSErrorRecord } from '@core/classes/errors/wserror';
import type { WSCallSettings, WSTypeExpected } from './types';

/** Stands for an answer that is not what the function promises. */
export const INVALID_ANSWER = Symbol('invalid answer');

/** The answer in the form that the call expects, or `INVALID_ANSWER`. Fails with the site's error when it holds one. */
export function readAnswer(body: unknown, preSets: WSCallSettings): unknown {
    const type = preSets.typeExpected ?? 'object';
    const value = isScalar(type) ? parseScalar(body as string | null) : body;

    // Comes before the type check, because an error record would pass as an 'object'.
    if (isErrorAnswer(value)) {
        throw new CoreWSError(value);
    }
    if (value === null || value === undefined) {
        return preSets.responseExpected === false || type === 'jsonstring' ? undefined : INVALID_ANSWER;
    }

    switch (type) {
        case 'number':
            return isNumeric(value) ? Number(value) : INVALID_ANSWER;
        case 'boolean':
            // Goes through `Number` because `Boolean('0')` would be true; '0' gives false, '1' and
            // true give true.
            return isNumeric(value) || typeof value === 'boolean' ? Boolean(Number(value)) : INVALID_ANSWER;
        case 'string':
            // The symbol from `parseScalar` has to be caught here, as `String` would turn it into
            // an ordinary text.
            return typeof value === 'object' || value === INVALID_ANSWER ? INVALID_ANSWER : String(value);
        case 'jsonstring':
            return typeof value === 'string' ? value : INVALID_ANSWER;
        case 'record':
            return isRecord(value) ? value : INVALID_ANSWER;
        default:
            return typeof value === 'object' ? value : INVALID_ANSWER;
    }
}

/** Sites write a record without members as an empty list. */
function isRecord(value: unknown): value is Record<string, unknown> {
    return !!value && typeof value === 'object' && !Array.isArray(value) && Object.keys(value).length > 0;
}

function parseScalar(text: string | null): unknown {
    try {
        // An empty text becomes null and so counts as no answer, not as an unreadable one.
        return JSON.parse(text || 'null');
    } catch {
        return INVALID_ANSWER;
    }
}

function isNumeric(value: unknown): boolean {
    // `Number` turns blank texts into 0, hence the check with `trim`.
    return typeof value === 'number' || (typeof value === 'string' && value.trim() !== '' && !isNaN(Number(value)));
}

export function isScalar(type?: WSTypeExpected): boolean {
    return type === 'number' || type === 'boolean' || type === 'string';
}

export function isErrorAnswer(value: unknown): value is WSErrorRecord {
    return !!value && typeof value === 'object' && 'exception' in value && !!value.exception;
}
