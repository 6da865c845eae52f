/** What dayjs wants to know about a language. Its own type leaves out that months can depend on the format. */
export interface DatesLocale {
    name: string;
    months: (date: { month(): number }, format: string) => string;
    monthsShort: (date: { month(): number }, format: string) => string;
    weekdays: string[];
    weekdaysShort: string[];
    weekdaysMin: string[];
    /** 0 is Sunday. */
    weekStart: number;
    /** The first week of a year is the one with this day of January. */
    yearStart: number;
    meridiem: (hour: number, minute: number, isLowerCase: boolean) => string;
    ordinal: (number: number) => string;
    formats: Record<'LT' | 'LTS' | 'L' | 'LL' | 'LLL' | 'LLLL', string>;
}

/** The months by themselves, and as they stand beside a day: "май" but "5 мая". */
interface MonthNames {
    alone: string[];
    besideDay: string[];
}

/** How a language writes dates. */
export interface DatesWords extends Omit<DatesLocale, 'name' | 'months' | 'monthsShort' | 'meridiem' | 'ordinal'> {
    months: MonthNames;
    monthsShort: MonthNames;
    /** Before noon, and after it. */
    dayPeriods: string[];
}

interface WeekInfo {
    /** 7 is Sunday. */
    firstDay: number;
    minimalDays: number;
}

const DATE = { year: 'numeric', month: 'long', day: 'numeric' } as const;
const TIME = { hour: 'numeric', minute: '2-digit' } as const;

/** A single digit each shows which parts of a format are padded. */
const SAMPLE = new Date(2001, 1, 3, 4, 5, 6);

/** @param name How dayjs is to call the language. */
export function makeDatesLocale(name: string, words: DatesWords): DatesLocale {
    const toNames =
        ({ alone, besideDay }: MonthNames): DatesLocale['months'] =>
        (date, format) =>
            (/D/.test(format.replace(/\[[^\]]*\]/g, '')) ? besideDay : alone)[date.month()];

    return makeLazily<DatesLocale>({
        name: () => name,
        months: () => toNames(words.months),
        monthsShort: () => toNames(words.monthsShort),
        weekdays: () => words.weekdays,
        weekdaysShort: () => words.weekdaysShort,
        weekdaysMin: () => words.weekdaysMin,
        weekStart: () => words.weekStart,
        yearStart: () => words.yearStart,
        meridiem: () => (hour, _, isLowerCase) => {
            const period = words.dayPeriods[hour < 12 ? 0 : 1];

            return isLowerCase ? period.toLowerCase() : period.toUpperCase();
        },
        ordinal: () => number => String(number),
        formats: () => words.formats,
    });
}

/** The words that the browser knows. Each is read when it is first asked for. */
export const getDatesWords = (getIntlLocale: () => string): DatesWords => makeLazily(getReaders(getIntlLocale));

/** All of them at once. */
export const readDatesWords = (intlLocale: string): DatesWords =>
    Object.fromEntries(
        Object.entries(getReaders(() => intlLocale)).map(([name, read]) => [name, read()]),
    ) as unknown as DatesWords;

function getReaders(getIntlLocale: () => string): { [Name in keyof DatesWords]: () => DatesWords[Name] } {
    const getLocale = (): string => `${getIntlLocale()}-u-ca-gregory-nu-latn`;
    const weekdays = (weekday: 'long' | 'short' | 'narrow'): string[] => {
        const format = new Intl.DateTimeFormat(getLocale(), { weekday });

        // The month begins with a Sunday.
        return range(7).map(day => format.format(new Date(2001, 6, 1 + day)));
    };

    return {
        months: () => readMonths(getLocale(), 'long'),
        monthsShort: () => readMonths(getLocale(), 'short'),
        weekdays: () => weekdays('long'),
        weekdaysShort: () => weekdays('short'),
        weekdaysMin: () => {
            const letters = weekdays('narrow');

            // A number above the days of a month says nothing.
            return /\d/.test(letters[0]) ? weekdays('short') : letters;
        },
        weekStart: () => getWeekInfo(getIntlLocale()).firstDay % 7,
        yearStart: () => getWeekInfo(getIntlLocale()).minimalDays,
        dayPeriods: () => {
            const hours = new Intl.DateTimeFormat(getLocale(), { hour: 'numeric', hour12: true });

            return [9, 21].map(hour => getPart(hours, new Date(2001, 0, 1, hour), 'dayPeriod'));
        },
        formats: () => ({
            LT: toTokens(getLocale(), TIME),
            LTS: toTokens(getLocale(), { ...TIME, second: '2-digit' }),
            L: toTokens(getLocale(), { year: 'numeric', month: '2-digit', day: '2-digit' }),
            LL: toTokens(getLocale(), DATE),
            LLL: toTokens(getLocale(), { ...DATE, ...TIME }),
            LLLL: toTokens(getLocale(), { ...DATE, ...TIME, weekday: 'long' }),
        }),
    };
}

/** Makes each member when it is first asked for. Browsers need a tenth of the app's start for all these formats. */
function makeLazily<T extends object>(makers: { [Name in keyof T]: () => T[Name] }): T {
    const made: Partial<T> = {};

    return new Proxy({} as T, {
        get: (_, name) => (made[name as keyof T] ??= makers[name as keyof T]?.()),
    });
}

function readMonths(locale: string, month: 'long' | 'short'): MonthNames {
    const formatAlone = new Intl.DateTimeFormat(locale, { month });
    const dates = range(12).map(index => new Date(2001, index, 1));
    const alone = dates.map(date => formatAlone.format(date));
    if (month === 'short' && /^\d+$/.test(alone[0])) {
        // Beside a day, "03" could be either. Bulgarian and Lithuanian have no other short names.
        return readMonths(locale, 'long');
    }

    const readBeside = (part: 'day' | 'year'): string[] => {
        const format = new Intl.DateTimeFormat(locale, { month, [part]: 'numeric' });

        return dates.map((date, index) => {
            const name = getPart(format, date, 'month');

            // A number lacks the word that follows it.
            return /^\d*$/.test(name) ? alone[index] : name;
        });
    };
    const besideDay = readBeside('day');
    // Browsers write a Greek month alone as if it stood beside a day: "Μαΐου". Only with a year, they write "Μάιος". Short
    // names have one form, and Czech ones would become long.
    const isYearNeeded = month === 'long' && alone[0] === besideDay[0];

    return { alone: isYearNeeded ? readBeside('year') : alone, besideDay };
}

function toTokens(locale: string, options: Intl.DateTimeFormatOptions): string {
    const format = new Intl.DateTimeFormat(locale, options);
    const hour = /^h1[12]$/.test(format.resolvedOptions().hourCycle ?? '') ? 'h' : 'H';

    return format
        .formatToParts(SAMPLE)
        .map(({ type, value }) => {
            switch (type) {
                case 'weekday':
                    return 'dddd';
                case 'year':
                    return 'YYYY';
                case 'month':
                    return /^\d+$/.test(value) ? 'M'.repeat(value.length) : 'MMMM';
                case 'day':
                    return 'D'.repeat(value.length);
                case 'hour':
                    return hour.repeat(value.length);
                case 'minute':
                    return 'mm';
                case 'second':
                    return 'ss';
                case 'dayPeriod':
                    return 'A';
                default:
                    return `[${value}]`;
            }
        })
        .join('');
}

function getPart(format: Intl.DateTimeFormat, date: Date, part: Intl.DateTimeFormatPartTypes): string {
    return format.formatToParts(date).find(({ type }) => type === part)?.value ?? '';
}

function range(length: number): number[] {
    return [...Array(length).keys()];
}

/** Browsers offer it as a method, as a member, or not yet. */
function getWeekInfo(intlLocale: string): WeekInfo {
    const locale = new Intl.Locale(intlLocale) as Intl.Locale & { getWeekInfo?(): WeekInfo; weekInfo?: WeekInfo };

    return { firstDay: 1, minimalDays: 4, ...(locale.getWeekInfo?.() ?? locale.weekInfo) };
}
