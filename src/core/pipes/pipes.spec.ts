/*
 * Calls `transform` on pipes created by hand, so no template or change detection takes part. One
 * table pairs inputs and options with the expected text, a second covers texts without a number,
 * and the last test fixes the clock for whatever depends on the current time. The translations are
 * loaded once for all the tests, while clock and spies are put back after each.
 */
import type { PipeTransform } from '@angular/core';
import { useApp } from '../../testing/unit/app';
import { Translate } from '@core/singletons/translate';
import { CoreBytesToSizePipe } from './bytes-to-size';
import { CoreCreateLinksPipe } from './create-links';
import { CoreDurationPipe } from './duration';
import { CoreFormatDatePipe } from './format-date';
import { CoreNoTagsPipe } from './no-tags';
import { CoreTimeAgoPipe } from './time-ago';
import { CoreToLocaleStringPipe } from './to-locale-string';

/**
 * Months count from zero, so 2 is March. The time is local and has no milliseconds, which keeps
 * `MARCH / 1000` whole.
 */
const MARCH = new Date(2024, 2, 5, 9, 7, 3).getTime();
const link = (url: string) => `<a href="${url}">${url}</a>`;

describe('pipes', () => {
    useApp();

    // Texts that hold tokens of the date facility itself.
    beforeAll(() => Translate.setTranslation('en', { 'core.dfyear': 'YYYY', 'core.strfyear': 'YYYY' }, true));

    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    // An empty expected text has a meaning of its own, resolved in the test body. "2048 bytes"
    // gives 2 KB because `parseInt` stops at the first character that is no digit, and undefined
    // gives "n/a" because the pipe replaces it with -1.
    it.each<[PipeTransform, unknown[], string]>([
        [new CoreBytesToSizePipe(), [1023], '1023 bytes'],
        [new CoreBytesToSizePipe(), [1536], '1.5 KB'],
        [new CoreBytesToSizePipe(), ['2048 bytes'], '2 KB'],
        [new CoreBytesToSizePipe(), [1024 ** 3], '1 GB'],
        [new CoreBytesToSizePipe(), [-1], 'n/a'],
        [new CoreBytesToSizePipe(), [undefined], 'n/a'],
        [new CoreDurationPipe(), [60], '1 minute'],
        [new CoreDurationPipe(), [null], ''],
        [new CoreFormatDatePipe(), [MARCH], 'Tuesday, 5 March 2024, 9:07 AM'],
        [new CoreFormatDatePipe(), [String(MARCH), 'strftimetime'], '9:07 AM'],
        [new CoreFormatDatePipe(), [MARCH, 'dfyear'], '2024'],
        [new CoreFormatDatePipe(), [MARCH, 'core.strfyear', false], '2024'],
        [new CoreToLocaleStringPipe(), [MARCH], '5 Mar 2024, 9:07 AM'],
        [new CoreToLocaleStringPipe(), [MARCH / 1000], '5 Mar 2024, 9:07 AM'],
        [new CoreToLocaleStringPipe(), [-5], ''],
        [new CoreNoTagsPipe(), ['<b>Bold</b> <> 1 < 2'], 'Bold <> 1 < 2'],
        [new CoreCreateLinksPipe(), ['See HTTPS://a.example/b?c=d&e.'], `See ${link('HTTPS://a.example/b?c=d&e')}.`],
        [new CoreCreateLinksPipe(), [`${link('http://a.example')} xhttp://b.example ftp://;`], ''],
        [new CoreCreateLinksPipe(), ['<p>Last http://a.example</p>'], ''],
    ])('%o writes %o as "%s"', (pipe, [value, ...options], text) => {
        // An empty expectation stands for "unchanged" when the input is a text, and for an empty
        // result otherwise: null must give "", the paragraph with an address must come back as it
        // was.
        expect(pipe.transform(value, ...options)).toBe(text || (typeof value === 'string' ? value : ''));
    });

    it.each([CoreBytesToSizePipe, CoreDurationPipe, CoreFormatDatePipe, CoreTimeAgoPipe, CoreToLocaleStringPipe])(
        'keep a text without a number and say so (%o)',
        Pipe => {
            const error = vi.spyOn(console, 'error').mockReturnValue();

            expect(new Pipe().transform('soon')).toBe('soon');
            // The first argument is left out of the comparison; the message and the refused value
            // must follow it.
            expect(error.mock.lastCall?.slice(1)).toEqual(['Invalid value received', 'soon']);
        },
    );

    it('count from now', () => {
        vi.useFakeTimers({ toFake: ['Date'], now: MARCH });

        expect(new CoreFormatDatePipe().transform(0)).toBe(new CoreFormatDatePipe().transform(MARCH));
        // As a text, "0" is truthy and so isn't replaced by now; the time zone decides between
        // 1969 and 1970.
        expect(new CoreFormatDatePipe().transform('0', 'strftimedaydate')).toMatch(/19(70|69)/);
        expect(new CoreTimeAgoPipe().transform(MARCH / 1000 - 3600)).toBe('1 hour ago');
        // A time ahead is mirrored to the past: one hour after now reads like one hour before it.
        expect(new CoreTimeAgoPipe().transform(MARCH / 1000 + 3600)).toBe('1 hour ago');

        const pipe = new CoreTimeAgoPipe();
        expect(pipe.transform(MARCH / 1000 - 3600)).toBe('1 hour ago');
        // The same instance has cached its text for the current minute. Two hours later the minute
        // differs, so the text is made again: 1 + 2 = 3 hours.
        vi.setSystemTime(MARCH + 7_200_000);
        expect(pipe.transform(MARCH / 1000 - 3600)).toBe('3 hours ago');
    });
});
