/*
 * Feeds small pieces of lesson markup to AddonModLessonHelper and checks what a site would
 * receive. A question case goes the whole way: its markup becomes controls, values are typed over
 * them, and the form is turned back into fields. The second test reads the buttons of text pages,
 * with and without a container around them.
 */
import { FormGroup } from '@angular/forms';
import {
    LESSON_PAGE_ESSAY,
    LESSON_PAGE_MATCHING,
    LESSON_PAGE_MULTICHOICE,
    LESSON_PAGE_NUMERICAL,
    TYPE_QUESTION,
} from '@core/site-protocol/lesson';
import { Translate } from '@core/singletons/translate';
import { useApp } from '../../../../testing/unit/app';
import { AddonModLessonHelper } from './lesson-helper';
import type { LessonPageData } from './types';

describe('The pages that a site has made for browsers', () => {
    useApp();

    // As in many languages.
    beforeEach(() => Translate.setTranslation('en', { 'core.decsep': ',' }, true));

    // Only the first box is ticked, so the untouched form must send `answer[7]` and nothing for
    // `answer[8]`.
    const choices = `<label><input type="checkbox" name="answer[7]" value="1" checked>Fish</label>
        <label><input type="checkbox" name="answer[8]" value="1">Reeds</label>`;
    // No option has the `selected` attribute, so a pair that nobody touches is sent as an empty
    // string, like `response[4]` below.
    const pair = (id: number): string => `<div class="answeroption"><label>Otter</label><select name="response[${id}]">
        <option value="">Choose...</option><option value="Holt">Holt</option></select></div>`;

    // The columns are a name, the question type, the markup of the fields, what is typed, and what
    // must be sent besides `sesskey`. With a decimal comma, 1,5 has to leave as 1.5.
    test.each<[string, number, string, Record<string, unknown>, Record<string, unknown>]>([
        ['a number', LESSON_PAGE_NUMERICAL, '<input type="number" name="answer" value="3.5">', {}, { answer: '3.5' }],
        [
            'a typed number',
            LESSON_PAGE_NUMERICAL,
            '<input name="answer" type="text">',
            { answer: '1,5' },
            { answer: '1.5' },
        ],
        ['no number', LESSON_PAGE_NUMERICAL, '<input name="answer" type="text">', { answer: 'one' }, { answer: 'one' }],
        ['choices', LESSON_PAGE_MULTICHOICE, choices, {}, { 'answer[7]': true }],
        [
            'other choices',
            LESSON_PAGE_MULTICHOICE,
            choices,
            { 'answer[7]': false, 'answer[8]': true },
            { 'answer[8]': true },
        ],
        [
            'pairs',
            LESSON_PAGE_MATCHING,
            pair(4) + pair(5),
            { 'response[5]': 'Holt' },
            { 'response[4]': '', 'response[5]': 'Holt' },
        ],
        [
            'an essay',
            LESSON_PAGE_ESSAY,
            '<textarea name="answer[text]"></textarea>',
            { 'answer[text]': 'One\nTwo' },
            { 'answer[text]': '<p>One<br>Two</p>' },
        ],
    ])('get back %s in the form that they know', (_, qtype, fields, typed, sent) => {
        const page = { id: 1, title: '', type: TYPE_QUESTION, qtype, nextpageid: 0 };
        // `sesskey` stands outside `.fcontainer`: hidden fields must be found in the whole form.
        const pagecontent = `<form><input type="hidden" name="sesskey" value="k"><div class="fcontainer">${fields}</div></form>`;
        const form = new FormGroup({});
        const question = AddonModLessonHelper.getQuestionFromPageData(form, { page, pagecontent } as LessonPageData);
        // Only now, because the controls don't exist before the markup is read. Fields missing
        // from `typed` keep their value.
        form.patchValue(typed);

        expect(AddonModLessonHelper.prepareQuestionData(question, form.getRawValue())).toEqual({
            sesskey: 'k',
            ...sent,
        });
        // What is handed in when the time is up.
        expect(AddonModLessonHelper.hasEssayText(question, form.value)).toBe(qtype === LESSON_PAGE_ESSAY);
    });

    test('have buttons, also those of old lessons, and not the forms without one', () => {
        const form = (jump: number, button: string): string =>
            `<form><input type="hidden" name="jumpto" value="${jump}">${button}</form>`;
        const forms = [
            form(-1, '<input type="submit" value="On & on">'),
            form(5, '<button type="submit">To the <em>otter</em></button>'),
            form(6, ''),
        ].join('');
        // The lengths of the arrays must agree too, so the form without a button (6) would be
        // noticed.
        const buttons = [
            { content: 'On &amp; on', data: { jumpto: '-1' } },
            { content: 'To the <em>otter</em>', data: { jumpto: '5' } },
        ];

        // In the second markup, the form with 9 stands outside the container and must not count.
        for (const html of [
            forms,
            `${form(9, '<input type="submit">')}<div class="branchbuttoncontainer">${forms}</div>`,
        ]) {
            expect(AddonModLessonHelper.getPageButtonsFromHtml(html)).toMatchObject(buttons);
        }
    });
});
