/*
 * Builds the error classes directly and checks what callers depend on: the written name, the
 * inheritance used by instanceof, and the values that constructors derive or fill in when
 * arguments are missing.
 */
import { useApp } from '../../../testing/unit/app';
import { CoreAjaxError } from './ajaxerror';
import { CoreAjaxWSError } from './ajaxwserror';
import { CoreCanceledError } from './cancelederror';
import { CoreError } from './error';
import { CORE_ERRORS_CLASSES } from './errors';
import { CoreHttpError } from './httperror';
import { CoreLoginError } from './loginerror';
import { CoreNetworkError } from './networkerror';
import { CoreSilentError } from './silenterror';
import { CoreSiteError } from './siteerror';

describe('error classes', () => {
    useApp();

    it('know their names and their parents', () => {
        // Every class gets the same empty object, whatever its constructor expects. Those that
        // read options find undefined fields, and those that take a message turn the object into
        // text.
        const errors = CORE_ERRORS_CLASSES.map(
            ErrorClass => new (ErrorClass as new (options: object) => CoreError)({}),
        );

        // Compared by position, so a class added to the list needs its name here at the same
        // place.
        expect(errors.map(error => error.name)).toEqual([
            'CoreAjaxError',
            'CoreAjaxWSError',
            'CoreCanceledError',
            'CoreCaptureError',
            'CoreError',
            'CoreNetworkError',
            'CoreSilentError',
            'CoreSiteError',
            'CoreLoginError',
            'CoreWSError',
            'CoreErrorWithOptions',
            'CoreHttpError',
        ]);
        expect(errors.every(error => error instanceof CoreError && error instanceof Error)).toBe(true);
        expect(new CoreCanceledError()).toBeInstanceOf(CoreSilentError);
        expect(new CoreLoginError({ errorcode: 'x', critical: true })).toMatchObject({
            errorcode: 'x',
            critical: true,
        });
        expect(new CoreLoginError({})).toBeInstanceOf(CoreSiteError);
    });

    // Rows without a given value pass undefined and so test the derivation. In the last row the
    // given 1 wins over the -1 that 'invalidrecord' would yield.
    it.each([
        { record: { errorcode: 'invalidrecord' }, available: -1 },
        { record: { errorcode: 'nopermission' }, available: 1 },
        { record: { errorcode: '' }, available: 0 },
        { record: {}, available: 0 },
        { record: { errorcode: 'invalidrecord' }, given: 1, available: 1 },
    ])('tell from $record and $given whether the site has a function', ({ record, given, available }) => {
        expect(new CoreAjaxWSError(record, given).available).toBe(available);
    });

    it('take their message from where the site put it', () => {
        expect(new CoreAjaxWSError({ error: 'Second' }).message).toBe('Second');
        expect(new CoreAjaxWSError({ message: 'First', error: 'Second' }).message).toBe('First');
        // The 0 passed as availability is ignored and stays 1, while the third argument does
        // arrive as the status.
        expect(new CoreAjaxError('No answer', 0, 500)).toMatchObject({
            message: 'No answer',
            available: 1,
            status: 500,
        });
        expect(new CoreHttpError('No answer').status).toBe(0);
        // An empty message counts as none, so both errors carry the translated standard text.
        expect(new CoreNetworkError('').message).toBe(new CoreNetworkError().message);
        expect(new CoreNetworkError().message).toContain('connection');
        expect(new CoreNetworkError('Own').message).toBe('Own');
    });
});
