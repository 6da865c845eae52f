/*
 * Checks how dates, distances from now and counted units are written in several languages and time
 * zones. The language, its words and the time zone are state of the `dates` module, shared by all
 * tests: the hooks set the language back, and the test that sets a time zone clears it itself.
 */
import { dayjs, formatUnit, setDatesLocale, setDatesTimezone } from './dates';
import { readDatesWords } from './dates-locale';
import { readDurationWords } from './durations';

describe('dates', () => {
    beforeEach(() => setDatesLocale('en'));
    afterEach(() => {
        vi.useRealTimers();
        setDatesLocale('en');
    });

    // 29 February is day 31 + 29 = 60. It is a Thursday: 4 for `E`, which counts Monday as 1, and
    // 3 for `e`, which counts from 0 at the start of the week. What stands in square brackets is
    // not read as tokens.
    it.each([
        ['2024-02-29T04:05:06', 'DDDD|E|e|ww|WW|GG|GGGG', '060|4|3|09|09|24|2024'],
        // The first days of a year can belong to the last week of the one before.
        ['2027-01-02T00:00:00', 'DDDD|E|e|ww|WW|GG|GGGG', '002|6|5|53|53|26|2026'],
        ['2024-02-29T04:05:06', '[E, GG and L] D', 'E, GG and L 29'],
        ['2024-02-29T16:05:06', 'LTS | L | hh:mm A | h:mm a', '16:05:06 | 29/02/2024 | 04:05 PM | 4:05 pm'],
    ])('write %s as "%s"', (date, format, text) => {
        expect(dayjs(date).format(format)).toBe(text);
    });

    // A day in the format chooses the form of the month: "февраля" with `D`, "февраль" without.
    it.each([
        ['en-us', 'dddd, MMMM D | L', 'Thursday, February 29 | 02/29/2024'],
        ['de', 'dddd, D. MMMM', 'Donnerstag, 29. Februar'],
        ['ru', 'D MMMM', '29 февраля'],
        ['ru', 'MMMM YYYY', 'февраль 2024'],
        ['el', 'MMMM YYYY', 'Φεβρουάριος 2024'],
        ['el', 'D MMMM', '29 Φεβρουαρίου'],
        ['ja', 'MMMM LL', '2月 2024年2月29日'],
        ['fa', 'YYYY', '2024'],
        // Whose short months are numbers.
        ['bg', 'D MMM', '29 февруари'],
        ['sr-lt', 'dddd', 'četvrtak'],
        // Nobody's language: dates stay readable.
        ['xx', 'dddd', 'Thursday'],
    ])('speak the language "%s"', (language, format, text) => {
        setDatesLocale(language);

        expect(dayjs('2024-02-29T04:05:06').format(format)).toBe(text);
    });

    it('speak a language that the browser doesn’t know, once they have its words', () => {
        // The offsets cover past and future, one and several, and with 400 days also the change to
        // years.
        const write = (): string[] => [
            dayjs('2024-02-09T14:05:06').format('LLLL | MMMM YYYY | D MMM | dd | h A'),
            dayjs('2024-02-09').startOf('week').format('YYYY-MM-DD'),
            ...[-400, -1, 1, 3].map(days => dayjs().add(days, 'day').fromNow()),
            formatUnit(1, 'minute'),
            formatUnit(5, 'hour', 'narrow'),
        ];

        setDatesLocale('de');
        const german = write();
        // The browser has no words for "xx" and would fall back to English, so German can only
        // come from the words given here.
        setDatesLocale('xx', { ...readDatesWords('de'), ...readDurationWords('de') });

        expect(write()).toEqual(german);
    });

    // In July New York has summer time, hence -04:00. So 09:30 there is 13:30 UTC, and in Tokyo
    // 00:30 UTC.
    it.each(['Asia/Tokyo', 'America/New_York'])('are read and written in the time of %s', async timezone => {
        await setDatesTimezone(timezone);
        const typed = '2026-07-01T09:30';
        const offset = timezone === 'Asia/Tokyo' ? '+09:00' : '-04:00';

        expect(dayjs(typed).toISOString()).toBe(new Date(typed + offset).toISOString());
        expect(dayjs(typed).format('YYYY-MM-DDTHH:mm')).toBe(typed);
        // A text that names its offset keeps it, whatever time zone is set.
        expect(dayjs(`${typed}Z`).toISOString()).toBe('2026-07-01T09:30:00.000Z');
        // An empty name turns the conversion off again for the tests that follow.
        await setDatesTimezone('');
    });

    it('begin weeks on the day that the language does', () => {
        setDatesLocale('en-us');
        expect(dayjs('2024-02-29').startOf('week').format('YYYY-MM-DD e')).toBe('2024-02-25 0');

        setDatesLocale('de');
        expect(dayjs('2024-02-29').startOf('week').format('YYYY-MM-DD e')).toBe('2024-02-26 0');
    });

    // Counts are rounded before they meet the limit of their unit: 59 minutes and 31 seconds round
    // to 60 minutes, which is no longer below 60, so hours take over and 0.99 becomes 1.
    it.each([
        [0, '0 seconds'],
        [59, '59 seconds'],
        [60, '1 minute'],
        [59 * 60 + 29, '59 minutes'],
        [59 * 60 + 31, '1 hour'],
        [23 * 3600, '23 hours'],
        [29 * 86400, '29 days'],
        [45 * 86400, '1 month'],
        [400 * 86400, '1 year'],
    ])('tell how far %i seconds are', (seconds, text) => {
        // Months differ in length, so the clock stands still at noon on 15 May (months count from
        // 0).
        vi.useFakeTimers({ now: new Date(2024, 4, 15, 12) });

        expect(dayjs().subtract(seconds, 'second').fromNow(true)).toBe(text);
        expect(dayjs().add(seconds, 'second').fromNow(true)).toBe(text);
    });

    it('tell the direction of a time', () => {
        setDatesLocale('de');

        // The sign of the count picks the wording: below zero is past, above it is ahead.
        expect(dayjs().subtract(3, 'day').fromNow()).toBe('vor 3 Tagen');
        expect(dayjs().add(2, 'hour').fromNow()).toBe('in 2 Stunden');
    });
});
