/*
 * Checks the text and the late flag that getDueText gives for drafts and for work handed in. The
 * table passes its own time as now, so the results don't depend on the clock.
 */
import { useApp } from '../../../../testing/unit/app';
import { getDueText } from './due-text';

const HOUR = 3600;
const DUE = 1_000_000;

describe('getDueText', () => {
    useApp();

    // With two more hours the date is 1,007,200. At 1,003,600 this leaves 3600 seconds, hence 'Due
    // in 1 hour'.
    it.each<[string, { extensionduedate?: number; submitted?: number }, number, string, boolean]>([
        ['before it', {}, DUE - HOUR, 'Due in 1 hour', false],
        ['after it', {}, DUE + HOUR, 'Overdue by 1 hour', true],
        ['with more time', { extensionduedate: DUE + 2 * HOUR }, DUE + HOUR, 'Due in 1 hour', false],
        ['handed in in time', { submitted: DUE - HOUR }, DUE + HOUR, 'Handed in 1 hour before the due date', false],
        ['handed in late', { submitted: DUE + HOUR }, DUE + 9 * HOUR, 'Handed in 1 hour after the due date', true],
    ])('tells how a submission stands to its date: %s', (_, { extensionduedate, submitted }, now, text, isLate) => {
        // Once submitted, timemodified is compared with the date and now no longer counts.
        const submission = { status: submitted ? 'submitted' : 'draft', timemodified: submitted ?? 0 };

        expect(getDueText({ duedate: DUE } as never, { extensionduedate } as never, submission as never, now)).toEqual({
            text,
            isLate,
            extension: extensionduedate,
        });
    });

    it('says nothing without a date', () => {
        // An extension alone is not enough: a duedate of 0 ends the function first.
        expect(getDueText({ duedate: 0 } as never, { extensionduedate: DUE } as never)).toBeUndefined();
    });
});
