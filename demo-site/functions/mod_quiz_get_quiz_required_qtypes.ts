/*
 * Answers with the types of the questions in a quiz, over all its pages, each type once and in the
 * order of first appearance.
 */
import { defineFunction } from '../kit/function';
import { getQuizFor } from '../kit/quizzes/attempts';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { quizid: int() },
    answer: { questiontypes: list(text()), warnings: warnings() },
    run({ quizid }, { site, user }) {
        const { pages } = getQuizFor(site, user, quizid);

        return { questiontypes: [...new Set(pages.flat().map(({ type }) => type))], warnings: [] };
    },
});
