/*
 * Reads answers out of form fields and writes saved ones back into a question's HTML. Both
 * directions pick their fields through `getFields`, which works on a form, so HTML given as a
 * string is first parsed inside a form of its own. `loadLocalAnswers` has to fill `localAnswers`
 * before `loadLocalAnswersInHtml` can put them into the fields. A page's answers are keyed by full
 * field names, while saved answers are looked up without the question's prefix.
 */
import { CoreTextUtils } from '@core/services/utils/text';
import { QUESTION_FIELDS } from '@core/site-protocol/question';
import { allPromises } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';
import { CoreQuestion } from '../question';
import { CoreQuestionDelegate } from '../question-delegate';
import type { AttemptQuestion, QuestionAnswersMap, QuestionHiddenInput } from '../types';

/** The site gives new ones with each page. Files saved with the number of an old draft area would be gone. */
const GIVEN_BY_SITE: readonly string[] = [QUESTION_FIELDS.SEQUENCE_CHECK, QUESTION_FIELDS.ATTACHMENTS];

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

export function getAnswersFromForm(form?: HTMLFormElement | null): QuestionAnswersMap {
    const answers: QuestionAnswersMap = {};

    for (const field of getFields(form)) {
        // A checkbox gives an entry even when it isn't ticked, but a radio group without a choice
        // gives none. Fields that share a name overwrite each other in document order: a hidden
        // "0" followed by a ticked checkbox of the same name ends as true.
        if (field.type === 'checkbox') {
            answers[getName(field)] = (field as HTMLInputElement).checked;
        } else if (field.type !== 'radio' || (field as HTMLInputElement).checked) {
            answers[getName(field)] = field.value;
        }
    }

    return answers;
}

export function getAllInputNamesFromHtml(html: string): Record<string, true> {
    // The radios of a group share a name and so end up as one key.
    return Object.fromEntries(
        getFields(parseForm(html)).map(field => [CoreQuestion.removeQuestionPrefix(getName(field)), true]),
    );
}

export async function loadLocalAnswers(question: AttemptQuestion, component: string, attemptId: number): Promise<void> {
    try {
        const answers = await CoreQuestion.getQuestionAnswers(component, attemptId, question.slot);
        question.localAnswers = CoreQuestion.convertAnswersArrayToObject(answers, true);
    } catch {
        // A failed read counts as no saved answers, so callers never see a rejection and the HTML
        // keeps the site's values.
        question.localAnswers = {};
    }
}

export function loadLocalAnswersInHtml(question: AttemptQuestion): void {
    const { localAnswers } = question;
    const form = parseForm(question.html);

    for (const field of localAnswers ? getFields(form) : []) {
        const name = CoreQuestion.removeQuestionPrefix(getName(field));
        const answer = localAnswers?.[name];
        if (GIVEN_BY_SITE.includes(name)) {
            continue;
        }
        // Compared with undefined because an empty string is an answer too: it has to empty a
        // field that the site had filled.
        if (answer !== undefined) {
            setAnswer(field, answer);
        } else if (field.type === 'radio' && Object.keys(localAnswers ?? {}).length) {
            // The page was saved without a choice: it has been cleared.
            field.removeAttribute('checked');
        }
    }

    question.html = form.innerHTML;
}

export async function prepareAnswers(
    questions: AttemptQuestion[],
    answers: QuestionAnswersMap,
    offline: boolean,
    component: string,
    componentId: string | number,
    siteId?: string,
): Promise<QuestionAnswersMap> {
    await allPromises(
        questions.map(question =>
            CoreQuestionDelegate.prepareAnswersForQuestion(question, answers, offline, component, componentId, siteId),
        ),
    );

    // The map that was passed in, not a copy. Callers that still need the raw answers must copy
    // them before.
    return answers;
}

export function getQuestionSequenceCheckFromHtml(html?: string): QuestionHiddenInput | undefined {
    const input = CoreTextUtils.convertToElement(html ?? '').querySelector<HTMLInputElement>(
        'input[name*="sequencecheck"]',
    );

    return input ? { name: input.name, value: input.value } : undefined;
}

/** The fields that hold answers, in document order. */
function getFields(form?: HTMLFormElement | null): Field[] {
    // `elements` also lists buttons and fieldsets, which the first test drops. The flag is
    // recognised by the end of its name, so the prefix in front doesn't matter.
    return [...(form?.elements ?? [])].filter(
        (field): field is Field =>
            field.matches('input:not([type="submit"]), select, textarea') &&
            !!getName(field) &&
            !field.closest('core-question[aria-busy="true"]') &&
            !getName(field).endsWith(`_${QUESTION_FIELDS.FLAGGED}`),
    );
}

function getName(field: Element): string {
    // An empty name counts as missing, hence `||`. A field without either attribute gives an empty
    // string, and `getFields` leaves it out.
    return field.getAttribute('name') || field.getAttribute('ng-reflect-name') || '';
}

function parseForm(html: string): HTMLFormElement {
    return CoreTextUtils.convertToElement(`<form>${html}</form>`).querySelector('form')!;
}

/** Attributes, since the state of a field is lost when it is written as HTML. */
function setAnswer(field: Field, answer: string): void {
    // An answer "\nabc" is written as "\n\nabc" and parsed as "\nabc" again. "abc" stays as it is.
    if (field.matches('textarea')) {
        // The parser drops a line break at the beginning.
        field.textContent = answer.replace(/^(?=\n)/, '\n');
    } else if (field.matches('select')) {
        const options = [...(field as HTMLSelectElement).options];
        const selected = options.find(({ value }) => value === answer);
        // When no option has the saved value, the site's selection stays. Otherwise the old mark
        // has to go first, or two options would be marked.
        if (selected) {
            options.forEach(option => option.removeAttribute('selected'));
            selected.setAttribute('selected', 'selected');
        }
    } else if (field.type === 'radio' || field.type === 'checkbox') {
        // A radio is compared by its own value, so the others of its group lose their mark. A
        // checkbox is saved as ticked or not, so its value plays no part.
        const isChecked = field.type === 'radio' ? field.value === answer : isTrueOrOne(answer);
        if (isChecked) {
            field.setAttribute('checked', 'checked');
        } else {
            field.removeAttribute('checked');
        }
    } else {
        field.setAttribute('value', answer);
    }
}
