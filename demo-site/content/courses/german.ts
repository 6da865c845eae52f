/*
 * Builds the German course around one table of lessons. The table gives the sections their names
 * and the pages their titles and texts, so both grow together when a lesson is added. A label, a
 * survey and an external tool are then placed into sections by number. HOMEWORK_SECTION is
 * exported for the assignments, which sit in the section after the last lesson.
 */
import { tools } from '../activities/lti';
import { surveys } from '../activities/survey';
import { labels } from '../activities/label';
import { pages } from '../activities/page';
import { COURSES, defineSections, multilang } from '../courses';

/** Every text in two languages, for the multi-language filter. */
const course = COURSES.german;

/**
 * Each row holds the English title, the German title, the English text and the German text, in
 * that order. The callbacks below take them apart by position, and as all four are strings, the
 * compiler would not notice a swap.
 */
const LESSONS: [string, string, string, string][] = [
    [
        'Saying hello',
        'Hallo sagen',
        'Until about eleven, people say “Guten Morgen”.',
        'Bis etwa elf Uhr sagt man „Guten Morgen“.',
    ],
    [
        'At the bakery',
        'In der Bäckerei',
        'Point and say “Das da, bitte”. It works.',
        'Man zeigt und sagt „Das da, bitte“. Es klappt.',
    ],
    [
        'Trains and buses',
        'Bahn und Bus',
        '“Gleis” is the platform. It may change.',
        '„Gleis“ ist der Bahnsteig. Er kann wechseln.',
    ],
];

// The position in this list is the section number: General is 0, the three lessons are 1 to 3 and
// Homework is 4. HOMEWORK_SECTION relies on Homework coming directly after the lessons.
defineSections(course, () => [
    { name: multilang('General', 'Allgemeines') },
    ...LESSONS.map(([english, german], index) => ({
        name: multilang(`Lesson ${index + 1}: ${english}`, `Lektion ${index + 1}: ${german}`),
    })),
    { name: multilang('Homework', 'Hausaufgaben') },
]);

/** The number of the last section. */
export const HOMEWORK_SECTION = LESSONS.length + 1;

labels.add(() => [
    {
        id: 21,
        course,
        section: 0,
        name: 'Willkommen',
        intro: `<p>${multilang('Welcome! Ten minutes a day beat two hours on Sunday.', 'Willkommen! Lieber jeden Tag zehn Minuten als sonntags zwei Stunden.')}</p>`,
    },
]);

// The page for a lesson goes into section index + 1, since section 0 is the general one. The ids
// run from 31 to 33. Without as const the compiler could widen 'manual' to string.
pages.add(() =>
    LESSONS.map(([english, german, englishText, germanText], index) => ({
        id: 31 + index,
        course,
        section: index + 1,
        name: multilang(english, german),
        completion: 'manual' as const,
        content: `<p>${multilang(englishText, germanText)}</p>`,
    })),
);

// The questions come in three shapes: statements that share one scale, a single choice with
// options only, and a bare text with neither.
surveys.add(() => [
    {
        id: 1,
        course,
        section: 0,
        name: multilang('How is it going?', 'Wie läuft es?'),
        intro: '<p>Two minutes. Your answers change the next lessons.</p>',
        questions: [
            {
                text: 'Our lessons',
                intro: 'In this course…',
                options: ['Almost never', 'Seldom', 'Sometimes', 'Often', 'Almost always'],
                statements: ['I learn what I need.', 'I say something aloud.', 'I have fun.'],
            },
            { text: 'How long does a lesson take you?', options: ['Ten minutes', 'Half an hour', 'Longer'] },
            { text: 'What would you like to talk about next?' },
        ],
        completion: { completionsubmit: 1 },
    },
]);

// The callback takes the site because the tool's address is built from site.url, which differs
// with where the site runs.
tools.add(site => [
    {
        id: 1,
        course,
        section: 1,
        name: multilang('Vocabulary trainer', 'Vokabeltrainer'),
        intro: '<p>Cards that come back until you know them.</p>',
        toolurl: `${site.url}/tool/index.php`,
    },
]);
