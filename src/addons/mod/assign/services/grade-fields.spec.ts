/*
 * Checks what reaches the site when a teacher's stored grade is sent after the student's grading
 * has changed there. A fake site keeps its state in `onSite`, `times`, `highest` and `isHidden`,
 * which its functions read at each call. A case stores a grade offline, may alter that state, and
 * then syncs. Either the changes of both sides end up on the site, or it keeps its version and the
 * grade is listed as refused work.
 */
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { offline } from '../../../../testing/unit/offline';
import { AddonModAssign } from './assign';
import { AddonModAssignOffline } from './assign-offline';
import { AddonModAssignSync } from './assign-sync';
import { OFFLINE_SITE_SCHEMA } from './database/assign';
import type { AssignGradeFields, AssignGrading } from './types';

const COURSE = 7;
const ASSIGN = 13;
const STUDENT = 40;
const ME = 3;
const COLLEAGUE = 9;
const BEGAN = { grade: 11, workflowstate: 'inreview', 1000: 1 };

describe('A grade from a form that began before a colleague’s change', () => {
    const { server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    let onSite: AssignGradeFields;
    let highest: number;
    let isHidden: boolean;
    let times: { grader: number; timemodified: number };

    /** Saves what differs from what the form began with. */
    const save = (changes: Partial<AssignGradeFields>): Promise<boolean> => {
        // A field that a case leaves out keeps its first value, so the merge takes it as
        // untouched. What is left over are outcomes by item number.
        const { comment, grade = BEGAN.grade, workflowstate = BEGAN.workflowstate, ...outcomes } = changes;
        // The site reports the same submission time, 100, so `findUnread` finds nothing newer to
        // hold the grade back for.
        const grading: AssignGrading = {
            ...{ assignid: ASSIGN, courseid: COURSE, userid: STUDENT, attemptnumber: 0, onlinesubmissiondate: 100 },
            ...{ grade, workflowstate, outcomes: outcomes as Record<number, number>, addattempt: 0, applytoall: 0 },
            plugindata: comment ? { assignfeedbackcomments_editor: { text: comment, format: 1 } } : {},
            onlinegradeddate: 1000,
            isblind: 0,
            began: { fields: { ...BEGAN, comment: '' }, info: { grade: 20 } },
        };

        return offline(() => AddonModAssign.submitGradingForm(grading));
    };
    // The first change moves the time from 1000 to 1500, which is later than the
    // `onlinegradeddate` in `save` and so counts as newer feedback.
    const change = (changes: Partial<AssignGradeFields>, grader = COLLEAGUE): void => {
        Object.assign(onSite, changes);
        times = { grader, timemodified: times.timemodified + 500 };
    };

    beforeAll(() => {
        // The grade is text here, '11.00000' for 11, and equals the form's number only after
        // `readGradeValue`.
        const getGrade = () => ({ ...times, userid: STUDENT, attemptnumber: 0, grade: onSite.grade.toFixed(5) });
        server.functions = {
            mod_assign_get_assignments: () => ({
                courses: [
                    { assignments: [{ id: ASSIGN, cmid: 90, course: COURSE, name: 'Essay', markingworkflow: 1 }] },
                ],
            }),
            mod_assign_get_submission_status: () => ({
                lastattempt: {
                    submission: { id: 5, attemptnumber: 0, timemodified: 100, status: 'submitted' },
                    gradingstatus: onSite.workflowstate,
                },
                ...(!isHidden && {
                    feedback: {
                        grade: getGrade(),
                        gradeddate: times.timemodified,
                        plugins: [{ type: 'comments', editorfields: [{ name: 'comments', text: onSite.comment }] }],
                    },
                }),
            }),
            // Still tells the grade and its grader while the status hides them, but no comment. So
            // `findGradeChanges` can know that a colleague has graded without knowing their words.
            mod_assign_get_grades: () => ({ assignments: [{ assignmentid: ASSIGN, grades: [getGrade()] }] }),
            mod_assign_submit_grading_form: ({ jsonformdata }) => {
                const form = new URLSearchParams(JSON.parse(jsonformdata) as string);
                // `get` gives null for a field that wasn't sent, and the site then keeps its own
                // value. An empty comment isn't null, so it does replace the old one.
                const [outcome, comment] = [`outcome_1000[${STUDENT}]`, 'assignfeedbackcomments_editor[text]'].map(
                    name => form.get(name),
                );
                change(
                    {
                        grade: Number(form.get('grade')),
                        workflowstate: form.get('workflowstate') ?? '',
                        ...(outcome && { 1000: Number(outcome) }),
                        ...(comment !== null && { comment }),
                    },
                    ME,
                );

                return [];
            },
            core_course_get_course_module: () => ({
                cm: { id: 90, grade: highest, outcomes: [{ id: '4', name: 'Cares', scale: 'No,Partly,Yes' }] },
            }),
            gradereport_user_get_grade_items: () => ({
                usergrades: [{ gradeitems: [{ cmid: 90, itemnumber: 1000, outcomeid: 4, graderaw: onSite[1000] }] }],
            }),
        };
    });

    beforeEach(async () => {
        // Has to be a copy: `change` writes into this object and would otherwise alter what later
        // forms begin with.
        onSite = { ...BEGAN, comment: '' };
        [highest, isHidden, times] = [20, false, { grader: COLLEAGUE, timemodified: 1000 }];
        await signIn();
    });

    // All cases use the same assignment and student, so a row still waiting here could be sent by
    // the next one.
    afterEach(() => AddonModAssignOffline.deleteSubmissionGrade(ASSIGN, STUDENT));

    test.each<{
        title: string;
        own: Partial<AssignGradeFields>;
        other: Partial<AssignGradeFields>;
        /**
         * What the site must keep if the grade is refused. Without it, the changes of both sides
         * are expected there.
         */
        result?: Partial<AssignGradeFields>;
        hides?: boolean;
        outOf?: number;
    }>([
        { title: 'leaves a release alone', own: { comment: 'Bravo' }, other: { workflowstate: 'released' } },
        { title: 'leaves an outcome alone', own: { grade: 14 }, other: { 1000: 3 } },
        { title: 'leaves the grade alone, if it is a comment only', own: { comment: 'Bravo' }, other: { grade: 18 } },
        { title: 'replaces no grade unseen', own: { grade: 12 }, other: { grade: 18 }, result: { grade: 18 } },
        {
            title: 'replaces no grade unseen that only markers may know',
            own: { grade: 12 },
            other: { grade: 18 },
            result: { grade: 18 },
            hides: true,
        },
        {
            title: 'replaces no comment unseen that only its marker may know',
            own: { comment: 'Bravo' },
            other: {},
            result: { comment: '' },
            hides: true,
        },
        { title: 'replaces no outcome unseen', own: { 1000: 2 }, other: { 1000: 3 }, result: { 1000: 3 } },
        { title: 'is not taken for one out of 100', own: { grade: 8 }, other: {}, result: { grade: 11 }, outOf: 100 },
    ])('$title', async ({ own, other, result, hides = false, outOf = 20 }) => {
        await save(own);
        // With nothing to change, the time stays at 1000, so only the hidden comment or the new
        // highest grade can cause a refusal.
        if (Object.keys(other).length) {
            change(other);
        }
        // Comes after `save`, as the form began with 20 as the highest grade. In the last case
        // `readScales` then finds 100 instead, and the 8 isn't sent.
        [isHidden, highest] = [hides, outOf];

        await AddonModAssignSync.syncAssign(ASSIGN);
        expect(onSite).toMatchObject(result ?? { ...own, ...other });
        expect(await CoreRefusedWork.getAll(CoreSites.getCurrentSiteId())).toHaveLength(result ? 1 : 0);
    });

    // In the second round the form began with 11, the site has 12 and the teacher gives 13, which
    // looks like a conflict. `isGivenBy` finds the 12 in the row sent before, so nothing is
    // refused.
    test.each([false, true])(
        'asks nothing about the same teacher’s last one; hidden from students: %s',
        async hides => {
            isHidden = hides;
            for (const own of [
                { grade: 12, 1000: 2 },
                { grade: 13, 1000: 3 },
                { grade: 14, comment: 'Bravo' },
            ]) {
                // The form is still the first one.
                await save(own);
                await AddonModAssignSync.syncAssign(ASSIGN);
                expect(onSite).toMatchObject(own);
            }
        },
    );
});
