/*
 * Reads a quiz and its attempts from the site. Each exported read names a web service function,
 * its parameters and a cache key, and hands them to one shared helper, which finds the site and
 * merges the settings for storage. Reads that bring questions take a detour through a second
 * helper, which checks and parses these before anyone sees them. Reads about a user first settle
 * whose data is meant, since the id goes into both the parameters and the key.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreQuestion } from '@core/features/question/services/question';
import type { AttemptQuestion } from '@core/features/question/services/types';
import { CoreSites } from '@core/services/sites';
import { QUIZ_ALL_PAGES, QUIZ_NO_REVIEW_ERROR_CODE } from '@core/site-protocol/quiz';
import { Translate } from '@core/singletons/translate';
import { objectToArrayOfObjects, objectToKeyValueMap } from '@core/utils/objects';
import { QUIZ_COMPONENT } from '../../component';
import type {
    AttemptAccessInfo,
    QuizAccessInfo,
    QuizAttempt,
    QuizAttemptData,
    QuizAttemptReview,
    QuizBestGrade,
    QuizFeedback,
    QuizPreflightData,
    QuizReviewOptions,
    QuizWarning,
} from '../types';
import * as keys from './cache-keys';

export interface NameValuePair {
    name: string;
    value: string;
}

/** For what belongs to one user: the account's own unless another is given. */
export interface QuizUserOptions extends ActivityWsOptions {
    userId?: number;
}

export interface UserAttemptsOptions extends QuizUserOptions {
    /** One of `QUIZ_ATTEMPT_STATES`, "unfinished" or, unless given, "all". */
    status?: string;

    /** True unless given. */
    includePreviews?: boolean;
}

export const getQuizAccessInformation = (quizId: number, options?: ActivityWsOptions): Promise<QuizAccessInfo> =>
    read('get_quiz_access_information', { quizid: quizId }, options, {
        cacheKey: keys.getQuizAccessInformationCacheKey(quizId),
    });

/**
 * An empty status counts as not given and becomes "all", but includePreviews is replaced when null
 * or undefined alone, so an explicit false reaches the site.
 */
export async function getUserAttempts(quizId: number, options: UserAttemptsOptions = {}): Promise<QuizAttempt[]> {
    const userId = await getUserId(options);
    const { attempts } = await read<{ attempts: QuizAttempt[] }>(
        'get_user_attempts',
        {
            quizid: quizId,
            userid: userId,
            status: options.status || 'all',
            includepreviews: options.includePreviews ?? true,
        },
        options,
        {
            cacheKey: keys.getUserAttemptsCacheKey(quizId, userId),
            updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
        },
    );

    return attempts;
}

export async function getUserBestGrade(quizId: number, options: QuizUserOptions = {}): Promise<QuizBestGrade> {
    const userId = await getUserId(options);

    return read('get_user_best_grade', { quizid: quizId, userid: userId }, options, {
        cacheKey: keys.getUserBestGradeCacheKey(quizId, userId),
        isSecondary: true,
    });
}

/**
 * The grade is part of the key as it is passed: 7.5 and 7.50 are the same number and share an
 * answer, but 7.5 and 7.51 are stored apart.
 */
export const getFeedbackForGrade = (
    quizId: number,
    grade: number,
    options?: ActivityWsOptions,
): Promise<QuizFeedback> =>
    read('get_quiz_feedback_for_grade', { quizid: quizId, grade }, options, {
        cacheKey: keys.getFeedbackForGradeCacheKey(quizId, grade),
        updateFrequency: CoreSite.FREQUENCY_RARELY,
    });

export async function getCombinedReviewOptions(
    quizId: number,
    options: QuizUserOptions = {},
): Promise<QuizReviewOptions> {
    const userId = await getUserId(options);
    const { someoptions, alloptions, warnings } = await read<{
        someoptions: object[];
        alloptions: object[];
        warnings?: QuizWarning[];
    }>('get_combined_review_options', { quizid: quizId, userid: userId }, options, {
        cacheKey: keys.getCombinedReviewOptionsCacheKey(quizId, userId),
    });

    // The site sends both sets as lists of name and value pairs. They are turned into objects here
    // so that callers can look an option up by its name; the warnings pass through as they came.
    return {
        someoptions: objectToKeyValueMap(someoptions, 'name', 'value', ''),
        alloptions: objectToKeyValueMap(alloptions, 'name', 'value', ''),
        warnings,
    };
}

export async function getQuizRequiredQtypes(quizId: number, options?: ActivityWsOptions): Promise<string[]> {
    const { questiontypes } = await read<{ questiontypes: string[] }>(
        'get_quiz_required_qtypes',
        { quizid: quizId },
        options,
        {
            cacheKey: keys.getQuizRequiredQtypesCacheKey(quizId),
            isSecondary: true,
            updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
        },
    );

    return questiontypes;
}

export const getAttemptAccessInformation = (
    quizId: number,
    attemptId: number,
    options?: ActivityWsOptions,
): Promise<AttemptAccessInfo> =>
    read('get_attempt_access_information', { quizid: quizId, attemptid: attemptId }, options, {
        cacheKey: keys.getAttemptAccessInformationCacheKey(quizId, attemptId),
    });

/**
 * The key is made of attempt and page alone. The preflight data travels as a parameter, in sorted
 * order, so that the same data entered in another order still finds the stored answer.
 */
export const getAttemptData = (
    attemptId: number,
    page: number,
    preflightData: QuizPreflightData,
    options?: ActivityWsOptions,
): Promise<QuizAttemptData> =>
    readQuestions(
        'get_attempt_data',
        { attemptid: attemptId, page, preflightdata: toPairs(preflightData, true) },
        options,
        { cacheKey: keys.getAttemptDataCacheKey(attemptId, page) },
    );

/**
 * Callers get the bare list of questions. It has passed the check in readQuestions, so it is an
 * array, though it may be empty.
 */
export async function getAttemptSummary(
    attemptId: number,
    preflightData: QuizPreflightData,
    options?: ActivityWsOptions,
): Promise<AttemptQuestion[]> {
    const { questions } = await readQuestions<{ questions: AttemptQuestion[] }>(
        'get_attempt_summary',
        { attemptid: attemptId, preflightdata: toPairs(preflightData, true) },
        options,
        { cacheKey: keys.getAttemptSummaryCacheKey(attemptId) },
    );

    return questions;
}

/**
 * The page is split off from the options because it belongs to the parameters and the key, not to
 * the settings of the read. Leaving it out asks for all pages at once, which is stored under a key
 * of its own beside those of single pages.
 */
export const getAttemptReview = (
    attemptId: number,
    { page = QUIZ_ALL_PAGES, ...options }: ActivityWsOptions & { page?: number } = {},
): Promise<QuizAttemptReview> =>
    readQuestions('get_attempt_review', { attemptid: attemptId, page }, options, {
        cacheKey: keys.getAttemptReviewCacheKey(attemptId, page),
        cacheErrors: [QUIZ_NO_REVIEW_ERROR_CODE],
    });

/** Writes a record as the site takes it. Stored answers are found by their parameters, so those of reads are sorted. */
export const toPairs = (record: object, isSorted = false): NameValuePair[] =>
    objectToArrayOfObjects<NameValuePair>(record, 'name', 'value', isSorted);

/**
 * Takes the same arguments as read, so a function can switch between the two without other
 * changes. Use this one wherever the answer carries questions, or they reach the caller unparsed.
 */
async function readQuestions<Answer extends { questions: AttemptQuestion[] }>(
    ...parameters: Parameters<typeof read>
): Promise<Answer> {
    const answer = await read<Answer | null>(...parameters);
    // Covers an answer of null as well as one without a list. An empty list passes.
    if (!Array.isArray(answer?.questions)) {
        throw new CoreError(Translate.instant('addon.mod_quiz.errorgetquestions'));
    }
    // The result of the call isn't used: callers get the same answer object, with the array that
    // was handed over for parsing.
    CoreQuestion.parseQuestions(answer.questions);

    return answer;
}

async function read<Answer>(
    functionName: string,
    parameters: Record<string, unknown>,
    { cmId, readingStrategy, siteId }: ActivityWsOptions = {},
    preSets: WSPreSets,
): Promise<Answer> {
    const site = await CoreSites.getSite(siteId);

    // Later spreads win. A read's own settings can replace the component and its id, and the
    // reading strategy that the caller chose has the last word over both.
    return site.read<Answer>(`mod_quiz_${functionName}`, parameters, {
        component: QUIZ_COMPONENT,
        componentId: cmId,
        ...preSets,
        ...CoreSites.getReadingStrategyPreSets(readingStrategy),
    });
}

async function getUserId({ userId, siteId }: QuizUserOptions): Promise<number> {
    // An id of 0 counts as not given, too. The account is that of the site in the options, so the
    // same siteId must go to the read that follows.
    return userId || (await CoreSites.getSite(siteId)).getUserId();
}
