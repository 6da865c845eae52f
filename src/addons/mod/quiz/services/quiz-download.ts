import { ReadingStrategy } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import type { ActivityWsOptions, CourseModuleRecord } from '@core/features/course/services/types';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion } from '@core/features/question/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { QUIZ_ALL_PAGES, QUIZ_ATTEMPT_STATES } from '@core/site-protocol/quiz';
import { ignoreErrors } from '@core/utils/promises';
import { QUIZ_COMPONENT } from '../component';
import { AddonModQuizAccessRuleDelegate } from './access-rules-delegate';
import { AddonModQuizPrefetchHandler } from './handlers/prefetch';
import { AddonModQuiz } from './quiz';
import { AddonModQuizHelper } from './quiz-helper';
import type { QuizAccessInfo, QuizAttempt, QuizPreflightData, QuizRecord } from './types';

// What a download of a quiz consists of. Everything is read from the site, so that the stored answers are current.

export async function isDownloadable(module: CourseModuleRecord, courseId: number): Promise<boolean> {
    const site = CoreSites.getRequiredCurrentSite();
    if (site.isOfflineDisabled()) {
        return false;
    }

    const siteId = site.getId();
    const quiz = await AddonModQuiz.getQuiz(courseId, module.id, { siteId });
    if (quiz.allowofflineattempts !== 1 || quiz.hasquestions === 0) {
        return false;
    }

    const attempts = await AddonModQuiz.getUserAttempts(quiz.id, { cmId: module.id, siteId });

    return !quiz.attempts || quiz.attempts > attempts.length || !!getOpenAttempt(attempts);
}

/** Whether an attempt could be taken on the device if its learner agreed to what begins with it, such as its time. */
export async function needsOwnDownload(module: CourseModuleRecord, courseId: number): Promise<boolean> {
    if (!(await isDownloadable(module, courseId))) {
        return false;
    }

    const siteId = CoreSites.getCurrentSiteId();
    const options = { cmId: module.id, siteId };
    const quiz = await AddonModQuiz.getQuiz(courseId, module.id, { siteId });
    const [accessInfo, attempts] = await Promise.all([
        AddonModQuiz.getQuizAccessInformation(quiz.id, options),
        AddonModQuiz.getUserAttempts(quiz.id, options),
    ]);

    return (
        !getOpenAttempt(attempts) &&
        (await canStartAttempt(quiz, accessInfo, attempts, true, siteId)) &&
        !(await canStartAttempt(quiz, accessInfo, attempts, false, siteId))
    );
}

export async function getFiles(
    module: CourseModuleRecord,
    courseId: number,
    siteId: string,
): Promise<RemoteFileInfo[]> {
    const quiz = await AddonModQuiz.getQuiz(courseId, module.id, { siteId });
    const attempts = await AddonModQuiz.getUserAttempts(quiz.id, getOptions(quiz, siteId));

    return [
        ...AddonModQuizPrefetchHandler.getIntroFilesFromInstance(module, quiz),
        ...(await getAttemptsFeedbackFiles(quiz, attempts, siteId)),
    ];
}

/** The files in what the quiz says about the user's grades. */
export async function getAttemptsFeedbackFiles(
    quiz: QuizRecord,
    attempts: readonly QuizAttempt[],
    siteId: string,
): Promise<RemoteFileInfo[]> {
    const grades = attempts
        .filter(({ state }) => AddonModQuiz.isAttemptFinished(state))
        .map(({ sumgrades }) => AddonModQuiz.rescaleGrade(sumgrades, quiz, false))
        .filter(grade => grade !== undefined);
    const feedbacks = await Promise.all(
        [...new Set(grades)].map(grade =>
            AddonModQuiz.getFeedbackForGrade(quiz.id, Number(grade), getOptions(quiz, siteId)),
        ),
    );

    return feedbacks.flatMap(({ feedbackinlinefiles }) => feedbackinlinefiles ?? []);
}

/**
 * @param ask Whether the user can be asked for what the quiz's rules want to know.
 * @param canStart Whether a new attempt may start when there is none to go on with.
 */
export async function prefetchQuiz(
    module: CourseModuleRecord,
    courseId: number,
    ask: boolean,
    canStart: boolean,
    siteId: string,
): Promise<void> {
    const quiz = await AddonModQuiz.getQuiz(courseId, module.id, {
        readingStrategy: ReadingStrategy.ONLY_NETWORK,
        siteId,
    });
    const options = getOptions(quiz, siteId);
    const [accessInfo, attempts] = await Promise.all([
        AddonModQuiz.getQuizAccessInformation(quiz.id, options),
        AddonModQuiz.getUserAttempts(quiz.id, options),
        AddonModQuiz.getAttemptAccessInformation(quiz.id, 0, options),
        // The quiz opens without these.
        ignoreErrors(AddonModQuiz.getQuizRequiredQtypes(quiz.id, options)),
        ignoreErrors(AddonModQuiz.getCombinedReviewOptions(quiz.id, options)),
        ignoreErrors(AddonModQuiz.getUserBestGrade(quiz.id, options)),
        prefetchGradeAndFeedback(quiz, options, siteId),
    ]);
    const openAttempt = getOpenAttempt(attempts);
    const startsAttempt = !openAttempt && canStart && (await canStartAttempt(quiz, accessInfo, attempts, ask, siteId));
    const preflightData =
        openAttempt || startsAttempt
            ? await getPreflightData(quiz, accessInfo, openAttempt, ask, 'core.download', siteId)
            : {};
    const allAttempts = startsAttempt ? await AddonModQuiz.getUserAttempts(quiz.id, options) : attempts;

    await Promise.all([
        ...allAttempts.map(attempt => prefetchAttempt(quiz, attempt, preflightData, siteId)),
        startsAttempt && AddonModQuiz.getAttemptAccessInformation(quiz.id, 0, options),
        prefetchFiles(module, quiz, allAttempts, siteId),
    ]);
}

/** Reads what the player or, for a finished attempt, the review needs. */
export async function prefetchAttempt(
    quiz: QuizRecord,
    attempt: QuizAttempt,
    preflightData: QuizPreflightData,
    siteId: string,
): Promise<void> {
    if (AddonModQuiz.isAttemptFinished(attempt.state)) {
        await prefetchReview(quiz, attempt, getOptions(quiz, siteId), siteId);
    } else {
        const questions = await readOpenAttempt(quiz, attempt, preflightData, siteId);
        await prefetchQuestionFiles(quiz, attempt, questions, siteId);
    }
}

/** Has the device know an attempt as the site has it now. Resolves with the questions on its pages. */
export async function readOpenAttempt(
    quiz: QuizRecord,
    attempt: QuizAttempt,
    preflightData: QuizPreflightData,
    siteId: string,
): Promise<AttemptQuestion[]> {
    const options = getOptions(quiz, siteId);
    const [questions] = await Promise.all([
        // An overdue attempt can only be handed in.
        attempt.state === QUIZ_ATTEMPT_STATES.IN_PROGRESS
            ? AddonModQuiz.getAllQuestionsData(quiz, attempt, preflightData, options)
            : {},
        AddonModQuiz.getAttemptAccessInformation(quiz.id, attempt.id, options),
        AddonModQuiz.getAttemptSummary(attempt.id, preflightData, options),
    ]);

    return Object.values(questions);
}

/**
 * What the quiz's rules want to know. Without an attempt to go on with, a new one starts.
 *
 * @param ask Whether the user can be asked. Otherwise the rules only give what they know by themselves.
 * @param title Language key of the form's title.
 */
export async function getPreflightData(
    quiz: QuizRecord,
    accessInfo: QuizAccessInfo | undefined,
    attempt: QuizAttempt | undefined,
    ask: boolean,
    title: string,
    siteId: string,
): Promise<QuizPreflightData> {
    const preflightData: QuizPreflightData = {};

    if (ask) {
        await AddonModQuizHelper.getAndCheckPreflightData(
            quiz,
            accessInfo,
            preflightData,
            attempt,
            false,
            true,
            title,
            siteId,
        );

        return preflightData;
    }

    const rules = accessInfo?.activerulenames;
    await AddonModQuizAccessRuleDelegate.getFixedPreflightData(rules, quiz, preflightData, attempt, true, siteId);
    if (!attempt) {
        await AddonModQuiz.startAttempt(quiz.id, preflightData, false, siteId);
    }

    return preflightData;
}

/** Shows a quiz as downloaded only while there is an attempt to go on with. */
export async function setStatusAfterPrefetch(
    { id: cmId }: Pick<CourseModuleRecord, 'id'>,
    courseId: number,
    siteId: string,
    readingStrategy = ReadingStrategy.PREFER_CACHE,
): Promise<void> {
    const options = { cmId, readingStrategy, siteId };
    const quiz = await AddonModQuiz.getQuiz(courseId, cmId, options);
    const attempts = await AddonModQuiz.getUserAttempts(quiz.id, options);
    const status = await CoreFilepool.getPackageStatus(siteId, QUIZ_COMPONENT, cmId);

    // A download under way does this at its end.
    if (status !== CoreConstants.NOT_DOWNLOADED && status !== CoreConstants.DOWNLOADING) {
        await CoreFilepool.storePackageStatus(
            siteId,
            getOpenAttempt(attempts) ? CoreConstants.DOWNLOADED : CoreConstants.NOT_DOWNLOADED,
            QUIZ_COMPONENT,
            cmId,
        );
    }
}

/** Time may run from the start on, so nothing starts that the user would have to agree to. */
async function canStartAttempt(
    quiz: QuizRecord,
    { activerulenames, canattempt = true, canpreview, preventaccessreasons }: QuizAccessInfo,
    attempts: readonly QuizAttempt[],
    ask: boolean,
    siteId: string,
): Promise<boolean> {
    const isLeft = !quiz.attempts || quiz.attempts > attempts.length;

    return (
        isLeft &&
        (canattempt || !!canpreview) &&
        !preventaccessreasons.length &&
        (ask ||
            !(await AddonModQuizAccessRuleDelegate.isPreflightCheckRequired(
                activerulenames,
                quiz,
                undefined,
                true,
                siteId,
            )))
    );
}

async function prefetchReview(
    quiz: QuizRecord,
    attempt: QuizAttempt,
    options: ActivityWsOptions,
    siteId: string,
): Promise<void> {
    const pages = [QUIZ_ALL_PAGES, ...AddonModQuiz.getPagesFromLayout(attempt.layout)];
    // The site decides when attempts can be reviewed.
    const [review] = await Promise.all(
        pages.map(page => ignoreErrors(AddonModQuiz.getAttemptReview(attempt.id, { ...options, page }))),
    );

    if (review) {
        await prefetchQuestionFiles(quiz, attempt, review.questions, siteId);
    }
}

async function prefetchQuestionFiles(
    quiz: QuizRecord,
    { uniqueid }: QuizAttempt,
    questions: AttemptQuestion[],
    siteId: string,
): Promise<void> {
    await Promise.all(
        questions.map(question =>
            CoreQuestionHelper.prefetchQuestionFiles(question, QUIZ_COMPONENT, quiz.coursemodule, siteId, uniqueid),
        ),
    );
}

async function prefetchGradeAndFeedback(quiz: QuizRecord, options: ActivityWsOptions, siteId: string): Promise<void> {
    const grade = await ignoreErrors(AddonModQuiz.getGradeFromGradebook(quiz.course, quiz.coursemodule, true, siteId));

    if (typeof grade?.graderaw === 'number') {
        await ignoreErrors(AddonModQuiz.getFeedbackForGrade(quiz.id, grade.graderaw, options));
    }
}

async function prefetchFiles(
    module: CourseModuleRecord,
    quiz: QuizRecord,
    attempts: readonly QuizAttempt[],
    siteId: string,
): Promise<void> {
    const files = [
        ...AddonModQuizPrefetchHandler.getIntroFilesFromInstance(module, quiz),
        ...(await getAttemptsFeedbackFiles(quiz, attempts, siteId)),
    ];

    await CoreFilepool.addFilesToQueue(siteId, files, QUIZ_COMPONENT, module.id);
}

function getOpenAttempt(attempts: readonly QuizAttempt[]): QuizAttempt | undefined {
    const last = attempts.at(-1);

    return last && !AddonModQuiz.isAttemptFinished(last.state) ? last : undefined;
}

function getOptions({ coursemodule }: QuizRecord, siteId: string): ActivityWsOptions {
    return { cmId: coursemodule, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
}
