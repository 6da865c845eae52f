/*
 * Shows the result of one attempt, picked by the route's id from the user's attempts at a quiz.
 * The loader reads through readAttempt, which collects everything in local variables and returns a
 * function that puts it into the fields in one go. To forget stored data the loader calls
 * invalidate, which works with the quiz and attempt of the last successful read. The review column
 * depends on whether the review of this very attempt can be read.
 */
import { Component, type OnInit } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreNavigator } from '@core/services/navigator';
import { QUIZ_ALL_PAGES, QUIZ_REVIEW_OPTIONS } from '@core/site-protocol/quiz';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { AddonModQuizHeaderComponent } from '../../components/header/header';
import { QUIZ_COMPONENT } from '../../component';
import { AddonModQuiz } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import type { QuizAccessInfo, QuizAttempt, QuizRecord, QuizReviewOptions } from '../../services/types';

/** How one attempt of the user went. */
@Component({
    selector: 'page-addon-mod-quiz-attempt',
    imports: [AddonModQuizHeaderComponent, CoreFormatTextDirective, CoreLoadedComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './attempt.html',
    styleUrl: './attempt.scss',
})
export class AddonModQuizAttemptPage implements OnInit {
    protected courseId = 0;
    protected cmId = 0;
    protected attemptId = 0;
    protected readonly component = QUIZ_COMPONENT;
    protected componentId?: number;

    protected quiz?: QuizRecord;
    protected attempt?: QuizAttempt;
    protected feedback?: string;
    protected showReviewColumn = false;
    protected readonly loader = new CoreLoader({
        read: () => this.readAttempt(),
        forget: () => this.invalidate(),
        errorText: 'addon.mod_quiz.errorgetattempt',
    });

    /** A teacher may still have to read something. */
    protected get isGraded(): boolean {
        // A grade of 0 counts as graded; null or undefined does not.
        return typeof this.attempt?.sumgrades === 'number';
    }

    ngOnInit(): void {
        try {
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId');
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.attemptId = CoreNavigator.getRequiredRouteNumberParam('attemptId');
        } catch (error) {
            // A missing parameter ends the setup here: the ids not yet read stay 0, and the loader
            // gets the error.
            this.loader.leave(error);
        }
    }

    protected async reviewAttempt(): Promise<void> {
        if (this.attempt) {
            await CoreNavigator.navigate(`../../review/${this.attempt.id}`);
        }
    }

    private async invalidate(): Promise<void> {
        const { quiz, attempt, feedback } = this;

        // One failed call must not keep the others from running, hence allSettled. Before the
        // first successful read there is no quiz, and the entries that need its id are plain
        // undefined, which allSettled accepts. The first two need only ids from the route.
        await Promise.allSettled([
            AddonModQuiz.invalidateQuizData(this.courseId),
            AddonModQuiz.invalidateAttemptReview(this.attemptId),
            quiz && AddonModQuiz.invalidateUserAttemptsForUser(quiz.id),
            quiz && AddonModQuiz.invalidateQuizAccessInformation(quiz.id),
            quiz && AddonModQuiz.invalidateCombinedReviewOptionsForUser(quiz.id),
            quiz && attempt && feedback !== undefined && AddonModQuiz.invalidateFeedback(quiz.id),
        ]);
    }

    private async readAttempt(): Promise<ShowContent> {
        const quiz = await AddonModQuiz.getQuiz(this.courseId, this.cmId);
        // The three reads don't depend on each other, only on the quiz. If one of them fails, the
        // whole read fails.
        const [options, accessInfo, attempt] = await Promise.all([
            AddonModQuizHelper.getReviewOptions(quiz),
            this.fetchAccessInfo(quiz),
            this.fetchAttempt(quiz),
        ]);

        AddonModQuizHelper.setQuizCalculatedData(quiz, options);
        await AddonModQuizHelper.setAttemptCalculatedData(quiz, attempt, false, undefined, true);
        // Comes after both helpers have worked on the quiz and the attempt, as it reads
        // showFeedbackColumn and rescaledGrade from them.
        const feedback = await this.fetchFeedback(quiz, attempt, options);

        // The fields change together, and not before all reads are done. A read that fails halfway
        // leaves what was shown before, except for an attempt that is no longer in the list.
        return () => {
            this.feedback = feedback;
            this.quiz = quiz;
            this.componentId = quiz.coursemodule;
            this.attempt = attempt;
            this.showReviewColumn = !!accessInfo.canreviewmyattempts;
        };
    }

    private async fetchAttempt({ id }: QuizRecord): Promise<QuizAttempt> {
        const attempts = await AddonModQuiz.getUserAttempts(id, { cmId: this.cmId });
        const attempt = attempts.find(candidate => candidate.id === this.attemptId);
        if (!attempt) {
            // The function that sets the fields is not reached after this error, so the old
            // attempt has to be dropped here. Otherwise reviewAttempt could still open it.
            this.attempt = undefined;

            throw new CoreError(Translate.instant('addon.mod_quiz.errorgetattempt'));
        }

        return attempt;
    }

    /** Reviews may be allowed, and not that of this attempt now. */
    private async fetchAccessInfo({ id }: QuizRecord): Promise<QuizAccessInfo> {
        const accessInfo = await AddonModQuiz.getQuizAccessInformation(id, { cmId: this.cmId });

        if (accessInfo.canreviewmyattempts) {
            // An earlier refusal is stored like an answer.
            await ignoreErrors(AddonModQuiz.invalidateAttemptReviewForPage(this.attemptId, QUIZ_ALL_PAGES));
            // The review itself is requested, and whether that works replaces the general
            // permission. This must come after the invalidation above, or a stored refusal could
            // answer again.
            accessInfo.canreviewmyattempts = await promiseWorks(
                AddonModQuiz.getAttemptReview(this.attemptId, { page: QUIZ_ALL_PAGES, cmId: this.cmId }),
            );
        }

        return accessInfo;
    }

    private async fetchFeedback(
        quiz: QuizRecord,
        { state, rescaledGrade }: QuizAttempt,
        { someoptions }: QuizReviewOptions,
    ): Promise<string | undefined> {
        // A missing grade becomes NaN, which the last condition below sorts out. "7.50" becomes
        // 7.5, and a grade of 0 still gets its feedback.
        const grade = parseFloat(rescaledGrade ?? '');
        const isShown =
            quiz.showFeedbackColumn &&
            AddonModQuiz.isAttemptFinished(state) &&
            someoptions[QUIZ_REVIEW_OPTIONS.OVERALL_FEEDBACK] &&
            !isNaN(grade);
        if (!isShown) {
            return undefined;
        }

        // Feedback is an extra: if it can't be read, the attempt is shown without it.
        const feedback = await ignoreErrors(AddonModQuiz.getFeedbackForGrade(quiz.id, grade, { cmId: this.cmId }));

        return feedback?.feedbacktext;
    }
}
