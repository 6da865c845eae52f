/*
 * Lists the attempts of one user at a quiz, narrowed by status and by whether previews are wanted.
 * Whether marks are shown is decided for each attempt, from its own review options.
 */
import { defineFunction } from '../kit/function';
import { getAttempts, getQuizFor, isOpen } from '../kit/quizzes/attempts';
import { requireOwnOrTaught } from '../kit/quizzes/access';
import { attemptRecord, describeAttempt } from '../kit/quizzes/records';
import { getReviewOptions, showsMarks } from '../kit/quizzes/review';
import { bool, int, list, oneOf, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        quizid: int(),
        userid: int().default(0),
        status: oneOf('all', 'finished', 'unfinished').default('finished'),
        includepreviews: bool().default(false),
    },
    answer: { attempts: list(attemptRecord), warnings: warnings() },
    run({ quizid, userid, status, includepreviews }, { site, user }) {
        const quiz = getQuizFor(site, user, quizid);
        requireOwnOrTaught(site, user, quiz, userid);

        // A userid of 0 stands for the caller. Unless all are wanted, an attempt stays if its
        // being open agrees with unfinished ones being asked for, so the default keeps those that
        // aren't open.
        const found = getAttempts(site, quizid, userid || user.id)
            .filter(({ preview }) => includepreviews || !preview)
            .filter(attempt => status === 'all' || isOpen(attempt) === (status === 'unfinished'));

        return {
            attempts: found.map(attempt => describeAttempt(attempt, showsMarks(getReviewOptions(quiz, attempt)))),
            warnings: [],
        };
    },
});
