/*
 * Sets up the homework of the German course: ten assignments, then the submissions, grades, flags
 * and feedback files that put some of them into a particular state. Two helpers supply the
 * defaults, and each call states only what differs. The records are tied together by assignment
 * id, user and attempt, so a grade belongs to the submission with the same three values. The
 * feedback files come last in that chain, as they need the id of a grade that exists only as a
 * stored row.
 */
import {
    AddonModAssignSubmissionStatusValues,
    ASSIGN_REOPEN_METHODS,
    ASSIGN_UNLIMITED_ATTEMPTS,
} from '../../../src/core/site-protocol/assign';
import { GROUP_MODES } from '../../../src/core/site-protocol/groups';
import { ASSIGN_AREAS, getArea } from '../../kit/assign';
import { daysAgo, daysAhead } from '../../kit/clock';
import {
    addAssignGrades,
    addSubmissions,
    addUserFlags,
    assignGrades,
    type Assignment,
    assignments,
    type Submission,
} from '../activities/assign';
import { COURSES, multilang } from '../courses';
import { defineFiles } from '../files';
import { STUDENT_ID, TEACHER_ID } from '../people';
import { HOMEWORK_SECTION } from './german';

/** An assignment of each kind. */
const course = COURSES.german;

/**
 * The ids also feed the default due date in homework(), so a new number moves the deadline. The
 * lectures add their assignment, number 41, to the same collection, so these must stay different
 * from it.
 */
const IDS = {
    postcard: 21,
    dialogue: 22,
    essay: 23,
    spelling: 24,
    tenMinutes: 25,
    translation: 26,
    aloud: 27,
    complaint: 28,
    menu: 29,
    poster: 30,
};

const { DRAFT, SUBMITTED, REOPENED } = AddonModAssignSubmissionStatusValues;

/**
 * Builds an assignment from its id, its two names and whatever differs from the defaults. The
 * section comes from german.ts, so the homework stays in the last section when lessons are added
 * there.
 */
function homework(id: number, english: string, german: string, other: Partial<Assignment>): Assignment {
    // The spread stands last so that other can replace a default, as the essay does with grade:
    // 100 and the menu with a due date in the past. Without an override the date follows from the
    // id: 24 is due in 20 + 4 = 24 days, and 30 in 20 + 0 = 20 days.
    return {
        id,
        course,
        section: HOMEWORK_SECTION,
        name: multilang(english, german),
        duedate: daysAhead(20 + (id % 10)),
        grade: 10,
        ...other,
    };
}

// Some settings have to agree with each other. With a gradeScale the grade is the number of its
// steps, so three words go with grade: 3. The menu was due 25 days ago and closed 20 days ago,
// which leaves the extension among the user flags as the later date for one student. The dialogue
// is a team submission, so what is handed in for it belongs to a group.
assignments.add(() => [
    homework(IDS.postcard, 'A postcard from your town', 'Eine Postkarte aus deiner Stadt', {
        intro: '<p>What do you see from your window? Up to a hundred words, please.</p>',
        accepts: { text: true, comments: true },
        wordlimit: 100,
        groupmode: GROUP_MODES.SEPARATE,
    }),
    homework(IDS.dialogue, 'At the market, in pairs', 'Auf dem Markt, zu zweit', {
        intro: '<p>One of you sells, the others buy. Your table hands in one dialogue.</p>',
        teamsubmission: true,
        submissiondrafts: true,
    }),
    homework(IDS.essay, 'Essay: my first job', 'Aufsatz: meine erste Arbeit', {
        intro: '<p>It is graded without names.</p>',
        blindmarking: true,
        grade: 100,
    }),
    homework(IDS.spelling, 'Spelling, as often as you like', 'Rechtschreibung, so oft du willst', {
        intro: '<p>Write the story from the lesson without looking. Then compare.</p>',
        accepts: { text: true },
        maxattempts: ASSIGN_UNLIMITED_ATTEMPTS,
        attemptreopenmethod: ASSIGN_REOPEN_METHODS.MANUAL,
        submissiondrafts: true,
    }),
    homework(IDS.tenMinutes, 'Ten minutes, no dictionary', 'Zehn Minuten ohne Wörterbuch', {
        intro: '<p>Write about your weekend until the time is up.</p>',
        accepts: { text: true },
        timelimit: 600,
    }),
    homework(IDS.translation, 'Translate a recipe', 'Übersetze ein Rezept', {
        intro: '<p>From your own kitchen, and by yourself.</p>',
        files: [{ filearea: 'introattachment', filename: 'Words for cooks.pdf', content: 'documents/plant-list.pdf' }],
        statement: '<p>This is my own work. <strong>No machine</strong> has translated it.</p>',
        submissiondrafts: true,
    }),
    homework(IDS.aloud, 'Read it aloud', 'Lies es laut', {
        intro: '<p>Record yourself reading the poem. Mistakes are welcome.</p>',
        accepts: { files: 1, comments: true },
        filetypes: 'audio,.pdf',
        gradeScale: ['Not yet', 'Nearly', 'Lovely'],
        grade: 3,
    }),
    homework(IDS.complaint, 'A polite complaint', 'Eine höfliche Beschwerde', {
        intro: '<p>The soup was cold. Say so, and stay friends.</p>',
        markingworkflow: true,
        grade: 20,
        outcomes: [
            { id: 1, name: 'Uses “Sie”', scale: ['No', 'Sometimes', 'Always'] },
            { id: 2, name: 'Stays polite', scale: ['No', 'Yes'] },
        ],
    }),
    homework(IDS.menu, 'A menu for friends', 'Eine Speisekarte für Freunde', {
        intro: '<p>Three courses, with prices.</p>',
        duedate: daysAgo(25),
        cutoffdate: daysAgo(20),
    }),
    homework(IDS.poster, 'Poster with a rubric', 'Plakat mit Bewertungsraster', {
        intro: '<p>One word, drawn large.</p>',
        accepts: { files: 2 },
        gradingMethod: 'rubric',
        grade: 100,
    }),
]);

/**
 * Returns a submission without its id, which the type leaves out. Unless told otherwise it is a
 * first attempt, numbered 0, that has been handed in outside any group.
 */
function submission(assignment: number, user: number, other: Partial<Submission> = {}): Omit<Submission, 'id'> {
    // Spreads the dates over one to five days by user: user 4 gives 1 + 4 = 5 days ago, user 6
    // gives 1 + 1 = 2. One constant serves both times, so an untouched submission has been created
    // and modified at the same moment.
    const time = daysAgo(1 + (user % 5));

    // An override of timemodified leaves timecreated at its default. The postcard of user 9 was
    // thus created five days ago and modified today, which is later than its grade from three days
    // ago.
    return {
        assignment,
        user,
        group: 0,
        attempt: 0,
        status: SUBMITTED,
        text: '<p>Ich sehe eine Bäckerei, zwei Fahrräder und den Fluss.</p>',
        timecreated: time,
        timemodified: time,
        ...other,
    };
}

// The dialogue has user 0 and group 6, because the group hands it in and not a person. The
// spelling has two rows for the same student: attempt 0 was handed in and graded, and attempt 1
// has been reopened and is still empty. In the essays the remainder chooses the text: user 4 gives
// 0 and so the zoo, while 6 and 7 give the café.
addSubmissions(() => [
    submission(IDS.postcard, 4),
    submission(IDS.postcard, 6, { text: '<p>Es regnet. Die Straße glänzt, und niemand hat einen Schirm.</p>' }),
    submission(IDS.postcard, 9, { text: '<p>Hier ist immer <em>Markt</em>.</p>', timemodified: daysAgo(0) }),
    submission(IDS.dialogue, 0, { group: 6, text: '<p>— Was kosten die Äpfel?<br>— Für Sie nichts.</p>' }),
    ...[STUDENT_ID, 4, 6, 7].map(user =>
        submission(IDS.essay, user, { text: `<p>Meine erste Arbeit war ${user % 4 ? 'im Café' : 'im Zoo'}.</p>` }),
    ),
    submission(IDS.spelling, STUDENT_ID, { text: '<p>Der Hund lauft über die Strase.</p>', timemodified: daysAgo(6) }),
    submission(IDS.spelling, STUDENT_ID, { attempt: 1, status: REOPENED, text: '' }),
    submission(IDS.spelling, 7, { status: DRAFT, text: '<p>Der Hund läuft</p>' }),
    submission(IDS.translation, 9),
    submission(IDS.complaint, STUDENT_ID, { text: '<p>Sehr geehrter Herr Wirt, die Suppe war leider kalt.</p>' }),
    submission(IDS.complaint, 4, { text: '<p>Die Suppe! Kalt!</p>' }),
    submission(IDS.menu, 6, { timemodified: daysAgo(26) }),
]);

// The map adds what the three grades have in common, so the entries hold only the differences.
// Attempt 0 matters for the spelling: it ties the grade to the first text and leaves the reopened
// attempt without one. Each grade has to fit the maximum of its assignment, such as 11 out of 20
// for the complaint.
addAssignGrades(() =>
    [
        { assignment: IDS.postcard, user: 9, grade: 8, comment: '<p>Schön! Und wo ist der Markt?</p>' },
        {
            assignment: IDS.spelling,
            user: STUDENT_ID,
            grade: 6,
            comment: '<p>“läuft” and “Straße”. Try again, you are close.</p>',
        },
        { assignment: IDS.complaint, user: 4, grade: 11, comment: '' },
    ].map(grade => ({
        ...grade,
        attempt: 0,
        grader: TEACHER_ID,
        timecreated: daysAgo(3),
        timemodified: daysAgo(3),
    })),
);

// The second flag concerns the same user and assignment as the grade of 11 above, so that grade
// exists while its workflow state is still inreview.
addUserFlags(() => [
    { assignment: IDS.menu, user: STUDENT_ID, extensionduedate: daysAhead(5) },
    { assignment: IDS.complaint, user: 4, workflowstate: 'inreview' },
]);

// Attaches two files to the teacher's feedback on the spelling. This callback takes the site,
// because it has to read a stored row before it can name the place of the files.
defineFiles(site => {
    // The grade gets its id outside this list, so it has to be looked up. The search names only
    // the assignment, which is enough while the spelling has a single grade; with a second one,
    // first() might return the wrong student's. If no row is found, the id falls back to 0 and the
    // files are defined under that number instead of the build failing here.
    const { id } = site.rows(assignGrades).first({ assignment: IDS.spelling }) ?? { id: 0 };

    // The teacher's notes on the spelling, and what came with them.
    return [
        {
            ...getArea({ id: IDS.spelling }, ASSIGN_AREAS.ANNOTATED, id),
            filepath: '/',
            filename: 'Your text with notes.pdf',
            content: 'documents/plant-list.pdf',
            timemodified: daysAgo(3),
        },
        {
            ...getArea({ id: IDS.spelling }, ASSIGN_AREAS.FEEDBACK_FILES, id),
            filepath: '/',
            filename: 'Umlauts & <b>their</b> sounds.pdf',
            content: 'documents/field-kit.pdf',
            timemodified: daysAgo(3),
        },
    ];
});
