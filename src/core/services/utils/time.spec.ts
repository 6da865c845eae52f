/*
 * Checks how formats become tokens and how times are written for users, pickers and file names.
 * The fixed time is built from local fields, so the expected texts hold in whatever time zone the
 * tests run.
 */
import { useApp } from '../../../testing/unit/app';
import { Translate } from '@core/singletons/translate';
import { CoreTimeUtils } from './time';

describe('CoreTimeUtils', () => {
    useApp();

    // Months count from 0, so 2 is March.
    const time = new Date(2024, 2, 5, 9, 7, 3).getTime();

    it.each([
        ['%A, %e %B', 'dddd[, ]D[ ]MMMM'],
        ['Day %d%%', '[Day ]DD%'],
        ['%C%n%t%Q%', '\n\t%Q%'],
        [undefined, ''],
    ])('turns the format "%s" into tokens', (format, tokens) => {
        expect(CoreTimeUtils.convertPHPToMoment(format)).toBe(tokens);
    });

    // Only a format with an "A" moves to 24 hours, so "hh" stays as it is in the second row.
    it.each([
        ['DD[/]MM[ at ]hh[:]mm A', 'DD/MM at HH:mm'],
        ['hh[:]mm', 'hh:mm'],
        ['', ''],
    ])('fits the format "%s" to the date-time picker', (format, fitted) => {
        expect(CoreTimeUtils.fixFormatForDatetime(format)).toBe(fitted);
    });

    it('writes dates for the user', () => {
        expect(CoreTimeUtils.userDate(time)).toBe('Tuesday, 5 March 2024, 9:07 AM');
        expect(CoreTimeUtils.userDate(time, 'core.strftimedaydate', true, false)).toBe('Tuesday, 05 March 2024');
        expect(CoreTimeUtils.userDate(time, 'core.strftimetime', true, true, false)).toBe('09:07 AM');

        Translate.setTranslation('en', { twice: '%I or %I', tokens: 'YYYY-MM-DD' }, true);
        expect(CoreTimeUtils.userDate(time, 'twice')).toBe('9 or 09');
        expect(CoreTimeUtils.userDate(time, 'tokens', false)).toBe('2024-03-05');
    });

    it('speaks with date-time pickers', () => {
        const value = CoreTimeUtils.toDatetimeFormat(time);

        expect(value).toBe('2024-03-05T09:07:03');
        expect(CoreTimeUtils.convertToTimestamp(value, true)).toBe(time / 1000);
        // Without the offset, the picker's 09:07:03 counts as UTC, whatever the local zone is.
        expect(CoreTimeUtils.convertToTimestamp(value)).toBe(Date.UTC(2024, 2, 5, 9, 7, 3) / 1000);
        expect(value > CoreTimeUtils.getDatetimeDefaultMin() && value < CoreTimeUtils.getDatetimeDefaultMax()).toBe(
            true,
        );
    });

    it('stamps names of files with 14 digits', () => {
        expect(CoreTimeUtils.readableTimestamp()).toMatch(/^\d{14}$/);
    });
});
