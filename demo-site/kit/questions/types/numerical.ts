/*
 * Reads a number from a text field and compares it with the right one, allowing for a tolerance
 * and for units. `readNumber` splits the typed text for both completeness and grading. The unit
 * comes from a field of its own if `unitForm` is "radio" or "select", otherwise from what stands
 * behind the number. The shared functions need only a text, an answer and the settings for
 * numbers, so they also serve questions of other types.
 */
import { escapeHtml } from '../../html';
import type { QuestionBase, QuestionType, QuestionView, Response } from '../question';
import { renderTextField } from './shortanswer';

/** How the unit is given: written behind the number, chosen, or not at all. The site's codes are their places. */
const UNIT_FORMS = ['input', 'radio', 'select', 'none'] as const;

export interface NumberAnswer {
    /** How far an answer may be off. */
    tolerance?: number;
    /** The right unit first, then others with what one of them is in the right one. */
    units?: { name: string; factor?: number }[];
    /**
     * "none" unless given, which adds no field but still lets a unit be written behind the number.
     */
    unitForm?: (typeof UNIT_FORMS)[number];
    /** The unit stands in front of the number, like "€ 5". */
    unitsleft?: boolean;
}

export interface Numerical extends QuestionBase, NumberAnswer {
    type: 'numerical';
    answer: number;
}

type WithNumber = Pick<Numerical, 'text' | 'answer'> & NumberAnswer;

export const getNumberFields = (question: WithNumber): Record<string, RegExp> => ({
    answer: /.*/s,
    ...(hasUnitField(question) && { unit: /.*/ }),
});

/**
 * "input" has no field of its own, as its unit is typed together with the number.
 */
const hasUnitField = ({ unitForm }: NumberAnswer): boolean => unitForm === 'radio' || unitForm === 'select';

export function renderNumberQuestion(question: WithNumber, view: QuestionView): string {
    const field = `<label for="${view.prefix}answer">Answer:</label> <span class="answer">${renderTextField(view, 'answer', gradeNumber(question, view.response))}</span>`;
    const units = renderUnits(question, view);

    return `<div class="qtext">${view.html(question.text)}</div>
<div class="ablock">${question.unitsleft ? units + field : field + units}</div>`;
}

function renderUnits({ units = [], unitForm }: WithNumber, view: QuestionView): string {
    const name = `${view.prefix}unit`;
    const disabled = view.isReadOnly ? ' disabled="disabled"' : '';
    const chosen = view.response.unit;

    if (unitForm === 'select') {
        // The empty name in front becomes the option for no unit, which `isNumberComplete` doesn't
        // accept.
        const options = ['', ...units.map(unit => unit.name)].map(
            unit =>
                `<option value="${unit}"${unit === chosen ? ' selected="selected"' : ''}>${escapeHtml(unit)}</option>`,
        );

        return ` <label for="menu${name}" class="accesshide">Select one unit</label>
<select id="menu${name}" name="${name}" class="select custom-select"${disabled}>${options.join('')}</select>`;
    }

    return unitForm === 'radio'
        ? ` <span class="unitchoices">${units
              .map(
                  (unit, index) =>
                      `<input type="radio" name="${name}" id="${name}_${index}" value="${unit.name}"${unit.name === chosen ? ' checked="checked"' : ''}${disabled}> <label for="${name}_${index}">${escapeHtml(unit.name)}</label>`,
              )
              .join(' ')}</span>`
        : '';
}

/**
 * A unit is demanded only where it has its own field; one typed behind the number may be left out.
 */
export const isNumberComplete = (question: WithNumber, { answer = '', unit = '' }: Response): boolean =>
    !Number.isNaN(readNumber(answer).value) && (!hasUnitField(question) || unit !== '');

/** Takes the number apart from a unit that is written with it. */
function readNumber(text: string): { value: number; unit: string } {
    // "1,5e3 kg" gives "1,5e3" and "kg". A text that doesn't start with a number, like "about 5",
    // doesn't match and leaves both empty.
    const [, number = '', unit = ''] = /^\s*([-+]?\d*[.,]?\d+(?:e[-+]?\d+)?)\s*(.*?)\s*$/i.exec(text) ?? [];

    // The test for an empty number is needed because `Number('')` is 0, which would pass as an
    // answer.
    return { value: number ? Number(number.replace(',', '.')) : NaN, unit };
}

/**
 * Gives 1 or 0, nothing between. For 5 with "cm" at a factor of 0.01, "500 cm" becomes 500 × 0.01
 * = 5 and is right. Without a number the comparison is with NaN, which is false, so the grade is
 * 0.
 */
export function gradeNumber(question: WithNumber, { answer = '', unit }: Response): number {
    const { units = [], tolerance = 0, answer: right } = question;
    const { value, unit: written } = readNumber(answer);
    // With a field for the unit, one typed behind the number is ignored.
    const given = hasUnitField(question) ? unit : written;
    const factor = given ? units.find(({ name }) => name === given)?.factor : undefined;
    // A missing unit is let through and the number taken as it is. An unknown one is wrong, unless
    // the question lists no units at all.
    const isKnown = !units.length || !given || units.some(({ name }) => name === given);

    // With a little room for the numbers that a computer can't write down.
    return Number(isKnown && Math.abs(value * (factor ?? 1) - right) <= tolerance + Math.abs(right) * 1e-9);
}

/**
 * Rounds to four places, and `Number` drops the zeros at the end: 2.5 becomes "2.5000" and then
 * 2.5 again. Trimming removes the space left when there is no unit.
 */
export const describeNumber = ({ answer, units = [] }: WithNumber): string =>
    `The correct answer is: ${Number(answer.toFixed(4))} ${units[0]?.name ?? ''}`.trim();

/**
 * Without a `unitForm`, `showunits` is "3", the place of "none" in `UNIT_FORMS`. Reordering that
 * list would change the codes.
 */
export const getUnitSettings = ({ unitForm = 'none', unitsleft }: NumberAnswer): Record<string, unknown> => ({
    unitgradingtype: hasUnitField({ unitForm }) ? '1' : '0',
    unitpenalty: '0.1000000',
    showunits: String(UNIT_FORMS.indexOf(unitForm)),
    unitsleft: unitsleft ? '1' : '0',
});

export const numerical: QuestionType<Numerical> = {
    fields: getNumberFields,
    render: renderNumberQuestion,
    isComplete: isNumberComplete,
    grade: gradeNumber,
    rightAnswer: describeNumber,
    settings: getUnitSettings,
};
