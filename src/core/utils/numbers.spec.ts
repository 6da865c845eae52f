/*
 * Checks how numbers are written and read under different decimal separators. Each case sets the
 * separator first, since both functions look it up in the translations whenever they need it. The
 * table covers what people may type, including texts that must be refused.
 */
import { Translate } from '@core/singletons/translate';
import { useApp } from '../../testing/unit/app';
import { formatFloat, unformatFloat } from './numbers';

describe("numbers in the user's language", () => {
    useApp();

    const useSeparator = (separator: string) => Translate.setTranslation('en', { 'core.decsep': separator }, true);

    it('are written with its separator', () => {
        useSeparator(',');

        // Only the point is replaced, so strings pass like numbers; null, undefined and booleans
        // become empty.
        expect([2.5, '1.25', -3, null, undefined, false, ''].map(formatFloat)).toEqual([
            '2,5',
            '1,25',
            '-3',
            '',
            '',
            '',
            '',
        ]);
    });

    // "1,234" is refused where the point is the separator, because it could be a thousand or a
    // fraction. "0,125" is accepted there: no group of thousands starts with 0. In "1.234,5" the
    // last separator starts the fraction and the other one parts thousands, which gives 1234.5.
    it.each([
        { separator: ',', text: ' 1 234 567,5 ', value: 1234567.5 },
        { separator: ',', text: '1,2,3', value: false },
        { separator: ',', text: '7.5', value: 7.5 },
        { separator: '.', text: '7,5', value: 7.5 },
        { separator: '.', text: '1,234', value: false },
        { separator: '.', text: '0,125', value: 0.125 },
        { separator: '.', text: '1,234.5', value: 1234.5 },
        { separator: '.', text: '1.234,5', value: 1234.5 },
        { separator: ',', text: '1,234', value: 1.234 },
        { separator: '.', text: '٧٫٥', value: 7.5 },
        { separator: '.', text: '1e1', value: false },
        { separator: '.', text: '-.5', value: -0.5 },
        { separator: '.', text: '0x10', value: false },
        { separator: '.', text: 'Infinity', value: false },
        { separator: '.', text: '1e999', value: false },
        { separator: '.', text: '  ', value: '' },
        { separator: '.', text: null, value: '' },
        { separator: '.', text: undefined, value: false },
        { separator: '.', text: 0, value: 0 },
    ])('"$text" with "$separator" is $value', ({ separator, text, value }) => {
        useSeparator(separator);

        // Strict reading turns `NaN` into `false`, while '' stands for an empty field; `toBe`
        // keeps these and 0 apart.
        expect(unformatFloat(text, true)).toBe(value);
    });

    it('can be read as they are', () => {
        // The whole text has to be a number; `parseFloat` would give 12 here.
        expect(unformatFloat('12 apples')).toBeNaN();
    });
});
