import type { CoreWSError } from '@core/classes/errors/wserror';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { CoreTextUtils } from '@core/services/utils/text';
import { QUESTION_TYPES } from '@core/site-protocol/question';
import { QUIZ_PAGE_LEFT_ERROR } from '@core/site-protocol/quiz';
import { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { arrayToObject } from '@core/utils/lists';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModQuizOffline } from '../quiz-offline';
import type { QuizAttempt, QuizPreflightData, QuizRecord } from '../types';
import { deleteAnswerFiles, getFileSummaries } from './answer-files';
import { getAttemptSummary } from './reads';

const logger = CoreLogger.getInstance('AddonModQuizProvider');

/** Types that the app can't show, of those that the site names. Random questions turn into others when an attempt starts. */
export function getUnsupportedQuestions(types: readonly string[]): string[] {
    return types.filter(type => type !== QUESTION_TYPES.RANDOM && !CoreQuestionDelegate.isQuestionSupported(type));
}

/** The same once the plug-ins of the site are there, which may know the others: after a reload they come late. */
export async function findUnsupportedQuestions(types: readonly string[]): Promise<string[]> {
    if (getUnsupportedQuestions(types).length) {
        await untilSitePluginsLoaded();
    }

    return getUnsupportedQuestions(types);
}

/** Why the questions keep the attempt from being handed in. */
export function getPreventSubmitMessages(questions: readonly AttemptQuestion[]): string[] {
    return questions.flatMap(question => {
        const reason = getPreventSubmitReason(question);

        return reason
            ? [
                  Translate.instant('core.question.questionmessage', {
                      $a: question.questionnumber ?? question.slot,
                      $b: reason,
                  }),
              ]
            : [];
    });
}

function getPreventSubmitReason(question: AttemptQuestion): string | undefined {
    if (getUnsupportedQuestions([question.type]).length) {
        return Translate.instant('core.question.errorquestionnotsupported', { $a: question.type });
    }

    const key = CoreQuestionDelegate.getPreventSubmitMessage(question);

    return key && Translate.instant(key);
}

/** Keeps answers on the device, for an attempt that is made there. */
export async function processAttemptOffline(
    quiz: QuizRecord,
    attempt: QuizAttempt,
    answers: QuestionAnswersMap,
    preflightData: QuizPreflightData,
    finish = false,
    siteId?: string,
): Promise<void> {
    const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
    // The answers count, not what their questions come to: they are kept also when the summary is gone.
    const questions = await ignoreErrors(getAttemptSummary(attempt.id, preflightData, options), []);
    await AddonModQuizOffline.loadQuestionsLocalStates(attempt.id, questions, siteId);

    await AddonModQuizOffline.processAttempt(quiz, attempt, arrayToObject(questions, 'slot'), answers, finish, siteId);
}

/**
 * Sends answers, which are on the device until the site has them. A device that has no room for them must not keep them
 * from being sent.
 *
 * @param isStep Whether the site counts them as a step of their questions, and so refuses them when they come again.
 */
export async function sendAnswers(
    quiz: QuizRecord,
    attempt: QuizAttempt,
    answers: QuestionAnswersMap,
    { finish, isStep, siteId }: { finish: number; isStep: boolean; siteId?: string },
    send: () => Promise<unknown>,
): Promise<void> {
    // The site's draft areas for files don't last. The copies on the device do, until the site has the page.
    const files = await ignoreErrors(getKeptFiles(quiz, attempt, siteId), {});
    const row = await ignoreErrors(
        AddonModQuizOffline.keepTypedAnswers(quiz, attempt, { ...answers, ...files }, finish, siteId),
    );
    if (isStep) {
        await ignoreErrors(AddonModQuizOffline.beginSending(attempt.id, answers, siteId));
    }

    try {
        await send();
    } catch (error) {
        if ((error as Partial<CoreWSError>).errorcode === QUIZ_PAGE_LEFT_ERROR) {
            // Nobody can see there any more that the site doesn't have them.
            await ignoreErrors(AddonModQuizOffline.endSending(attempt.id, siteId));
        }

        throw error;
    }

    if (isStep) {
        await ignoreErrors(AddonModQuizOffline.endSending(attempt.id, siteId));
    }
    if (row && (await ignoreErrors(AddonModQuizOffline.removeTypedAnswers(row, siteId)))) {
        await ignoreErrors(deleteAnswerFiles(quiz.coursemodule, files, siteId));
    }
}

async function getKeptFiles(quiz: QuizRecord, attempt: QuizAttempt, siteId?: string): Promise<QuestionAnswersMap> {
    const rows = await AddonModQuizOffline.getTypedAnswers(quiz.id, siteId);
    const kept = rows.find(({ attemptid, page }) => attemptid === attempt.id && page === (attempt.currentpage ?? 0));

    return getFileSummaries(CoreTextUtils.parseJSON<QuestionAnswersMap>(kept?.answers ?? '{}', {}));
}

/** Notes a failure for whoever looks into it, and passes it on. */
export async function logFailure<Result>(promise: Promise<Result>): Promise<Result> {
    try {
        return await promise;
    } catch (error) {
        logger.error('The answers of an attempt could not be saved', error);

        throw error;
    }
}
