/*
 * Reads and extends errors whose shape is unknown: strings, `CoreError` objects or plain records.
 * Reading leaves the error as it is, while adding a text or a title may change the object passed
 * in. Strings can't be changed, so callers have to go on with the returned value.
 */
import { CoreError } from '@core/classes/errors/error';
import { Translate } from '@core/singletons/translate';

/** Where failures of the site, of plug-ins and of requests keep their text. */
const MESSAGE_FIELDS = ['message', 'error', 'content', 'body'];

type ErrorRecord = Record<string, unknown>;

export function getErrorMessageFromError(error: unknown): string | undefined {
    if (typeof error === 'string') {
        return error;
    }
    if (error instanceof CoreError) {
        return error.message;
    }

    // The first field with a non-empty string wins: { message: '', error: 'No access' } gives "No
    // access".
    return isRecord(error)
        ? MESSAGE_FIELDS.map(field => error[field]).find((text): text is string => !!text && typeof text === 'string')
        : undefined;
}

export function addTextToError(error: unknown, text: string): unknown {
    if (!error) {
        return text;
    }
    if (typeof error === 'string') {
        return error + text;
    }

    const field = isRecord(error) && MESSAGE_FIELDS.find(name => typeof error[name] === 'string');
    if (field) {
        (error as ErrorRecord)[field] += text;
    }

    return error;
}

/**
 * A title that is already set stays. An object without a `message` member isn't touched: the
 * result is then a new object with the title alone.
 */
export function addTitleToError(error: unknown, title: string): { message?: string; title: string } {
    const record: ErrorRecord =
        typeof error === 'string' ? { message: error } : isRecord(error) && 'message' in error ? error : {};
    record['title'] ||= title;

    return record as { message?: string; title: string };
}

/**
 * Entries without a text are dropped. Three texts nest: the first two are joined, and that result
 * becomes `p1` for the third. Without any text the result is ''.
 */
export function buildSeveralParagraphsMessage(paragraphs: readonly unknown[]): string {
    return paragraphs
        .map(getErrorMessageFromError)
        .filter(Boolean)
        .reduce<string>((p1, p2) => (p1 ? Translate.instant('core.twoparagraphs', { p1, p2 }) : p2!), '');
}

function isRecord(error: unknown): error is ErrorRecord {
    return !!error && typeof error === 'object';
}
