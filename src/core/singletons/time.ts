import { formatUnit } from '../utils/dates';

/** Largest first, in seconds. */
const UNITS = [
    ['year', 31536000],
    ['day', 86400],
    ['hour', 3600],
    ['minute', 60],
    ['second', 1],
] as const;

export class CoreTime {
    /** Makes a function that does its work on the first call only. */
    static once<Args extends unknown[]>(fn: (...args: Args) => unknown): (...args: Args) => void {
        let called = false;

        return (...args) => {
            if (!called) {
                called = true;
                fn(...args);
            }
        };
    }

    /**
     * A duration in words, such as "1 hour 30 minutes".
     *
     * @param precision How many units are shown, from the largest on.
     */
    static formatTime(seconds: number, precision = 2): string {
        return format(seconds, precision, 'long');
    }

    /** A duration for narrow columns, such as "1h 30m 5s". */
    static formatTimeShort(seconds: number): string {
        return format(seconds, UNITS.length, 'narrow');
    }
}

function format(seconds: number, precision: number, unitDisplay: 'long' | 'narrow'): string {
    let rest = Math.round(Math.abs(seconds));
    const parts: string[] = [];

    for (const [unit, length] of UNITS) {
        const count = Math.floor(rest / length);

        if (count || (unit === 'second' && !parts.length)) {
            parts.push(formatUnit(count, unit, unitDisplay));
            rest -= count * length;
        }
    }

    return parts.slice(0, precision).join(' ');
}
