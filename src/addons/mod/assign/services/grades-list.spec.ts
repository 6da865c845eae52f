/*
 * Checks when a grade for a whole team would replace one that a member has got apart from the
 * others. Each case puts its list into `grades`, which the fake site serves, and asks twice:
 * `findOtherGradesInTeam` directly, then `GRADES.versions.read` with a stored row, as before
 * sending. Both have to agree, and a grade for one student must never raise the question.
 */
import { CoreSites } from '@core/services/sites';
import { ASSIGN_LAST_ATTEMPT } from '@core/site-protocol/assign';
import { useAccounts } from '../../../../testing/unit/account';
import { AddonModAssign } from './assign';
import type { StoredGrade } from './database/assign';
import { GRADES } from './grade-outbox';
import { findOtherGradesInTeam } from './grades-list';

const COURSE = 7;
const ASSIGN = 12;
const ANA = 40;
const BO = 41;
const CY = 42;

describe('Grades in a team', () => {
    const { server, signIn } = useAccounts();
    const give = (userid: number, change: object = {}): object => ({
        userid,
        grade: '70.00000',
        grader: 3,
        attemptnumber: 0,
        timemodified: 1000,
        ...change,
    });
    let grades: object[];

    beforeAll(async () => {
        Object.assign(server.functions, {
            mod_assign_get_assignments: () => ({
                courses: [{ assignments: [{ id: ASSIGN, cmid: 90, course: COURSE, name: 'Play', teamsubmission: 1 }] }],
            }),
            // Names neither a submission nor feedback, so only the grades of the team can make
            // `read` return something.
            mod_assign_get_submission_status: () => ({ lastattempt: {} }),
            mod_assign_get_grades: () => ({ assignments: [{ assignmentid: ASSIGN, grades }] }),
            mod_assign_list_participants: () => [
                { id: ANA, fullname: 'Ana', groupid: 5 },
                { id: BO, fullname: 'Bo', groupid: 5 },
                { id: CY, fullname: 'Cy', groupid: 6 },
            ],
        });
        await signIn();
    });

    // The number tells how many members have a separate grade. Times of 1000 and 1002 pass as one
    // grade given together, 1000 and 5000 don't. A grade of -1 counts as none.
    test.each([
        ['nobody has one', [], 0],
        ['they got it together', [give(ANA), give(BO, { timemodified: 1002 })], 0],
        ['only the student has one', [give(ANA)], 0],
        ['somebody has another one', [give(ANA), give(BO, { grade: '60.00000' })], 1],
        ['somebody got the same with words of their own', [give(ANA), give(BO, { timemodified: 5000 })], 1],
        ['only somebody else has one', [give(BO)], 1],
        ['it belongs to an earlier attempt', [give(ANA, { attemptnumber: 1 }), give(BO)], 0],
        ['somebody has only looked', [give(ANA), give(BO, { grade: '-1.00000', grader: -1 })], 0],
        ['it belongs to another team', [give(ANA), give(CY, { grade: '60.00000' })], 0],
    ])('One for all replaces nothing unasked: %s', async (_, given, count) => {
        grades = given;
        const assign = await AddonModAssign.getAssignmentById(COURSE, ASSIGN);
        const attempt = given.some(grade => 'attemptnumber' in grade && grade.attemptnumber === 1) ? 1 : 0;
        // The list of the case before may still be cached, and the call below doesn't ask for a
        // fresh one.
        await AddonModAssign.invalidateAssignmentGradesData(ASSIGN);

        const others = await findOtherGradesInTeam(assign, ANA, attempt);
        expect(others?.map(({ fullname }) => fullname)).toEqual(count ? ['Bo'] : []);

        const row = { assignid: ASSIGN, courseid: COURSE, userid: ANA, onlinegradeddate: 0 };
        const isAsked = async (applytoall: number, attemptnumber = attempt): Promise<boolean> => {
            const grade = { ...row, applytoall, attemptnumber } as StoredGrade;

            return !!(await GRADES.versions!.read(grade, CoreSites.getCurrentSiteId()));
        };
        // Without `applytoall`, `findReplacedInTeam` returns an empty list before it looks at any
        // grade. The check after this one passes `ASSIGN_LAST_ATTEMPT` in place of attempt 0,
        // which must give the same answer.
        expect([await isAsked(0), await isAsked(1)]).toEqual([false, count > 0]);
        // So it is sent for a team that has handed nothing in.
        expect(await isAsked(1, attempt || ASSIGN_LAST_ATTEMPT)).toBe(count > 0);
    });
});
