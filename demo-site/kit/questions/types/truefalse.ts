/*
 * Offers two radio buttons and grades the chosen one as 1 or 0. The values "1" and "0" link the
 * parts: the buttons send them, the field pattern admits them and grading compares them with the
 * question's truth.
 */
import { markIcon } from '../marks';
import type { QuestionBase, QuestionType } from '../question';

export interface TrueFalse extends QuestionBase {
    type: 'truefalse';
    isTrue: boolean;
    /** HTML for those who got it wrong. */
    feedback?: string;
}

const OPTIONS = [
    { value: '1', name: 'true', label: 'True' },
    { value: '0', name: 'false', label: 'False' },
];

export const truefalse: QuestionType<TrueFalse> = {
    fields: () => ({ answer: /[01]/ }),
    render(question, view) {
        const options = OPTIONS.map(({ value, name, label }, index) => {
            // Both buttons share a name, so that one excludes the other, but each label needs an
            // id of its own.
            const id = `${view.prefix}answer${name}`;
            const isChosen = view.response.answer === value;
            const state = (isChosen ? ' checked="checked"' : '') + (view.isReadOnly ? ' disabled="disabled"' : '');

            return `<div class="r${index}"><input type="radio" name="${view.prefix}answer" value="${value}" id="${id}"${state}>
<label for="${id}" class="ml-1">${label}</label>${isChosen ? markIcon(view, Number(question.isTrue === (value === '1'))) : ''}</div>`;
        });

        return `<div class="qtext">${view.html(question.text)}</div>
<fieldset class="ablock"><legend class="prompt">Select one:</legend><div class="answer">${options.join('\n')}</div></fieldset>`;
    },
    isComplete: (_question, { answer = '' }) => answer !== '',
    // With no answer, undefined equals neither value, so the mark is 0.
    grade: ({ isTrue }, { answer }) => Number(answer === (isTrue ? '1' : '0')),
    // A mark of 0 is falsy, so an unanswered question gets this feedback too.
    feedback: (question, response) => (truefalse.grade(question, response) ? '' : (question.feedback ?? '')),
    rightAnswer: ({ isTrue }) => `The correct answer is '${isTrue ? 'True' : 'False'}'.`,
};
