/*
 * Shows a text and asks nothing: without any fields it counts as complete at once, and its grade
 * is 0.
 */
import type { QuestionBase, QuestionType } from '../question';

/** Something to read between the questions. */
export interface Description extends QuestionBase {
    type: 'description';
}

export const description: QuestionType<Description> = {
    behaviour: 'informationitem',
    fields: () => ({}),
    render: ({ text }, view) => `<div class="qtext">${view.html(text)}</div>`,
    isComplete: () => true,
    grade: () => 0,
};
