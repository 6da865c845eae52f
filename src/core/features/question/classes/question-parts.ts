/*
 * Turns elements of a question's HTML into plain records, keeping no state between calls. A
 * missing unit list or label gives an empty result, so that the caller can try another way.
 * Choices, unit buttons and match rows that can't be read throw QuestionError instead, which the
 * base component catches to abort the question. Most functions just read the element, but reading
 * a choice also takes the input out of its label.
 */
import { CoreFileHelper } from '@core/services/file-helper';
import { getCorrectness, getCorrectnessOfIcon } from '../services/question-helper/correctness';
import type {
    QuestionMatchRow,
    QuestionSelectOption,
    QuestionTextInput,
    QuestionUnitOption,
    QuestionUnitSelect,
    ShownQuestion,
} from '../services/types';

// Reads the parts of a question's HTML into the records that the components show.

/** What a component can't go on without is missing. The message is for the log. */
export class QuestionError extends Error {}

const NOT_MARKED = { correctClass: '', correctIcon: '', correctIconColor: '' };

export const ANSWER_FIELD = 'input[type="text"][name*="answer"]';

export function readTextInput(input: HTMLInputElement): QuestionTextInput {
    const { id, name, value, readOnly } = input;

    // Without a mark the three fields are still there, as empty strings.
    return { id, name, value, readOnly, isInline: !!input.closest('.qtext'), ...(getCorrectness(input) ?? NOT_MARKED) };
}

/** Gives nothing when there are no units to choose from in a list. */
export function readUnitSelect(element: HTMLElement): QuestionUnitSelect | undefined {
    const select = element.querySelector<HTMLSelectElement>('select[name*="unit"]');
    if (!select?.options.length) {
        return undefined;
    }

    const { id, name, disabled } = select;
    const options = readOptions(select);

    // An empty selected value gives way to the first option's value. That option exists, since a
    // list without options has returned above.
    return {
        id,
        name,
        disabled,
        options,
        selected: options.find(({ selected }) => selected)?.value || options[0].value,
        accessibilityLabel: findLabel(element, id)?.innerHTML,
    };
}

export function readOptions(select: HTMLSelectElement): QuestionSelectOption[] {
    return [...select.options].map(({ value, innerHTML, selected }) => ({ value, label: innerHTML, selected }));
}

export function readUnitRadio(element: HTMLElement, radio: HTMLInputElement): QuestionUnitOption {
    const { id, name, value, checked, disabled } = radio;
    const label = findLabel(element, id);
    if (!label) {
        throw new QuestionError(`because of an error parsing options. (${name})`);
    }

    return { id, class: '', name, value, checked, disabled, text: label.textContent };
}

/** One of the answers to choose from, with its mark and what the site says about it. */
export function readChoiceOption(element: HTMLElement, input: HTMLInputElement): QuestionUnitOption {
    const { id, name, value, checked, disabled } = input;
    const labelledBy = input.getAttribute('aria-labelledby');
    // Ids may hold characters such as a colon, which a selector would take for syntax unless
    // escaped.
    const label =
        findLabel(element, id) ?? (labelledBy ? element.querySelector(`#${CSS.escape(labelledBy)}`) : undefined);
    if (!label) {
        throw new QuestionError(`because of an error parsing options. (${name})`);
    }

    // Must be found before the input is removed below: once detached from its label, it has no row
    // and no parent.
    const row = input.closest('.r0, .r1') ?? input.parentElement!;
    const feedback = row.querySelector('.specificfeedback')?.innerHTML;
    // The box itself may stand in its label.
    label.querySelector('input')?.remove();

    return {
        id,
        class: '',
        name,
        value,
        checked,
        disabled,
        text: label.innerHTML,
        correctness: getCorrectness(row) ?? getCorrectnessOfIcon(row),
        feedback,
    };
}

export function readMatchRow(row: Element): QuestionMatchRow {
    const [text, answer] = row.querySelectorAll('td');
    if (!answer) {
        throw new QuestionError("because couldn't the right columns.");
    }

    const select = answer.querySelector('select');
    if (!select?.options.length) {
        throw new QuestionError("because couldn't find select or options.");
    }

    const { id, name, disabled } = select;
    const options = readOptions(select);

    // 'incorrect' contains 'correct', so it is tested first: 'c1 incorrect' gives 0, 'c1 correct'
    // gives 1 and 'c1' gives undefined.
    return {
        id,
        name,
        disabled,
        options,
        text: text.innerHTML,
        isCorrect: answer.className.includes('incorrect') ? 0 : answer.className.includes('correct') ? 1 : undefined,
        selected: options.findLast(({ selected }) => selected)?.value,
        accessibilityLabel: answer.querySelector('label.accesshide')?.innerHTML,
    };
}

/** Whether units stand before the field of the answer. */
export function areUnitsFirst({ parsedSettings }: ShownQuestion, element: HTMLElement, units: Element): boolean {
    // A setting that isn't null wins over the HTML. String lets 1 and '1' both count as true.
    if (parsedSettings && parsedSettings['unitsleft'] !== null) {
        return String(parsedSettings['unitsleft']) === '1';
    }

    const answer = element.querySelector(ANSWER_FIELD);

    // The result is a set of bits, hence the mask: the bit is set when the answer comes after the
    // units. Without an answer field this is false.
    return !!answer && !!(units.compareDocumentPosition(answer) & Node.DOCUMENT_POSITION_FOLLOWING);
}

/** What a check for copied texts found, by the place of each file. */
export function readFilesPlagiarism({ attachments = [] }: ShownQuestion, element: HTMLElement): (string | undefined)[] {
    // Keeps one place per attachment, so indexes match: links for just the second of two files
    // give [undefined, links].
    const found: (string | undefined)[] = attachments.map(() => undefined);

    for (const links of element.querySelectorAll('.attachments .core_plagiarism_links')) {
        // The attribute is compared as written; the href property would give a resolved address.
        const url = links.parentElement?.querySelector('a')?.getAttribute('href');
        const index = url ? attachments.findIndex(file => CoreFileHelper.getFileUrl(file) === url) : -1;
        if (index >= 0) {
            found[index] = links.innerHTML;
        }
    }

    return found;
}

/**
 * An empty id returns early, or it would match a label whose for is empty.
 */
export function findLabel(element: HTMLElement, id: string): HTMLElement | null {
    return id ? element.querySelector<HTMLElement>(`label[for="${CSS.escape(id)}"]`) : null;
}
