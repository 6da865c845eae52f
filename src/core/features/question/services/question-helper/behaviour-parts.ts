/*
 * Finds the controls that a behaviour adds to a question and keeps them as plain data in the
 * question's record. The searches work on a parsed copy of the HTML, so a function that takes
 * something out must write the copy's `innerHTML` back, while those that only read leave the text
 * alone. Buttons from different searches gather in one list, `behaviourButtons`.
 */
import { CoreTextUtils } from '@core/services/utils/text';
import { QUESTION_FIELDS } from '@core/site-protocol/question';
import { CoreQuestionDelegate } from '../question-delegate';
import type { AttemptQuestion, QuestionBehaviourButton } from '../types';

/** Fields of a question that hold HTML. */
export type QuestionHtmlField = 'html' | 'infoHtml' | 'feedbackHtml' | 'commentHtml';

const TRY_AGAIN = 'input[type="submit"]:is([name*="redoslot"], [name*="tryagain"])';

export function addBehaviourButton(question?: AttemptQuestion, button?: HTMLInputElement | null): void {
    if (!question || !button) {
        return;
    }

    const { id, name, value, disabled } = button;
    // The list begins with the first button, so it stays undefined when none is found. Nothing
    // checks for duplicates: collecting the same button twice lists it twice.
    (question.behaviourButtons ??= []).push({ id, name, value, disabled } satisfies QuestionBehaviourButton);
}

export function extractQbehaviourButtons(question: AttemptQuestion, selector: string): void {
    if (CoreQuestionDelegate.getPreventSubmitMessage(question)) {
        return;
    }

    parse(question.html)
        .querySelectorAll<HTMLInputElement>(selector)
        .forEach(button => addBehaviourButton(question, button));
}

export function extractQbehaviourCBM(question: AttemptQuestion): boolean {
    const labels = parse(question.html).querySelectorAll('.im-controls .certaintychoices label[for*="certainty"]');

    // Starts over, so that a second call doesn't list the options twice.
    question.behaviourCertaintyOptions = [];
    for (const label of labels) {
        const radio = label.querySelector<HTMLInputElement>('input[type="radio"]');
        if (!radio) {
            continue;
        }

        const { id, name, value, disabled } = radio;
        const text = CoreTextUtils.cleanTags(label.innerHTML, { singleLine: true, trim: true });
        question.behaviourCertaintyOptions.push({ id, name, value, text, disabled });
        if (radio.checked) {
            question.behaviourCertaintySelected = value;
        }
    }

    // A choice saved on the device wins over the one that the site marked: with "2" checked in the
    // HTML and "3" in `localAnswers`, the result is "3".
    question.behaviourCertaintySelected =
        question.localAnswers?.[QUESTION_FIELDS.CERTAINTY] ?? question.behaviourCertaintySelected;

    // Counts labels, not options: a label without a radio is skipped above but still makes this
    // true.
    return labels.length > 0;
}

export function extractQbehaviourRedoButton(question: AttemptQuestion): void {
    // Stops at the first place that has the button, so at most one is taken. In `html` it must
    // stand inside of the outcome; the other two fields are searched as a whole.
    void (
        searchBehaviourButton(question, 'html', `.outcome ${TRY_AGAIN}`) ||
        searchBehaviourButton(question, 'feedbackHtml', TRY_AGAIN) ||
        searchBehaviourButton(question, 'infoHtml', TRY_AGAIN)
    );
}

export function searchBehaviourButton(question: AttemptQuestion, field: QuestionHtmlField, selector: string): boolean {
    const element = parse(question[field]);
    const button = element.querySelector<HTMLInputElement>(selector);
    // A field that isn't set is parsed as empty text and ends here, unchanged.
    if (!button) {
        return false;
    }

    addBehaviourButton(question, button);
    button.remove();
    question[field] = element.innerHTML;

    return true;
}

export function extractQbehaviourSeenInput(question: AttemptQuestion): boolean {
    const element = parse(question.html);
    const input = element.querySelector<HTMLInputElement>('input[type="hidden"][name*="seen"]');
    if (!input) {
        return false;
    }

    question.behaviourSeenInput = { name: input.name, value: input.value };
    input.remove();
    question.html = element.innerHTML;

    return true;
}

export function extractQuestionLastElementNotInContent(
    question: AttemptQuestion,
    selector: string,
    field: QuestionHtmlField,
): void {
    const element = parse(question.html);
    // Going backwards finds the last match first. Matches inside of the formulation are passed
    // over: if the last of three stands there, the second is taken.
    const match = [...element.querySelectorAll(selector)].reverse().find(found => !found.closest('.formulation'));
    if (!match) {
        return;
    }

    // The removed element keeps its children, so its content can still be read below. Only that
    // content moves, without the element's own tag. When nothing matched, `field` keeps what it
    // had.
    match.remove();
    question.html = element.innerHTML;
    question[field] = match.innerHTML;
}

function parse(html: string | undefined): HTMLElement {
    return CoreTextUtils.convertToElement(html ?? '');
}
