/*
 * Turns PHP's serialised text into JavaScript values and replaces parts of texts by PHP's way of
 * counting. For each value to read, a new reader encodes the text and moves a single position
 * forward through the bytes. Its read method picks a helper by the type letter, and members lead
 * back to read, so nesting is recursion. A mismatch throws, which unserialize turns into a warning
 * and false.
 */
import { CoreLogger } from './logger';

const logger = CoreLogger.getInstance('CorePhpCompat');

/** Reads values that the site stores in PHP's own formats. */
export class CorePhpCompat {
    /** Reads a serialised value. Gives false when it can't. */
    static unserialize(data: unknown): unknown {
        if (typeof data !== 'string') {
            return false;
        }

        try {
            // A stored "b:0;" gives false as well, so the result alone doesn't tell it from a
            // failure.
            return new SerialisedValue(data).read();
        } catch (error) {
            logger.warn("A serialised value can't be read", error);

            return false;
        }
    }

    /** Replaces a part of a text. A negative start or length counts from the end of the text. */
    static substrReplace(text: string, replacement: string, start: number, length = text.length): string {
        const from = start < 0 ? Math.max(text.length + start, 0) : Math.min(start, text.length);
        // With "abcdef", start 1 and length -2 the end is 4, so "bcd" is replaced.
        const to = length < 0 ? Math.max(text.length + length, from) : from + length;

        return text.slice(0, from) + replacement + text.slice(to);
    }
}

/** Walks through a value in the format of PHP's "serialize", which counts texts in bytes. */
class SerialisedValue {
    private readonly bytes: Uint8Array;
    private position = 0;

    constructor(data: string) {
        this.bytes = new TextEncoder().encode(data);
    }

    read(): unknown {
        const type = this.take(1);
        // Null is just "N;", while the other types have a colon before their content.
        this.expect(type === 'N' ? ';' : ':');

        switch (type) {
            case 'N':
                return null;
            case 'b':
                return this.takeUntil(';') === '1';
            case 'i':
                return this.toNumber(this.takeUntil(';'));
            case 'd':
                return this.toNumber(this.takeUntil(';').replace('INF', 'Infinity'));
            case 's':
                return this.readText(';');
            case 'a':
                return this.readMembers();
            case 'O':
                // Steps over the class name, so an object is read like an array with names as
                // keys.
                this.readText(':');

                return this.readMembers();
            default:
                throw this.failure(`unknown type "${type}"`);
        }
    }

    /**
     * Taking the text by its length lets it contain quotes and semicolons unescaped.
     */
    private readText(end: string): string {
        const length = this.toNumber(this.takeUntil(':'));
        this.expect('"');
        const text = this.take(length);
        this.expect(`"${end}`);

        return text;
    }

    private readMembers(): unknown {
        const count = this.toNumber(this.takeUntil(':'));
        const members: [unknown, unknown][] = [];
        this.expect('{');
        while (members.length < count) {
            // The key comes first in the data, and array elements are evaluated in that order.
            members.push([this.read(), this.read()]);
        }
        this.expect('}');

        // Keys 0, 1, 2 in order make a list; without members it is an empty list, for objects too.
        return members.every(([key], index) => key === index)
            ? members.map(([, value]) => value)
            : Object.fromEntries(members);
    }

    private toNumber(text: string): number {
        const value = Number(text);
        // Number('') is 0, so an empty text has to be refused separately.
        if (text === '' || (Number.isNaN(value) && text !== 'NAN')) {
            throw this.failure(`"${text}" is no number`);
        }

        return value;
    }

    private expect(text: string): void {
        if (this.take(text.length) !== text) {
            throw this.failure(`expected "${text}"`);
        }
    }

    private takeUntil(end: string): string {
        // Searching bytes works since UTF-8 never uses an ASCII byte within a longer character.
        const index = this.bytes.indexOf(end.charCodeAt(0), this.position);
        if (index < 0) {
            throw this.failure(`no "${end}" follows`);
        }

        const text = this.take(index - this.position);
        this.position++;

        return text;
    }

    private take(length: number): string {
        const end = this.position + length;
        if (length < 0 || end > this.bytes.length) {
            throw this.failure('the text is too short');
        }

        // By default the decoder would drop a byte order mark at the start of a text.
        const text = new TextDecoder('utf-8', { ignoreBOM: true }).decode(this.bytes.subarray(this.position, end));
        this.position = end;

        return text;
    }

    private failure(reason: string): Error {
        return new Error(`Wrong serialised value at byte ${this.position}: ${reason}`);
    }
}
