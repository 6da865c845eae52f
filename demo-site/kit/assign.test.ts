/*
 * Tests the assignment functions through calls as a student and as a teacher. The first test reads
 * all assignments of the site and asks for no particular content, just for answers without errors.
 * The second takes one assignment from saving to grading; its steps build on each other, so their
 * order matters.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { assignments } from '../content/activities/assign';
import { useSite } from '../testing';

const student = await useSite('student');
const teacher = await useSite('teacher');

test('every assignment can be read, by those who hand in and by those who grade', async () => {
    for (const { id, course } of student.site.rows(assignments).all) {
        // Assignments of course 10 are read as the teacher alone, the others as both.
        for (const { call } of course === 10 ? [teacher] : [student, teacher]) {
            // The error code serves as the message of the assertion, so a failure names its cause.
            const { courses, errorcode } = await call('mod_assign_get_assignments', { 'courseids[0]': course });
            assert.ok(courses, errorcode);

            for (const [name, parameters] of Object.entries<Record<string, number>>({
                get_submission_status: { assignid: id },
                get_submissions: { 'assignmentids[0]': id },
                get_grades: { 'assignmentids[0]': id },
                get_user_mappings: { 'assignmentids[0]': id },
            })) {
                const answer = await call(`mod_assign_${name}`, parameters);
                assert.equal(answer.errorcode, undefined, `${name} ${id} ${answer.debuginfo}`);
            }
        }

        const list = await teacher.call('mod_assign_list_participants', { assignid: id, groupid: 0, filter: '' });
        assert.ok(Array.isArray(list), JSON.stringify(list));

        // Five participants at most, which bounds the number of calls. An empty list passes.
        for (const { id: userid } of (list as { id: number }[]).slice(0, 5)) {
            const status = await teacher.call('mod_assign_get_submission_status', { assignid: id, userid });
            assert.ok(status.lastattempt, status.debuginfo);
        }
    }
});

test('a text is saved, submitted with the statement, and graded', async () => {
    // The steps below need an assignment that keeps drafts, asks for a statement and has 10 as its
    // highest grade.
    const assignid = 26;
    const { site } = student;
    const token = site.sessions.getToken(site.users.first({ username: 'teacher' })!);
    // The form travels as a query string inside a JSON string: { grade: 7.5 } becomes "grade=7.5"
    // with its quotes. The token makes this a call of the teacher, although it goes out through
    // the student's connection.
    const grade = (form: object) =>
        student.post('/webservice/rest/server.php?orvelawsrestformat=json', {
            wstoken: token,
            wsfunction: 'mod_assign_submit_grading_form',
            assignmentid: String(assignid),
            userid: '2',
            jsonformdata: JSON.stringify(new URLSearchParams({ ...form }).toString()),
        });
    // Asks again on each use, so that every assertion sees what the step before it has changed.
    const getStatus = async () =>
        (await student.call('mod_assign_get_submission_status', { assignid })) as unknown as {
            lastattempt: { submission: { status: string }; canedit: boolean; cansubmit: boolean };
            feedback?: { gradefordisplay: string };
        };
    const submit = (accepted: number) =>
        student.call('mod_assign_submit_for_grading', {
            assignmentid: assignid,
            acceptsubmissionstatement: accepted,
        }) as unknown as Promise<{ message: string }[]>;

    const saved = await student.call('mod_assign_save_submission', {
        assignmentid: assignid,
        'plugindata[onlinetext_editor][text]': '<p>Suppe</p>',
        'plugindata[onlinetext_editor][format]': 1,
        'plugindata[onlinetext_editor][itemid]': 0,
    });
    assert.deepEqual(saved, []);
    assert.equal((await getStatus()).lastattempt.submission.status, 'draft');
    assert.equal((await getStatus()).lastattempt.cansubmit, true);

    // A refusal arrives as a warning in an ordinary answer; an empty list means that it worked.
    assert.equal((await submit(0))[0].message, 'Please accept the statement first.');
    assert.deepEqual(await submit(1), []);
    assert.equal((await getStatus()).lastattempt.canedit, false);

    const form = { grade: 7.5, attemptnumber: 0, addattempt: 0, workflowstate: '', applytoall: 0 };
    // The grade that is too high goes first and must leave nothing behind, as the same form with
    // 7.5 is accepted next.
    assert.match(JSON.stringify(await grade({ ...form, grade: 70 })), /between 0 and 10/);
    assert.deepEqual(await grade(form), []);
    // Just the start is matched, since the maximum may follow, the way formatAssignGrade writes
    // it.
    assert.match((await getStatus()).feedback?.gradefordisplay ?? '', /^7\.50/);
});
