/*
 * Adds one assignment to the lectures course, with a submission from each person in AUDIENCE_IDS
 * and grades for some of them. Texts, times and grades are computed from the user id and not from
 * the position in the list, so a person keeps the same text when the list is reordered. Grades
 * match submissions by assignment, user and attempt 0.
 */
import { AddonModAssignSubmissionStatusValues } from '../../../src/core/site-protocol/assign';
import { daysAgo, daysAhead, hoursAgo } from '../../kit/clock';
import { addAssignGrades, addSubmissions, assignments } from '../activities/assign';
import { COURSES } from '../courses';
import { AUDIENCE_IDS, TEACHER_ID } from '../people';

const ASSIGNMENT_ID = 41;

/** A course with two hundred submissions to go through. */
assignments.add(() => [
    {
        id: ASSIGNMENT_ID,
        course: COURSES.lectures,
        section: 1,
        name: 'What stayed with you?',
        intro: '<p>One thought from the last lecture, in your own words.</p>',
        duedate: daysAhead(3),
        grade: 10,
        accepts: { text: true },
    },
]);

const THOUGHTS = [
    'Rivers remember where they used to run.',
    'The first lighthouse was a fire that somebody had promised to watch.',
    'A good question is worth the walk home in the rain.',
    'Bread is older than writing, and tastes better.',
    'I had never thought of silence as a part of music.',
    'Maps leave out what their makers took for granted.',
    'Half of what we call talent is coming back the next day.',
];

// Two remainders of the user id pick the sentences: user 8 gets 8 % 7 = 1, the lighthouse, and 25
// % 7 = 4, the silence. Both use the length of THOUGHTS, so sentences can be added freely, though
// this changes who says what. The times lie between 0 and 89 hours ago.
addSubmissions(() =>
    AUDIENCE_IDS.map(user => ({
        assignment: ASSIGNMENT_ID,
        user,
        group: 0,
        attempt: 0,
        status: AddonModAssignSubmissionStatusValues.SUBMITTED,
        text: `<p>${THOUGHTS[user % THOUGHTS.length]} ${THOUGHTS[(user * 3 + 1) % THOUGHTS.length]}</p>`,
        timecreated: hoursAgo(user % 90),
        timemodified: hoursAgo(user % 90),
    })),
);

// Only ids divisible by 10 are graded, and the other submissions still wait for a grade. For such
// ids the remainder by 4 is 0 or 2, so the grades are 6 or 8: user 10 gets 8, user 20 gets 6.
addAssignGrades(() =>
    AUDIENCE_IDS.filter(user => user % 10 === 0).map(user => ({
        assignment: ASSIGNMENT_ID,
        user,
        attempt: 0,
        grader: TEACHER_ID,
        grade: 6 + (user % 4),
        comment: '<p>Thank you!</p>',
        timecreated: daysAgo(0),
        timemodified: daysAgo(0),
    })),
);
