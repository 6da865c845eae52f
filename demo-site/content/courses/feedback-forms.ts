/*
 * Defines four feedback forms and the responses to two of them. A form is a flat list of items in
 * which page breaks are items too, and a response maps item ids to answers stored as strings.
 * These ids follow from the form and the position of the item: form 1, item 2 is 1002, and form 4,
 * item 3 is 4003. Responses therefore depend on the order of the items, and the two have to be
 * changed together.
 */
import { FEEDBACK_INFO_MODES } from '../../../src/core/site-protocol/feedback';
import { daysAgo, daysAhead } from '../../kit/clock';
import { addFeedbackResponses, type FeedbackItem, feedbacks } from '../activities/feedback';
import { COURSES, multilang } from '../courses';
import { AUDIENCE_IDS } from '../people';

/**
 * Labels and page breaks count as positions, so the question about being there is item 2, and
 * depends.on: 2 points to it. Its value is the text of the option, while a response stores the
 * option's number: Yes here, '1' there. Moving an item before it breaks the conditions as well as
 * the ids in the responses.
 */
const FIELD_DAY: FeedbackItem[] = [
    {
        typ: 'label',
        presentation: '<h3>The day</h3><p>Two minutes. <em>Be honest</em>: we plan the next one with this.</p>',
    },
    {
        typ: 'multichoice',
        name: 'Were you there?',
        presentation: 'r>>>>>Yes|No<<<<<1',
        options: 'h',
        required: true,
    },
    { typ: 'pagebreak' },
    {
        typ: 'multichoicerated',
        name: multilang('How was the weather?', 'Wie war das Wetter?'),
        presentation: 'd>>>>>0####Awful|1####Wet, but fine|2####Perfect for frogs',
        depends: { on: 2, value: 'Yes' },
    },
    {
        typ: 'multichoice',
        name: 'What did you see?',
        presentation: 'c>>>>>Frogs|Herons|Dragonflies|Only mud<<<<<1',
        depends: { on: 2, value: 'Yes' },
    },
    {
        typ: 'numeric',
        name: 'How many kilometres did you walk?',
        presentation: '0|40',
        depends: { on: 2, value: 'Yes' },
    },
    { typ: 'textarea', name: 'What kept you at home?', presentation: '30|5', depends: { on: 2, value: 'No' } },
    { typ: 'pagebreak' },
    { typ: 'textfield', name: 'One word for the day', presentation: '30|40', required: true },
    { typ: 'info', name: 'Course', presentation: String(FEEDBACK_INFO_MODES.COURSE), otherdata: 'Wetland Ecology' },
    { typ: 'info', name: 'Answered on', presentation: String(FEEDBACK_INFO_MODES.RESPONSE_TIME) },
];

// Form 3 builds its items page by page: a break comes before each page but the first, and flat()
// joins the ten lists into one of 100 questions and 9 breaks. On page 3, index 4 gives 3 * 10 + 4
// + 1 = 35 as the question's number. Its position in the list is 38, because three breaks stand
// before it.
feedbacks.add(() => [
    {
        id: 1,
        course: COURSES.wetlands,
        section: 3,
        name: 'How was the field day?',
        intro: '<p>Three short pages. Your name stands beside your answers.</p>',
        items: FIELD_DAY,
        multiple: true,
        publishstats: true,
        pageaftersubmit: '<p>Thank you! The next field day is in <strong>May</strong>.</p>',
        groupmode: 1,
        completion: { completionsubmit: 1 },
    },
    {
        id: 2,
        course: COURSES.wetlands,
        section: 3,
        name: 'Tell us what you really think',
        intro: '<p>Nobody learns who has written what.</p>',
        items: [
            { typ: 'textarea', name: 'What should we stop doing?', presentation: '30|5' },
            { typ: 'numeric', name: 'Hours you work for this course in a week', presentation: '0|' },
        ],
        anonymous: true,
        timeopen: daysAgo(3),
        timeclose: daysAhead(11),
    },
    {
        id: 3,
        course: COURSES.lectures,
        section: 1,
        name: 'The evaluation of the faculty',
        intro: '<p>A hundred questions on ten pages.</p>',
        items: Array.from({ length: 10 }, (_, page) => [
            ...(page ? [{ typ: 'pagebreak' }] : []),
            ...Array.from({ length: 10 }, (_, index) => ({
                typ: 'multichoice',
                name: `${page * 10 + index + 1}. I learned something from lecture ${page * 10 + index + 1}.`,
                presentation: 'r>>>>>Not at all|A little|A lot<<<<<1',
            })),
        ]).flat(),
        multiple: true,
    },
    {
        id: 4,
        course: COURSES.lectures,
        section: 1,
        name: 'The food in the canteen',
        intro: '<p>Asked every month.</p>',
        items: [
            { typ: 'multichoice', name: 'How was lunch?', presentation: 'r>>>>>Good|Edible|I bring my own<<<<<1' },
            { typ: 'numeric', name: 'How many minutes did you wait?', presentation: '0|90' },
            { typ: 'textfield', name: 'What do you miss?', presentation: '30|80' },
        ],
        multiple: true,
    },
]);

// Each of the three people answered Yes in 1002, so 1007, which depends on No, has no value. Where
// several options are ticked, their numbers are joined with a bar: '1|2' means Frogs and Herons.
// The lists of answers hold exactly three values, so a fourth user would get undefined for 1005
// and 1009. The page is 2 because pages count from 0 and the form has three.
addFeedbackResponses(() =>
    [4, 6, 9].map((user, index) => ({
        id: index + 1,
        feedback: 1,
        user,
        isFinished: true,
        timemodified: daysAgo(index + 1),
        page: 2,
        values: {
            1002: '1',
            1004: String((index % 3) + 1),
            1005: ['1|2', '2', '1|3|4'][index],
            1006: String(4 + index),
            1009: ['Muddy', 'a < b & c', 'Wonderful'][index],
            1010: 'Wetland Ecology',
            1011: String(daysAgo(index + 1)),
        },
    })),
);

// Ids start at 1000 to stay clear of the three responses above. The last twenty people of
// AUDIENCE_IDS are never picked, which needs a list longer than twenty, since a remainder by zero
// gives NaN and no user. When the index passes the end of the rest, the same people answer again,
// which fits multiple: true on form 4. Minutes run from 0 to 39, within the 0|90 of the item.
addFeedbackResponses(() =>
    Array.from({ length: 1000 }, (_, index) => ({
        id: 1000 + index,
        feedback: 4,
        user: AUDIENCE_IDS[index % (AUDIENCE_IDS.length - 20)],
        isFinished: true,
        timemodified: daysAgo(1 + (index % 90)),
        page: 0,
        values: {
            4001: String((index % 3) + 1),
            4002: String((index * 7) % 40),
            4003: ['Soup', 'Fruit', 'Silence', 'Something warm'][index % 4],
        },
    })),
);
