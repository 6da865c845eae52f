/*
 * Combines the review options of a user's finished attempts at a quiz into two lists. The right to
 * see that user's attempts is checked first; then each attempt's options are fetched and merged
 * name by name.
 */
import { defineFunction } from '../kit/function';
import { requireOwnOrTaught } from '../kit/quizzes/access';
import { getAttempts, getQuizFor } from '../kit/quizzes/attempts';
import { getReviewOptions } from '../kit/quizzes/review';
import { int, list, text, warnings } from '../kit/types';

/**
 * A function, so that each of the two answer fields gets a list description of its own.
 */
const options = () => list({ name: text(), value: int() });

/** What may be seen of at least one of somebody's attempts, and what of all of them. */
export default defineFunction({
    parameters: { quizid: int(), userid: int().default(0) },
    answer: { someoptions: options(), alloptions: options(), warnings: warnings() },
    run({ quizid, userid }, { site, user }) {
        const quiz = getQuizFor(site, user, quizid);
        requireOwnOrTaught(site, user, quiz, userid);

        const finished = getAttempts(site, quizid, userid || user.id).filter(({ state }) => state === 'finished');
        // Without a finished attempt, the options for no attempt stand in. The list is thus never
        // empty, which matters because Math.max of nothing is -Infinity.
        const each = (finished.length ? finished : [undefined]).map(attempt => getReviewOptions(quiz, attempt));
        // Turns yes and no into 1 and 0 and picks one for each name. If marks are visible in one
        // attempt and hidden in another, the maximum gives 1 for some and the minimum gives 0 for
        // all.
        const combine = (choose: (...values: number[]) => number) =>
            (
                [
                    'marks',
                    'overallfeedback',
                    'correctness',
                    'specificfeedback',
                    'generalfeedback',
                    'rightanswer',
                ] as const
            ).map(name => ({ name, value: choose(...each.map(set => Number(set[name]))) }));

        return { someoptions: combine(Math.max), alloptions: combine(Math.min), warnings: [] };
    },
});
