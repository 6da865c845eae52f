/*
 * Fills the places in a text with small questions and grades them with the code of other question
 * types. `gradePart` picks the rule for a part, and both the total and the marks on the page come
 * from it. A response holds one string per part: the index of an option for lists and radio
 * buttons, the typed text for the rest.
 */
import { escapeHtml } from '../../html';
import { getCorrectness, markClass, markIcon } from '../marks';
import type { QuestionBase, QuestionType, QuestionView, Response } from '../question';
import { getChosen, gradeChoices, type Option } from './multichoice';
import { gradeNumber } from './numerical';
import { shortanswer, type ShortAnswer } from './shortanswer';

type Part =
    | { kind: 'words'; answers: ShortAnswer['answers'] }
    | { kind: 'number'; answer: number; tolerance?: number }
    | { kind: 'list' | 'radios'; options: Option[] };

/** A text with small questions in it. */
export interface EmbeddedAnswers extends QuestionBase {
    type: 'multianswer';
    /** HTML. "{#2}" is the place of the second part. */
    text: string;
    /**
     * Their order counts: the first is "{#1}" in the text and "sub1_answer" in the response.
     */
    parts: Part[];
}

const getName = (index: number): string => `sub${index + 1}_answer`;

/**
 * The borrowed functions expect a question and a response, so the part is dressed up as a question
 * with an empty text.
 */
function gradePart(part: Part, answer = ''): { fraction: number; feedback: string } {
    if (part.kind === 'words') {
        const question: ShortAnswer = { type: 'shortanswer', text: '', answers: part.answers };

        return {
            fraction: shortanswer.grade(question, { answer }) ?? 0,
            feedback: shortanswer.feedback!(question, { answer }),
        };
    }
    if (part.kind === 'number') {
        // No units are passed on, so whatever is written behind the number is ignored: "5 kg" is
        // right for 5.
        return { fraction: gradeNumber({ ...part, text: '' }, { answer }), feedback: '' };
    }

    // `multiple` is missing here, so `getChosen` goes by `answer` and finds one option at most.
    // With none the fraction is 0 and the feedback empty.
    const question = { text: '', options: part.options };

    return {
        fraction: gradeChoices(question, { answer }),
        feedback: getChosen(question, { answer })[0]?.feedback ?? '',
    };
}

export const multianswer: QuestionType<EmbeddedAnswers> = {
    fields: ({ parts }) =>
        Object.fromEntries(
            parts.map((part, index) => [getName(index), 'options' in part ? /\d+/ : /.*/s] as [string, RegExp]),
        ),
    // The places are filled after `view.html` has run, so the inputs don't pass through it.
    render: ({ text, parts }, view) =>
        `<div>${view.html(text).replace(/\{#(\d+)\}/g, (_, number: string) => renderPart(parts[Number(number) - 1], Number(number) - 1, view))}</div>`,
    isComplete: ({ parts }, response) => parts.every((_, index) => isAnswered(response, index)),
    isGradable: ({ parts }, response) => parts.some((_, index) => isAnswered(response, index)),
    // Parts weigh the same: fractions of 1, 0.5 and 0 make a grade of 0.5.
    grade: ({ parts }, response) =>
        parts.reduce((sum, part, index) => sum + gradePart(part, response[getName(index)]).fraction, 0) / parts.length,
};

/**
 * Compares with the empty string because "0", the first option, is an answer.
 */
const isAnswered = (response: Response, index: number): boolean => (response[getName(index)] ?? '') !== '';

function renderPart(part: Part, index: number, view: QuestionView): string {
    const name = view.prefix + getName(index);
    const answer = view.response[getName(index)] ?? '';
    const { fraction, feedback } = gradePart(part, answer);
    const mark = markClass(view, fraction);
    const label = `<label class="subq accesshide" for="${name}">Answer ${index + 1}</label>`;

    switch (part.kind) {
        case 'words':
        case 'number':
            return `<span class="subquestion">${label}<input type="text" name="${name}" id="${name}" value="${escapeHtml(answer)}" size="10" autocomplete="off" class="form-control ${mark}"${view.isReadOnly ? ' readonly="readonly"' : ''}>${renderMark(view, fraction, feedback)}</span>`;
        case 'list': {
            // Values count from 0, unlike the numbers in field names. The empty option put in
            // front of them leaves the part unanswered.
            const options = part.options.map(
                ({ text }, value) =>
                    `<option value="${value}"${String(value) === answer ? ' selected="selected"' : ''}>${text}</option>`,
            );

            return `<span class="subquestion">${label}<select id="${name}" name="${name}" class="select custom-select ${mark}"${view.isReadOnly ? ' disabled="disabled"' : ''}><option value="">&nbsp;</option>${options.join('')}</select>${renderMark(view, fraction, feedback)}</span>`;
        }
        case 'radios': {
            const options = part.options.map(({ text }, value) => {
                // The mark goes beside the chosen button, so a group without a choice shows none.
                const isChosen = String(value) === answer;
                const state = `${isChosen ? ' checked="checked"' : ''}${view.isReadOnly ? ' disabled="disabled"' : ''}`;

                return `<div class="r${value % 2}"><input type="radio" name="${name}" id="${name}${value}" value="${value}"${state}> <label for="${name}${value}">${text}</label>${isChosen ? renderMark(view, fraction, feedback) : ''}</div>`;
            });

            return `<fieldset class="answer">${options.join('')}</fieldset>`;
        }
    }
}

/**
 * The hint behind the icon joins the label for the fraction and the feedback of the answer.
 */
const renderMark = (view: QuestionView, fraction: number, feedback: string): string =>
    markIcon(view, fraction, `${getCorrectness(fraction).label}<br>${view.html(feedback)}`);
