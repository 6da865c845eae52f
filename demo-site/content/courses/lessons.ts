/*
 * Defines five lessons and records how two people played the first one. A lesson is a list of
 * pages, and each answer says in its to where it leads: a page number counted from 1, or one of
 * the imported jump constants. Stored play data uses derived ids instead: page 2 of lesson 1 is
 * 1002, and its first answer is 10021. The order of pages and answers is therefore shared
 * knowledge between the lessons and the records at the end.
 */
import {
    LESSON_CLUSTERJUMP,
    LESSON_EOL,
    LESSON_NEXTPAGE,
    LESSON_OTHER_ANSWERS,
} from '../../../src/core/site-protocol/lesson';
import { daysAgo } from '../../kit/clock';
import { addPlayedLesson, type LessonPage, lessons } from '../activities/lesson';
import { COURSES, multilang } from '../courses';

/**
 * Page numbers in to are positions in this list: 8 is “The otter” and 1 is the bridge, so a page
 * inserted before them needs these numbers adjusted. The questions between cluster and
 * endofcluster use LESSON_CLUSTERJUMP for their right answers, while the closing page goes on with
 * LESSON_NEXTPAGE. An answer without to has no jump of its own. In the matching page the first two
 * answers are the replies for success and failure, and the pairs begin with the third. The
 * numerical answer '0.5:1' is a range, and 0.8 counts as correct in the record below.
 */
const RIVER: LessonPage[] = [
    {
        kind: 'content',
        title: 'At the bridge',
        contents:
            '<p>You stand on the old bridge at dawn. Something has left <strong>wet prints</strong> on the stones.</p>' +
            '<p><img src="@@PLUGINFILE@@/river.jpg" alt="The river in the morning light"></p>',
        answers: [
            { text: 'Follow the prints', to: 2 },
            { text: 'Sit down and <em>wait</em>', to: 8 },
        ],
    },
    {
        kind: 'multichoice',
        title: 'Whose prints?',
        contents: '<p>Five toes, a webbed foot. Whose prints are these?</p>',
        answers: [
            { text: 'An <em>otter</em>’s', response: 'Yes! And they are fresh.', to: LESSON_NEXTPAGE },
            { text: 'A heron’s', response: 'A heron has three toes in front. Look again.' },
            { text: 'A dog’s', response: 'No webs there. Look again.' },
        ],
    },
    {
        kind: 'numerical',
        title: 'How far?',
        contents: '<p>The prints are about how many metres apart when an otter runs?</p>',
        answers: [
            { text: '0.5:1', response: 'Well measured.', to: LESSON_NEXTPAGE },
            { text: LESSON_OTHER_ANSWERS, response: 'That would be a strange animal.', to: LESSON_NEXTPAGE },
        ],
    },
    { kind: 'cluster', title: 'In any order', answers: [{ text: '', to: LESSON_CLUSTERJUMP }] },
    {
        kind: 'truefalse',
        title: 'Sleep',
        contents: '<p>Otters sleep in the water.</p>',
        answers: [
            { text: 'False', response: 'River otters sleep on land.', to: LESSON_CLUSTERJUMP },
            { text: 'True', response: 'Only those of the sea do.' },
        ],
    },
    {
        kind: 'shortanswer',
        title: 'Home',
        contents: '<p>What is an otter’s home called?</p>',
        answers: [{ text: '*holt*', response: 'Right, a holt.', to: LESSON_CLUSTERJUMP }],
    },
    { kind: 'endofcluster', title: 'End of the order', answers: [{ text: '', to: LESSON_NEXTPAGE }] },
    {
        kind: 'content',
        title: 'The otter',
        contents: '<p>There it is. It looks at you, and dives.</p>',
        answers: [
            { text: 'Write it down', to: LESSON_NEXTPAGE },
            { text: 'Back to the bridge', to: 1 },
        ],
    },
    {
        kind: 'multichoice',
        title: 'What it eats',
        option: true,
        contents: '<p>What does it eat?</p>',
        answers: [{ text: 'Fish', to: LESSON_NEXTPAGE }, { text: 'Frogs', to: LESSON_NEXTPAGE }, { text: 'Reeds' }],
    },
    {
        kind: 'matching',
        title: 'Who lives where?',
        contents: '<p>Bring the animals home.</p>',
        answers: [
            { text: 'All at home!', to: LESSON_NEXTPAGE },
            { text: 'Somebody is lost.' },
            { text: 'Otter', response: 'Holt' },
            { text: 'Beaver', response: 'Lodge' },
            { text: 'Heron', response: 'Nest & reeds' },
        ],
    },
    {
        kind: 'essay',
        title: 'Your morning',
        contents: '<p>Describe your morning at the river in two sentences.</p>',
        answers: [{ text: '', to: LESSON_EOL }],
    },
];

/**
 * Makes a lesson of any length by alternating two kinds of page. Even indexes become content and
 * odd ones questions, so step 1 is to be read and step 2 to be answered; 300 steps contain 150
 * questions. As a const, unlike a hoisted function, it must be defined before lessons.add in case
 * the callback runs at once.
 */
const makeSteps = (length: number): LessonPage[] =>
    Array.from({ length }, (_, index) => ({
        kind: index % 2 ? 'truefalse' : 'content',
        title: `Step ${index + 1}`,
        contents: `<p>This is step ${index + 1} of the way.</p>`,
        answers:
            index % 2
                ? [{ text: 'True', to: LESSON_NEXTPAGE }, { text: 'False' }]
                : [{ text: 'On', to: LESSON_NEXTPAGE }],
    }));

// The river lesson's first page asks for river.jpg, so the name in files has to match, although
// the content comes from a picture with another name. The second lesson gives its answers a score
// of their own: the best ones add up to 3 + 5 = 8, while grade is 20. Its minquestions of 2 equals
// the number of its pages. Where option is true, the multichoice page has two answers that lead
// on, and the shortanswer page has a pattern as its first answer.
lessons.add(() => [
    {
        id: 1,
        course: COURSES.german,
        section: 1,
        name: multilang('The otter of the old bridge', 'Der Otter an der alten Brücke'),
        intro: '<p>A walk along the river. Each answer decides where you go.</p>',
        pages: RIVER,
        maxattempts: 3,
        modattempts: true,
        review: true,
        progressbar: true,
        displayleft: true,
        ongoing: true,
        grade: 100,
        completion: { completionendreached: 1 },
        groupmode: 1,
        files: [{ filearea: 'page_contents', filename: 'river.jpg', content: 'courses/wetlands.jpg' }],
        activitylink: '<a href="@@SITE@@/mod/quiz/view.php?id=17001">Go on with the quiz</a>',
    },
    {
        id: 2,
        course: COURSES.german,
        section: 1,
        name: 'The keeper’s test',
        intro: '<p>One minute. The keeper has told you the password.</p>',
        password: 'wading-boots-7',
        timelimit: 60,
        once: true,
        custom: true,
        minquestions: 2,
        ongoing: true,
        grade: 20,
        pages: [
            {
                kind: 'truefalse',
                title: 'The gate',
                contents: '<p>The gate must be shut at night.</p>',
                answers: [
                    { text: 'Yes', score: 3, to: LESSON_NEXTPAGE },
                    { text: 'No', score: 0, to: LESSON_NEXTPAGE },
                ],
            },
            {
                kind: 'shortanswer',
                title: 'The call',
                option: true,
                contents: '<p>Who calls “kee-wit”?</p>',
                answers: [
                    { text: '(a )?lapwing/i', score: 5, to: LESSON_NEXTPAGE },
                    { text: 'A bird', score: 1, to: LESSON_NEXTPAGE },
                    { text: LESSON_OTHER_ANSWERS, score: 0, to: LESSON_NEXTPAGE },
                ],
            },
        ],
    },
    {
        id: 3,
        course: COURSES.german,
        section: 1,
        name: 'Live from the hide',
        intro: '<p>Only with a connection.</p>',
        onlineonly: true,
        practice: true,
        feedback: true,
        files: [{ filearea: 'mediafile', filename: 'hide.jpg', content: 'courses/wetlands.jpg' }],
        pages: [
            { kind: 'content', title: 'Ready?', answers: [{ text: 'Yes', to: LESSON_NEXTPAGE }] },
            {
                kind: 'truefalse',
                title: 'The kingfisher',
                contents: '<p>It is there now.</p>',
                answers: [{ text: 'True', to: LESSON_NEXTPAGE }, { text: 'False' }],
            },
        ],
    },
    {
        id: 4,
        course: COURSES.lectures,
        section: 1,
        name: 'Three hundred steps',
        intro: '<p>Long, and worth it.</p>',
        progressbar: true,
        displayleft: true,
        grade: 100,
        pages: makeSteps(300),
    },
    {
        id: 5,
        course: COURSES.lectures,
        section: 1,
        name: 'Ten steps',
        progressbar: true,
        displayleft: true,
        grade: 100,
        pages: makeSteps(10),
    },
]);

/** Aiko, and Jonas, who was in a hurry. */
[6, 9].forEach((user, index) =>
    addPlayedLesson(() => {
        // All times of a record are counted from this one, in the order view, answers, end. User 6
        // began one day ago and user 9 two days ago.
        const start = daysAgo(index + 1);
        // The fields that each row of the record needs. Both people are on their first try, as
        // retry counts from 0.
        const own = { lesson: 1, user, retry: 0 };
        // The three attempts share the time start + 60, so only their order in the list shows that
        // the wrong answer came before the right one.
        const answer = { ...own, timeseen: start + 60 };

        // The parts have to tell one story. The view leads from page 1001 to 1002, as the first
        // answer on the bridge does with to: 2. Each answerid must belong to its page, and
        // useranswer repeats the text of that answer, markup included, or the number that was
        // typed. The grade is written out, not computed: two of three attempts are correct, which
        // makes 66.66667, so a change to the attempts needs a new grade. The timer ends after 400
        // for user 6 and after 200 for user 9.
        return {
            views: [{ ...own, page: 1001, nextpageid: 1002, timeseen: start + 10 }],
            attempts: [
                { ...answer, page: 1002, answerid: 10022, correct: false, useranswer: 'A heron’s' },
                { ...answer, page: 1002, answerid: 10021, correct: true, useranswer: 'An <em>otter</em>’s' },
                { ...answer, page: 1003, answerid: 10031, correct: true, useranswer: '0.8' },
            ],
            timer: { ...own, starttime: start, lessontime: start + 400 - 200 * index, completed: true },
            grade: { ...own, grade: 66.66667, completed: start + 400 },
        };
    }),
);
