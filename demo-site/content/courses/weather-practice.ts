/*
 * Builds the practice quizzes of the weather course from five lists of questions. Four lists
 * become the four pages of one large quiz; three questions of the first list serve again in the
 * quiz about certainty, and the list with hints serves two quizzes that treat wrong answers
 * differently. The lists are shared and not copied, so an edit to a question shows in each quiz
 * that uses it. The drawing of the sky belongs to the questions about dragging, whose coordinates
 * are measured on it.
 */
import type { Question } from '../../kit/questions/types';
import { quizzes } from '../activities/quiz';
import { COURSES, multilang } from '../courses';

/** Quizzes to play with: one with every type of question, and one for each way to react to answers. */
const course = COURSES.weather;

/** A hill by the sea, 600 × 360, with a sun, a cloud and some rain. */
const SKY = Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="360" viewBox="0 0 600 360">
<rect width="600" height="360" fill="#cfe8f7"/>
<circle cx="90" cy="80" r="42" fill="#f6c445"/>
<path d="M300 300 L430 120 L560 300 Z" fill="#7c9a6d"/>
<rect y="290" width="600" height="70" fill="#3f7ea6"/>
<g fill="#fff"><ellipse cx="430" cy="80" rx="80" ry="30"/><ellipse cx="390" cy="66" rx="38" ry="28"/><ellipse cx="460" cy="60" rx="44" ry="32"/></g>
<g stroke="#3f7ea6" stroke-width="4"><path d="M390 120l-8 26M430 122l-8 26M470 120l-8 26"/></g>
</svg>`,
);

/**
 * Both questions with a picture ask for this filename, and the first quiz stores SKY under the
 * same one. Taking it from here in all three places keeps them in step.
 */
const BACKGROUND = {
    filename: 'sky.svg',
    alt: 'A sun on the left, a cloud with rain over a hill on the right, the sea below',
};

/**
 * The order matters: the quiz about certainty takes the entries 1 to 3, so a question put in
 * before them changes that quiz. An option without a fraction is wrong, but an answer without one
 * is fully right, as “rime” is. With two right options at 0.5 and two wrong ones at -0.5, ticking
 * everything comes to 0. The last pair of the match has no text, which makes “Patience” an answer
 * that belongs to nothing.
 */
const WORDS: Question[] = [
    {
        type: 'description',
        text: `<h4>${multilang('Words', 'Wörter')}</h4><p>Every kind of question that there is. Check each one as you go.</p>`,
    },
    {
        type: 'truefalse',
        text: '<p>Thunder is the sound of lightning.</p>',
        isTrue: true,
        generalfeedback: '<p>The air around the flash expands faster than sound.</p>',
    },
    {
        type: 'multichoice',
        text: '<p>Which of these is frozen when it leaves the cloud?</p>',
        options: [
            { text: 'Hail', fraction: 1, feedback: 'Layer by layer, like an onion.' },
            { text: 'Drizzle', feedback: 'Only small.' },
            { text: 'Dew', feedback: 'It never was in a cloud.' },
        ],
    },
    {
        type: 'multichoice',
        multiple: true,
        text: '<p>What makes wind stronger? Two answers are right.</p>',
        options: [
            { text: 'A big difference in pressure', fraction: 0.5 },
            { text: 'Open water', fraction: 0.5 },
            { text: 'A thick forest', fraction: -0.5 },
            { text: 'Monday &amp; Tuesday', fraction: -0.5 },
        ],
    },
    {
        type: 'shortanswer',
        text: '<p>Frozen fog on the branches is called _____.</p>',
        answers: [{ text: 'rime' }, { text: 'frost', fraction: 0.5, feedback: 'Nearly: frost comes without the fog.' }],
    },
    {
        type: 'match',
        text: '<p>What do they measure?</p>',
        pairs: [
            { text: '<p>Barometer</p>', answer: 'Pressure' },
            { text: '<p>Hygrometer</p>', answer: 'Humidity' },
            { text: '<p>Anemometer</p>', answer: 'Wind' },
            { answer: 'Patience' },
        ],
    },
    {
        type: 'randomsamatch',
        text: '<p>Put the answers to earlier questions where they belong.</p>',
        pairs: [
            { text: '<p>Frozen fog</p>', answer: 'rime' },
            { text: '<p>The calm middle of a storm</p>', answer: 'eye' },
        ],
    },
];

/**
 * In the first question a factor turns the typed unit into km: 2000 m × 0.001 = 2, the same as 2
 * km. Where there are sets, the names in braces have to be keys of each set, and the functions
 * take the same keys. The braces have no dollar sign, so the template string leaves them as they
 * are.
 */
const NUMBERS: Question[] = [
    {
        type: 'numerical',
        text: '<p>The flash was six seconds ago. How far away is the storm?</p>',
        answer: 2,
        tolerance: 0.1,
        unitForm: 'select',
        units: [{ name: 'km' }, { name: 'm', factor: 0.001 }],
    },
    {
        type: 'calculated',
        text: `<p>It is {bottom} °C in the valley, and every 100 m up cost 0.65 °C. How cold is it {height} m higher?</p>
<span class="filter_mathjaxloader_equation"><script type="math/tex; mode=display">t = {bottom} - 0.0065 \\cdot {height}</script></span>`,
        sets: [
            { bottom: 20, height: 1000 },
            { bottom: 15, height: 2000 },
        ],
        // 0.65 °C for 100 m is 0.0065 °C for one. The first set gives 20 - 6.5 = 13.5, the second
        // 15 - 13 = 2.
        formula: ({ bottom, height }) => bottom - 0.0065 * height,
        tolerance: 0.1,
        unitForm: 'radio',
        units: [{ name: '°C' }, { name: 'K' }],
    },
    {
        type: 'calculatedsimple',
        text: '<p>{mm} mm of rain fall on a roof of {area} m². How many litres run into the barrel?</p>',
        sets: [
            { mm: 5, area: 40 },
            { mm: 12, area: 30 },
        ],
        // A millimetre of rain on a square metre is a litre, so nothing needs converting: 5 × 40 =
        // 200 and 12 × 30 = 360.
        formula: ({ mm, area }) => mm * area,
    },
    {
        type: 'calculatedmulti',
        text: '<p>The wind blows at {speed} km/h. What is that in metres a second?</p>',
        sets: [{ speed: 36 }, { speed: 72 }],
        // There are 3.6 km/h to a metre a second, so 36 gives 10 m/s and 72 gives 20 m/s. The
        // second choice multiplies where it should divide. Nothing is rounded: a speed of 50 would
        // print 13.88… with all its digits, so choose speeds that divide well.
        choices: ({ speed }) => [
            { text: `${speed / 3.6} m/s`, fraction: 1 },
            { text: `${speed * 3.6} m/s` },
            { text: `${speed / 10 + 1} m/s` },
        ],
    },
];

/**
 * The number in a gap is that of its right word, not of the gap: the second gap says [[3]] because
 * “rises” is the third word. Groups keep the verbs apart from the adjectives. In the next question
 * {#1} to {#4} follow the order of parts, so moving a part means renumbering the text. The stars
 * let “water vapour” pass for “vapour”.
 */
const TEXTS: Question[] = [
    {
        type: 'gapselect',
        text: '<p>Warm air is [[1]] than cold air, so it [[3]].</p>',
        words: [{ text: 'lighter' }, { text: 'heavier' }, { text: 'rises', group: 2 }, { text: 'sinks', group: 2 }],
    },
    {
        type: 'multianswer',
        text: `<p>Water boils at {#1} °C at the sea. On a mountain it boils {#2}.</p>
<p>The gas that it turns into is called {#3}.</p><p>Can you see it?</p>{#4}`,
        parts: [
            { kind: 'number', answer: 100, tolerance: 0.5 },
            {
                kind: 'list',
                options: [
                    { text: 'earlier', fraction: 1 },
                    { text: 'later', feedback: 'There is less air to push back.' },
                ],
            },
            {
                kind: 'words',
                answers: [{ text: '*vapour*' }, { text: 'steam', fraction: 0.5, feedback: 'In the kitchen.' }],
            },
            {
                kind: 'radios',
                options: [
                    { text: 'Yes', feedback: 'What you see are drops.' },
                    { text: 'No', fraction: 1 },
                ],
            },
        ],
    },
    {
        type: 'essay',
        text: '<p>Describe the best rain of your life.</p>',
        attachments: 3,
        maxwordlimit: 120,
        mark: 2,
    },
    { type: 'essay', responseformat: 'plain', text: '<p>And the worst, in a few plain words.</p>' },
];

/**
 * Items and choices count from 1, and positions are pixels of the 600 × 360 drawing, from its top
 * left corner. “Snow” is item 4 and has no place, so it is left over. “Wet” has two copies for its
 * two zones: the polygon around the rain, and the rectangle that covers the sea exactly, from y
 * 290 to 360. The circle for “warm” shares the centre of the sun and reaches 18 pixels beyond its
 * edge. Whoever moves something in SKY has to move these too.
 */
const DRAGGING: Question[] = [
    {
        type: 'ddwtos',
        text: '<p>Air moves from [[1]] pressure to [[2]] pressure. We call it [[3]].</p>',
        words: [{ text: 'high' }, { text: 'low' }, { text: 'wind', group: 2 }, { text: 'weather', group: 2 }],
    },
    {
        type: 'ddimageortext',
        text: '<p>Put the names where they belong.</p>',
        background: BACKGROUND,
        items: [{ content: 'sun' }, { content: 'cloud' }, { content: 'sea' }, { content: 'snow' }],
        places: [
            { x: 30, y: 140, width: 130, height: 60, label: 'Under the sun', item: 1 },
            { x: 365, y: 35, width: 130, height: 60, label: 'On the cloud', item: 2 },
            { x: 130, y: 295, width: 130, height: 60, label: 'On the water', item: 3 },
        ],
    },
    {
        type: 'ddmarker',
        text: '<p>Where will you get wet, and where is it warmest?</p>',
        background: BACKGROUND,
        markers: [{ text: 'wet', copies: 2 }, { text: 'warm' }],
        zones: [
            {
                choice: 1,
                shape: 'polygon',
                points: [
                    [360, 110],
                    [500, 110],
                    [500, 240],
                    [360, 240],
                ],
            },
            { choice: 1, shape: 'rectangle', x: 0, y: 290, width: 600, height: 70 },
            { choice: 2, shape: 'circle', x: 90, y: 80, radius: 60 },
        ],
    },
];

/**
 * Hints stand in the order in which they are to be given, the vaguer one first. The two questions
 * have different numbers of them, two and one.
 */
const HINTED: Question[] = [
    {
        type: 'shortanswer',
        text: '<p>Which cloud is the one that children draw?</p>',
        answers: [{ text: 'cumulus' }],
        hints: ['<p>It is Latin for a heap.</p>', '<p>It begins with “cu”.</p>'],
    },
    {
        type: 'multichoice',
        text: '<p>In which season is the sun nearest to the earth?</p>',
        options: [
            { text: 'In the northern winter', fraction: 1 },
            { text: 'In the northern summer' },
            { text: 'Always the same' },
        ],
        hints: ['<p>It is the tilt that warms us, not the distance.</p>'],
    },
];

// The ids 12 to 15 and the sections 2 to 5 are left free, because the other weather quizzes use
// them. Only the first quiz contains DRAGGING, so only that one carries the picture. “Try again”
// spreads the second question into a new object before it adds needsPrevious; set on the shared
// object, the flag would also lock that question in “As often as you like”.
quizzes.add(() => [
    {
        id: 11,
        course,
        section: 1,
        name: 'Practice: every kind of question',
        intro: '<p>Check each answer as soon as you have it. Nothing counts here.</p>',
        preferredbehaviour: 'immediatefeedback',
        canredoquestions: true,
        pages: [WORDS, NUMBERS, TEXTS, DRAGGING],
        files: [{ filearea: 'questiontext', filename: BACKGROUND.filename, content: SKY }],
    },
    {
        id: 16,
        course,
        section: 6,
        name: 'How sure are you?',
        intro: '<p>Being wrong costs more if you were sure.</p>',
        preferredbehaviour: 'deferredcbm',
        grade: 10,
        allowofflineattempts: true,
        pages: [WORDS.slice(1, 4)],
    },
    {
        id: 17,
        course,
        section: 7,
        name: 'Try again',
        intro: '<p>Each wrong answer earns you a hint. The second question waits for the first.</p>',
        preferredbehaviour: 'interactive',
        grade: 10,
        pages: [[HINTED[0], { ...HINTED[1], needsPrevious: true }]],
    },
    {
        id: 18,
        course,
        section: 8,
        name: 'As often as you like',
        intro: '<p>Every wrong try costs a third of the mark.</p>',
        preferredbehaviour: 'adaptive',
        grade: 10,
        pages: [HINTED],
    },
]);
