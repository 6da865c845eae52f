/*
 * Tests how AssignGradeEditor fills its form from stored grades, the site's feedback and drafts,
 * and when it counts something as worth sending. Each test signs in, replaces the service calls it
 * depends on, and hands the editor a partial submission. Then it runs the function that read()
 * resolves to, because the form exists only after that. Drafts come back later still, after a
 * short delay, so the tests about them wait for the result.
 */
import { CoreCourse } from '@core/features/course/services/course';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useAccounts } from '../../../../testing/unit/account';
import { AddonModAssign } from '../services/assign';
import { AddonModAssignHelper } from '../services/assign-helper';
import type { WorkInForm } from '../services/assign-offline';
import type { AssignGradeRecord, AssignOfflineGradeRow, AssignRecord } from '../services/types';
import { AssignGradeEditor, type GradedSubmission } from './grade-editor';

describe('AssignGradeEditor', () => {
    // The editor's own schema is provided because drafts are kept in the site's database.
    const { signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

    // The spies sit on shared service instances. Left in place, a stored grade from one test would
    // turn up in the next.
    afterEach(() => vi.restoreAllMocks());

    test.each([
        {
            refusal: 'Too late',
            title: 'A grade that the site has refused is shown as soon as the submission is opened',
        },
        { refusal: undefined, title: 'One that waits is not' },
    ])('$title', async ({ refusal }) => {
        // Signing in comes before the editor is made, since its constructor takes the current
        // site's id and keeps it.
        await signIn();
        const work = { refusal, grade: 7, plugindata: {} } as WorkInForm<AssignOfflineGradeRow>;
        vi.spyOn(CoreCourse.instance, 'getModuleBasicGradeInfo').mockResolvedValue({ grade: 10 });
        vi.spyOn(AddonModAssignHelper.instance, 'findGradeForForm').mockResolvedValue(work);
        const showGrade = vi.fn(async () => undefined);
        const submission: Partial<GradedSubmission> = {
            isGrading: true,
            assign: { id: 1 } as AssignRecord,
            isHidden: () => false,
            showGrade,
        };
        const editor = new AssignGradeEditor(submission as GradedSubmission);

        // Whoever has gone back to the submission stays there.
        for (let reading = 0; reading < 2; reading++) {
            // The first round creates the form and may call showGrade(). In the second a form is
            // already there, so a refusal doesn't open the grade again, and the count stays at 1.
            (await editor.read())?.();
        }
        expect(showGrade).toHaveBeenCalledTimes(refusal ? 1 : 0);
        editor.destroy();
    });

    test('A comment that the site has just refused can be sent again as it is', async () => {
        await signIn();
        vi.spyOn(CoreCourse.instance, 'getModuleBasicGradeInfo').mockResolvedValue({ grade: 10 });
        const stored = vi.spyOn(AddonModAssignHelper.instance, 'findGradeForForm').mockResolvedValue(undefined);
        const submission: Partial<GradedSubmission> = {
            isGrading: true,
            assign: { id: 1 } as AssignRecord,
            isHidden: () => false,
        };
        const editor = new AssignGradeEditor(submission as GradedSubmission);
        (await editor.read())?.();
        // Nothing is stored, nothing was typed and there are no feedback plug-ins, so even a
        // submit finds nothing to send.
        expect(await editor.hasDataToSave(true)).toBe(false);

        // The form is left as it was. hasDataToSave(true) looks up the stored grade anew, and
        // finding one is enough, before the form is compared.
        stored.mockResolvedValue({ refusal: 'Not now', plugindata: {} } as WorkInForm<AssignOfflineGradeRow>);
        expect(await editor.hasDataToSave(true)).toBe(true);
        editor.destroy();
    });

    test('What was half typed for a hidden student is nobody else’s once names are shown', async () => {
        await signIn();
        vi.spyOn(CoreCourse.instance, 'getModuleBasicGradeInfo').mockResolvedValue({ grade: 10 });
        // Both kinds of editor get the same module and submitId, so only isHidden can keep their
        // drafts apart.
        const open = async (isHidden: boolean) => {
            const restored = vi.fn(async () => undefined);
            const submission: Partial<GradedSubmission> = {
                ...{ isGrading: true, moduleId: 3, submitId: 5, assign: { id: 1 } as AssignRecord },
                ...{ isHidden: () => isHidden, showGrade: restored },
            };
            const editor = new AssignGradeEditor(submission as GradedSubmission);
            (await editor.read())?.();

            return { editor, restored };
        };

        const { editor } = await open(true);
        // The grade is set without touch(), and destroy() follows at once. The test relies on the
        // typed value being kept even so.
        editor.form!.grade = '7';
        editor.destroy();

        // The named editor is opened first, so its delay before restoring has also passed once the
        // hidden one has its draft back. Checked sooner, its empty grade would prove nothing.
        const [named, hidden] = [await open(false), await open(true)];
        // showGrade() is called after the draft has been put into the form, so the grade can be
        // read straight afterwards.
        await vi.waitFor(() => expect(hidden.restored).toHaveBeenCalled());
        expect(hidden.editor.form!.grade).toBe('7');
        expect(named.editor.form!.grade).toBe('');
        named.editor.destroy();
        hidden.editor.destroy();
    });

    test('What was half typed before an update of the app comes back without a question', async () => {
        await signIn();
        vi.spyOn(CoreCourse.instance, 'getModuleBasicGradeInfo').mockResolvedValue({ grade: 10 });
        // Answers any question with no, and lets the test see that none was asked.
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
        // Since then, the highest grade is stored as well.
        const original = { grade: '', outcomes: {}, addAttempt: false, applyToAll: false, gradingStatus: '' };
        const [typed, began] = [{ ...original, grade: '7' }, original].map(values => JSON.stringify(values));
        // The empty options must match those of the editor, which passes attempt and isHidden as
        // undefined for a first attempt by a student whose name is shown.
        await CoreEditorOffline.saveDraft('module', 4, 'grade_5', {}, 'earlier', typed, began);
        const submission: Partial<GradedSubmission> = {
            ...{ isGrading: true, moduleId: 4, submitId: 5, assign: { id: 1 } as AssignRecord },
            ...{ isHidden: () => false, showGrade: async () => undefined },
        };
        const editor = new AssignGradeEditor(submission as GradedSubmission);

        (await editor.read())?.();
        await vi.waitFor(() => expect(editor.form?.grade).toBe('7'));
        expect(ask).not.toHaveBeenCalled();
        editor.destroy();
    });

    test('A grade that the student may not know yet is in the form, or a new state would take it away', async () => {
        await signIn();
        vi.spyOn(CoreCourse.instance, 'getModuleBasicGradeInfo').mockResolvedValue({ grade: 20 });
        // Another student's grade comes first in the list, so taking the first entry would give 9
        // and not 15.
        vi.spyOn(AddonModAssign.instance, 'getAssignmentGrades').mockResolvedValue([
            { userid: 6, attemptnumber: 0, grade: '9.00000' },
            { userid: 5, attemptnumber: 0, grade: '15.00000' },
        ] as AssignGradeRecord[]);
        // The feedback has a gradeddate of 0 and no grade, as when the marking workflow holds it
        // back. The number can then only come from the list of grades, which is consulted because
        // the student isn't hidden.
        const submission: Partial<GradedSubmission> = {
            isGrading: true,
            submitId: 5,
            assign: { id: 1, markingworkflow: 1 } as AssignRecord,
            feedback: { gradefordisplay: '', gradeddate: 0 },
            isHidden: () => false,
        };
        const editor = new AssignGradeEditor(submission as GradedSubmission);

        (await editor.read())?.();
        // The site's '15.00000' appears in the form without its trailing zeros.
        expect(editor.form?.grade).toBe('15');
        editor.destroy();
    });
});
