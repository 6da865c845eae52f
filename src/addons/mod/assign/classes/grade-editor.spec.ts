import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreCourse } from '@core/features/course/services/course';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useAccounts } from '../../../../testing/unit/account';
import { AddonModAssign } from '../services/assign';
import { AddonModAssignHelper } from '../services/assign-helper';
import type { WorkInForm } from '../services/assign-offline';
import type {
    AssignAttemptRecord,
    AssignGradeRecord,
    AssignOfflineGradeRow,
    AssignRecord,
    AssignSubmissionRecord,
} from '../services/types';
import { AssignGradeForm } from './grade-form';
import { AssignGradeEditor, type GradedSubmission } from './grade-editor';

describe('AssignGradeEditor', () => {
    const { signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

    afterEach(() => vi.restoreAllMocks());

    test.each([
        {
            refusal: 'Too late',
            title: 'A grade that the site has refused is shown as soon as the submission is opened',
        },
        { refusal: undefined, title: 'One that waits is not' },
    ])('$title', async ({ refusal }) => {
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
            (await editor.read())?.();
        }
        expect(showGrade).toHaveBeenCalledTimes(refusal ? 1 : 0);
        editor.destroy();
    });

    test.each([
        { what: 'has changed', status: 'submitted', timemodified: 200, isAsked: true },
        { what: 'is still changing', status: 'draft', timemodified: 200, isAsked: false },
        { what: 'has left alone', status: 'submitted', timemodified: 100, isAsked: false },
    ])('What the student $what since is graded unread: asked $isAsked', async ({ isAsked, ...onSite }) => {
        await signIn();
        vi.spyOn(AddonModAssign.instance, 'getSubmissionStatus').mockResolvedValue({
            lastattempt: { submission: onSite as object } as AssignAttemptRecord,
        });
        const ask = vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockRejectedValue(new CoreCanceledError());
        const showNewSubmission = vi.fn(async () => undefined);
        const assign = { id: 1, course: 7 } as AssignRecord;
        vi.spyOn(AddonModAssign.instance, 'getAssignmentById').mockResolvedValue(assign);
        const submission: Partial<GradedSubmission> = {
            ...{ courseId: 7, isGrading: true, submitId: 5, assign, isHidden: () => false, showNewSubmission },
            userSubmission: { timemodified: 100, attemptnumber: 0 } as AssignSubmissionRecord,
        };
        const editor = new AssignGradeEditor(submission as GradedSubmission);

        const grading = editor.prepare(assign, new AssignGradeForm({ grade: 10 }));
        await (isAsked ? expect(grading).rejects.toThrow(CoreCanceledError) : grading);
        expect([ask.mock.calls.length, showNewSubmission.mock.calls.length]).toEqual(isAsked ? [1, 1] : [0, 0]);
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
        expect(await editor.hasDataToSave(true)).toBe(false);

        stored.mockResolvedValue({ refusal: 'Not now', plugindata: {} } as WorkInForm<AssignOfflineGradeRow>);
        expect(await editor.hasDataToSave(true)).toBe(true);
        editor.destroy();
    });

    test('Nobody writes on while a slow site is asked for the submission: it would not be sent, and get lost', async () => {
        await signIn();
        let isBlocked = false;
        vi.spyOn(AddonModAssign.instance, 'getSubmissionStatus').mockImplementation(async () => {
            await vi.waitFor(() => expect(document.querySelector('ion-loading')).not.toBeNull(), 5_000);
            isBlocked = true;

            return {};
        });
        const assign = { id: 1, course: 7 } as AssignRecord;
        const submission: Partial<GradedSubmission> = { isGrading: true, submitId: 5, assign, isHidden: () => false };
        const editor = new AssignGradeEditor(submission as GradedSubmission);

        await editor.prepare(assign, new AssignGradeForm({ grade: 10 }));
        expect(isBlocked).toBe(true);
        editor.destroy();
    });

    test.each([
        { who: 'comes back to a refused grade', refused: { refusal: 'Graded since', grade: 7 } },
        { who: 'writes a comment and refreshes the page', refused: undefined },
    ])('Who $who is asked before it replaces what a colleague has given meanwhile', async ({ refused }) => {
        await signIn();
        const assign = { id: 1, course: 7 } as AssignRecord;
        const feedback = {
            gradefordisplay: '',
            gradeddate: 900,
            grade: { grade: '9', grader: 9 } as AssignGradeRecord,
        };
        const plugins = [
            { type: 'comments', name: '', editorfields: [{ name: '', description: '', text: 'Lovely', format: 1 }] },
        ];
        const work = refused && { ...refused, onlinegradeddate: 0, plugindata: {} };
        vi.spyOn(CoreCourse.instance, 'getModuleBasicGradeInfo').mockResolvedValue({ grade: 10 });
        vi.spyOn(AddonModAssign.instance, 'getAssignmentById').mockResolvedValue(assign);
        vi.spyOn(AddonModAssign.instance, 'getSubmissionStatus').mockResolvedValue({
            feedback: { ...feedback, plugins },
        });
        vi.spyOn(AddonModAssignHelper.instance, 'findGradeForForm').mockResolvedValue(
            work as unknown as WorkInForm<AssignOfflineGradeRow>,
        );
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValueOnce(false).mockResolvedValue(true);
        const submission = {
            ...{ courseId: 7, isGrading: true, submitId: 5, assign, feedback: refused && feedback },
            ...{ isHidden: () => false, showGrade: async () => undefined },
        };
        const editor = new AssignGradeEditor(submission as Partial<GradedSubmission> as GradedSubmission);
        (await editor.read())?.();
        if (!refused) {
            editor.touch();
            submission.feedback = feedback;
            (await editor.read())?.();
        }

        await expect(editor.prepare(assign, editor.form!)).rejects.toThrow(CoreCanceledError);
        expect(ask.mock.calls[0][0].componentProps).toMatchObject({ onSite: expect.stringContaining('Lovely') });
        expect(await editor.prepare(assign, editor.form!)).toMatchObject({
            grade: refused?.grade ?? 9,
            onlinegradeddate: 900,
        });
        editor.destroy();
    });

    test('What was half typed for a hidden student is nobody else’s once names are shown', async () => {
        await signIn();
        vi.spyOn(CoreCourse.instance, 'getModuleBasicGradeInfo').mockResolvedValue({ grade: 10 });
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
        editor.form!.grade = '7';
        editor.destroy();

        const [named, hidden] = [await open(false), await open(true)];
        await vi.waitFor(() => expect(hidden.restored).toHaveBeenCalled());
        expect(hidden.editor.form!.grade).toBe('7');
        expect(named.editor.form!.grade).toBe('');
        named.editor.destroy();
        hidden.editor.destroy();
    });

    test('A grade that the student may not know yet is in the form, or a new state would take it away', async () => {
        await signIn();
        vi.spyOn(CoreCourse.instance, 'getModuleBasicGradeInfo').mockResolvedValue({ grade: 20 });
        vi.spyOn(AddonModAssign.instance, 'getAssignmentGrades').mockResolvedValue([
            { userid: 6, attemptnumber: 0, grade: '9.00000' },
            { userid: 5, attemptnumber: 0, grade: '15.00000' },
        ] as AssignGradeRecord[]);
        const submission: Partial<GradedSubmission> = {
            isGrading: true,
            submitId: 5,
            assign: { id: 1, markingworkflow: 1 } as AssignRecord,
            feedback: { gradefordisplay: '', gradeddate: 0 },
            isHidden: () => false,
        };
        const editor = new AssignGradeEditor(submission as GradedSubmission);

        (await editor.read())?.();
        expect(editor.form?.grade).toBe('15');
        editor.destroy();
    });
});
