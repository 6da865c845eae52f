import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { ignoreErrors } from '@core/utils/promises';
import type { BegunAttempt } from '../../classes/played-attempt';
import { AddonModQuiz } from '../../services/quiz';
import { AddonModQuizOffline } from '../../services/quiz-offline';
import type { QuizAttempt, QuizRecord } from '../../services/types';

// Tells the site and the statistics what the learner has on the screen. Never rejects.

export async function logViewPage(
    { quiz, attempt, preflightData, offline, isSequential, siteId }: BegunAttempt,
    page: number,
): Promise<void> {
    await ignoreErrors(
        offline && isSequential
            ? // The site shows no page before the newest view: it hears of them with the answers.
              AddonModQuizOffline.setAttemptCurrentPage(attempt.id, page, siteId)
            : AddonModQuiz.logViewAttempt(attempt.id, page, preflightData, offline, siteId),
    );
    logEvent(quiz, attempt, 'attempt', page);
}

export async function logViewSummary({ quiz, attempt, preflightData, siteId }: BegunAttempt): Promise<void> {
    await ignoreErrors(AddonModQuiz.logViewAttemptSummary(attempt.id, preflightData, quiz.id, siteId));
    logEvent(quiz, attempt, 'summary');
}

/** @param sitePage The page of the site that shows the same. */
function logEvent(quiz: QuizRecord, { id }: QuizAttempt, sitePage: 'attempt' | 'summary', page?: number): void {
    void CoreAnalytics.logEvent({
        type: CoreAnalyticsEventType.VIEW_ITEM,
        ws: `mod_quiz_view_attempt${sitePage === 'summary' ? '_summary' : ''}`,
        name: quiz.name,
        data: { id, quizid: quiz.id, ...(page !== undefined && { page }), category: 'quiz' },
        url: `/mod/quiz/${sitePage}.php?attempt=${id}&cmid=${quiz.coursemodule}${page ? `&page=${page}` : ''}`,
    });
}
