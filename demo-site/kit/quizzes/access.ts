import {
    QUIZ_ACCESS_RULES,
    QUIZ_PAGE_LEFT_ERROR,
    QUIZ_PASSWORD_ERROR,
    QUIZ_PASSWORD_FIELD,
} from '../../../src/core/site-protocol/quiz';
import type { Quiz } from '../../content/activities/quiz';
import type { User } from '../../content/people';
import type { Site } from '../../site';
import { isTeacher } from '../access';
import { now } from '../clock';
import { noPermission, refusal } from '../errors';
import { list, text } from '../types';
import { getAttempts, getEndTime, isOpen, type Attempt, type getQuizFor } from './attempts';

type QuizWithDefaults = ReturnType<typeof getQuizFor>;

/** A rule that a plug-in brings. */
export const HONOUR_RULE = 'quizaccess_honour';

/** What the learner gives to be let in, such as the password. */
export const preflightData = () => list({ name: text(), value: text() }).default([]);

/** The names of the rules that a quiz has switched on. */
export function getActiveRules(quiz: QuizWithDefaults): string[] {
    const rules = {
        [QUIZ_ACCESS_RULES.NUM_ATTEMPTS]: quiz.attempts,
        [QUIZ_ACCESS_RULES.OPEN_CLOSE_DATE]: quiz.timeopen || quiz.timeclose,
        [QUIZ_ACCESS_RULES.DELAY_BETWEEN_ATTEMPTS]: quiz.delay,
        [QUIZ_ACCESS_RULES.TIME_LIMIT]: quiz.timelimit,
        [QUIZ_ACCESS_RULES.PASSWORD]: quiz.password,
        [QUIZ_ACCESS_RULES.OFFLINE_ATTEMPTS]: quiz.allowofflineattempts,
    };

    return Object.entries(rules)
        .filter(([, isActive]) => isActive)
        .map(([name]) => name)
        .concat(quiz.rules ?? []);
}

/** The rules in words, as the quiz's page tells them. */
export function describeRules(quiz: QuizWithDefaults): string[] {
    const date = (time: number): string =>
        new Date(time * 1000).toLocaleString('en-GB', { dateStyle: 'full', timeStyle: 'short' });

    return [
        quiz.attempts && `Attempts allowed: ${quiz.attempts}`,
        quiz.timeopen > now() && `This quiz will open at ${date(quiz.timeopen)}`,
        quiz.timeclose && `This quiz will close at ${date(quiz.timeclose)}.`,
        quiz.timelimit && `Time limit: ${quiz.timelimit / 60} mins`,
        quiz.password && 'To attempt this quiz you need to know the quiz password',
    ].filter(rule => typeof rule === 'string');
}

/** Why nobody gets into the quiz at the moment, with or without an attempt. */
export function getAccessReasons(site: Site, user: User, quiz: QuizWithDefaults): string[] {
    if (isTeacher(site, user, quiz.course)) {
        return [];
    }

    return quiz.timeopen > now() || (quiz.timeclose && quiz.timeclose < now() && !quiz.allowofflineattempts)
        ? ['This quiz is currently not available.']
        : [];
}

/** Why somebody can't begin another attempt. */
export function getNewAttemptReasons(site: Site, user: User, quiz: QuizWithDefaults): string[] {
    const own = getAttempts(site, quiz.id, user.id);
    const last = own.at(-1);

    if (isTeacher(site, user, quiz.course)) {
        return [];
    }

    return [
        ...(quiz.attempts && own.length >= quiz.attempts ? ['No more attempts are allowed'] : []),
        ...(quiz.delay && last?.timefinish && last.timefinish + quiz.delay > now()
            ? ['You must wait before you may re-attempt this quiz.']
            : []),
        ...(quiz.timeclose && quiz.timeclose < now() ? ['This quiz is closed.'] : []),
    ];
}

/** Refuses those who don't know the password. The site asks everybody with an attempt in progress again. */
export function checkPreflight(quiz: QuizWithDefaults, sent: { name: string; value: string }[]): void {
    const given = sent.find(({ name }) => name === QUIZ_PASSWORD_FIELD)?.value;

    if (quiz.password && given !== quiz.password) {
        throw refusal(QUIZ_PASSWORD_ERROR, 'The password entered was incorrect.');
    }
    if (quiz.rules?.includes(HONOUR_RULE) && !sent.some(({ name, value }) => name === 'honour' && value === '1')) {
        throw refusal('honourmissing', 'Say that the work is your own first.');
    }
}

/** An attempt that its owner can still work on. */
export function requireOpen(attempt: Attempt): void {
    if (!isOpen(attempt)) {
        throw refusal('attemptalreadyclosed', 'This attempt has already been finished.');
    }
}

/** Quizzes that go only forwards show no page again that was left. */
export function requireReachable({ navmethod }: QuizWithDefaults, { currentpage }: Attempt, page: number): void {
    if (navmethod === 'sequential' && page < currentpage) {
        throw refusal(QUIZ_PAGE_LEFT_ERROR, 'Out of sequence access.');
    }
}

/** When the clock of an attempt runs out, for those who still work on it. */
export const getVisibleEndTime = (quiz: Quiz, attempt?: Attempt): number =>
    attempt && isOpen(attempt) ? getEndTime(quiz, attempt) : 0;

/** Learners may only ask for what is theirs. */
export function requireOwnOrTaught(site: Site, user: User, { course }: Quiz, userId: number): void {
    if (userId && userId !== user.id && !isTeacher(site, user, course)) {
        throw noPermission('mod/quiz:viewreports');
    }
}
