/*
 * Builds the names under which a quiz's answers are stored, by joining the component, a kind and
 * ids with colons. Where one quiz or attempt can have several stored answers, one function makes
 * the shared beginning and a second appends a user, grade, attempt or page to it. Because the
 * second calls the first, a full key can't drift away from its common key when the format changes.
 */
import { QUIZ_COMPONENT } from '../../component';

// The keys under which the site's answers are stored. A "common" key begins all keys of the same quiz or attempt.

const makeKey = (kind: string, ...ids: (number | string)[]): string => [QUIZ_COMPONENT, kind, ...ids].join(':');

export const getQuizAccessInformationCacheKey = (quizId: number): string => makeKey('accessInformation', quizId);

export const getQuizRequiredQtypesCacheKey = (quizId: number): string => makeKey('requiredQtypes', quizId);

/**
 * The extra last part puts a colon behind the quiz's id. Without it, the common key of quiz 5
 * would also begin the keys of quiz 55. User 12 in quiz 5 gets a key that ends in
 * "userAttempts:5:12".
 */
export const getUserAttemptsCommonCacheKey = (quizId: number): string => makeKey('userAttempts', quizId, '');

export const getUserAttemptsCacheKey = (quizId: number, userId: number): string =>
    getUserAttemptsCommonCacheKey(quizId) + userId;

export const getUserBestGradeCommonCacheKey = (quizId: number): string => makeKey('bestGrade', quizId, '');

export const getUserBestGradeCacheKey = (quizId: number, userId: number): string =>
    getUserBestGradeCommonCacheKey(quizId) + userId;

export const getFeedbackForGradeCommonCacheKey = (quizId: number): string => makeKey('feedbackForGrade', quizId, '');

export const getFeedbackForGradeCacheKey = (quizId: number, grade: number): string =>
    getFeedbackForGradeCommonCacheKey(quizId) + grade;

export const getCombinedReviewOptionsCommonCacheKey = (quizId: number): string => makeKey('reviewOptions', quizId, '');

export const getCombinedReviewOptionsCacheKey = (quizId: number, userId: number): string =>
    getCombinedReviewOptionsCommonCacheKey(quizId) + userId;

export const getAttemptAccessInformationCommonCacheKey = (quizId: number): string =>
    makeKey('attemptAccessInformation', quizId, '');

export const getAttemptAccessInformationCacheKey = (quizId: number, attemptId: number): string =>
    getAttemptAccessInformationCommonCacheKey(quizId) + attemptId;

/**
 * Begins with the attempt's id, not the quiz's, so a caller needs the attempt to reach these keys.
 */
export const getAttemptDataCommonCacheKey = (attemptId: number): string => makeKey('attemptData', attemptId, '');

export const getAttemptDataCacheKey = (attemptId: number, page: number): string =>
    getAttemptDataCommonCacheKey(attemptId) + page;

export const getAttemptReviewCommonCacheKey = (attemptId: number): string => makeKey('attemptReview', attemptId, '');

export const getAttemptReviewCacheKey = (attemptId: number, page: number): string =>
    getAttemptReviewCommonCacheKey(attemptId) + page;

export const getAttemptSummaryCacheKey = (attemptId: number): string => makeKey('attemptSummary', attemptId);
