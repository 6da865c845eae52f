/*
 * Tells in words and times how an attempt stands. The due date is the centre: the readable state,
 * the warning and the check before an automatic save all derive from it. The quiz and the attempt
 * hold times in seconds, while due dates, the current time and the dates to be written are in
 * milliseconds, so values are multiplied by 1000 on the way.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { QUIZ_ATTEMPT_STATES } from '@core/site-protocol/quiz';
import { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import type { QuizAttempt, QuizRecord } from '../types';

const logger = CoreLogger.getInstance('AddonModQuizProvider');

const STATE_TEXTS: Record<string, string> = {
    [QUIZ_ATTEMPT_STATES.IN_PROGRESS]: 'addon.mod_quiz.stateinprogress',
    [QUIZ_ATTEMPT_STATES.OVERDUE]: 'addon.mod_quiz.stateoverdue',
    [QUIZ_ATTEMPT_STATES.FINISHED]: 'addon.mod_quiz.statefinished',
    [QUIZ_ATTEMPT_STATES.ABANDONED]: 'addon.mod_quiz.stateabandoned',
};

/** Nothing in the app can go on with such an attempt. */
export function isAttemptFinished(state?: string): boolean {
    return state === QUIZ_ATTEMPT_STATES.FINISHED || state === QUIZ_ATTEMPT_STATES.ABANDONED;
}

export function getAttemptReadableStateName(state = ''): string {
    const key = STATE_TEXTS[state];

    return key ? Translate.instant(key) : '';
}

export function getAttemptReadableState(quiz: QuizRecord, attempt: QuizAttempt): string[] {
    // Comes before the state, which doesn't yet tell that the attempt was finished on the device.
    if (attempt.finishedOffline) {
        return [Translate.instant('addon.mod_quiz.finishnotsynced')];
    }

    const name = getAttemptReadableStateName(attempt.state);
    const details = getDetails(quiz, attempt);

    return [name, details].filter(sentence => !!sentence);
}

function getDetails(quiz: QuizRecord, attempt: QuizAttempt): string {
    if (attempt.state === QUIZ_ATTEMPT_STATES.FINISHED) {
        return withDate('addon.mod_quiz.statefinisheddetails', (attempt.timefinish ?? 0) * 1000);
    }

    // Asked for overdue attempts alone, since other states would show no deadline here.
    const dueDate = attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE ? getAttemptDueDate(quiz, attempt) : 0;

    return dueDate ? withDate('addon.mod_quiz.stateoverduedetails', dueDate) : '';
}

/** In milliseconds; 0 for none. */
export function getAttemptDueDate(quiz: QuizRecord, attempt: QuizAttempt): number {
    // Zeros mean no limit and must go before the minimum is taken, or they would always win.
    const deadlines = [
        quiz.timelimit && attempt.timestart ? attempt.timestart + quiz.timelimit : 0,
        quiz.timeclose ?? 0,
    ].filter(deadline => !!deadline);
    if (!deadlines.length) {
        return 0;
    }

    // The earlier limit counts. A start at 1000 with a limit of 600 gives 1600; if the quiz closes
    // at 1500, the result is 1500000 in progress, and 1800000 when overdue with a grace period of
    // 300.
    const deadline = Math.min(...deadlines);
    switch (attempt.state) {
        case QUIZ_ATTEMPT_STATES.IN_PROGRESS:
            return deadline * 1000;
        case QUIZ_ATTEMPT_STATES.OVERDUE:
            return (deadline + (quiz.graceperiod ?? 0)) * 1000;
        default:
            logger.warn(`Unexpected state when getting due date: ${attempt.state}`);

            return 0;
    }
}

export function getAttemptDueDateWarning(quiz: QuizRecord, attempt: QuizAttempt): string | undefined {
    const dueDate = getAttemptDueDate(quiz, attempt);

    if (attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE) {
        return withDate('addon.mod_quiz.overduemustbesubmittedby', dueDate);
    }

    return dueDate ? withDate('addon.mod_quiz.mustbesubmittedby', dueDate) : undefined;
}

/** Whether an automatic save that is planned now would come too late. */
export function isAttemptTimeNearlyOver(quiz: QuizRecord, attempt: QuizAttempt, now: number): boolean {
    if (attempt.state !== QUIZ_ATTEMPT_STATES.IN_PROGRESS) {
        return true;
    }

    const dueDate = getAttemptDueDate(quiz, attempt);

    // Without a due date, time never runs out. With one at 1500000 and a period of 60 seconds,
    // this turns true at 1440000.
    return dueDate > 0 && now + (quiz.autosaveperiod ?? 0) * 1000 >= dueDate;
}

function withDate(key: string, time: number): string {
    return Translate.instant(key, { $a: CoreTimeUtils.userDate(time) });
}
