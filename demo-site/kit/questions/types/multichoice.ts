/*
 * Offers options as radio buttons or boxes to tick and grades by the sum of the chosen fractions.
 * `getChosen` turns a response back into options, and rendering, completeness, grading and
 * feedback build on it. A response refers to options by index, so it fits only the order that
 * `begin` produced. Most functions need just the text and the options, which lets other question
 * types use them.
 */
import { markIcon } from '../marks';
import { type QuestionBase, type QuestionType, type QuestionView, type Response, TICK } from '../question';

export interface Option {
    /** HTML */
    text: string;
    /** The part of the mark. Wrong ticks may cost something. */
    fraction?: number;
    /**
     * HTML, shown beside the option if it was chosen and correctness is shown.
     */
    feedback?: string;
}

export interface MultiChoice extends QuestionBase {
    type: 'multichoice';
    options: Option[];
    /** Several options may be ticked. */
    multiple?: boolean;
    /** Keeps the options in their order. */
    keepOrder?: boolean;
}

/**
 * The least a question must have for the shared functions. Without `multiple` it has a single
 * choice.
 */
type Choices = Pick<MultiChoice, 'text' | 'options' | 'multiple'>;

export const multichoice: QuestionType<MultiChoice> = {
    begin: (question, random) =>
        question.keepOrder ? question : { ...question, options: shuffle(question.options, random) },
    fields: getChoiceFields,
    render: renderChoices,
    isComplete: (question, response) => getChosen(question, response).length > 0,
    grade: gradeChoices,
    feedback: (question, response) =>
        getChosen(question, response)
            .map(({ feedback }) => feedback ?? '')
            .join(''),
    rightAnswer: describeRightChoices,
};

/**
 * Draws one number for each item and sorts by them: 0.7, 0.1, 0.4 for a, b, c give b, c, a. The
 * list passed in stays as it is, and the same numbers give the same order again.
 */
export function shuffle<T>(items: T[], random: () => number): T[] {
    return items
        .map(item => ({ item, place: random() }))
        .sort((a, b) => a.place - b.place)
        .map(({ item }) => item);
}

/** One group of radio buttons, or a box for each option. */
export function getChoiceFields({ options, multiple }: Choices): Record<string, RegExp> {
    // Three options give either the fields "choice0" to "choice2" or one field "answer" that takes
    // 0, 1 or 2.
    return multiple
        ? Object.fromEntries(options.map((_, index) => [`choice${index}`, TICK]))
        : { answer: new RegExp(options.map((_, index) => index).join('|')) };
}

export function renderChoices(question: Choices, view: QuestionView): string {
    const { options, multiple } = question;
    const chosen = getChosen(question, view.response);
    const disabled = view.isReadOnly ? ' disabled="disabled"' : '';
    const rows = options.map((option, index) => {
        // Compares the objects themselves, so two options with the same text are still told apart.
        const isChosen = chosen.includes(option);
        const checked = isChosen ? ' checked="checked"' : '';
        const name = view.prefix + (multiple ? `choice${index}` : 'answer');
        // Radio buttons share a name, so their ids need the index for the labels to find them.
        const id = multiple ? name : name + index;
        // A browser sends nothing for an empty box, so the hidden field in front supplies the 0.
        const field = multiple
            ? `<input type="hidden" name="${name}" value="0"><input type="checkbox" name="${name}" value="1" id="${id}"${checked}${disabled}>`
            : `<input type="radio" name="${name}" value="${index}" id="${id}"${checked}${disabled}>`;
        const feedback =
            isChosen && view.showsCorrectness && option.feedback
                ? ` <div class="specificfeedback">${view.html(option.feedback)}</div>`
                : '';

        return `<div class="r${index % 2}">${field}
<label for="${id}" class="ml-1"><span class="answernumber">${'abcdefghijklmnopqrstuvwxyz'[index]}. </span>${view.html(option.text)}</label>
${isChosen ? markIcon(view, option.fraction ?? 0) : ''}${feedback}</div>`;
    });

    return `<div class="qtext">${view.html(question.text)}</div>
<fieldset class="ablock"><legend class="prompt">${multiple ? 'Select one or more:' : 'Select one:'}</legend>
<div class="answer">${rows.join('\n')}</div></fieldset>`;
}

/**
 * The result follows the order of the options. With no answer it is empty.
 */
export function getChosen({ options, multiple }: Choices, response: Response): Option[] {
    return options.filter((_, index) =>
        multiple ? response[`choice${index}`] === '1' : response.answer === String(index),
    );
}

/**
 * Fractions of 0.5, 0.5 and -0.25 add up to 0.75 if all three are ticked. The limits keep wrong
 * ticks from going below 0 and generous fractions from going above 1.
 */
export function gradeChoices(question: Choices, response: Response): number {
    const sum = getChosen(question, response).reduce((total, { fraction = 0 }) => total + fraction, 0);

    return Math.min(1, Math.max(0, sum));
}

/**
 * Options that earn only a part of the mark are listed too.
 */
export function describeRightChoices({ options }: Choices): string {
    const right = options.filter(({ fraction = 0 }) => fraction > 0).map(({ text }) => text);

    return `The correct answer is: ${right.join(', ')}`;
}
