/*
 * Adds one quiz to the piano course: three questions of different types on its first page, then an
 * essay with an attachment on a page of its own.
 */
import { quizzes } from '../activities/quiz';
import { COURSES } from '../courses';

// Each inner array of pages is one page. Placeholders count from 1, so [[1]] takes the first of
// words and {#1} the first of parts. A unit's factor turns what was typed into the first unit:
// half a second is 0.5 s, and 2 min would count as 120.
quizzes.add(() => [
    {
        id: 31,
        course: COURSES.piano,
        section: 1,
        name: 'Notes and rests',
        intro: '<p>Clap it first.</p>',
        preferredbehaviour: 'immediatefeedback',
        grade: 10,
        pages: [
            [
                {
                    type: 'numerical',
                    text: '<p>How long is a quaver, if a crotchet lasts a second?</p>',
                    answer: 0.5,
                    unitForm: 'select',
                    units: [{ name: 's' }, { name: 'min', factor: 60 }],
                },
                {
                    type: 'ddwtos',
                    text: '<p>[[1]] is soft and [[2]] is loud.</p>',
                    words: [{ text: 'piano' }, { text: 'forte' }],
                },
                {
                    type: 'multianswer',
                    text: '<p>The white key to the left of two black ones is {#1}.</p>',
                    parts: [
                        { kind: 'words', answers: [{ text: 'C' }, { text: 'do', feedback: 'So they say in Italy.' }] },
                    ],
                },
            ],
            [{ type: 'essay', text: '<p>Record your scale and send it.</p>', attachments: 1 }],
        ],
    },
]);
