/*
 * Fills the demo site with nine workshops, in which people hand in texts and assess one another,
 * and with the work done in them. The first block adds the workshops, spread over five phases from
 * setup to closed; the second adds submissions and assessments that point to them by number. The
 * blocks meet in constants such as LETTERS, so an id has to be the same in both. In the second
 * block a submission is made before its assessments, because they need the id that it gets.
 */
import {
    AddonModWorkshopExampleMode,
    AddonModWorkshopOverallFeedbackMode,
    AddonModWorkshopPhase,
    AddonModWorkshopSubmissionType,
} from '../../../src/core/site-protocol/workshop';
import { daysAgo } from '../../kit/clock';
import {
    addWorkshopWork,
    type Workshop,
    type WorkshopAnswer,
    type WorkshopAspect,
    type WorkshopAssessment,
    workshops,
    type WorkshopSubmission,
} from '../activities/workshop';
import { COURSES, multilang } from '../courses';
import { AUDIENCE_IDS, STUDENT_ID, TEACHER_ID } from '../people';

const { PHASE_SETUP, PHASE_SUBMISSION, PHASE_ASSESSMENT, PHASE_EVALUATION, PHASE_CLOSED } = AddonModWorkshopPhase;
const { SUBMISSION_TYPE_AVAILABLE, SUBMISSION_TYPE_DISABLED, SUBMISSION_TYPE_REQUIRED } =
    AddonModWorkshopSubmissionType;
const { ENABLED_OPTIONAL, ENABLED_REQUIRED } = AddonModWorkshopOverallFeedbackMode;

const LETTERS = 3;
const COUNTS = 4;
const CHECKLISTS = 5;
const POEMS = 6;
const MAPS = 7;
const SOUNDS = 8;
const LECTURES = 9;

/**
 * Shared by the field book and the letters. An answer names a level by its place, counted from 1:
 * the levels 3 and 2 in the review of `ownLetter` are the last of each aspect, worth 4 and 3
 * points.
 */
const RUBRIC: WorkshopAspect[] = [
    {
        description: `<p>${multilang('Does it tell what was seen?', 'Steht da, was zu sehen war?')}</p>`,
        levels: [
            { grade: 0, definition: 'Nothing that could be checked.' },
            { grade: 2, definition: 'Some of it, with gaps.' },
            { grade: 4, definition: 'All of it: who, where and when.' },
        ],
    },
    {
        description: '<p>Is it a pleasure to read?</p>',
        levels: [
            { grade: 0, definition: 'Not yet.' },
            { grade: 3, definition: 'Yes, I would read on.' },
        ],
    },
];

/**
 * One aspect takes points up to `max`, the other a word of a scale, given as its place from 1. In
 * the first review of the map, grade 4 is four of five points and grade 3 is "Careful".
 */
const POINTS: WorkshopAspect[] = [
    { description: '<p>Are the numbers plausible?</p>', max: 5 },
    { description: '<p>How careful was the count?</p>', scale: ['Hasty', 'Fair', 'Careful'] },
];

const place = { course: COURSES.wetlands, section: 3 };
/**
 * Defaults of each workshop. A key written after the spread wins: the letters set their own
 * `feedbackmode`, and the poems turn `attachments` off. Put behind such a key, the spread would
 * undo it.
 */
const rules = {
    gradinggrade: 20,
    grade: 80,
    text: SUBMISSION_TYPE_REQUIRED,
    attachments: SUBMISSION_TYPE_AVAILABLE,
    feedbackmode: ENABLED_OPTIONAL,
};

workshops.add((): Workshop[] => [
    {
        ...{ id: 1, ...place, ...rules, phase: PHASE_SETUP },
        name: 'Posters for the open day',
        strategy: 'comments',
        aspects: [],
    },
    {
        ...{ id: 2, ...place, ...rules, phase: PHASE_SUBMISSION },
        name: 'A page of your field book',
        intro: '<p>Show us one morning in the marsh.</p>',
        instructauthors: '<p>Half a page is enough. Add a sketch or a photo if you like.</p>',
        strategy: 'rubric',
        aspects: RUBRIC,
    },
    {
        ...{ id: LETTERS, ...place, ...rules, phase: PHASE_ASSESSMENT, feedbackmode: ENABLED_REQUIRED },
        name: 'Letters from the marsh',
        instructreviewers: '<p>Begin with what you liked.</p>',
        strategy: 'rubric',
        aspects: RUBRIC,
        isAnonymous: true,
        files: [
            {
                ...{ filearea: 'submission_attachment', itemid: 2 },
                filename: 'the reeds #2.svg',
                content: Buffer.from(
                    '<svg xmlns="http://www.w3.org/2000/svg" width="160" height="80"><path d="M20 80V10M60 80V20M90 80V5" stroke="#4a7c3a" stroke-width="6"/></svg>',
                ),
            },
        ],
    },
    {
        ...{ id: COUNTS, ...place, ...rules, phase: PHASE_ASSESSMENT },
        name: 'Counting geese',
        strategy: 'accumulative',
        aspects: POINTS,
    },
    {
        ...{ id: CHECKLISTS, ...place, ...rules, phase: PHASE_ASSESSMENT },
        name: 'Checklists for a night walk',
        strategy: 'numerrors',
        aspects: [
            { description: '<p>A lamp for everybody</p>', words: ['Missing', 'There'] },
            { description: '<p>A way to call for help</p>', words: ['Missing', 'There'] },
        ],
    },
    {
        ...{ id: POEMS, ...place, ...rules, phase: PHASE_ASSESSMENT, attachments: SUBMISSION_TYPE_DISABLED },
        name: 'Poems about mud',
        strategy: 'comments',
        aspects: [{ description: '<p>What stayed with you?</p>' }],
        examplesmode: AddonModWorkshopExampleMode.EXAMPLES_VOLUNTARY,
    },
    {
        ...{ id: MAPS, ...place, ...rules, phase: PHASE_EVALUATION },
        name: 'Maps of the paths',
        strategy: 'accumulative',
        aspects: POINTS,
    },
    {
        ...{ id: SOUNDS, ...place, ...rules, phase: PHASE_CLOSED },
        name: 'Sounds of the evening',
        conclusion: '<p>Thank you all. Listen again in spring.</p>',
        strategy: 'accumulative',
        aspects: POINTS,
    },
    {
        ...{ id: LECTURES, course: COURSES.lectures, section: 1, ...rules, phase: PHASE_ASSESSMENT, groupmode: 2 },
        name: 'What the lectures left open',
        strategy: 'comments',
        aspects: [{ description: '<p>Is it a question?</p>' }],
    },
]);

addWorkshopWork(() => {
    const submissions: WorkshopSubmission[] = [];
    const assessments: WorkshopAssessment[] = [];
    // Ids follow the order of the calls, from 1, across all workshops. `more` is spread last, so
    // it can add fields or replace the usual ones. The id goes back to the caller, which passes it
    // to `review`.
    const submit = (workshop: number, user: number, title: string, content: string, more = {}): number => {
        const id = submissions.length + 1;
        submissions.push({ id, workshop, user, title, content, created: daysAgo(9), modified: daysAgo(8), ...more });

        return id;
    };
    // Without answers and feedback, the assessment has a reviewer but is still empty. That is how
    // the demo's student has letters, geese and a poem left to assess.
    const review = (submission: number, reviewer: number, answers: WorkshopAnswer[] = [], feedback = ''): void => {
        assessments.push({
            ...{ id: assessments.length + 1, submission, reviewer, weight: 1 },
            ...{ modified: daysAgo(3), answers, feedback },
        });
    };

    // The order counts here: `ownLetter` gets id 1, `reeds` 2 and `toad` 3. The picture in the
    // files of this workshop has `itemid: 2` and so belongs to `reeds`; a submission put before it
    // would give the picture to another letter.
    const ownLetter = submit(LETTERS, STUDENT_ID, 'Dear heron', '<p>You never answer, and yet I write.</p>');
    const reeds = submit(
        LETTERS,
        6,
        multilang('News from the reeds', 'Neues aus dem Schilf'),
        '<p>The wind has moved in. Also: 1 &lt; 2 {{7*7}}.</p>',
    );
    const toad = submit(LETTERS, 8, 'To the toad under the stairs', '<p>Please sing more quietly.</p>');
    review(reeds, STUDENT_ID);
    review(toad, STUDENT_ID);
    review(ownLetter, 6, [{ level: 3 }, { level: 2 }], '<p>I laughed.</p>');
    review(toad, 6);

    const geese = submit(COUNTS, 5, 'Geese at noon', '<p>412, and one that may have been a swan.</p>');
    review(geese, STUDENT_ID);
    const checklist = submit(CHECKLISTS, 9, 'Before we go', '<ul><li>Lamps: 12</li><li>Whistles: 2</li></ul>');
    // Here a grade is the place in `words`, counted from 0: 1 is "There" for the lamps, 0 is
    // "Missing" for the way to call for help.
    review(checklist, STUDENT_ID, [{ grade: 1, comment: '<p>Twelve, <em>yes</em>.</p>' }, { grade: 0 }]);
    const poem = submit(POEMS, 11, 'Mud', '<p>Mud.<br>Mud!<br>Mud?</p>');
    review(poem, STUDENT_ID);
    submit(POEMS, TEACHER_ID, 'An example', '<p>Roses are red, mud is brown.</p>', { isExample: true });

    const map = submit(MAPS, STUDENT_ID, 'The dry way round', '<p>Keep left at the willow.</p>');
    review(map, 5, [{ grade: 4 }, { grade: 3 }], '<p>I got home dry.</p>');
    review(map, 12, [{ grade: 2 }, { grade: 2 }], '<p>Which willow?</p>');

    const frogs = submit(SOUNDS, STUDENT_ID, 'Frogs, mostly', '<p>From 21:04 to 21:40.</p>', {
        feedback: '<p>A fine ear.</p>',
        gradeover: 70,
        gradeoverby: TEACHER_ID,
    });
    const bittern = submit(SOUNDS, 14, 'The bittern', '<p>Like somebody who blows over a bottle.</p>', {
        published: true,
    });
    review(frogs, 14, [{ grade: 5 }, { grade: 2 }], '<p>I heard them too.</p>');
    review(bittern, STUDENT_ID, [{ grade: 4, comment: '<p>Yes!</p>' }, { grade: 3 }], '<p>Now I want to hear it.</p>');

    // A ring: each person's question is assessed by the next one, and the last one's by the first.
    // With 25 people, index 24 leads to (24 + 1) % 25 = 0. Questions at odd indexes get an answer,
    // so finished and open assessments alternate. These people are also the members of the group
    // "First row".
    AUDIENCE_IDS.slice(0, 25).forEach((user, index, users) => {
        const id = submit(LECTURES, user, `Question ${index + 1}`, '<p>And then?</p>');
        review(id, users[(index + 1) % users.length], index % 2 ? [{ comment: '<p>Yes.</p>' }] : []);
    });

    return { submissions, assessments };
});
