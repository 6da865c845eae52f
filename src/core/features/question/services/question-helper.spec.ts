/*
 * Runs the question helper over short pieces of HTML and checks what it leaves behind. The helper
 * works in place: a test builds a question, hands it over, and then looks at the changed `html`
 * and at the properties that were filled from it. Field values are read back through
 * `getAnswersFromForm`, which the first group checks by itself. Where the helper would open a
 * dialog or queue a download, a spy on the shared service instance records the call instead.
 */
import { EventEmitter } from '@angular/core';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreQuestionHelper } from './question-helper';
import type { AttemptQuestion } from './types';

const { server, signIn } = useAccounts();

// The test of the downloads asks for the current site, which has to exist by then.
beforeAll(async () => {
    server.info = { downloadfiles: 1 };
    await signIn();
});

/**
 * Slot 2 fits the prefix `q1:2_` of the field names below. `more` is spread last, so it can
 * replace any of the defaults.
 */
const createQuestion = (html: string, more: Partial<AttemptQuestion> = {}): AttemptQuestion => ({
    slot: 2,
    page: 0,
    type: 'multichoice',
    html,
    ...more,
});

describe('The answers of a form', () => {
    // The fields get a form around them because the helper takes a form, not loose HTML.
    const read = (html: string): Record<string, unknown> =>
        CoreQuestionHelper.getAnswersFromForm(
            CoreTextUtils.convertToElement(`<form>${html}</form>`).querySelector('form'),
        );

    // A row holds the title, the HTML and the value expected under `a`; undefined means that no
    // answer is expected. In the first row two fields share a name: the hidden one gives '0', but
    // the box after it counts, and the result is false.
    it.each([
        ['a box that is not ticked', '<input type="hidden" name="a" value="0"><input type="checkbox" name="a">', false],
        [
            'the chosen button',
            '<input type="radio" name="a" value="1" checked><input type="radio" name="a" value="2">',
            '1',
        ],
        ['nothing without a choice', '<input type="radio" name="a" value="1">', undefined],
        ['a list', '<select name="a"><option value="1"><option value="2" selected></select>', '2'],
        ['a name that the screen has bound', '<input ng-reflect-name="a" value="b">', 'b'],
        ['no flag', '<input type="checkbox" name="q1:2_:flagged" checked>', undefined],
        ['no buttons', '<input type="submit" name="a" value="b"><button name="a" value="b">b</button>', undefined],
    ])('hold %s', (_, html, value) => {
        expect(read(html)).toEqual(value === undefined ? {} : { a: value });
    });
});

// Goes there and back: the answers are written into the HTML, and the form made from that HTML
// must give them again.
describe('Answers that wait on the device', () => {
    const fill = (html: string, localAnswers: Record<string, string>): Record<string, unknown> => {
        const question = createQuestion(html, { localAnswers });
        // This replaces `question.html`, so the form below has to be built after it.
        CoreQuestionHelper.loadLocalAnswersInHtml(question);

        return CoreQuestionHelper.getAnswersFromForm(
            CoreTextUtils.convertToElement(`<form>${question.html}</form>`).querySelector('form'),
        );
    };

    // The text of the first row begins with a line break, which an HTML parser drops directly
    // after the opening tag of a textarea, and it contains a closing tag. Both survive only if the
    // value is written with that in mind. A box with '0' is read as false. A list without an
    // option '7' keeps the '2' that the site has selected.
    it.each([
        ['<textarea name="q1:2_a">x</textarea>', { a: '\n a </textarea> "b" \n' }, '\n a </textarea> "b" \n'],
        ['<input name="q1:2_a" value="x">', { a: '"<b>"' }, '"<b>"'],
        ['<input type="checkbox" name="q1:2_a" checked>', { a: '0' }, false],
        ['<select name="q1:2_a"><option value="1"><option value="2" selected></select>', { a: '1' }, '1'],
        ['<select name="q1:2_a"><option value="1"><option value="2" selected></select>', { a: '7' }, '2'],
        // A choice that was taken back stays so, and one that never was saved is the site's.
        ['<input type="radio" name="q1:2_a" value="1" checked>', { ':sequencecheck': '1' }, undefined],
        ['<input type="radio" name="q1:2_a" value="1" checked>', {}, '1'],
    ])('stand in the fields again: %s with %o', (html, answers, value) => {
        // Local answers are named without the prefix, while the form gives names with it: `a` goes
        // in and `q1:2_a` comes out.
        expect(fill(html, answers as Record<string, string>)['q1:2_a']).toBe(value);
    });

    // Local values exist for both fields here, '3' and '1', and still the '9' and '4' of the HTML
    // must stay.
    it('leave alone what the site gives anew with each page', () => {
        const html = '<input name="q1:2_attachments" value="9"><input name="q1:2_:sequencecheck" value="4">';

        expect(fill(html, { attachments: '3', ':sequencecheck': '1' })).toEqual({
            'q1:2_attachments': '9',
            'q1:2_:sequencecheck': '4',
        });
    });
});

describe('The HTML of a question', () => {
    // Formulas are scripts too, so the type of a script decides: the two with a `math/tex` type
    // stay in the HTML, with or without a mode after it.
    it('gives its scripts away, but keeps formulas of every kind', () => {
        const formulas = '<script type="math/tex">x</script><script type="math/tex; mode=display">y</script>';
        // `data` is pasted in as source text, so one string can carry several arguments. Here it
        // adds an object and a list after the id, which makes the three entries of `amdArgs`.
        const start = (data: string): string =>
            `<script>require(["qtype_ddmarker/question"], function(amd) { amd.init("question-1-2", ${data}); });</script>`;
        const question = createQuestion(`${formulas}<p>a</p>${start('{"readonly":true}, [1]')}`, { type: 'ddmarker' });
        // The 1 is the usage id; with slot 2 it matches the `question-1-2` in the script.
        CoreQuestionHelper.extractQuestionScripts(question, 1);

        expect(question.html).toBe(`${formulas}<p>a</p>`);
        expect(question.amdArgs).toEqual(['question-1-2', { readonly: true }, [1]]);

        // This form of the call has one object and no element id. It ends up in `initObjects`, and
        // no usage id is needed to find it.
        const older = createQuestion('<script>Q.qtype_ddmarker.init_question({"a":1});</script>', { type: 'ddmarker' });
        CoreQuestionHelper.extractQuestionScripts(older);

        expect(older.initObjects).toEqual({ a: 1 });
    });

    // There are two outcomes, and the one inside the formulation belongs to the text of the
    // question, so it must stay there.
    it('gives away the button for another try with the feedback in which it stands', () => {
        const question = createQuestion(
            '<div class="formulation"><div class="outcome">in the text</div></div>' +
                '<div class="outcome">Not yet.<input type="submit" name="q1:2_-tryagain" value="Try again"></div>',
        );
        // The feedback is taken out first, as `CoreQuestionComponent` does it. By then the button
        // stands in `feedbackHtml` and no longer in `html`, and the next step has to find it
        // there.
        CoreQuestionHelper.extractQuestionLastElementNotInContent(question, '.outcome', 'feedbackHtml');
        CoreQuestionHelper.extractQbehaviourRedoButton(question);

        expect(question.html).toBe('<div class="formulation"><div class="outcome">in the text</div></div>');
        expect(question.feedbackHtml).toBe('Not yet.');
        // The input has no id, which gives an empty string and not undefined.
        expect(question.behaviourButtons).toEqual([
            { id: '', name: 'q1:2_-tryagain', value: 'Try again', disabled: false },
        ]);
    });

    it('prefers the certainty that waits on the device', () => {
        // The label points to an id that its input doesn't have; the input is found inside the
        // label.
        const choice = (value: string, more = ''): string =>
            `<label for="certainty${value}"><input type="radio" name="q1:2_-certainty" value="${value}" ${more}>C=${value}</label>`;
        const question = createQuestion(
            `<div class="im-controls"><div class="certaintychoices">${choice('1')}${choice('2', 'checked')}</div></div>`,
        );

        expect(CoreQuestionHelper.extractQbehaviourCBM(question)).toBe(true);
        expect(question.behaviourCertaintySelected).toBe('2');

        // The site has checked 2, the device holds 1. The same question is read a second time, now
        // with the local answer, and 1 wins.
        question.localAnswers = { '-certainty': '1' };
        CoreQuestionHelper.extractQbehaviourCBM(question);

        expect(question.behaviourCertaintySelected).toBe('1');
        // Two runs over one question still leave two options, not four.
        expect(question.behaviourCertaintyOptions).toHaveLength(2);
    });

    // The name of the picture or the icon class decides. A plain check is right, a check in a
    // square is partly right and so gets the warning colour. The cloud is an icon as well, but no
    // mark, and must not be turned into one.
    it.each([
        ['<img class="icon" src="/i/grade_incorrect.svg" title="a">', 'xmark', 'danger'],
        ['<img class="icon" src="/i/grade_correct.svg" title="a">', 'check', 'success'],
        ['<img class="icon" src="/i/grade_partiallycorrect.svg" title="a">', 'check', 'warning'],
        ['<i class="icon fa fa-check" title="a"></i>', 'check', 'success'],
        ['<i class="icon fa fa-check-square" title="a"></i>', 'check', 'warning'],
        ['<i class="icon fa fa-remove" title="a"></i>', 'xmark', 'danger'],
        ['<img class="icon" src="/i/cloud.svg" title="a">', undefined, undefined],
    ])('shows the mark of %s', (html, icon, color) => {
        const element = CoreTextUtils.convertToElement(html);
        CoreQuestionHelper.treatCorrectnessIcons(element);
        const shown = element.querySelector('ion-icon');

        expect(shown?.getAttribute('name')).toBe(icon && `fas-${icon}`);
        // Without an icon the optional chain gives undefined, and so does `icon && true`; the row
        // of the cloud passes only if no `ion-icon` was made.
        expect(shown?.classList.contains(`ion-color-${color}`)).toBe(icon && true);
    });

    // Four marks are clicked. Two have their text in `data-content` of the element around them,
    // one in a hidden span beside it, and the third in order has none and opens nothing.
    it('opens the feedback of a mark once, wherever the site has put it', () => {
        const viewText = vi.spyOn(CoreTextUtils.instance, 'viewText').mockResolvedValue();
        const mark = '<i class="icon fa fa-check"></i>';
        const element = CoreTextUtils.convertToElement(
            `<button type="button" data-toggle="popover" data-content="Yes">${mark}</button>` +
                `<p>${mark}<span class="feedbackspan accesshide">Right</span></p><p>${mark}</p>` +
                `<a role="button" tabindex="0" data-toggle="popover" data-content="Half">${mark}</a>`,
        );
        // The marks become `ion-icon` elements first; the clicks below are sent to these.
        CoreQuestionHelper.treatCorrectnessIcons(element);
        CoreQuestionHelper.treatCorrectnessIconsClicks(element);
        // The clicks bubble as real ones do, so a listener on the button or link around an icon
        // hears them too. The link is then used again by key, which is why 'Half' is expected
        // twice.
        element
            .querySelectorAll('ion-icon')
            .forEach(icon => icon.dispatchEvent(new MouseEvent('click', { bubbles: true })));
        // Such a link gets no clicks of the browser from keys.
        ['keydown', 'keyup'].forEach(type =>
            element.querySelector('a')?.dispatchEvent(new KeyboardEvent(type, { key: 'Enter' })),
        );

        // Only what the site has cleaned can embed a page.
        expect(viewText.mock.calls.map(([, text, options]) => [text, options?.kind])).toEqual([
            ['Yes', 'notice'],
            ['Right', undefined],
            ...[1, 2].map(() => ['Half', 'notice']),
        ]);
        // The spy sits on the shared instance and would otherwise stay there for the tests that
        // follow.
        viewText.mockRestore();
    });
});

// Three failures in a row give one dialog but three events, since each question has to learn that
// it must give up.
test('A page whose questions all fail tells it once, and gives each of them up', () => {
    const show = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
    const aborted = vi.fn();
    const onAbort = new EventEmitter<void>();
    // An `EventEmitter` calls its subscribers at once by default, so the count can be read without
    // waiting.
    onAbort.subscribe(aborted);
    [1, 2, 3].forEach(() => CoreQuestionHelper.showComponentError(onAbort));

    expect([show.mock.calls.length, aborted.mock.calls.length]).toEqual([1, 3]);
    show.mockRestore();
});

// Three pictures go in and one download comes out: the second is the same address again, and the
// third is the picture of a flag.
test('The files of a question are downloaded once each, without the pictures of flags', async () => {
    const add = vi.spyOn(CoreFilepool.instance, 'addToQueueByUrl').mockResolvedValue();
    const site = CoreSites.getRequiredCurrentSite();
    // The addresses start with that of the signed-in site, so the pictures count as its own files.
    const getUrl = (path: string): string => `${site.getURL()}/${path}`;
    const picture = getUrl('pluginfile.php/1/question/questiontext/2/a.png');
    const question = createQuestion(
        `<img src="${picture}"><img src="${picture}"><img src="${getUrl('theme/image.php/boost/core/1/i/flagged')}">`,
    );
    await CoreQuestionHelper.prefetchQuestionFiles(question, 'quiz', 8);

    expect(add.mock.calls).toEqual([[site.getId(), picture, 'quiz', 8, 0]]);
    add.mockRestore();
});
