/*
 * Shows a range input from 0 to the question's maximum and gives the full mark for exactly the
 * right number, otherwise none.
 */
import type { QuestionBase, QuestionType } from '../question';

/** A number on a scale. The app knows it only by a plug-in. */
export interface Slider extends QuestionBase {
    type: 'slider';
    max: number;
    answer: number;
}

export const slider: QuestionType<Slider> = {
    fields: () => ({ answer: /\d+/ }),
    render: ({ text, max }, { html, prefix, response, isReadOnly }) => `<div class="qtext">${html(text)}</div>
<div class="ablock"><input type="range" name="${prefix}answer" min="0" max="${max}" value="${response.answer ?? 0}"${isReadOnly ? ' disabled' : ''}></div>`,
    isComplete: (_question, { answer = '' }) => answer !== '',
    // Compared as numbers, so "07" equals 7. An undefined answer becomes NaN, which equals
    // nothing.
    grade: (question, { answer }) => Number(Number(answer) === question.answer),
    rightAnswer: ({ answer }) => `The correct answer is ${answer}.`,
};
