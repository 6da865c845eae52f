import { CoreError } from '@core/classes/errors/error';
import type { CoreWSError } from '@core/classes/errors/wserror';
import { CoreOutdatedWorkError } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreFile } from '@core/services/file';
import { MISSING_RECORD_ERROR_CODE } from '@core/site-protocol/errors';
import { QUESTION_OUT_OF_SEQUENCE } from '@core/site-protocol/question';
import {
    QUIZ_ATTEMPT_STATES,
    QUIZ_PAGE_BREAK,
    QUIZ_PAGE_LEFT_ERROR,
    QUIZ_PASSWORD_ERROR,
} from '@core/site-protocol/quiz';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { arrayToObject } from '@core/utils/lists';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { QUIZ_COMPONENT } from '../../component';
import { TYPED_ANSWERS_FINISH } from '../database/offline';
import { AddonModQuiz } from '../quiz';
import { getRestFolder } from '../quiz/answer-files';
import { AddonModQuizOffline, type SlotAnswers } from '../quiz-offline';
import { getPreflightData, readOpenAttempt } from '../quiz-download';
import type { QuizAttempt, QuizPreflightData, QuizRecord, QuizSyncOutcome } from '../types';
import { isOnSite, validateQuestions } from './validate';

/** The next try finds the attempt as it is then. */
const PASSING_REFUSALS = [QUESTION_OUT_OF_SEQUENCE, 'attemptalreadyclosed', QUIZ_PAGE_LEFT_ERROR, QUIZ_PASSWORD_ERROR];

/** What waits of one attempt. */
export interface WaitingAnswers {
    quizid: number;
    courseid: number;
    attemptId: number;
    answers: QuestionAnswersMap;

    /** One of `TYPED_ANSWERS_FINISH`. */
    finish: number;

    /** Where the user is, for attempts that are made on the device. */
    currentPage?: number;

    /** Where their files are, if the site could not take them before. */
    restFilesId?: string;
}

export interface SentAttempt {
    /** What the site could not take. */
    rest: QuestionAnswersMap;

    /** Why, as a text for the user. */
    reason: string;

    /** Whether the attempt is handed in, by the site's word. */
    isFinished: boolean;
}

/**
 * Sends what waits of an attempt, as the outbox wants it. What the site can't take waits by itself from then on, so that nothing
 * that is typed later takes its place.
 */
export async function sendWaiting(waiting: WaitingAnswers, siteId: string): Promise<Partial<QuizSyncOutcome>> {
    const { attemptId, answers, currentPage } = waiting;
    const quiz = await AddonModQuiz.getQuizById(waiting.courseid, waiting.quizid, { siteId });
    const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const [attempts, accessInfo] = await Promise.all([
        AddonModQuiz.getUserAttempts(quiz.id, options),
        AddonModQuiz.getQuizAccessInformation(quiz.id, options),
    ]).catch(waitLonger);
    const attempt = attempts.find(({ id }) => id === attemptId);

    if (!attempt || AddonModQuiz.isAttemptFinished(attempt.state)) {
        if (!attempt) {
            await requireGone(attemptId, siteId).catch(waitLonger);
        }
        if (!attempt || !(await hasArrived(quiz, waiting, siteId))) {
            await keepRest(quiz, waiting, answers, Translate.instant('addon.mod_quiz.warningattemptfinished'), siteId);
        }

        return {};
    }

    const preflightData = await getPreflightData(quiz, accessInfo, attempt, false, '', siteId);
    const { rest, reason, isFinished } = await sendAttempt(quiz, attempt, waiting, preflightData, siteId);

    await ignoreErrors(AddonModQuiz.invalidateAllQuizData(quiz.id, quiz.course, attemptId, siteId));
    if (!isFinished && currentPage !== undefined) {
        // The stored pages don't have the answers. Whoever goes on without a connection needs the new ones.
        const page = Math.max(currentPage, attempt.currentpage ?? 0);
        await readOpenAttempt(quiz, { ...attempt, currentpage: page }, preflightData, siteId).catch(waitLonger);
        await AddonModQuiz.getUserAttempts(quiz.id, options).catch(waitLonger);
    }
    await keepRest(quiz, waiting, rest, reason, siteId);

    if (isFinished || waiting.finish === TYPED_ANSWERS_FINISH.NO) {
        return { ...(isFinished && { attemptFinished: true }) };
    }

    return {
        warnings: [
            Object.keys(rest).length
                ? Translate.instant('addon.mod_quiz.warningdatadiscardedfromfinished')
                : await describeTimeLeft(quiz, attempt, siteId),
        ],
    };
}

/** For who has left an attempt when the time was up, and was given more of it. */
async function describeTimeLeft(quiz: QuizRecord, attempt: QuizAttempt, siteId: string): Promise<string> {
    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const known = await ignoreErrors(AddonModQuiz.getQuizById(quiz.course, quiz.id, options), quiz);

    return AddonModQuiz.getAttemptDueDateWarning(known, attempt) ?? Translate.instant('addon.mod_quiz.stateinprogress');
}

/**
 * Sends answers to an attempt that is still open on the site. Rejects when it doesn't have them.
 *
 * @param attempt As the site has it now.
 */
export async function sendAttempt(
    quiz: QuizRecord,
    attempt: QuizAttempt,
    {
        answers: waiting,
        finish: wish,
        currentPage,
        restFilesId,
    }: Pick<WaitingAnswers, 'answers' | 'finish' | 'currentPage' | 'restFilesId'>,
    preflightData: QuizPreflightData,
    siteId: string,
): Promise<SentAttempt> {
    const answers = AddonModQuizOffline.classifyAnswersInQuestions(waiting);
    // The site takes no more answers, but it can still be told that the attempt is handed in.
    const isOverdue = attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE;
    const questions = isOverdue
        ? {}
        : await readQuestions(quiz, attempt, answers, preflightData, siteId).catch(waitLonger);
    const unconfirmed = (await AddonModQuizOffline.getUnconfirmedAnswers(attempt.id, siteId)) ?? {};
    const rest = validateQuestions(questions, answers, AddonModQuizOffline.classifyAnswersInQuestions(unconfirmed));
    const isRefused = Object.keys(rest).length > 0;
    const isTimeUp = wish === TYPED_ANSWERS_FINISH.TIME_UP;
    // The site knows whether the time is up: a teacher may have given more since. Then the user can look at the answers again.
    const finish = isOverdue ? wish !== TYPED_ANSWERS_FINISH.NO : wish === TYPED_ANSWERS_FINISH.BY_USER && !isRefused;
    const reason = Translate.instant(`addon.mod_quiz.${isOverdue ? 'timeup' : 'warningdatadiscarded'}`);
    // Earlier versions of the app have left the files of a rest with those of the quiz.
    const hasOwnFiles =
        !!restFilesId &&
        (await promiseWorks(CoreFile.getDir(`${CoreFile.getUnsentFolder(siteId)}/${getRestFolder(attempt.id)}`)));
    let state = attempt.state;

    try {
        const fileRefusal = await uploadFiles(
            questions,
            answers,
            hasOwnFiles ? restFilesId : quiz.coursemodule,
            siteId,
        );
        const left = AddonModQuizOffline.extractAnswersFromQuestions(answers);
        const send = async (isFinal: boolean): Promise<string> => {
            // A device without room for this note sends them all the same.
            await ignoreErrors(AddonModQuizOffline.beginSending(attempt.id, left, siteId));

            return AddonModQuiz.processAttemptOnline(
                ...([attempt.id, left, preflightData, isFinal && finish, isFinal && isTimeUp, siteId] as const),
            );
        };

        if (fileRefusal) {
            // The other answers of an attempt made on the device are saved, in case the quiz closes. The attempt stays open.
            if (currentPage !== undefined && Object.keys(left).length) {
                await send(false);
            }

            throw fileRefusal;
        }
        if (finish || isTimeUp || Object.keys(left).length) {
            state = await send(true);
        }
        if (isTimeUp && !isOverdue && state === QUIZ_ATTEMPT_STATES.OVERDUE) {
            // Some quizzes want to be told within a time of grace.
            state = await AddonModQuiz.processAttemptOnline(attempt.id, {}, preflightData, true, true, siteId);
        }
    } catch (error) {
        throw PASSING_REFUSALS.includes((error as CoreWSError).errorcode ?? '') ? toFailure(error) : error;
    }
    const isFinished = state !== QUIZ_ATTEMPT_STATES.IN_PROGRESS && state !== QUIZ_ATTEMPT_STATES.OVERDUE;
    if (!isFinished && currentPage !== undefined) {
        await ignoreErrors(AddonModQuiz.logViewAttempt(attempt.id, currentPage, preflightData, false, siteId));
    }

    return { rest: AddonModQuizOffline.extractAnswersFromQuestions(rest), reason, isFinished };
}

/**
 * Uploads the files of the answers and prepares the answers for sending.
 *
 * @param answers By slot. Changed in place: an answer is removed when the site refuses one of its files.
 * @returns The first such refusal.
 */
async function uploadFiles(
    questions: Record<number, AttemptQuestion>,
    answers: Record<number, SlotAnswers>,
    filesId: string | number,
    siteId: string,
): Promise<unknown> {
    let refusal: unknown;

    await Promise.all(
        Object.entries(answers).map(async ([key, { answers: own }]) => {
            const slot = Number(key);

            try {
                await CoreQuestionDelegate.prepareSyncData(questions[slot], own, QUIZ_COMPONENT, filesId, siteId);
            } catch (error) {
                if (!isRefusedBySite(error)) {
                    throw error;
                }
                refusal ??= error;
                delete answers[slot];
            }
        }),
    );

    return refusal;
}

async function keepRest(
    quiz: QuizRecord,
    { attemptId, restFilesId }: WaitingAnswers,
    rest: QuestionAnswersMap,
    reason: string,
    siteId: string,
): Promise<void> {
    const hasAnswer = Object.entries(rest).some(
        ([name, value]) => !CoreQuestion.removeQuestionPrefix(name).startsWith(':') && !!value,
    );

    if (hasAnswer && restFilesId) {
        throw new CoreOutdatedWorkError(reason);
    }
    if (hasAnswer) {
        await AddonModQuizOffline.keepRest(quiz, attemptId, rest, siteId);
    }
}

/** What the site says of an attempt's state is no word on the answers. */
function waitLonger(error: unknown): never {
    throw isRefusedBySite(error) ? toFailure(error) : error;
}

const toFailure = (refusal: unknown): CoreError => new CoreError(getErrorMessageFromError(refusal) ?? '');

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
    if ((await AddonModQuiz.findUnsupportedQuestions(types)).length) {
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
    { attemptId, answers: waiting, finish }: WaitingAnswers,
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
