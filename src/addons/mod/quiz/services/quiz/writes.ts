/*
 * Sends what happens in a quiz attempt to the site: its start, saved answers, processed answers
 * and viewed pages. The exported functions turn their arguments into the parameters of the web
 * service and pass them to `write`, which picks the site and makes errors of warnings and of
 * missing answers. Where an answer has a field that confirms the work, the function checks that
 * field too. A promise that resolves therefore means that the site answered without a warning.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import type { QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreSites } from '@core/services/sites';
import { Translate } from '@core/singletons/translate';
import type { QuizAttempt, QuizPreflightData, QuizWarning } from '../types';
import { toPairs } from './reads';

interface Answer {
    warnings?: QuizWarning[];
}

export async function startAttempt(
    quizId: number,
    preflightData: QuizPreflightData,
    forceNew = false,
    siteId?: string,
): Promise<QuizAttempt> {
    const { attempt } = await write<Answer & { attempt?: QuizAttempt }>(
        'start_attempt',
        { quizid: quizId, preflightdata: toPairs(preflightData), forcenew: forceNew },
        siteId,
    );
    // An answer can come without warnings and still lack the attempt, so callers get either a real
    // attempt or an error.
    if (!attempt) {
        throw new CoreError(Translate.instant('addon.mod_quiz.errorgetattempt'));
    }

    return attempt;
}

export async function saveAttemptOnline(
    attemptId: number,
    answers: QuestionAnswersMap,
    preflightData: QuizPreflightData,
    siteId?: string,
): Promise<void> {
    const { status } = await write<Answer & { status: boolean }>(
        'save_attempt',
        { attemptid: attemptId, data: toPairs(answers), preflightdata: toPairs(preflightData) },
        siteId,
    );
    if (!status) {
        throw new CoreError('Cannot save data.');
    }
}

/** Resolves with the attempt's new state. */
export async function processAttemptOnline(
    attemptId: number,
    answers: QuestionAnswersMap,
    preflightData: QuizPreflightData,
    finish = false,
    timeUp = false,
    siteId?: string,
): Promise<string> {
    const { state } = await write<Answer & { state?: string }>(
        'process_attempt',
        {
            attemptid: attemptId,
            data: toPairs(answers),
            finishattempt: finish,
            timeup: timeUp,
            preflightdata: toPairs(preflightData),
        },
        siteId,
    );

    if (!state) {
        // Half an answer confirms nothing. The answers are sent again.
        throw new CoreError(Translate.instant('addon.mod_quiz.errorsaveattempt'));
    }

    return state;
}

/** The site needs these in order, so they never wait on the device. */
export async function logViewAttemptOnline(
    attemptId: number,
    page: number,
    preflightData: QuizPreflightData,
    siteId?: string,
): Promise<void> {
    await write('view_attempt', { attemptid: attemptId, page, preflightdata: toPairs(preflightData) }, siteId);
}

/**
 * `functionName` goes without its prefix: `save_attempt` is called as `mod_quiz_save_attempt`.
 */
async function write<Result extends Answer>(
    functionName: string,
    parameters: Record<string, unknown>,
    siteId?: string,
): Promise<Result> {
    const site = await CoreSites.getSite(siteId);
    const answer = await site.write<Result | null>(`mod_quiz_${functionName}`, parameters);
    // One warning is enough to fail the call, even beside a usable result, and only the first is
    // reported. An empty list counts as none, and a null answer falls through to the next check.
    if (answer?.warnings?.length) {
        throw new CoreWSError(answer.warnings[0]);
    }
    if (!answer) {
        throw new CoreError(Translate.instant('addon.mod_quiz.errorsaveattempt'));
    }

    return answer;
}
