/*
 * Tests the question component together with real behaviour and type handlers, rather than with
 * mocks. Most tests build a question from the site's HTML, render it inside a form and compare
 * what the form would send, with the prefix of the names removed. Others save answers on the
 * device first, to see them restored or to see which new state the behaviour delegate derives from
 * them. The handlers are registered once for all tests, while the form, the component and the
 * stored answers are renewed for each.
 */
import { type ComponentRef, NgZone } from '@angular/core';
import { AddonQtypeDescriptionHandler } from '@addons/qtype/description/services/handlers/description';
import { AddonQtypeShortAnswerHandler } from '@addons/qtype/shortanswer/services/handlers/shortanswer';
import { CoreQuestionComponent } from '@core/features/question/components/question/question';
import { CoreQuestionModule } from '@core/features/question/question.feature';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { useAccounts } from '../../testing/unit/account';
import { render } from '../../testing/unit/render';
import { AddonQbehaviourDeferredCBMHandler } from './deferredcbm/services/handlers/deferredcbm';
import { AddonQbehaviourDeferredFeedbackHandler } from './deferredfeedback/services/handlers/deferredfeedback';
import { AddonQbehaviourImmediateCBMHandler } from './immediatecbm/services/handlers/immediatecbm';
import { AddonQbehaviourInformationItemHandler } from './informationitem/services/handlers/informationitem';
import { AddonQbehaviourInteractiveHandler } from './interactive/services/handlers/interactive';

const QUIZ = { component: 'quiz', componentId: 8, attemptId: 7 };
/**
 * The site puts this before the name of each field of the question; read() takes it off again, so
 * "q1:2_answer" is compared as "answer".
 */
const PREFIX = 'q1:2_';

const { app, signIn } = useAccounts([CoreQuestionModule]);

// The delegates are updated last, when the handlers are registered and an account is signed in.
beforeAll(async () => {
    CoreQuestionDelegate.registerHandler(AddonQtypeShortAnswerHandler.instance);
    CoreQuestionDelegate.registerHandler(AddonQtypeDescriptionHandler.instance);
    [
        ...[AddonQbehaviourDeferredCBMHandler, AddonQbehaviourDeferredFeedbackHandler],
        ...[AddonQbehaviourImmediateCBMHandler, AddonQbehaviourInformationItemHandler],
        AddonQbehaviourInteractiveHandler,
    ].forEach(({ instance }) => CoreQuestionBehaviourDelegate.registerHandler(instance));
    await signIn();
    await Promise.all([CoreQuestionDelegate.updateHandlers(), CoreQuestionBehaviourDelegate.updateHandlers()]);
});

/**
 * The smallest HTML these tests need: a sequence check of "1", a text field that already holds
 * "fog", and a place for the controls of the behaviour. The second parameter replaces whole
 * properties, so passing html there drops all of this, controls included.
 */
const createQuestion = (controls = '', more: Partial<AttemptQuestion> = {}): AttemptQuestion => ({
    slot: 2,
    page: 0,
    type: 'shortanswer',
    html: `<div class="content"><div class="formulation"><input type="hidden" name="${PREFIX}:sequencecheck" value="1">
        <div class="qtext">Which cloud?</div><input type="text" name="${PREFIX}answer" value="fog">
        <div class="im-controls">${controls}</div></div></div>`,
    ...more,
});

const CHECK = `<input type="submit" name="${PREFIX}-submit" value="Check">`;
/**
 * Two radio buttons, neither of them checked, so a certainty in the answers can only come from the
 * device.
 */
const CERTAINTY = `<div class="certaintychoices">${[1, 2]
    .map(
        value =>
            `<label for="certainty${value}"><input type="radio" name="${PREFIX}-certainty" value="${value}">C=${value}</label>`,
    )
    .join('')}</div>`;

describe('A question of an attempt', () => {
    let form: HTMLFormElement;
    let shown: ComponentRef<CoreQuestionComponent>;

    // Runs without a pause up to the wait for ready(), so a caller that doesn't await it already
    // has form and shown to look at.
    const show = async (question: AttemptQuestion, preferredBehaviour = 'deferredfeedback'): Promise<void> => {
        form = document.body.appendChild(document.createElement('form'));
        const members = { question, preferredBehaviour, offlineEnabled: true, ...QUIZ };
        shown = app.injector.get(NgZone).run(() => render(app, CoreQuestionComponent, members));
        // The answers are read from a form, so the component's element has to be inside one.
        form.append(shown.location.nativeElement);
        await shown.instance.ready();
    };
    // Names lose their prefix here, which keeps the expected values short.
    const read = (): QuestionAnswersMap =>
        Object.fromEntries(
            Object.entries(CoreQuestionHelper.getAnswersFromForm(form)).map(([name, value]) => [
                CoreQuestion.removeQuestionPrefix(name),
                value,
            ]),
        );

    // The tests share one attempt id, so answers left by one would turn up in the next.
    beforeEach(() => CoreQuestion.removeAttemptAnswers(QUIZ.component, QUIZ.attemptId));
    afterEach(() => {
        shown.destroy();
        form.remove();
    });

    it('has the answer of the site, and a check that can be renewed', async () => {
        // Not awaited yet: until the question is ready the form must yield no answers, or a page
        // that is sent early could carry half a question.
        const ready = show(createQuestion());
        expect(read()).toEqual({});
        await ready;
        expect(read()).toEqual({ ':sequencecheck': '1', answer: 'fog' });

        // The checks are keyed by slot. This question has slot 2, so the entry for slot 3 must
        // leave it alone.
        shown.instance.updateSequenceCheck({ 3: { name: 'x', value: '9' } });
        expect(read()[':sequencecheck']).toBe('1');
        // Now the slot matches: the check goes from "1" to "4", and the answer stays as it was.
        shown.instance.updateSequenceCheck({ 2: { name: `${PREFIX}:sequencecheck`, value: '4' } });
        expect(read()).toEqual({ ':sequencecheck': '4', answer: 'fog' });
    });

    it('has the answer and the certainty that wait on the device', async () => {
        await CoreQuestion.saveAnswers(QUIZ.component, QUIZ.componentId, QUIZ.attemptId, 3, {
            [`${PREFIX}answer`]: 'cumulus',
            [`${PREFIX}-certainty`]: '2',
            [`${PREFIX}:sequencecheck`]: '0',
        });
        await show(createQuestion(CERTAINTY), 'deferredcbm');

        // The answer and the certainty come from the device, "cumulus" in place of "fog". The
        // sequence check is the site's "1", not the stored "0", because an old check must not
        // replace the current one.
        expect(read()).toEqual({ ':sequencecheck': '1', answer: 'cumulus', '-certainty': '2' });
    });

    // Each row gives the behaviour, the controls in the HTML, and the texts expected on buttons
    // and labels. The last row has a Check button in its HTML, yet none may be shown, as deferred
    // feedback doesn't offer one.
    it.each([
        ['interactive', CHECK, ['Check'], []],
        ['immediatecbm', CERTAINTY + CHECK, ['Check'], ['C=1', 'C=2']],
        ['deferredfeedback', CHECK, [], []],
    ])('has what its behaviour adds: %s', async (behaviour, controls, buttons, choices) => {
        await show(createQuestion(controls), behaviour);
        const getTexts = (selector: string): string[] =>
            [...form.querySelectorAll(selector)].map(({ textContent }) => textContent.trim());

        expect([getTexts('ion-button'), getTexts('label')]).toEqual([buttons, choices]);
        // A button that is merely shown is not an answer; sending its name would mean that it had
        // been pressed.
        expect(read()).not.toHaveProperty('-submit');
    });

    it('tells the site that it was seen, if there is nothing to answer', async () => {
        await show(createQuestion(`<input type="hidden" name="${PREFIX}-seen" value="1">`, { type: 'description' }));

        expect(read()).toEqual({ ':sequencecheck': '1', '-seen': '1' });
    });

    // One question has a type without a registered handler, the other has HTML without the usual
    // content around its field. Neither may keep the page waiting.
    it.each([
        ['of a type that the app does not know', createQuestion('', { type: 'riddle' })],
        ['that can not be read', createQuestion('', { html: `<input name="${PREFIX}:sequencecheck">` })],
    ])('lets its page go on when it is one %s', async (_, question) => {
        await show(question);

        expect(shown.instance.loaded).toBe(true);
        // A check without an answer would clear what the site has.
        expect(read()).toEqual({});
    });

    it.each([
        ['todo', { answer: 'a' }, 'complete', 'deferredcbm'],
        ['todo', { answer: 'a' }, 'complete', 'interactive'],
        ['complete', { answer: '' }, 'todo', 'deferredcbm'],
        ['gradedright', { answer: 'a' }, 'gradedright', 'deferredcbm'],
        ['todo', {}, 'todo', 'deferredcbm'],
        ['todo', { answer: 'a' }, 'cannotdeterminestatus', 'deferredfeedback', 'riddle'],
        ['todo', { answer: '', ':sequencecheck': '1' }, 'todo', 'deferredfeedback', 'riddle'],
    ])('that was %s is with %o on the device %s (%s)', async (state, answers, newState, behaviour, type?: string) => {
        // The form isn't read in this test, but afterEach destroys the component, so there has to
        // be one.
        await show(createQuestion());
        const prefixed = Object.entries(answers).map(([name, value]) => [PREFIX + name, value]);
        const { component, componentId, attemptId } = QUIZ;
        await CoreQuestion.saveAnswers(component, componentId, attemptId, 3, Object.fromEntries(prefixed));

        // Where a row has no type, the spread adds nothing and the question remains a short
        // answer.
        const { name } = await CoreQuestionBehaviourDelegate.determineNewState(
            behaviour,
            component,
            attemptId,
            createQuestion('', { state, ...(type && { type }) }),
            componentId,
        );
        expect(name).toBe(newState);
    });
});
