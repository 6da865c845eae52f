import { Injectable } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { dayjs, setDatesLocale } from '@core/utils/dates';
import { getSiteTime } from '@core/utils/site-clock';

/** What the codes of the site's date formats are for the date library. */
const FORMAT_REPLACEMENTS: Record<string, string> = {
    '%a': 'ddd',
    '%A': 'dddd',
    '%d': 'DD',
    '%e': 'D',
    '%j': 'DDDD',
    '%u': 'E',
    '%w': 'e',
    '%U': 'ww',
    '%V': 'WW',
    '%W': 'ww',
    '%b': 'MMM',
    '%B': 'MMMM',
    '%h': 'MMM',
    '%m': 'MM',
    '%C': '',
    '%g': 'GG',
    '%G': 'GGGG',
    '%y': 'YY',
    '%Y': 'YYYY',
    '%H': 'HH',
    '%k': 'H',
    '%I': 'hh',
    '%l': 'h',
    '%M': 'mm',
    '%p': 'A',
    '%P': 'a',
    '%r': 'hh:mm:ss A',
    '%R': 'HH:mm',
    '%S': 'ss',
    '%T': 'HH:mm:ss',
    '%X': 'LTS',
    '%z': 'ZZ',
    '%Z': 'ZZ',
    '%c': 'LLLL',
    '%D': 'MM/DD/YY',
    '%F': 'YYYY-MM-DD',
    '%s': 'X',
    '%x': 'L',
    '%n': '\n',
    '%t': '\t',
    '%%': '%',
};

/** The value of a date-time picker, which is in local time and says nothing about its zone. */
const PICKER_FORMAT = 'YYYY-MM-DDTHH:mm:ss';

/** How far in the future events can lie. */
const PICKER_YEARS = 30;

/** Tells the time and writes dates the way the user's language does. */
@Injectable({ providedIn: 'root' })
export class CoreTimeUtilsProvider {
    /** Makes dates speak the app's default language until the user's is known. */
    initialize(): void {
        setDatesLocale(CoreConstants.CONFIG.default_lang || 'en');
    }

    /** Turns a format in the site's codes, such as "%d %B", into one of the date library. */
    convertPHPToMoment(format?: string): string {
        if (typeof format !== 'string') {
            return '';
        }

        // Codes that nobody knows stay, and so does a lone "%" at the end.
        return format.replace(/%([^]?)|[^%]+/g, match =>
            match.startsWith('%') ? (FORMAT_REPLACEMENTS[match] ?? match) : `[${match}]`,
        );
    }

    /** Fits a format of the date library to the date-time picker, which knows no literal text and counts 24 hours. */
    fixFormatForDatetime(format?: string): string {
        const plain = format?.replace(/[[\]]/g, '') ?? '';

        return plain.includes('A') ? plain.replace(/ ?A/g, '').replaceAll('h', 'H') : plain;
    }

    /**
     * Writes a date.
     *
     * @param timestamp In milliseconds.
     * @param format Key of the text that holds the format.
     * @param convert Whether the format is in the site's codes, and not in those of the date library.
     * @param fixDay Whether days have no leading zero.
     * @param fixHour Whether hours up to 12 have no leading zero.
     */
    userDate(
        timestamp: number,
        format = 'core.strftimedaydatetime',
        convert = true,
        fixDay = true,
        fixHour = true,
    ): string {
        let template: string = Translate.instant(format);

        if (fixDay) {
            template = template.replaceAll('%d', '%e');
        }
        if (fixHour) {
            template = template.replace('%I', '%l');
        }

        return dayjs(timestamp).format(convert ? this.convertPHPToMoment(template) : template);
    }

    /**
     * What time it is on the site that is in use, in milliseconds. Whatever opens, closes, is late or is newer by the site's
     * times asks here, because devices' clocks are wrong. `CoreSite.clock` does it for other accounts.
     */
    now(): number {
        return getSiteTime();
    }

    /** The same in seconds, as sites count them. */
    timestamp(): number {
        return Math.floor(this.now() / 1000);
    }

    /** Now, as 14 digits that can stand in the name of a file. */
    readableTimestamp(): string {
        return dayjs().format('YYYYMMDDHHmmss');
    }

    /** What a date-time picker takes for a time in milliseconds, or for now. */
    toDatetimeFormat(timestamp?: number): string {
        return dayjs(timestamp).format(PICKER_FORMAT);
    }

    /**
     * The time in seconds that a date-time picker holds.
     *
     * @param applyOffset Whether the picker shows the device's own time. Otherwise it counts as UTC.
     */
    convertToTimestamp(value: string, applyOffset?: boolean): number {
        const time = dayjs(value);

        return time.unix() + (applyOffset ? 0 : time.utcOffset() * 60);
    }

    getDatetimeDefaultMin(): string {
        return '1970-01-01T00:00:00';
    }

    getDatetimeDefaultMax(): string {
        return dayjs().add(PICKER_YEARS, 'year').endOf('year').format(PICKER_FORMAT);
    }
}

export const CoreTimeUtils = makeSingleton(CoreTimeUtilsProvider);
