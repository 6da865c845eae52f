/*
 * Checks how `AssignGradeForm` turns what was typed or chosen into the number to send, and when it
 * counts as changed. `load` sets the state that `hasChanged` and `takesGradeAway` compare with, so
 * it comes before them. The last test carries a form over to others through `serialize` and
 * `restore`.
 */
import { Translate } from '@core/singletons/translate';
import { useApp } from '../../../../testing/unit/app';
import { AssignGradeForm } from './grade-form';

describe('AssignGradeForm', () => {
    useApp();

    // With a comma as the decimal separator, "7,5" reads as 7.5, and a stored "85.50000" shows as
    // "85,5".
    beforeEach(() => Translate.setTranslation('en', { 'core.decsep': ',' }, true));

    // An empty text gives -1, no grade, while `undefined` marks input for which `getGrade` throws:
    // 101 is above the highest grade of 100, -1 below 0.
    it.each([
        ['7,5', 7.5],
        ['0', 0],
        ['', -1],
        ['1e1', undefined],
        ['100', 100],
        ['abc', undefined],
        ['101', undefined],
        ['-1', undefined],
    ])('reads "%s" as %s', (typed, expected) => {
        const form = new AssignGradeForm({ grade: 100 });
        form.grade = typed;

        if (expected === undefined) {
            expect(() => form.getGrade()).toThrow('This is no valid grade.');
        } else {
            expect(form.getGrade()).toBe(expected);
        }
    });

    it('tells a 0 from no grade, and neither from the same number written otherwise', () => {
        const form = new AssignGradeForm({ grade: 100 });

        form.load({});
        expect(form.hasChanged()).toBe(false);
        form.grade = '0';
        expect(form.getGrade()).toBe(0);
        expect(form.describe(form.getGrade())).toBe('0');
        expect(form.hasChanged()).toBe(true);

        form.load({ grade: '85.50000' });
        expect(form.grade).toBe('85,5');
        expect(form.hasChanged()).toBe(false);
        expect(form.takesGradeAway()).toBe(false);
        form.grade = '';
        expect(form.hasChanged()).toBe(true);
        expect(form.takesGradeAway()).toBe(true);
    });

    it('takes the first choice of a scale for no grade', () => {
        const form = new AssignGradeForm({ grade: -4, scale: 'Poor, Good' });

        // A negative `grade` together with a scale makes the menu. The stored -1 is raised to
        // position 0, which `getGrade` turns back into -1.
        form.load({ grade: '-1.00000' });
        expect(form.scale?.map(({ value }) => value)).toEqual([0, 1, 2]);
        expect(form.grade).toBe(0);
        expect(form.getGrade()).toBe(-1);
        expect(form.takesGradeAway()).toBe(false);
        form.grade = 2;
        expect(form.getGrade()).toBe(2);
    });

    it('knows outcomes by their item numbers, and brings back what was entered', () => {
        const info = { grade: 100, outcomes: [{ id: '3', name: 'Cares', scale: 'No,Yes' }] };
        const items = [{ id: 9, itemnumber: 1000, outcomeid: 3, grade: 1 }];
        const form = new AssignGradeForm(info, items);
        const given = { addattempt: 1, applytoall: 0, workflowstate: '', plugindata: {} };
        // Without `began`, all given fields count as the teacher's own: 70 wins over the site's
        // 50, and `applytoall: 0` over `isForTeam`.
        const waiting = { ...given, grade: 70, outcomes: { 1000: 2 } };

        form.load({ grade: '50', isForTeam: true, waiting: waiting as never });
        expect(form).toMatchObject({ grade: '70', addAttempt: true, applyToAll: false });
        expect(form.getOutcomes()).toEqual({ 1000: 2 });

        // The outcome had the value 1, so its 0 must be sent to take that back.
        form.outcomes[0].selectedId = 0;
        const text = form.serialize();
        const later = new AssignGradeForm(info, items);
        later.restore(text);
        // The site keeps a value that it hears nothing of.
        expect(later.getOutcomes()).toEqual({ 1000: 0 });
        expect(later.hasChanged()).toBe(true);

        // What somebody else has changed since stays, as long as the teacher hasn't changed that, too.
        const newest = new AssignGradeForm(info, items);
        newest.load({ grade: '90' });
        // Both texts have the grade 70, so the newer 90 stays. The outcome went from 2 to 0, so 0
        // replaces the 1 that `newest` began with.
        newest.restore(text, JSON.stringify({ ...JSON.parse(text), outcomes: { 1000: 2 } }));
        expect([newest.grade, newest.getOutcomes()]).toEqual(['90', { 1000: 0 }]);
        expect(new AssignGradeForm(info, [{ ...items[0], grade: undefined }]).getOutcomes()).toEqual({});
    });
});
