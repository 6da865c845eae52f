/**
 * Derives the phrases for durations from the platform's `Intl` data. Two sample counts are
 * formatted for each unit in four ways, and the number in the result is swapped for `{0}`.
 * `fillPhrase` later puts a real count back, so formatting with stored words needs no `Intl`.
 */
export type DurationUnit = 'second' | 'minute' | 'hour' | 'day' | 'month' | 'year';

/** "one" and "other" of each unit, such as "{0} days". */
type Phrases = Record<DurationUnit, [string, string]>;

/** How a language tells durations. */
export type DurationWords = Record<'long' | 'narrow' | 'ago' | 'ahead', Phrases>;

const UNITS: DurationUnit[] = ['second', 'minute', 'hour', 'day', 'month', 'year'];

/** Puts a count into its phrase. */
export const fillPhrase = ([one, other]: [string, string], count: number): string =>
    (count === 1 ? one : other).replace('{0}', String(count));

/**
 * English days give ["{0} day", "{0} days"] under `long`; filled with 3, that reads "3 days". The
 * sample 5 speaks for every count but 1.
 */
export function readDurationWords(intlLocale: string): DurationWords {
    // Latin digits are forced because `replace` looks for "1" and "5"; other numerals would stay
    // in the phrase.
    const locale = `${intlLocale}-u-nu-latn`;
    const relative = new Intl.RelativeTimeFormat(locale);
    const read = (write: (count: number, unit: DurationUnit) => string): Phrases =>
        Object.fromEntries(
            UNITS.map(unit => [unit, [1, 5].map(count => write(count, unit).replace(String(count), '{0}'))]),
        ) as Phrases;
    const inUnits = (unitDisplay: 'long' | 'narrow'): Phrases =>
        read((count, unit) => new Intl.NumberFormat(locale, { style: 'unit', unit, unitDisplay }).format(count));

    return {
        long: inUnits('long'),
        narrow: inUnits('narrow'),
        ago: read((count, unit) => relative.format(-count, unit)),
        ahead: read((count, unit) => relative.format(count, unit)),
    };
}
