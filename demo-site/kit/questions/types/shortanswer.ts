/*
 * Builds, checks and grades a question answered with a few typed words. Rendering grades the
 * current response first, because the field shows its mark through the fraction it is given. Grade
 * and feedback both go through the same matching function, so they can't disagree about which
 * answer fits.
 */
import { escapeHtml } from '../../html';
import { markClass, markIcon } from '../marks';
import type { QuestionBase, QuestionType, QuestionView } from '../question';

export interface ShortAnswer extends QuestionBase {
    type: 'shortanswer';
    /** What counts as right, with "*" for any words. The first that fits decides. */
    answers: { text: string; fraction?: number; feedback?: string }[];
    usecase?: boolean;
}

/** Five or more of these in the question's text stand for the field. */
const GAP = /_{5,}/;

export const shortanswer: QuestionType<ShortAnswer> = {
    fields: () => ({ answer: /.*/s }),
    render(question, view) {
        const field = renderTextField(view, 'answer', shortanswer.grade(question, view.response) ?? 0);
        const text = view.html(question.text);

        // Without a "g" flag the test keeps no position between calls, and only the first gap
        // becomes the field. The replacement is a function so that "$&" typed by a learner stays
        // plain text.
        return GAP.test(text)
            ? `<div class="qtext">${text.replace(GAP, () => field)}</div>`
            : `<div class="qtext">${text}</div>
<div class="ablock"><label for="${view.prefix}answer">Answer:</label> <span class="answer">${field}</span></div>`;
    },
    isComplete: (_question, { answer = '' }) => answer !== '',
    grade: (question, response) => findAnswer(question, response.answer)?.fraction ?? 0,
    feedback: (question, response) => findAnswer(question, response.answer)?.feedback ?? '',
    // Needs at least one answer, as the first is shown: "*pressure*" reads "pressure".
    rightAnswer: ({ answers }) => `The correct answer is: ${escapeHtml(answers[0].text.replaceAll('*', ''))}`,
};

/** A field for a few words, with its mark behind it. */
export function renderTextField(view: QuestionView, name: string, fraction: number, size = 30): string {
    const value = escapeHtml(view.response[name] ?? '');
    const id = view.prefix + name;

    return (
        `<input type="text" name="${id}" id="${id}" value="${value}" size="${size}" autocomplete="off"` +
        ` class="form-control d-inline ${markClass(view, fraction)}"${view.isReadOnly ? ' readonly="readonly"' : ''}>` +
        markIcon(view, fraction)
    );
}

function findAnswer({ answers, usecase }: ShortAnswer, given = ''): { fraction: number; feedback: string } | undefined {
    const found = answers.find(({ text }) => {
        // Only the stars act as wildcards, the rest is escaped: "a.b*c" becomes "a\.b.*c", which
        // fits "a.b and c" but not "axb c".
        const pattern = text
            .split('*')
            .map(part => part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
            .join('.*');

        return new RegExp(`^${pattern}$`, usecase ? 's' : 'is').test(given.trim());
    });

    // An answer without a fraction earns the full 1. No match gives undefined, which the callers
    // turn into 0 and no feedback.
    return found && { fraction: found.fraction ?? 1, feedback: found.feedback ?? '' };
}
