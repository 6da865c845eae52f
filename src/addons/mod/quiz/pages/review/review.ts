/*
 * Shows a learner's quiz attempt for review, either as one list or page by page. Route parameters
 * give the ids and the starting page; the loader then calls readAttempt, which fetches the data
 * and hands back a function that fills the fields the template shows. Changing page or mode goes
 * through loader.choose, so loader.choice.page stays the one source for the page asked for, with
 * showAll beside it for the mode. Views are reported by logView, to the site and to analytics from
 * the loader, to analytics alone after a move within the attempt.
 */
import { Component, ElementRef, inject, type OnInit, ViewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion } from '@core/features/question/services/types';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTimeUtils } from '@core/services/utils/time';
import { QUIZ_ALL_PAGES } from '@core/site-protocol/quiz';
import { CoreTime } from '@core/singletons/time';
import { ignoreErrors } from '@core/utils/promises';
import { scrollToQuestion } from '../../classes/scroll-to-question';
import { AddonModQuizHeaderComponent } from '../../components/header/header';
import {
    AddonModQuizNavigationModalComponent,
    type QuizNavigationChoice,
} from '../../components/navigation-modal/navigation-modal';
import { AddonModQuizQuestionComponent } from '../../components/question/question';
import { QUIZ_COMPONENT } from '../../component';
import { AddonModQuiz } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import type { QuizAttempt, QuizAttemptReview, QuizRecord, QuizReviewOptions } from '../../services/types';

/**
 * Both fields are optional because callers know different things: a page change passes only the
 * page, a mode switch only the flag, and the loader's own logging both.
 */
interface ViewedPage {
    page?: number;

    /** The learner sees the attempt page by page. */
    showAllDisabled?: boolean;
}

/** What the user answered in an attempt, and what the site says about it. */
@Component({
    selector: 'page-addon-mod-quiz-review',
    imports: [
        AddonModQuizHeaderComponent,
        AddonModQuizQuestionComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './review.html',
    styleUrl: './review.scss',
})
export class AddonModQuizReviewPage implements OnInit {
    @ViewChild(IonContent) protected content?: IonContent;

    /**
     * The three ids stay 0 until ngOnInit has read the route, and every request below depends on
     * them.
     */
    protected courseId = 0;
    protected cmId = 0;
    protected attemptId = 0;
    protected readonly component = QUIZ_COMPONENT;

    /** The page is -1 for all questions at once. */
    protected readonly loader: CoreLoader<{ page: number }> = new CoreLoader({
        choice: { page: QUIZ_ALL_PAGES },
        read: ({ page }) => this.readAttempt(page),
        forget: () => this.invalidate(),
        errorText: 'addon.mod_quiz.errorgetquiz',
        logView: () => this.logView(true, { showAllDisabled: !this.showAll, page: this.loader.choice.page }),
    });
    /**
     * Starts in step with the loader's first choice of page -1. A route page or switchMode changes
     * it later.
     */
    protected showAll = true;
    protected quiz?: QuizRecord;
    protected options?: QuizReviewOptions;
    protected attempt?: QuizAttempt;
    protected questions: AttemptQuestion[] = [];

    /** All questions of the attempt. */
    protected navigation: AttemptQuestion[] = [];
    protected numPages = 1;

    /**
     * The fields from here to additionalData are derived together in setSummaryCalculatedData. An
     * empty string means there is nothing to show for that row.
     */
    protected showCompleted = false;
    protected readableState = '';
    protected startedOn = '';
    protected completedOn = '';
    protected timeTaken = '';
    protected grade = '';
    protected additionalData: QuizAttemptReview['additionaldata'] = [];

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        try {
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId');
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.attemptId = CoreNavigator.getRequiredRouteNumberParam('attemptId');
        } catch (error) {
            // A missing parameter ends here, before the loader follows the route, so nothing is
            // requested with an id of 0.
            this.loader.leave(error);

            return;
        }

        this.loader.follow(params => {
            // Only an absent page falls back to -1. Page 0 is kept by the ?? operator and opens
            // the first page alone.
            this.loader.choice = { page: CoreNavigator.getRouteNumberParam('page', { params }) ?? QUIZ_ALL_PAGES };
            this.showAll = this.loader.choice.page === QUIZ_ALL_PAGES;
        });
    }

    protected async changePage(page: number, slot?: number): Promise<void> {
        const shownPage = this.loader.choice.page;

        // When all questions are shown, a chosen slot is already on the screen, so nothing is
        // loaded: from page -1, a choice of page 2 and slot 7 only scrolls. From page 1 the same
        // choice loads page 2 first and then scrolls to slot 7.
        if (page !== shownPage && (slot === undefined || shownPage !== QUIZ_ALL_PAGES)) {
            void this.content?.scrollToTop();
            // If the loader does not take the new page, the view is not logged and no question is
            // looked for.
            if (!(await this.loader.choose({ page }))) {
                return;
            }
            void this.logView(false, { page });
        }
        if (slot !== undefined) {
            await scrollToQuestion(this.element, slot);
        }
    }

    /** Shows all questions at once, or one page at a time. */
    protected async switchMode(): Promise<void> {
        const showAll = !this.showAll;

        // showAll flips only after the choice has succeeded, so a failed load leaves the mode
        // matching the questions still shown. Leaving the full list starts at page 0.
        if (await this.loader.choose({ page: showAll ? QUIZ_ALL_PAGES : 0 })) {
            this.showAll = showAll;
            void this.logView(false, { showAllDisabled: !showAll });
        }
    }

    /**
     * An arrow function held in a field keeps its "this" when it is passed on as a value.
     */
    protected readonly openNavigation = async (): Promise<void> => {
        const choice = await CoreDomUtils.openSideModal<QuizNavigationChoice>({
            component: AddonModQuizNavigationModalComponent,
            componentProps: {
                navigation: this.navigation,
                summaryShown: false,
                currentPage: this.loader.choice.page,
                isReview: true,
            },
        });

        if (choice) {
            void this.changePage(choice.page, choice.slot);
        }
    };

    private async invalidate(): Promise<void> {
        // allSettled lets each invalidation run to its end even if another fails. Before the first
        // successful read there is no quiz, and that entry settles at once as undefined.
        await Promise.allSettled([
            AddonModQuiz.invalidateQuizData(this.courseId),
            AddonModQuiz.invalidateAttemptReview(this.attemptId),
            this.quiz && AddonModQuiz.invalidateCombinedReviewOptionsForUser(this.quiz.id),
        ]);
    }

    /**
     * Changes no field itself. The returned function sets them all in one go, so a request that
     * fails leaves the earlier content whole.
     */
    private async readAttempt(page: number): Promise<ShowContent> {
        const quiz = await AddonModQuiz.getQuiz(this.courseId, this.cmId);
        // The whole attempt is read even for a single page, because the navigation and the page
        // count need every question.
        const [options, whole, review] = await Promise.all([
            AddonModQuizHelper.getReviewOptions(quiz),
            this.readReview(QUIZ_ALL_PAGES),
            this.readReview(page),
        ]);

        // The two reviews hold separate lists, one for the navigation and one for the page, and
        // both need the state class.
        for (const question of [...whole.questions, ...review.questions]) {
            question.stateClass = CoreQuestionHelper.getQuestionStateClass(question.state ?? '');
        }
        for (const question of review.questions) {
            question.readableMark = AddonModQuizHelper.getQuestionMarkFromHtml(question.html);
            CoreQuestionHelper.extractQuestionInfoBox(question, '.info');
        }

        return () => {
            this.quiz = quiz;
            this.options = options;
            this.navigation = whole.questions;
            // Pages count from 0 and the last question is taken to be on the last page: page 2
            // there gives 3 pages. An attempt without questions gives -1 + 1 = 0.
            this.numPages = (whole.questions.at(-1)?.page ?? -1) + 1;
            this.attempt = { ...review.attempt, currentpage: page };
            this.questions = review.questions;
            // Has to come after quiz and options are set, since getGrade reads both from the
            // fields.
            this.setSummaryCalculatedData(review);
        };
    }

    private readReview(page: number): Promise<QuizAttemptReview> {
        return AddonModQuiz.getAttemptReview(this.attemptId, { page, cmId: this.cmId });
    }

    private setSummaryCalculatedData({ attempt, grade, additionaldata }: QuizAttemptReview): void {
        const { timestart = 0, timefinish = 0, state } = attempt;

        this.readableState = AddonModQuiz.getAttemptReadableStateName(state);
        // Needs a finished state and a finish time; without either, the completion date and the
        // time taken stay empty.
        this.showCompleted = AddonModQuiz.isAttemptFinished(state) && !!timefinish;
        this.startedOn = timestart ? CoreTimeUtils.userDate(timestart * 1000) : '';
        this.completedOn = this.showCompleted ? CoreTimeUtils.userDate(timefinish * 1000) : '';
        // Times are in seconds: a start of 1000 and a finish of 1600 give 600. A finish before the
        // start counts as 0.
        this.timeTaken = this.showCompleted ? CoreTime.formatTime(Math.max(timefinish - timestart, 0)) : '';
        this.grade = this.getGrade(grade);
        this.additionalData = additionaldata ?? [];
    }

    /** The site sends no grade where the user may not see it. */
    private getGrade(grade: string): string {
        const { quiz, options } = this;
        if (!quiz || !options || !grade) {
            return '';
        }

        // Must run before showGradeColumn is read below.
        AddonModQuizHelper.setQuizCalculatedData(quiz, options);

        return quiz.showGradeColumn ? AddonModQuiz.formatGrade(grade, quiz.decimalpoints) : '';
    }

    private async logView(onSite: boolean, { page, showAllDisabled }: ViewedPage): Promise<void> {
        const { quiz, attemptId } = this;
        if (!quiz) {
            return;
        }
        if (onSite) {
            // A failure to reach the site is swallowed, so the analytics event still goes out.
            await ignoreErrors(AddonModQuiz.logViewAttemptReview(attemptId, quiz.id));
        }

        // showAllDisabled wins over the page. Otherwise page 2 gives "&page=2", while 0, -1 and
        // undefined add nothing.
        const shownPart = showAllDisabled ? '&showall=0' : page && page > 0 ? `&page=${page}` : '';
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_quiz_view_attempt_review',
            name: quiz.name,
            data: { id: attemptId, quizid: quiz.id, page, category: 'quiz' },
            url: `/mod/quiz/review.php?attempt=${attemptId}&cmid=${this.cmId}${shownPart}`,
        });
    }
}
