import { type ComponentRef, NgZone, type Type } from '@angular/core';
import type { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { QuestionAnswersMap, ShownQuestion } from '@core/features/question/services/types';
import { CoreQuestion } from '@core/features/question/services/question';
import { useAccounts } from '../../testing/unit/account';
import { render } from '../../testing/unit/render';
import { AddonQtypeCalculatedHandler } from './calculated/services/handlers/calculated';
import { AddonQtypeCalculatedMultiHandler } from './calculatedmulti/services/handlers/calculatedmulti';
import { AddonQtypeCalculatedSimpleHandler } from './calculatedsimple/services/handlers/calculatedsimple';
import { AddonQtypeDdImageOrTextHandler } from './ddimageortext/services/handlers/ddimageortext';
import { AddonQtypeDdMarkerHandler } from './ddmarker/services/handlers/ddmarker';
import { AddonQtypeDdwtosHandler } from './ddwtos/services/handlers/ddwtos';
import { AddonQtypeDescriptionHandler } from './description/services/handlers/description';
import { AddonQtypeGapSelectHandler } from './gapselect/services/handlers/gapselect';
import { AddonQtypeMatchHandler } from './match/services/handlers/match';
import { AddonQtypeMultiAnswerHandler } from './multianswer/services/handlers/multianswer';
import { AddonQtypeMultichoiceHandler } from './multichoice/services/handlers/multichoice';
import { AddonQtypeNumericalHandler } from './numerical/services/handlers/numerical';
import { AddonQtypeRandomSaMatchHandler } from './randomsamatch/services/handlers/randomsamatch';
import { AddonQtypeShortAnswerHandler } from './shortanswer/services/handlers/shortanswer';
import { AddonQtypeTrueFalseHandler } from './truefalse/services/handlers/truefalse';

const { app, signIn } = useAccounts();

beforeAll(async () => {
    [
        ...[AddonQtypeCalculatedHandler, AddonQtypeCalculatedMultiHandler, AddonQtypeCalculatedSimpleHandler],
        ...[AddonQtypeDdImageOrTextHandler, AddonQtypeDdMarkerHandler, AddonQtypeDdwtosHandler],
        ...[AddonQtypeDescriptionHandler, AddonQtypeGapSelectHandler, AddonQtypeMatchHandler],
        ...[AddonQtypeMultiAnswerHandler, AddonQtypeMultichoiceHandler, AddonQtypeNumericalHandler],
        ...[AddonQtypeRandomSaMatchHandler, AddonQtypeShortAnswerHandler, AddonQtypeTrueFalseHandler],
    ].forEach(({ instance }) => CoreQuestionDelegate.registerHandler(instance));
    await signIn();
    await CoreQuestionDelegate.updateHandlers();
});

const createQuestion = (type: string, html: string, more: Partial<ShownQuestion> = {}): ShownQuestion => ({
    slot: 1,
    page: 0,
    type,
    html: `<div class="formulation"><input type="hidden" name="q1:1_:sequencecheck" value="1">${html}</div>`,
    ...more,
});
const field = (name: string, value = '', more = ''): string =>
    `<input type="text" name="q1:1_${name}" id="q1:1_${name}" value="${value}" ${more}>`;
const list = (name: string, selected = ''): string =>
    `<select name="q1:1_${name}" id="q1:1_${name}"><option value="0">Choose…</option>${['1', '2']
        .map(value => `<option value="${value}" ${value === selected ? 'selected' : ''}>Answer ${value}</option>`)
        .join('')}</select>`;
const choice = (type: string, name: string, value: string, more = ''): string =>
    `<div class="r0"><input type="${type}" name="q1:1_${name}" id="${name}${value}" value="${value}" ${more}>
    <label for="${name}${value}">Answer ${value}</label></div>`;
const hidden = (name: string, value = ''): string =>
    `<input type="hidden" name="q1:1_${name}" value="${value}" data-${name.startsWith('p') ? 'place' : 'choice'}="1">`;

const TEXT = '<div class="qtext"><p>How many herons?</p></div>';
const DRAGS = '<div class="drags"><span class="drag" data-choice="1" data-group="1">one</span></div>';
const places = [{ place: 1, group: 1, x: 0, y: 0, width: 20, height: 10 }];

/** For each type its HTML, and the answers that its form holds as it is shown. */
const TYPES: [type: string, html: string, answers: QuestionAnswersMap, more?: Partial<ShownQuestion>][] = [
    ['description', `${TEXT}<input type="hidden" name="q1:1_-seen" value="1">`, { '-seen': '1' }],
    ['shortanswer', TEXT + field('answer', 'two &quot;or&quot; three'), { answer: 'two "or" three' }],
    ['shortanswer', `<div class="qtext">There are ${field('answer', '3')} of them.</div>`, { answer: '3' }],
    ['numerical', TEXT + field('answer', '3') + list('unit', '2'), { answer: '3', unit: '2' }],
    [
        'calculated',
        `${TEXT}${choice('radio', 'unit', '0')}${choice('radio', 'unit', '1', 'checked')}${field('answer')}`,
        { answer: '', unit: '1' },
    ],
    [
        'multichoice',
        `${TEXT}<div class="answer">${choice('radio', 'answer', '0')}${choice('radio', 'answer', '1')}</div>`,
        {},
    ],
    [
        'truefalse',
        `${TEXT}<div class="answer">${choice('radio', 'answer', '1')}${choice('radio', 'answer', '0', 'checked')}</div>`,
        { answer: '0' },
    ],
    [
        'calculatedmulti',
        `${TEXT}<div class="answer">${choice('checkbox', 'choice0', '1')}${choice('checkbox', 'choice1', '1', 'checked')}</div>`,
        { choice0: false, choice1: true },
    ],
    [
        'match',
        `${TEXT}<table class="answer"><tr><td>One</td><td>${list('sub0')}</td></tr><tr><td>Two</td><td>${list('sub1', '2')}</td></tr></table>`,
        { sub0: '0', sub1: '2' },
    ],
    ['gapselect', `<div class="qtext">${list('p1', '1')} and ${list('p2')}</div>`, { p1: '1', p2: '0' }],
    [
        'multianswer',
        `<p>${field('sub1_answer', '0')} ${list('sub2_answer', '1')}</p>${choice('radio', 'sub3_answer', '0')}${choice('radio', 'sub3_answer', '1', 'checked')}
        <div class="im-controls"><input type="submit" name="q1:1_-submit"></div>`,
        { sub1_answer: '0', sub2_answer: '1', sub3_answer: '1' },
    ],
    [
        'ddwtos',
        `<div class="qtext"><span class="drop" data-place="1" data-group="1"></span></div>${DRAGS}${hidden('p1', '1')}`,
        { p1: '1' },
    ],
    [
        'ddimageortext',
        `${TEXT}<img class="dropbackground">${DRAGS}${hidden('p1')}`,
        { p1: '' },
        { amdArgs: ['', { places }] },
    ],
    ['ddmarker', `${TEXT}<img class="dropbackground">${DRAGS}${hidden('c1', '3,4')}`, { c1: '3,4' }],
];

describe('Types of questions', () => {
    let form: HTMLFormElement;
    let shown: ComponentRef<CoreQuestionBaseComponent>;

    const show = async (question: ShownQuestion): Promise<void> => {
        const component = (await CoreQuestionDelegate.getComponent(question)) as Type<CoreQuestionBaseComponent>;
        form = document.body.appendChild(document.createElement('form'));
        shown = app.injector.get(NgZone).run(() => render(app, component, { question }));
        form.append(shown.location.nativeElement);
        await shown.instance.rendered;
    };
    const read = (): QuestionAnswersMap =>
        Object.fromEntries(
            Object.entries(CoreQuestionHelper.getAnswersFromForm(form)).map(([name, value]) => [
                CoreQuestion.removeQuestionPrefix(name),
                value,
            ]),
        );

    afterEach(() => {
        shown.destroy();
        form.remove();
    });

    it.each(TYPES)('have their answers in the form: %s', async (type, html, answers, more) => {
        await show(createQuestion(type, html, more));

        expect(read()).toEqual(answers);
    });

    it('let a choice be taken back, which stays so when the page is shown again', async () => {
        const html = `${TEXT}<div class="answer">${choice('radio', 'answer', '0')}${choice('radio', 'answer', '1', 'checked')}</div>`;
        await show(createQuestion('multichoice', html));
        const element: HTMLElement = shown.location.nativeElement;
        const press = (selector: string): void => element.querySelector<HTMLElement>(selector)!.click();

        expect(read()).toEqual({ answer: '1' });
        press('input');
        expect(read()).toEqual({ answer: '0' });
        press('ion-button');
        await vi.waitFor(() => expect(read()).toEqual({}));
        // The next choice is one again.
        press('input');
        expect(read()).toEqual({ answer: '0' });
    });
});

describe('Judging a response without the site', () => {
    it.each<[type: string, answers: QuestionAnswersMap, complete: number, gradable: number, html?: string]>([
        ['shortanswer', {}, 0, 0],
        ['shortanswer', { answer: '' }, 0, 0],
        ['shortanswer', { answer: '0' }, 1, 1],
        ['shortanswer', { answer: ' ' }, 1, 1],
        ['numerical', { answer: '3,5' }, 1, 1],
        ['numerical', { answer: 'three' }, 0, 0],
        ['truefalse', { answer: '0' }, 1, 1],
        ['truefalse', { ':sequencecheck': '1' }, 0, 0],
        ['multichoice', { answer: '0' }, 1, 1],
        ['multichoice', { choice0: false, choice1: 'false' }, 0, 0],
        ['calculatedmulti', { choice0: false, choice1: true }, 1, 1],
        ['match', { sub0: '1', sub1: '0' }, 0, 1],
        ['randomsamatch', { sub0: '1', sub1: '2', ':sequencecheck': '0' }, 1, 1],
        ['gapselect', { p1: '', p2: '' }, 0, 0],
        ['ddwtos', { p1: '1', p2: '' }, 0, 1],
        ['ddmarker', { c1: '1,2', c2: '' }, 1, 1],
        ['multianswer', { sub1_answer: '0' }, 0, 1, field('sub1_answer') + choice('radio', 'sub2_answer', '0')],
        ['multianswer', { sub1_answer: '0', sub2_choice0: false, sub2_choice1: true }, 1, 1],
        ['description', {}, -1, -1],
    ])('%s %o', (type, answers, complete, gradable, html = '') => {
        const question = createQuestion(type, html);

        expect(CoreQuestionDelegate.isCompleteResponse(question, answers, '', 1)).toBe(complete);
        expect(CoreQuestionDelegate.isGradableResponse(question, answers, '', 1)).toBe(gradable);
    });

    it('asks for a unit only where it counts', () => {
        const judge = (unitdisplay: string, unitgrading: string, answers: QuestionAnswersMap): number =>
            CoreQuestionDelegate.isCompleteResponse(
                createQuestion('calculated', '', { parsedSettings: { unitdisplay, unitgrading } }),
                answers,
                '',
                1,
            );

        expect(judge('1', '1', { answer: '3' })).toBe(0);
        expect(judge('1', '0', { answer: '3' })).toBe(1);
        expect(judge('2', '1', { answer: '3', unit: '1' })).toBe(1);
        expect(judge('0', '1', { answer: '3e5' })).toBe(0);
        expect(judge('0', '1', { answer: '3e5 m' })).toBe(1);
    });

    it.each<[type: string, previous: QuestionAnswersMap, answers: QuestionAnswersMap, isSame: boolean]>([
        ['shortanswer', {}, { answer: '' }, true],
        ['shortanswer', { answer: 'Heron' }, { answer: 'heron' }, false],
        ['shortanswer', { answer: 12 }, { answer: '12' }, true],
        ['numerical', { answer: '3', unit: '1' }, { answer: '3', unit: '2' }, false],
        ['multichoice', { choice0: '0', choice1: '1' }, { choice0: false, choice1: true }, true],
        ['multichoice', { answer: '0' }, {}, false],
        ['match', { sub0: '1', ':sequencecheck': 1 }, { sub0: '1', ':sequencecheck': 2 }, true],
    ])('knows the same response: %s %o %o', (type, previous, answers, isSame) => {
        expect(CoreQuestionDelegate.isSameResponse(createQuestion(type, ''), previous, answers, '', 1)).toBe(isSame);
    });

    it('lets descriptions take any sequence check, and gives them a behaviour of their own', () => {
        const question = createQuestion('description', '', { sequencecheck: 7 });

        expect(CoreQuestionDelegate.validateSequenceCheck(question, '1')).toBe(true);
        expect(CoreQuestionDelegate.getBehaviour(question, 'adaptive')).toBe('informationitem');
        expect(CoreQuestionDelegate.validateSequenceCheck({ ...question, type: 'match' }, '1')).toBe(false);
    });
});
