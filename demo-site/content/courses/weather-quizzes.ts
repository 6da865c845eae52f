/*
 * Adds four quizzes to the weather course: a timed exam, one without a way back, a very long one
 * and one to answer offline. Three are written out and share one table of closing remarks. The
 * questions of the long one are computed when the module loads, by crossing ten days with six
 * clouds, so that sixty of them land on a single page.
 */
import { daysAgo } from '../../kit/clock';
import type { Question } from '../../kit/questions/types';
import { quizzes } from '../activities/quiz';
import { COURSES } from '../courses';

const course = COURSES.weather;

/**
 * The bounds are shares of the full grade, highest first: 0.8 means 80 points in the exam and 8 in
 * the quizzes that count to 10. The last begins at 0, so that a result without a single point gets
 * a remark too.
 */
const FEEDBACK = [
    { from: 0.8, text: '<p>You can plan other people’s picnics now.</p>' },
    { from: 0.5, text: '<p>Good. Take an umbrella all the same.</p>' },
    { from: 0, text: '<p>Read the pages of these weeks again, ideally outside.</p>' },
];

/** Names of clouds, and how high they hang. */
const CLOUDS = [
    ['Cirrus', 'high'],
    ['Cirrostratus', 'high'],
    ['Altocumulus', 'middle'],
    ['Altostratus', 'middle'],
    ['Stratus', 'low'],
    ['Stratocumulus', 'low'],
];

/**
 * These are the options of the multiple choice questions, in this order. Each height in CLOUDS has
 * to be spelled as it is here, or its question would have no right option.
 */
const HEIGHTS = ['low', 'middle', 'high'];

/** Sixty short questions, six for each of ten days. */
const SIXTY = Array.from({ length: 10 }, (_, day) =>
    CLOUDS.map(([cloud, height], index): Question => {
        // Days count from 0 in the code and from 1 in the text, so they read Day 1 to Day 10. Both
        // kinds of question begin with this sentence.
        const text = `<p>Day ${day + 1}: you see <strong>${cloud}</strong>.</p>`;

        // A remainder of 0 gives a question to type in, and 1 or 2 gives a choice. On the first
        // day the clouds 0 and 3 are typed, on the second 2 and 5, so the kinds wander through the
        // list. Six clouds in a row always hold two multiples of 3, which makes 20 typed answers
        // and 40 choices in all. Number turns the comparison into a fraction of 1 for the right
        // height and 0 for the others.
        return (index + day) % 3
            ? {
                  type: 'multichoice',
                  keepOrder: true,
                  text: `${text}<p>How high does it hang?</p>`,
                  options: HEIGHTS.map(name => ({ text: name, fraction: Number(name === height) })),
              }
            : {
                  type: 'shortanswer',
                  text: `${text}<p>High, middle or low?</p>`,
                  answers: [{ text: height }],
              };
    }),
).flat();

// The time limit is in seconds, 20 × 60 = 1200, and has to agree with the twenty minutes of the
// intro, just as the password has to be the word given there. The exam is completed by passing,
// which takes 50 of 100. “Follow the wind” has one question on each page, because sequential
// navigation goes page by page. “Sixty clouds” has a grade of 60, one point for each question. On
// the walk nobody can know the sky, so every option counts as right, and the stars accept an
// answer such as “from the north”.
quizzes.add(() => [
    {
        id: 12,
        course,
        section: 2,
        name: 'Exam: clouds and air',
        intro: '<p>Twenty minutes. The password is on the board in the hall: <em>cumulus</em>.</p>',
        showdescription: true,
        timeopen: daysAgo(3),
        timelimit: 20 * 60,
        password: 'cumulus',
        attempts: 2,
        autosaveperiod: 30,
        grade: 100,
        gradepass: 50,
        decimalpoints: 1,
        completion: { passgrade: true },
        review: { immediately: { rightanswer: false } },
        overallfeedback: FEEDBACK,
        pages: [
            [
                {
                    type: 'multichoice',
                    text: '<p>Why does a cloud not fall down?</p>',
                    options: [
                        { text: 'Its drops are so small that the rising air holds them', fraction: 1 },
                        { text: 'It is lighter than a bird' },
                        { text: 'It does, but slowly enough that nobody minds', fraction: 0.5 },
                    ],
                },
                {
                    type: 'shortanswer',
                    text: '<p>What is measured with a barometer?</p>',
                    answers: [{ text: '*pressure*' }],
                },
            ],
            [
                {
                    type: 'essay',
                    mark: 4,
                    text: '<p>Look out of the window. What will the weather do in the next three hours, and why?</p>',
                    minwordlimit: 5,
                    maxwordlimit: 200,
                },
            ],
            [{ type: 'truefalse', text: '<p>Warm air can hold more water than cold air.</p>', isTrue: true }],
        ],
    },
    {
        id: 13,
        course,
        section: 3,
        name: 'Follow the wind',
        intro: '<p>One question after the other, and no way back: the wind doesn’t turn round either.</p>',
        navmethod: 'sequential',
        grade: 10,
        attempts: 3,
        overallfeedback: FEEDBACK,
        pages: [
            [
                {
                    type: 'truefalse',
                    text: '<p>A west wind blows towards the west.</p>',
                    isTrue: false,
                    feedback: '<p>It comes from there.</p>',
                },
            ],
            [
                {
                    type: 'multichoice',
                    text: '<p>In the north, which way does the wind go around a low?</p>',
                    options: [{ text: 'Against the clock', fraction: 1 }, { text: 'With the clock' }],
                },
            ],
            [
                {
                    type: 'shortanswer',
                    text: '<p>What is the middle of a storm called, where it is calm? The _____.</p>',
                    answers: [{ text: 'eye' }],
                },
            ],
            [
                {
                    type: 'shortanswer',
                    text: '<p>What number is a hurricane on Beaufort’s scale?</p>',
                    answers: [{ text: '12' }],
                },
            ],
        ],
    },
    {
        id: 14,
        course,
        section: 4,
        name: 'Sixty clouds',
        intro: '<p>Ten days of looking up, all on one page.</p>',
        grade: 60,
        pages: [SIXTY],
    },
    {
        id: 15,
        course,
        section: 5,
        name: 'Weather on a walk',
        intro: '<p>Download it, go outside, and answer it there. No connection needed.</p>',
        allowofflineattempts: true,
        grade: 10,
        overallfeedback: FEEDBACK,
        pages: [
            [
                { type: 'description', text: '<p>Stand still for a minute before you begin.</p>' },
                {
                    type: 'multichoice',
                    text: '<p>How much of the sky is covered?</p>',
                    keepOrder: true,
                    options: [
                        { text: 'Nothing', fraction: 1 },
                        { text: 'Less than half', fraction: 1 },
                        { text: 'More than half', fraction: 1 },
                        { text: 'All of it', fraction: 1 },
                    ],
                },
            ],
            [
                {
                    type: 'shortanswer',
                    text: '<p>Wet a finger and hold it up. From where does the wind come?</p>',
                    answers: [{ text: '*north*' }, { text: '*south*' }, { text: '*west*' }, { text: '*east*' }],
                },
                {
                    type: 'essay',
                    text: '<p>What do you hear? A picture of the place may go with it.</p>',
                    attachments: 2,
                    attachmentsrequired: 0,
                },
            ],
            [{ type: 'truefalse', text: '<p>You are colder than when you left the house.</p>', isTrue: true }],
        ],
    },
]);
