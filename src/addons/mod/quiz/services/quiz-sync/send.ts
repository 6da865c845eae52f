import { CoreError } from '@core/classes/errors/error';
import type { CoreWSError } from '@core/classes/errors/wserror';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { MISSING_RECORD_ERROR_CODE } from '@core/site-protocol/errors';
import { QUIZ_ATTEMPT_STATES, QUIZ_PAGE_BREAK } from '@core/site-protocol/quiz';
import { Translate } from '@core/singletons/translate';
import { arrayToObject } from '@core/utils/lists';
import { ignoreErrors } from '@core/utils/promises';
import { QUIZ_COMPONENT } from '../../component';
import { TYPED_ANSWERS_FINISH } from '../database/offline';
import { AddonModQuiz } from '../quiz';
import { AddonModQuizOffline, type SlotAnswers } from '../quiz-offline';
import type { QuizAttempt, QuizPreflightData, QuizRecord } from '../types';
import { isOnSite, validateQuestions } from './validate';
import type { WaitingAttempt } from './waiting';

export interface SentAttempt {
    /** The questions of the answers that waited, by slot. */
    questions: Record<number, AttemptQuestion>;

    /** Sentences for the user about answers that had to be given up. */
    warnings: string[];

    /** Whether the attempt was handed in. */
    isFinished: boolean;
}

/**
 * Sends what waits of an attempt that is still open on the site. Whatever rejects here leaves the answers on the device.
 *
 * @param attempt As the site has it now.
 */
export async function sendAttempt(
    quiz: QuizRecord,
    attempt: QuizAttempt,
    { answers: waiting, finish: wish, currentPage }: WaitingAttempt,
    preflightData: QuizPreflightData,
    siteId: string,
): Promise<SentAttempt> {
    const answers = AddonModQuizOffline.classifyAnswersInQuestions(waiting);
    // The site takes no more answers, but it can still be told that the attempt is handed in.
    const isOverdue = attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE;
    const questions = isOverdue ? {} : await readQuestions(quiz, attempt, answers, preflightData, siteId);
    const unconfirmed = (await AddonModQuizOffline.getUnconfirmedAnswers(attempt.id, siteId)) ?? {};
    const isDiscarded = validateQuestions(
        questions,
        answers,
        AddonModQuizOffline.classifyAnswersInQuestions(unconfirmed),
    );

    await Promise.all(
        Object.entries(answers).map(([slot, { answers: own }]) =>
            CoreQuestionDelegate.prepareSyncData(
                questions[Number(slot)],
                own,
                QUIZ_COMPONENT,
                quiz.coursemodule,
                siteId,
            ),
        ),
    );

    const isTimeUp = wish === TYPED_ANSWERS_FINISH.TIME_UP;
    // Only as long as there is time can the user look at the answers again.
    const finish = wish !== TYPED_ANSWERS_FINISH.NO && (!isDiscarded || isTimeUp || isOverdue);
    const left = AddonModQuizOffline.extractAnswersFromQuestions(answers);

    if (finish || Object.keys(left).length) {
        // A device without room for this note sends them all the same.
        await ignoreErrors(AddonModQuizOffline.beginSending(attempt.id, left, siteId));
        await AddonModQuiz.processAttemptOnline(attempt.id, left, preflightData, finish, isTimeUp, siteId);
    }
    if (!finish && currentPage !== undefined) {
        await ignoreErrors(AddonModQuiz.logViewAttempt(attempt.id, currentPage, preflightData, false, siteId));
    }

    return {
        questions,
        warnings: isDiscarded ? [getWarning(wish !== TYPED_ANSWERS_FINISH.NO && !finish)] : [],
        isFinished: finish,
    };
}

/**
 * What to tell the user of answers to an attempt that is over on the site, or that the site no longer has. Nothing, when the
 * site has them.
 */
export async function getClosedAttemptWarnings(
    quiz: QuizRecord,
    attempt: QuizAttempt | undefined,
    { attemptId, answers: waiting, finish }: WaitingAttempt,
    siteId: string,
): Promise<string[]> {
    if (!attempt) {
        await requireGone(attemptId, siteId);
    } else if (await hasArrived(quiz, waiting, attemptId, finish, siteId)) {
        return [];
    }

    return [Translate.instant('addon.mod_quiz.warningattemptfinished')];
}

/** Reads the pages that the answers stand on, as far as the site still shows them. */
async function readQuestions(
    quiz: QuizRecord,
    attempt: QuizAttempt,
    answers: Record<number, SlotAnswers>,
    preflightData: QuizPreflightData,
    siteId: string,
): Promise<Record<number, AttemptQuestion>> {
    const layout = attempt.layout ?? '';
    const pages = AddonModQuiz.getPagesFromLayoutAndQuestions(layout, answers);
    const questions = await AddonModQuiz.getAllQuestionsData(quiz, attempt, preflightData, {
        pages,
        cmId: quiz.coursemodule,
        readingStrategy: ReadingStrategy.ONLY_NETWORK,
        siteId,
    });
    const slots = layout.split(',').filter(element => element && element !== QUIZ_PAGE_BREAK);

    const types = Object.values(questions).flatMap(({ slot, type }) => (slot in answers ? [type] : []));

    // Only with an account in use does the app know how the answers of each type are sent.
    if (AddonModQuiz.getUnsupportedQuestions(types).length) {
        throw new CoreError(Translate.instant('addon.mod_quiz.errorgetquestions'));
    }
    // Half an answer of the site is no reason to give up the user's.
    if (!AddonModQuiz.isNavigationSequential(quiz) && slots.some(slot => slot in answers && !(slot in questions))) {
        throw new CoreError(Translate.instant('addon.mod_quiz.errorgetquestions'));
    }

    return questions;
}

async function hasArrived(
    quiz: QuizRecord,
    waiting: QuestionAnswersMap,
    attemptId: number,
    finish: number,
    siteId: string,
): Promise<boolean> {
    const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const review = await ignoreErrors(AddonModQuiz.getAttemptReview(attemptId, options));
    const wasSent = !!(await AddonModQuizOffline.getUnconfirmedAnswers(attemptId, siteId));
    if (!review) {
        // The last that was heard of it is that it was being handed in from here.
        return finish !== TYPED_ANSWERS_FINISH.NO && wasSent;
    }

    const questions = arrayToObject(review.questions, 'slot');

    return Object.entries(AddonModQuizOffline.classifyAnswersInQuestions(waiting)).every(
        // Files go before the answers.
        ([slot, { answers }]) => slot in questions && isOnSite(questions[slot], answers, wasSent),
    );
}

/** Rejects unless the site says that there is no such attempt: a list may lack one for other reasons. */
async function requireGone(attemptId: number, siteId: string): Promise<void> {
    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const error = await AddonModQuiz.getAttemptReview(attemptId, options).then(
        () => undefined,
        (reason: unknown) => reason,
    );

    if ((error as CoreWSError | undefined)?.errorcode !== MISSING_RECORD_ERROR_CODE) {
        throw error ?? new CoreError(Translate.instant('addon.mod_quiz.errorgetattempt'));
    }
}

const getWarning = (isLeftOpen: boolean): string =>
    Translate.instant(
        isLeftOpen ? 'addon.mod_quiz.warningdatadiscardedfromfinished' : 'addon.mod_quiz.warningdatadiscarded',
    );
