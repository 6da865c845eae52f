/*
 * Provides two glossaries: a small one with three handwritten entries and a large one with 5000
 * generated ones. The glossaries are registered first with their categories and files, and the
 * entries then refer to them by glossary id. Entries name their categories by number, counted from
 * 1 in the glossary's list.
 */
import { daysAgo, hoursAgo } from '../../kit/clock';
import { addGlossaryEntries, glossaries } from '../activities/glossary';
import { COURSES, multilang } from '../courses';
import { AUDIENCE_IDS, STUDENT_ID, TEACHER_ID } from '../people';

const WETLANDS = 1;
const WORDS = 2;

glossaries.add(() => [
    {
        id: WETLANDS,
        course: COURSES.wetlands,
        section: 1,
        name: 'Words of the marsh',
        intro: '<p>Look things up here, and add what you learn.</p>',
        categories: ['Plants', multilang('Animals', 'Tiere'), 'Water'],
        displayformat: 'encyclopedia',
        allowcomments: true,
        usedynalink: true,
        rated: 5,
        files: [
            { filearea: 'attachment', itemid: 1, filename: 'heron #1.svg', content: drawSign('Heron') },
            { filearea: 'entry', itemid: 1, filename: 'print.svg', content: drawSign('Print') },
        ],
    },
    {
        id: WORDS,
        course: COURSES.lectures,
        section: 1,
        name: 'All the words of the lectures',
        browsemodes: ['letter', 'date'],
        needsApproval: true,
    },
]);

// Category 2 is Animals, and [1, 3] means Plants and Water, so reordering the categories would
// refile the entries. For the generated words, the string has 23 letters, without Q, X and Y, to
// match the remainder by 23. Index 0 gives “Aeron 1” and index 1 “Bolon 2”; the number at the end
// keeps each concept unique. Higher indexes are older by an hour each, so the last word dates from
// 5000 hours ago.
addGlossaryEntries(() => [
    {
        glossary: WETLANDS,
        user: TEACHER_ID,
        concept: 'Heron',
        definition:
            '<p>A tall bird that stands still until a fish forgets it. <img src="@@PLUGINFILE@@/print.svg" alt="Its footprint"></p>',
        created: daysAgo(20),
        modified: daysAgo(2),
        categories: [2],
        aliases: ['Fish thief'],
        tags: ['birds'],
        usedynalink: true,
    },
    {
        glossary: WETLANDS,
        user: 4,
        concept: multilang('Reed', 'Schilf'),
        definition: `<p>${multilang('A grass that grows taller than you.', 'Ein Gras, das größer wird als du.')}</p>`,
        created: daysAgo(12),
        modified: daysAgo(12),
        categories: [1, 3],
    },
    {
        glossary: WETLANDS,
        user: STUDENT_ID,
        concept: 'C++ {{7*7}} <em>bog</em>',
        definition: '<p>Peat, water &amp; patience: 1 &lt; 2.</p>',
        created: daysAgo(5),
        modified: daysAgo(5),
        categories: [3],
    },
    ...Array.from({ length: 5000 }, (_, index) => ({
        glossary: WORDS,
        user: AUDIENCE_IDS[index % AUDIENCE_IDS.length],
        concept: `${'ABCDEFGHIJKLMNOPRSTUVWZ'[index % 23]}${['er', 'ol', 'in', 'at'][index % 4]}on ${index + 1}`,
        definition: `<p>What lecture ${(index % 100) + 1} says about it.</p>`,
        created: hoursAgo(index + 1),
        modified: hoursAgo(index + 1),
    })),
]);

/**
 * The title is placed into the SVG as it stands, so it has to be plain text without < or &.
 */
function drawSign(title: string): Buffer {
    return Buffer.from(
        `<svg xmlns="http://www.w3.org/2000/svg" width="160" height="80"><text x="16" y="48">${title}</text></svg>`,
    );
}
