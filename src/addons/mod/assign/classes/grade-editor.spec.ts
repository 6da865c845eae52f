import { CoreCourse } from '@core/features/course/services/course';
import { useAccounts } from '../../../../testing/unit/account';
import { AddonModAssign } from '../services/assign';
import { AddonModAssignHelper } from '../services/assign-helper';
import type { WorkInForm } from '../services/assign-offline';
import type { AssignGradeRecord, AssignOfflineGradeRow, AssignRecord } from '../services/types';
import { AssignGradeEditor, type GradedSubmission } from './grade-editor';

describe('AssignGradeEditor', () => {
    const { signIn } = useAccounts();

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
