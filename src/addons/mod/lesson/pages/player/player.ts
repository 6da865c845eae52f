/*
 * Leads a learner through a lesson, from the first page to the results, and also shows a finished
 * attempt again for review. `start` prepares the attempt and `loadPage` puts a page on the screen;
 * an answer goes through `processPage`, which shows feedback or jumps on, until `finishRetake`
 * shows the end. The `PlayedLesson` holds the attempt, and a closed one is replaced by a new one
 * rather than opened again. Submitting and moving on run through `doAlone`, so that the end of the
 * time can wait for them.
 */
import { Component, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreTimerComponent } from '@core/components/timer/timer';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreAttemptPage } from '@core/features/attempts/classes/attempt-page';
import { CoreAttemptTimer, type TimedAttempt } from '@core/features/attempts/classes/timer';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { LESSON_EOL, LESSON_RESULTS, TYPE_QUESTION } from '@core/site-protocol/lesson';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { getSiteClock } from '@core/utils/site-clock';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { AddonModLessonAutoSave } from '../../classes/auto-save';
import { PlayedLesson, type WrittenPage } from '../../classes/played-lesson';
import { LESSON_COMPONENT } from '../../component';
import { AddonModLessonMenuModalPage } from '../../components/menu-modal/menu-modal';
import { AddonModLessonQuestionComponent } from '../../components/question/question';
import { AddonModLessonHelper, type LessonPageButton, type LessonQuestion } from '../../services/lesson-helper';
import { AddonModLessonOffline } from '../../services/lesson-offline';
import { AddonModLessonSyncProvider, getReviewPage, type LessonSyncResult } from '../../services/lesson-sync';
import type {
    LessonFinishResult,
    LessonMessage,
    LessonPageData,
    LessonPageFields,
    LessonProcessResult,
    LessonRecord,
} from '../../services/types';

/** Where the learner can go after an answer. */
interface NextStep {
    /** Language key. */
    label: string;
    /**
     * Handed to `changePage`, so besides a real page it can be `LESSON_EOL`, which ends the
     * lesson, or 0, which leaves the player.
     */
    pageId: number;
}

/** Where people walk through a lesson, page by page. */
@Component({
    selector: 'page-addon-mod-lesson-player',
    imports: [
        AddonModLessonQuestionComponent,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreNoticeComponent,
        CoreTimerComponent,
        LIST_PARTS,
        PAGE_PARTS,
        ReactiveFormsModule,
    ],
    templateUrl: './player.html',
    styleUrl: './player.scss',
})
export class AddonModLessonPlayerPage extends CoreAttemptPage implements OnDestroy, OnInit, TimedAttempt {
    /**
     * May be undefined while the view isn't there, hence the optional calls wherever the page
     * scrolls up.
     */
    @ViewChild(IonContent) protected content?: IonContent;

    protected cmId = 0;
    protected courseId = 0;
    /**
     * False from the beginning of `start` until it has shown a page or a failure. It stays false
     * when the learner is sent back or the attempt was closed in the meantime.
     */
    protected loaded = false;
    /** Why there is nothing to show. */
    protected failure = '';
    protected readonly component = LESSON_COMPONENT;

    protected lesson?: LessonRecord;
    /**
     * `loadPage` adds to this list and doesn't replace it. Whoever calls it has to set or empty
     * the list first, or old messages stay on the next page.
     */
    protected messages: LessonMessage[] = [];

    // The page that is shown.
    protected pageData?: LessonPageData;
    protected pageContent = '';
    /**
     * Undefined on a content page, whose choices are in `pageButtons`. `loadPage` fills one of the
     * two and empties the other.
     */
    protected question?: LessonQuestion;
    protected questionForm = new FormGroup({});
    protected pageButtons: LessonPageButton[] = [];

    /** What came of its answer. */
    protected processData?: LessonProcessResult;
    protected feedback = '';
    /**
     * One or two steps, built anew by `showFeedback` for each answer that gets feedback.
     */
    protected nextSteps: NextStep[] = [];

    /**
     * Set once the attempt has ended. From then on nothing can be answered, the menu is gone, and
     * coming back to the tab doesn't begin a new attempt.
     */
    protected eolData?: LessonFinishResult;
    protected results: string[] = [];
    protected nextActivity = '';
    /**
     * Where `reviewLesson` begins. It is worked out from the results each time they are shown.
     */
    protected reviewPage = 0;

    /** How much has been seen, 0 to 100. */
    protected progress?: number | null;

    /**
     * Assigned in `ngOnInit` after the route has been read. If a parameter is missing it is never
     * set, which is why `close` and `ionViewDidEnter` check for it.
     */
    protected played!: PlayedLesson;
    /**
     * One timer serves all attempts of this page: `close` stops it and `start` lets it watch
     * again. It is given the page itself, which answers it through `isOver`, `warnOfClockJump` and
     * `end`.
     */
    protected readonly timer = new CoreAttemptTimer(getSiteClock(CoreSites.getCurrentSite()?.getURL() ?? ''), this);
    private readonly autoSave = new AddonModLessonAutoSave(this.element);
    /**
     * Has to be set before `makeAttempt` is called, because the attempt takes the value in its
     * constructor.
     */
    protected isReview = false;

    /** The number of the attempt that is looked at again, if the lesson can be taken more than once. */
    protected reviewedAttempt = 0;
    /**
     * The page where a review opens; 0 stands for the first page of the lesson.
     */
    private firstReviewPage = 0;
    /**
     * The latest work given to `doAlone`. `end` waits for it before it finishes the attempt.
     */
    private ongoing?: Promise<void>;
    private syncObserver?: ListenerHandle;

    /** The pages of the lesson, if the teacher shows them, and its media. */
    protected get hasMenu(): boolean {
        // Media files alone are enough for a menu, even if the teacher doesn't show the list of
        // pages.
        const { eolData, isReview, lesson, pageData } = this;

        return !eolData && !isReview && (!!pageData?.displaymenu || !!lesson?.mediafiles?.length);
    }

    /** The answer on the page is on the device, and the site doesn't have it yet. */
    protected get isWaiting(): boolean {
        // The unsent answer belongs to the attempt and may be for another page, so the page
        // numbers are compared as well.
        const { pageData, played } = this;

        return !!played.unsent && played.unsent.pageid === pageData?.page?.id;
    }

    protected get siteId(): string {
        // Can't be read before `ngOnInit` has made the attempt.
        return this.played.siteId;
    }

    protected get isAnswerable(): boolean {
        // Feedback on the screen makes this false, so `readWritten` won't take an answer that has
        // already been processed.
        return !!this.question && !this.processData && !this.eolData && !this.isReview;
    }

    protected get hasUnsentAnswers(): boolean {
        return this.autoSave.hasUnsavedAnswers;
    }

    protected get leaveQuestion(): string {
        return 'core.confirmcanceledit';
    }

    async ngOnInit(): Promise<void> {
        try {
            // Both numbers are required, and a missing one throws. The page then goes back without
            // having made an attempt or a listener.
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId');
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.isReview = !!CoreNavigator.getRouteBooleanParam('review');
        this.firstReviewPage = CoreNavigator.getRouteNumberParam('pageId') ?? 0;
        this.played = this.makeAttempt(CoreNavigator.getRouteParam('password'));
        // The event is heard for this site only, but for any lesson; `hearOfEnd` sorts out the
        // others.
        this.syncObserver = CoreEvents.on(
            AddonModLessonSyncProvider.AUTO_SYNCED,
            data => void this.hearOfEnd(data as LessonSyncResult & { lessonId: number }),
            this.siteId,
        );
        await this.start();
    }

    ngOnDestroy(): void {
        // First the attempt, so that the last changes are kept while the form and the timer are
        // still there. The listener goes too, or it would go on changing a page that no longer
        // exists.
        this.close();
        this.timer.destroy();
        this.syncObserver?.off();
    }

    ionViewDidEnter(): void {
        // The learner was in another tab of the menu.
        if (this.played?.isClosed && !this.eolData) {
            // Leaving closed the old attempt, so a new one is made, without the password from the
            // route. With results on the screen nothing is restarted, although `finishRetake` has
            // closed the attempt as well.
            this.played = this.makeAttempt();
            void this.start();
        }
    }

    ionViewDidLeave(): void {
        this.close();
    }

    protected async start(): Promise<void> {
        const { played } = this;

        this.loaded = false;
        this.failure = '';
        try {
            // Has to come first: the lesson and the access information read below belong to the
            // attempt and are used by both branches.
            await played.fetchData();
            this.lesson = played.lesson;

            if (this.isReview) {
                // With retakes allowed and 3 attempts counted this is 3; without retakes it is 0,
                // whatever the count.
                this.reviewedAttempt = played.lesson.retake ? played.access.attemptscount : 0;
                // A review neither launches an attempt nor starts the timer.
                await this.loadPage(this.firstReviewPage || played.access.firstpageid);
                // It is offered once, and isn't gone because there was no connection.
                await ignoreErrors(AddonModLessonOffline.deleteRetakeFinishedInSync(played.lesson.id, played.siteId));
            } else {
                // Without a result there is nothing to play. The return skips `loaded`, so no
                // empty page appears on the way back.
                const begun = await played.launch();
                if (!begun) {
                    return await this.goBack();
                }
                this.messages = begun.messages;
                // The end time is read after the launch, and the watch begins before the first
                // page is loaded, so loading counts towards the time.
                this.timer.watch(played.endTime);
                await this.loadPage(begun.pageId);
            }
        } catch (error) {
            // The learner left while this was loading, so the error concerns nobody.
            // `ionViewDidEnter` starts anew if they return.
            if (played.isClosed) {
                return;
            }
            this.failure = CoreDomUtils.getFailureText(error, 'addon.mod_lesson.errorloading');
        }
        this.loaded = true;
    }

    protected async submitQuestion(): Promise<void> {
        // The form is read here, before `processPage` stores or sends anything.
        await this.processPage(this.readAnswer());
    }

    protected async processPage(fields: LessonPageFields): Promise<void> {
        const { pageData, played } = this;

        try {
            await this.doAlone(async () => {
                // The answer is kept on the device before it is processed, so a failure on the way
                // doesn't lose what was written.
                await this.autoSave.keepNow();
                const result = await played.process(pageData!, fields);

                // A result without progress leaves the last known value in place.
                this.progress = result.progress ?? this.progress;
                // The learner goes straight on if the result demands a jump, wants no default
                // response or has no feedback text. Otherwise the page stays and the feedback is
                // shown with its next steps.
                if (result.inmediatejump || result.nodefaultresponse || !result.feedback) {
                    // Set before the jump, since `loadPage` puts the messages of the new page
                    // behind these.
                    this.messages = result.messages;
                    await this.jumpToPage(result.newpageid);
                } else {
                    this.showFeedback(result);
                }
            });
            // Only now is the new page or the feedback in place, so the focus lands on its heading
            // and not on the old one.
            await this.focusHeading('.core-column h2');
        } catch (error) {
            // A lost connection isn't a lost answer if the attempt still holds it for this page.
            // The learner is then told that it waits; other errors keep their own text.
            void CoreDomUtils.showErrorModalDefault(
                error instanceof CoreNetworkError && this.isWaiting
                    ? Translate.instant('addon.mod_lesson.answerwaits')
                    : error,
                'addon.mod_lesson.errorsending',
                true,
            );
        }
    }

    /** Goes on after an answer, or to a page of the menu. */
    protected async changePage(pageId: number): Promise<void> {
        // The messages of the last page would otherwise be repeated, as `loadPage` appends to
        // them.
        this.messages = [];
        try {
            await this.doAlone(() => this.jumpToPage(pageId));
            await this.focusHeading('.core-column h2');
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_lesson.errorloading', true);
        }
    }

    protected async showMenu(): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();
        // Without a list of pages the modal still opens with an empty one, because the lesson may
        // have media to show.
        const reading = this.pageData?.displaymenu ? this.played.readMenu() : Promise.resolve([]);
        // The loading sign goes away whether the reading succeeds or fails.
        const pages = await reading.finally(() => modal.dismiss());
        const pageId = await CoreDomUtils.openSideModal<number>({
            component: AddonModLessonMenuModalPage,
            componentProps: { lesson: this.lesson, pages, currentPage: this.pageData?.page?.id },
        });

        // Closing the menu without a choice does nothing, and neither does choosing the page
        // already shown. While feedback is on the screen the same page is loaded again, which
        // removes the feedback.
        if (pageId && (pageId !== this.pageData?.page?.id || this.processData)) {
            // `loadPage` stops watching the form, so what has been written must be kept before
            // that.
            await this.autoSave.keepNow();
            await this.changePage(pageId);
        }
    }

    protected async reviewLesson(): Promise<void> {
        this.isReview = true;
        this.firstReviewPage = this.reviewPage;
        this.eolData = undefined;
        // `finishRetake` had set this at the end of the lesson. It also closed the attempt, so a
        // review needs a new one, made after `isReview` has changed.
        this.forceLeave = false;
        this.played = this.makeAttempt();
        await this.start();
    }

    protected async goBack(): Promise<void> {
        // Before the navigation, since the guard of the route runs during it.
        this.forceLeave = true;
        await this.returnTo(`mod_lesson/${this.courseId}/${this.cmId}`);
    }

    // The clock.

    async isOver(): Promise<boolean> {
        // Awaited first, so that the time left is judged after the attempt has dealt with the
        // clock. With no page loaded yet, 0 is passed as its number.
        await this.played.hearClock(this.pageData?.page?.id ?? 0, this.timer.clock);

        return !this.timer.hasTimeLeft;
    }

    warnOfClockJump(): void {
        void CoreDomUtils.showAlert(undefined, Translate.instant('addon.mod_lesson.timedoubted'));
    }

    async end(): Promise<boolean> {
        // An answer on its way may still move or end the lesson, so the check below has to come
        // after it. Its error is ignored here because the method that began the work reports it.
        await ignoreErrors(this.ongoing);
        if (this.eolData || this.played.isClosed) {
            return true;
        }

        try {
            // The first argument says that the time is over. Essay text that hasn't been submitted
            // goes along, if `readWritten` finds any.
            await this.doAlone(() => this.finishRetake(true, this.readWritten()));

            return true;
        } catch (error) {
            // A refusal by the site is final: the learner is led out and the result is true. After
            // any other error it is false, as the attempt hasn't been finished.
            const isClosed = isRefusedBySite(error);
            if (isClosed) {
                // The lesson's own page has what stood here.
                this.autoSave.leavePage();
                await this.goBack();
            }
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_lesson.errorfinishing', true);

            return isClosed;
        }
    }

    // What `CoreAttemptPage` asks for: an answer is only sent when the learner says so.

    protected getForm(): HTMLElement | null {
        return this.element.querySelector('form');
    }

    protected keepAnswers(): Promise<void> {
        return this.autoSave.keepNow();
    }

    protected async sendAnswers(): Promise<void> {
        // Despite its name this sends nothing. It stores the answers on the device and throws if
        // that failed, so the caller doesn't take them for kept.
        await this.autoSave.keepNow();
        if (!this.autoSave.isKept) {
            throw new Error('The device has no room.');
        }
    }

    private makeAttempt(password?: string): PlayedLesson {
        // Site and review mode are read at the moment of the call. Only the first attempt gets a
        // password; the later calls pass none.
        const siteId = CoreSites.getCurrentSiteId();

        return new PlayedLesson(this.courseId, this.cmId, siteId, this.isReview, password);
    }

    /** The end of the time waits until the page has changed. */
    private doAlone(work: () => Promise<void>): Promise<void> {
        // The same promise is stored and returned: the caller handles its errors, while `end` can
        // wait for it.
        return (this.ongoing = this.whileSending(work));
    }

    private async jumpToPage(pageId: number): Promise<void> {
        // Other numbers go to `loadPage`, which also knows the end of the lesson.
        if (pageId) {
            await this.loadPage(pageId);
        } else {
            // There is nothing before the first page.
            await this.goBack();
        }
    }

    private async loadPage(pageId: number): Promise<void> {
        const { played } = this;
        // The end needs no page from the site. A reply without a page, or one that itself points
        // to the end, finishes the lesson too.
        const data = pageId === LESSON_EOL ? undefined : await played.readPage(pageId);
        const { page } = data ?? {};
        if (!data || !page || data.newpageid === LESSON_EOL) {
            return this.finishRetake();
        }

        const form = new FormGroup({});

        // Only after the new page has been read. If reading fails, the old page stays as it was
        // and its form is still watched.
        this.autoSave.leavePage();
        // Before the page is shown: nobody can write there as long as something is being stored.
        const placeKept = played.keepPlace(page.id);
        // Waits for the storing without throwing, so the page is shown even when its place
        // couldn't be kept. The last line of this method awaits the same promise again and passes
        // the failure on.
        await Promise.allSettled([placeKept]);
        this.processData = undefined;
        this.pageData = data;
        this.pageContent = AddonModLessonHelper.getPageContentsFromPageData(data);
        this.messages = [...this.messages, ...data.messages];
        this.progress = data.progress;
        this.questionForm = form;
        if (page.type === TYPE_QUESTION) {
            this.pageButtons = [];
            this.question = AddonModLessonHelper.getQuestionFromPageData(form, data);
            // The question has to be built first, because `patchValue` skips names that have no
            // control in the form. Without a draft nothing is filled in.
            form.patchValue(pickAnswers(played.getDraft(page.id)));
        } else {
            this.question = undefined;
            this.pageButtons = AddonModLessonHelper.getPageButtonsFromHtml(data.pagecontent);
        }

        void this.content?.scrollToTop();
        this.logPageLoaded(page.id, page.title);
        if (this.isReview) {
            // Whoever comes back from another tab of the menu goes on here.
            this.firstReviewPage = page.id;
        } else {
            // Watching begins after the draft has been filled in, and a review is never watched.
            this.watchAnswers(page.id, form);
        }
        // A failure to keep the place reaches the caller here, with the page already on the
        // screen.
        await placeKept;
    }

    /** Where there is something to write. */
    private watchAnswers(pageId: number, form: FormGroup): void {
        // Content pages have only buttons, so there is no answer to keep.
        if (this.question) {
            this.autoSave.watch(this.played, pageId, form);
        }
    }

    private showFeedback(result: LessonProcessResult): void {
        const { lesson, pageData } = this;
        const pageId = pageData!.page!.id;
        const { correctanswer, isessayquestion, maxattemptsreached, newpageid, noanswer } = result;
        // Another try needs a lesson that allows it and an answer that was given, was wrong, is no
        // essay and hasn't used up the attempts.
        const mayTryAgain = !!lesson?.review && !correctanswer && !noanswer && !isessayquestion && !maxattemptsreached;

        this.processData = result;
        this.feedback = AddonModLessonHelper.removeQuestionFromFeedback(result.feedback);
        this.messages = result.messages;
        // On page 12 with 15 as the next page, a wrong answer that may be tried again gives two
        // steps: back to 12 and on to 15. A correct one gives only the step to 15. If the next
        // page is 12 itself, there is just the step back.
        this.nextSteps = [
            ...(mayTryAgain || newpageid === pageId ? [{ label: 'reviewquestionback', pageId }] : []),
            ...(newpageid === pageId
                ? []
                : [{ label: mayTryAgain ? 'reviewquestioncontinue' : 'continue', pageId: newpageid }]),
        ];
        // If no answer was given, the draft and the place stay as they are.
        if (!noanswer) {
            // The next try begins with an empty page.
            this.autoSave.leavePage();
            // A next page of 0 isn't a place to return to, so the current page is kept instead.
            void this.played.keepPlace(newpageid || pageId);
        }
        void this.content?.scrollToTop();
        this.log('mod_lesson_process_page', Translate.instant('addon.mod_lesson.continue'), '/mod/lesson/continue.php');
    }

    private readAnswer(): LessonPageFields {
        // `getRawValue` also includes disabled controls, which `value` would leave out.
        const values = this.questionForm.getRawValue() as LessonPageFields;

        return AddonModLessonHelper.prepareQuestionData(this.question!, values);
    }

    private readWritten(): WrittenPage | undefined {
        // Only essay text counts, and only while the question is open. An answer the attempt
        // already holds as unsent isn't handed over a second time.
        const { isAnswerable, isWaiting, pageData, question, questionForm } = this;

        return isAnswerable && !isWaiting && AddonModLessonHelper.hasEssayText(question!, questionForm.value)
            ? { data: pageData!, fields: this.readAnswer() }
            : undefined;
    }

    private async finishRetake(outOfTime = false, written?: WrittenPage): Promise<void> {
        // If finishing fails, nothing below runs: the timer goes on, the form is still watched and
        // the learner can stay on the page.
        this.showEnd(await this.played.finish(outOfTime, written));

        this.timer.stop();
        this.autoSave.leavePage();
        this.forceLeave = true;
        // What waits goes now.
        this.played.close();
        void this.content?.scrollToTop();
    }

    /** The site has taken the attempt after all, and its own words count, or has refused it. */
    private async hearOfEnd({ end, lessonId }: LessonSyncResult & { lessonId: number }): Promise<void> {
        const { eolData, lesson, siteId } = this;
        // Matters only while results from the device are shown, and only for this lesson.
        if (!eolData?.offline || lessonId !== lesson?.id) {
            return;
        }

        if (end) {
            this.showEnd(end);
        } else {
            // Without an end from the site, the results stay marked as offline for as long as the
            // device still stores the finished attempt.
            eolData.offline = !!(await AddonModLessonOffline.getFinishedRetake(lessonId, siteId));
        }
    }

    private showEnd(end: LessonFinishResult): void {
        // Review and next activity have fields of their own on this page, so they are taken out of
        // the list of results.
        const { [LESSON_RESULTS.REVIEW]: _review, [LESSON_RESULTS.NEXT_ACTIVITY]: next, ...others } = end.data;

        this.eolData = end;
        this.messages = end.messages;
        // Results without a message add nothing, so no empty lines appear.
        this.results = Object.values(others).flatMap(({ message }) => message || []);
        this.nextActivity = String(next?.value ?? '');
        this.reviewPage = getReviewPage(end);
    }

    private logPageLoaded(pageId: number, title: string): void {
        const url = `/mod/lesson/view.php?id=${this.cmId}&pageid=${pageId}`;

        // The page number is part of both the address and the data, so views of different pages
        // can be told apart.
        this.log('mod_lesson_get_page_data', title, url, { pageid: pageId });
    }

    private log(ws: string, title: string, url: string, data: object = {}): void {
        const { lesson } = this;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws,
            name: `${lesson?.name}: ${title}`,
            data: { id: lesson?.id, ...data, category: 'lesson' },
            url,
        });
    }

    /** Nothing of the screen goes on when it isn't seen. */
    private close(): void {
        // Leaving and destroying both end up here, so a second call must do nothing. The same goes
        // for a lesson that has finished.
        if (!this.played || this.played.isClosed) {
            return;
        }

        // The order matters: last changes are looked for while the form is still watched, and the
        // attempt is closed only when nothing here needs it any more.
        this.autoSave.checkChanges();
        this.autoSave.leavePage();
        this.timer.stop();
        this.played.close();
    }
}

/** The other fields of a form belong to the site's own page. */
const pickAnswers = (fields: LessonPageFields = {}): LessonPageFields =>
    Object.fromEntries(Object.entries(fields).filter(([name]) => /^(answer|response)/.test(name)));
