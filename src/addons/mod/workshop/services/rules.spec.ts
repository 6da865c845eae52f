/*
 * Checks who may hand in or assess work, how percentages turn into grades, and how flat form field
 * names become nested entries. The first two are tables of cases run against plain objects, so a
 * new rule mostly needs a new row.
 */
import { AddonModWorkshopExampleMode, AddonModWorkshopPhase } from '@core/site-protocol/workshop';
import { useApp } from '../../../../testing/unit/app';
import { parseFields } from './form-fields';
import { canAssess, canSubmit, describePart } from './rules';

const { EXAMPLES_BEFORE_ASSESSMENT, EXAMPLES_BEFORE_SUBMISSION, EXAMPLES_VOLUNTARY } = AddonModWorkshopExampleMode;

describe('The rules of workshops', () => {
    useApp();

    // The setup phase stops only handing in, because `canAssess` never looks at the phase.
    test.each([
        ['without examples', { useexamples: false }, '', true, true],
        ['who likes may practise', { examplesmode: EXAMPLES_VOLUNTARY }, '', true, true],
        ['practise before handing in', { examplesmode: EXAMPLES_BEFORE_SUBMISSION }, '', false, true],
        ['has practised', { examplesmode: EXAMPLES_BEFORE_SUBMISSION }, '1', true, true],
        ['practise before assessing', { examplesmode: EXAMPLES_BEFORE_ASSESSMENT }, '0', true, false],
        ['has practised that', { examplesmode: EXAMPLES_BEFORE_ASSESSMENT }, '1', true, true],
        ['nothing has begun', { phase: AddonModWorkshopPhase.PHASE_SETUP }, '', false, true],
    ])('Who can take part: %s', (_, settings, completed, submits, assesses) => {
        const workshop = {
            ...{ useexamples: true, examplesmode: EXAMPLES_VOLUNTARY, phase: AddonModWorkshopPhase.PHASE_ASSESSMENT },
            ...settings,
        };
        const tasks = [{ code: 'examples', title: '', link: '', completed }];
        // A user who can manage examples would pass without practising, which would hide the
        // effect of `completed`.
        const access = { cansubmit: true, canmanageexamples: false };

        expect(canSubmit(workshop, access, tasks)).toBe(submits);
        expect(canAssess(workshop, access, tasks)).toBe(assesses);
    });

    // 33.333 percent of 80 is 26.6664, rounded to 26.67. A grade of 0 is still written, while a
    // null part or a maximum of 0 gives undefined.
    test.each([
        [62.5, 80, 0, '50 / 80'],
        [33.333, 80, 2, '26.67 / 80'],
        [0, 80, 0, '0 / 80'],
        [50, 0, 0, undefined],
        [null, 80, 0, undefined],
    ])('%s percent of %s', (part, max, decimals, grade) => {
        expect(describePart(part, max, decimals)).toBe(grade);
    });

    test('The fields of a form belong to what they ask, and others are left out', () => {
        // Each value is its name's position, so '2' in the result shows where
        // `definition__idx_1__idy_0` went. Indexes from 0 become numbers from 1.
        const fields = ['grade__idx_0', 'grade__idx_1', 'definition__idx_1__idy_0', 'nodims', 'grade__idx_01'];

        expect(parseFields(fields.map((name, index) => ({ name, value: String(index) })))).toEqual([
            { number: 1, grade: '0' },
            { number: 2, grade: '1', fields: [{ number: 1, definition: '2' }] },
        ]);
    });
});
