import dayjs, { type Dayjs, type PluginFunc } from 'dayjs/esm';
import isoWeek from 'dayjs/esm/plugin/isoWeek';
import localizedFormat from 'dayjs/esm/plugin/localizedFormat';
import weekOfYear from 'dayjs/esm/plugin/weekOfYear';
import { type DatesWords, getDatesWords, makeDatesLocale } from './dates-locale';
import { type DurationUnit, type DurationWords, fillPhrase } from './durations';
import { getIntlLocale } from './intl-locale';
import { getSiteTime } from './site-clock';

// The date library as the app uses it. Import it from here, never from "dayjs": it knows more tokens, and its words come
// from the browser.

declare module 'dayjs/esm' {
    interface Dayjs {
        /** Tells how far from now the time is: "3 days ago", or "3 days" without the direction. */
        fromNow(withoutDirection?: boolean): string;
    }
}

/** Counts that make the next unit take over. */
const LIMITS: Partial<Record<DurationUnit, number>> = { second: 60, minute: 60, hour: 24, day: 30, month: 12 };

const FALLBACK_LOCALE = 'en-gb';

let getLocale = (): string => FALLBACK_LOCALE;
let durationWords: DurationWords | undefined;
/** To make one takes longer than to write a whole list of times with it. */
let relativeFormat: Intl.RelativeTimeFormat | undefined;
let timezone: string | undefined;

/**
 * Makes dates speak a language of the app from now on. English is British where no country is named.
 *
 * @param words For a language that browsers don't know.
 */
export function setDatesLocale(language: string, words?: DatesWords & DurationWords): void {
    const name = language === 'en' ? 'en-gb' : language;
    let locale: string | undefined;
    // Not before the first date is written: browsers take long to find out which languages they know.
    getLocale = () => (locale ??= findSupportedLocale(getIntlLocale(name)));

    durationWords = words;
    relativeFormat = undefined;
    dayjs.locale(
        makeDatesLocale(name, words ?? getDatesWords(getLocale)) as unknown as Parameters<typeof dayjs.locale>[0],
    );
}

function findSupportedLocale(locale: string): string {
    try {
        return Intl.DateTimeFormat.supportedLocalesOf(locale).length ? locale : FALLBACK_LOCALE;
    } catch {
        // No name that a language can have.
        return FALLBACK_LOCALE;
    }
}

/** Makes dates tell the time of a place, such as "Europe/Oslo", whatever the device's own. */
export async function setDatesTimezone(name: string): Promise<void> {
    const plugins = await Promise.all([import('dayjs/esm/plugin/utc'), import('dayjs/esm/plugin/timezone')]);

    plugins.forEach(plugin => dayjs.extend(plugin.default));
    timezone = name;
}

/** Writes a count with its unit: "3 minutes". */
export function formatUnit(count: number, unit: DurationUnit, unitDisplay: 'long' | 'narrow' = 'long'): string {
    return durationWords
        ? fillPhrase(durationWords[unitDisplay][unit], count)
        : new Intl.NumberFormat(getLocale(), { style: 'unit', unit, unitDisplay }).format(count);
}

const addTokens: PluginFunc = (_, { prototype }) => {
    const format = prototype.format;

    prototype.format = function (this: Dayjs, template = 'YYYY-MM-DDTHH:mm:ssZ'): string {
        if (timezone && !('$timezone' in (this as unknown as { $x: object }).$x)) {
            return this.tz(timezone).format(template);
        }

        const weekStart = dayjs.Ls[this.locale()].weekStart ?? 0;
        const values: Record<string, () => number | string> = {
            DDDD: () => String(this.startOf('day').diff(this.startOf('year'), 'day') + 1).padStart(3, '0'),
            E: () => this.isoWeekday(),
            e: () => (this.day() - weekStart + 7) % 7,
            ww: () => String(this.week()).padStart(2, '0'),
            WW: () => String(this.isoWeek()).padStart(2, '0'),
            GG: () => String(this.isoWeekYear()).slice(-2),
            GGGG: () => this.isoWeekYear(),
            X: () => this.unix(),
        };

        return format.call(
            this,
            template.replace(/\[[^\]]*\]|D{4}|E|e|ww|WW|G{4}|GG|X/g, token => String(values[token]?.() ?? token)),
        );
    };
};

/** A time without its place, as forms have it. */
const LOCAL_TIME = /^\d{4}-\d\d-\d\d([T ][\d:.]+)?$/;

interface ParseConfig {
    date?: unknown;
    utc?: boolean;
}

/** Reads what people type as a time of the place whose time is shown. */
const readInTimezone: PluginFunc = (_, { prototype }) => {
    const reader = prototype as unknown as { parse(this: Dayjs, config: ParseConfig): void };
    const { parse } = reader;

    reader.parse = function (config) {
        const { date, utc } = config;
        const isTyped = timezone && !utc && typeof date === 'string' && LOCAL_TIME.test(date);

        parse.call(this, isTyped ? { ...config, date: dayjs.tz(date, timezone).toDate() } : config);
    };
};

const addRelativeTime: PluginFunc = (_, { prototype }) => {
    prototype.fromNow = function (this: Dayjs, withoutDirection?: boolean): string {
        const now = dayjs(getSiteTime());
        const units = Object.keys(LIMITS) as DurationUnit[];
        const count = (unit: DurationUnit): number => Math.round(this.diff(now, unit, true));
        const unit = units.find(name => Math.abs(count(name)) < LIMITS[name]!) ?? 'year';

        if (withoutDirection) {
            return formatUnit(Math.abs(count(unit)), unit);
        }

        return durationWords
            ? fillPhrase(durationWords[count(unit) > 0 ? 'ahead' : 'ago'][unit], Math.abs(count(unit)))
            : (relativeFormat ??= new Intl.RelativeTimeFormat(getLocale())).format(count(unit), unit);
    };
};

dayjs.extend(isoWeek);
dayjs.extend(weekOfYear);
dayjs.extend(addTokens);
dayjs.extend(readInTimezone);
dayjs.extend(localizedFormat);
dayjs.extend(addRelativeTime);

export { dayjs, type Dayjs };
