/*
 * Shows a feedback form one page at a time and hands over the answers when the user turns a page,
 * or shows all questions at once as a preview. `loader` runs `fetchData`, which gathers the data
 * first and returns a function that puts it on the page. `gotoPage` sends the answers, then marks
 * errors, ends the form or asks the loader for the page that the result names. `originalData`,
 * `seen` and `draft` belong to the page shown and change together with `items`. While somebody
 * fills in the form, a block keeps its stored answers from being synced.
 */
import {
    Component,
    DestroyRef,
    type ElementRef,
    inject,
    type OnDestroy,
    type OnInit,
    type QueryList,
    ViewChild,
    ViewChildren,
} from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreRefusalComponent } from '@core/components/refused-work/refusal';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { hasClosedOffline } from '@core/features/course/services/closing-date';
import { CoreCourse } from '@core/features/course/services/course';
import type { ActivityWsOptions, CourseModuleRecord } from '@core/features/course/services/types';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { focusRefusedField } from '@core/services/utils/dom/page-focus';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { PageDraft } from '../../classes/page-draft';
import { AddonModFeedbackItemComponent } from '../../components/item/item';
import { AddonModFeedback, AddonModFeedbackProvider } from '../../services/feedback';
import { AddonModFeedbackOffline } from '../../services/feedback-offline';
import { AddonModFeedbackSync } from '../../services/feedback-sync';
import { type FeedbackFormItem, getItemForms, getPageItemsResponses } from '../../services/item-forms';
import { readSeenAnswers } from '../../services/newer-answers';
import type {
    FeedbackAccessInfo,
    FeedbackPageResponses,
    FeedbackProcessPageResult,
    FeedbackRecord,
} from '../../services/types';

/** Where people fill in a form, page by page. A preview shows all questions at once, and sends nothing. */
@Component({
    selector: 'page-addon-mod-feedback-form',
    imports: [
        AddonModFeedbackItemComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreNoticeComponent,
        CoreRefusalComponent,
        PAGE_PARTS,
    ],
    templateUrl: './form.html',
    styleUrl: './form.scss',
})
export class AddonModFeedbackFormPage implements CanLeave, OnDestroy, OnInit {
    @ViewChild('column') protected column?: ElementRef<HTMLElement>;
    @ViewChildren(AddonModFeedbackItemComponent) protected questions?: QueryList<AddonModFeedbackItemComponent>;

    readonly keepsDraft = true;

    cmId!: number;
    courseId!: number;
    title = '';
    preview = false;
    fromIndex = false;
    module?: CourseModuleRecord;
    feedback?: FeedbackRecord;
    access?: FeedbackAccessInfo;
    items: FeedbackFormItem[] = [];
    hasPrevPage = false;
    hasNextPage = false;
    /**
     * Counted from 0. As 0 is a real page, a missing page number has to be told apart with `??`,
     * not `||`.
     */
    currentPage = 0;

    /** What the site has said to the last page. */
    result?: FeedbackProcessPageResult;

    /** Why the site has refused the answers of this page. HTML. */
    protected refusal?: string;

    protected readonly component = AddonModFeedbackProvider.COMPONENT;
    protected readonly loader = new CoreLoader<{ page?: number }>({
        choice: {},
        read: ({ page }) => this.fetchData(page),
        errorText: 'core.course.errorgetmodule',
        logView: () => this.logView(),
    });

    /** Whether the user has tried to go on, and learns what is missing. */
    protected showErrors = false;
    /**
     * Taken once, so that answers, drafts and events stay with the account that opened the page.
     */
    private readonly site = CoreSites.getRequiredCurrentSite();
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack();
    private readonly destroyRef = inject(DestroyRef);
    /**
     * The answers as they were when the page was shown or last handed over. Undefined in a preview
     * and before the first load, which `canLeave` takes as nothing to lose.
     */
    private originalData?: FeedbackPageResponses;

    /** The answers of the site that the user has seen on this page. */
    private seen: string | null = null;
    private draft?: PageDraft;
    /**
     * Ends the block that `holdBack` has set. Stays undefined in a preview, which has nothing to
     * send.
     */
    private release?: () => void;
    private forceLeave = false;

    protected get offline(): boolean {
        return !CoreNetwork.isOnline();
    }

    protected get hasCaptcha(): boolean {
        return this.items.some(({ typ }) => typ === 'captcha');
    }

    /** Whether something is missing or wrong. `getPageItemsResponses` has found it out. */
    private get hasErrors(): boolean {
        return this.items.some(({ isEmpty, hasError }) => isEmpty || hasError);
    }

    /** Nobody can be checked without the site, which would refuse the form then. */
    protected get needsSite(): boolean {
        return this.offline && !this.hasNextPage && this.hasCaptcha;
    }

    ngOnInit(): void {
        const { route } = this;

        // The two ids are required and throw if they are missing; the user is then told and taken
        // back. The other parameters may be absent.
        try {
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            this.loader.choice.page = CoreNavigator.getRouteNumberParam('page', { route });
            this.title = CoreNavigator.getRouteParam('title', { route }) ?? '';
            this.preview = !!CoreNavigator.getRouteBooleanParam('preview', { route });
            this.fromIndex = !!CoreNavigator.getRouteBooleanParam('fromIndex', { route });
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            this.leave();
        }

        // Answers that were stored on the device can be refused later, when this page already says
        // that all is done. The listener is bound to this site and has to go with the page, or it
        // would call a destroyed one.
        const observer = CoreEvents.on(
            'refused_work_changed',
            () => void ignoreErrors(this.reopenRefused()),
            this.site.getId(),
        );
        this.destroyRef.onDestroy(() => observer.off());
    }

    ngOnDestroy(): void {
        void this.draft?.save();
    }

    ionViewWillEnter(): void {
        // Ionic can keep a page and show it again. A flag left from an earlier `leave` would then
        // let changed answers go without a question.
        this.forceLeave = false;
    }

    async canLeave(): Promise<boolean> {
        if (this.forceLeave || this.preview || this.result?.completed || !this.originalData) {
            return true;
        }

        // The answers are built anew on each call, so they are compared by content and not by
        // identity.
        if (!CoreUtils.basicLeftCompare(getPageItemsResponses(this.items), this.originalData, 3)) {
            // The result isn't looked at: a "no" has to arrive as a rejection, which ends the
            // method here and leaves the draft alone.
            await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            await this.draft?.reset();
        }

        return true;
    }

    /** Hands over the page, and goes on or back. */
    protected async gotoPage(goPrevious: boolean): Promise<void> {
        const { feedback, currentPage } = this;
        if (!feedback) {
            return;
        }

        const modal = await CoreDomUtils.showModalLoading('core.sending', true);
        // Must run before `hasErrors` is read, because it sets the flags on the items. The other
        // way round, the flags would be those of an earlier call.
        const responses = getPageItemsResponses(this.items);
        const formHasErrors = this.hasErrors;
        // Whoever goes back may leave gaps, so nothing is marked then. The page is handed over in
        // either case.
        this.showErrors = formHasErrors && !goPrevious;
        try {
            this.draft?.stop();
            // On the last page, going forward gives `isLast: true` and going back gives false.
            const result = await AddonModFeedback.processPage(feedback.id, currentPage, responses, {
                goPrevious,
                isLast: !goPrevious && !this.hasNextPage,
                formHasErrors,
                seen: this.seen,
                cmId: this.cmId,
                courseId: this.courseId,
                siteId: this.site.getId(),
            });

            if (this.showErrors) {
                void focusRefusedField(this.column!.nativeElement);
            } else if (result.completed) {
                // What waits is sent as soon as possible, also while this page stays open.
                this.release?.();
                // Done before `result` is set, so that the end of the form has the new access
                // information from the start.
                await this.updateAccess(result);
                if (!result.offline) {
                    // Skipped for answers that wait on the device: the site can't have counted
                    // them yet.
                    CoreCourse.checkModuleCompletion(this.courseId, this.module?.completiondata);
                }
                // Has to precede `logAnalytics`, which reports the form as completed because of
                // it. From here on `canLeave` also lets the user go.
                this.result = result;
                this.logAnalytics();
                this.focusTop();
            } else if (await this.loader.choose({ page: result.jumpto })) {
                this.focusTop();
            } else if (this.loader.hasFailed) {
                // The same button tries again, and takes along what is changed here meanwhile.
                this.loader.hasFailed = false;
                // The old page still stands, because the function that replaces it was not run.
                // The failure is plain text, so it is escaped for the modal.
                void CoreDomUtils.showErrorModal(CoreTextUtils.escapeHTML(this.loader.failure));
            }
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errorsync', true);
            // The device keeps them: whoever leaves now loses nothing.
            this.originalData = responses;
            // Read anew, so that the next try is compared with what is known now and not with what
            // was known when the page opened.
            this.seen = await readSeenAnswers(feedback.id, currentPage, this.site.getId());
            this.questions?.forEach(question => question.resetCaptcha());
            // The alert has told it. Only an earlier reason is no longer true.
            this.refusal &&= await this.readRefusal(feedback.id, currentPage);
        } finally {
            await modal.dismiss();
        }
    }

    protected async showAnalysis(): Promise<void> {
        const { feedback, result } = this;
        const data = { feedbackId: feedback?.id ?? 0, tab: 'analysis', offline: !!result?.offline };

        // Coming from the activity's screen, the event tells it which tab to show and this page
        // goes back. Otherwise that screen is opened with the tab as a parameter.
        if (this.fromIndex) {
            CoreEvents.trigger(AddonModFeedbackProvider.FORM_SUBMITTED, data, this.site.getId());
            this.leave();
        } else {
            await CoreNavigator.navigateToSitePath(`mod_feedback/${this.courseId}/${this.cmId}`, {
                params: { tab: 'analysis' },
            });
        }
    }

    /** Goes where the site wants those who have finished, or back to the activity. */
    protected async continue(): Promise<void> {
        const url = this.result?.siteaftersubmit;

        if (!url) {
            this.leave();

            return;
        }

        await CoreDomUtils.whileLoading(async () => {
            // The app gets the first try. A link that none of its handlers takes is opened in the
            // browser.
            if (!(await CoreContentLinksHelper.handleLink(url, undefined, true))) {
                await this.site.openInBrowserWithAutoLogin(url);
            }
        });
    }

    /** The check may refuse to work in the app. On the site's own page, the user finds what stands here, and finishes. */
    protected async openOnSite(): Promise<void> {
        const { cmId, courseId, currentPage, feedback, site } = this;
        const url = `${site.getURL()}/mod/feedback/complete.php?id=${cmId}&gopage=${currentPage}`;
        const responses = getPageItemsResponses(this.items);

        // Sent as a step back, which doesn't end the form. Empty answers don't count as errors
        // here, since an unanswered captcha may be the very reason to go to the site. If this
        // fails, the browser isn't opened.
        await AddonModFeedback.processPage(feedback!.id, currentPage, responses, {
            cmId,
            courseId,
            siteId: site.getId(),
            goPrevious: true,
            formHasErrors: this.items.some(({ hasError }) => hasError),
            seen: this.seen,
        });
        // These answers are handed over, so leaving the page afterwards needs no question unless
        // something is changed again.
        this.originalData = responses;
        await site.openInBrowserWithAutoLogin(url);
    }

    protected changed(): void {
        this.draft?.change();
    }

    private async fetchData(page?: number): Promise<ShowContent> {
        const { cmId, courseId, site } = this;
        const siteId = site.getId();
        const options = { cmId, siteId, readingStrategy: ReadingStrategy.PREFER_NETWORK };
        // Module, feedback and access are kept from the first load. Turning a page fetches just
        // its questions and what the device knows about them.
        const module = this.module ?? (await CoreCourse.getModule(cmId, courseId, undefined, true, false, siteId));
        const feedback = this.feedback ?? (await AddonModFeedback.getFeedback(courseId, cmId, { siteId }));
        const access = this.access ?? (await AddonModFeedback.getFeedbackAccessInformation(feedback.id, options));

        // An empty form still opens for those who can edit it or see reports, but as a preview.
        if (access.isempty && !access.canedititems && !access.canviewreports) {
            throw new CoreError(Translate.instant('core.nopermissiontoaccesspage'));
        }

        // The route doesn't decide alone: without the right to submit, the form becomes a preview
        // even if none was asked for.
        const preview = this.preview || !access.cansubmit || access.isempty;
        const isOpen = access.isopen && !hasClosedOffline(feedback.timeclose);
        // Answers that the device has stored can still be read here after the form has closed.
        if (!preview && !isOpen && !(await AddonModFeedbackOffline.getAnswers(feedback.id, siteId)).length) {
            throw new CoreError(Translate.instant('addon.mod_feedback.feedback_is_not_open'));
        }
        if (!preview && !this.feedback) {
            // What waits is read and changed here: it isn't sent meanwhile.
            await AddonModFeedbackSync.waitForSync(feedback.id, siteId);
            // A first load that fails leaves `feedback` unset, so this step runs again on the next
            // try. `??=` keeps the block already held, whose release function would otherwise be
            // lost.
            this.release ??= this.holdBack(feedback.id);
            // For pages that come after the connection is lost.
            void ignoreErrors(AddonModFeedback.getItems(feedback.id, options));
        }

        // A chosen page 0 stays 0; the place to resume is looked up when no page is given.
        const shown = preview ? 0 : (page ?? (await this.findResumePage(feedback.id, options)));
        const { items, hasprevpage, hasnextpage } = preview
            ? {
                  ...(await AddonModFeedback.getItems(feedback.id, options)),
                  hasprevpage: false,
                  hasnextpage: false,
              }
            : await AddonModFeedback.getPageItemsWithValues(feedback.id, shown, options);

        // Can't go round in circles: the second call has `shown` 0 and passes here even without
        // questions.
        if (!items.length && shown) {
            // The teacher has taken the page out. Who submitted it would end the form without having seen the others.
            return this.fetchData(0);
        }

        const seen = preview ? null : await readSeenAnswers(feedback.id, shown, siteId);
        const forms = await getItemForms(items, preview);
        const hasDraft = !preview && (await AddonModFeedbackOffline.hasDraft(feedback.id, shown, siteId));
        const refusal = preview ? undefined : await this.readRefusal(feedback.id, shown);

        // Returned after everything that can fail, so a failed load leaves the old page whole.
        // Nothing is awaited inside, so the fields change in one step.
        return () => {
            // Comes first, because the old draft reads its answers from `this.items`, which is
            // about to hold the next page.
            void this.draft?.save();
            this.module = module;
            this.feedback = feedback;
            this.access = access;
            this.preview = preview;
            this.refusal = refusal;
            this.seen = seen;
            this.title = feedback.name;
            this.currentPage = shown;
            this.hasPrevPage = hasprevpage;
            this.hasNextPage = hasnextpage;
            this.items = forms;
            // Computed after `items` is set, and with the same function as the later comparison in
            // `canLeave`.
            this.originalData = preview ? undefined : getPageItemsResponses(this.items);
            this.draft = preview
                ? undefined
                : new PageDraft(
                      ...([feedback.id, courseId, siteId, shown, seen] as const),
                      () => getPageItemsResponses(this.items),
                      hasDraft ? this.originalData : undefined,
                  );
            this.logAnalytics();
        };
    }

    /** Somebody still reads that all is done, and that the site gets it later. */
    private async reopenRefused(): Promise<void> {
        const { currentPage, feedback, result } = this;
        if (!feedback || !result?.offline) {
            return;
        }

        // Opens the earliest refused page. With `currentPage` 2 and refusals on pages 1 and 2,
        // page 1 is loaded and page 2 waits its turn.
        for (let page = 0; page <= currentPage; page++) {
            if ((await this.readRefusal(feedback.id, page)) !== undefined) {
                // Without a result the form counts as unfinished again. Its block was released on
                // completion, so a new one is set before the page loads.
                this.result = undefined;
                this.release = this.holdBack(feedback.id);
                this.loader.choice.page = page;
                await this.loader.load();

                return;
            }
        }
    }

    /** Later pages would end the form while somebody still reads them. */
    private holdBack(feedbackId: number): () => void {
        return CoreSync.blockWhileOpen(
            this.destroyRef,
            AddonModFeedbackProvider.COMPONENT,
            feedbackId,
            this.site.getId(),
        );
    }

    private readRefusal(feedbackId: number, page: number): Promise<string | undefined> {
        // A failed read looks the same as no refusal, so it can't keep the form from opening.
        return ignoreErrors(AddonModFeedbackOffline.getRefusal(feedbackId, page, this.site.getId()));
    }

    /** Whoever can't be told where he was begins at the first page, which has his answers. */
    private async findResumePage(feedbackId: number, options: ActivityWsOptions): Promise<number> {
        try {
            // `await` matters here: a promise returned without it would reject outside this `try`.
            return await AddonModFeedback.getResumePage(feedbackId, options);
        } catch (error) {
            // A refusal by the site is a real answer and is passed on. After other failures, such
            // as a lost connection, the form still opens.
            if (isRefusedBySite(error)) {
                throw error;
            }

            return 0;
        }
    }

    private async logView(): Promise<void> {
        if (this.feedback) {
            await AddonModFeedback.logFormView(this.feedback.id, this.site.getId());
            // Follows the logged view, since viewing can complete the activity. Its failure is
            // ignored, unlike that of the log call.
            await ignoreErrors(CoreCourse.checkModuleCompletion(this.courseId, this.module?.completiondata));
        }
    }

    private logAnalytics(): void {
        const { cmId, courseId, currentPage, feedback, preview, result } = this;
        const course = `courseid=${courseId}`;
        // Page 0 is left out of the address: for `cmId` 50 and course 7, page 2 gives
        // `id=50&gopage=2&courseid=7`, page 0 gives `id=50&courseid=7`.
        const views = {
            preview: { ws: 'mod_feedback_get_items', url: `/mod/feedback/print.php?id=${cmId}&${course}` },
            answering: {
                ws: 'mod_feedback_get_page_items',
                url: `/mod/feedback/complete.php?id=${cmId}${currentPage ? `&gopage=${currentPage}` : ''}&${course}`,
            },
            completed: { ws: 'mod_feedback_get_feedback_access_information', url: '/mod/feedback/complete.php' },
        };

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            name: feedback?.name ?? '',
            data: { id: feedback?.id, category: 'feedback', ...(preview ? {} : { page: currentPage }) },
            ...views[preview ? 'preview' : result?.completed ? 'completed' : 'answering'],
        });
    }

    /** Some forms show what has come out to those who have answered. */
    private async updateAccess({ offline }: FeedbackProcessPageResult): Promise<void> {
        if (this.feedback && !offline) {
            const { cmId, site } = this;
            const options = { cmId, readingStrategy: ReadingStrategy.PREFER_NETWORK, siteId: site.getId() };

            // If the site can't be reached, the second argument keeps the access information
            // already there.
            this.access = await ignoreErrors(
                AddonModFeedback.getFeedbackAccessInformation(this.feedback.id, options),
                this.access,
            );
        }
    }

    /** The keyboard and screen readers go on at the first question of the new page. */
    private focusTop(): void {
        // The delay gives Angular time to render the new questions before the focus moves.
        setTimeout(() => this.column?.nativeElement.focus({ preventScroll: true }));
    }

    private leave(): void {
        // Set before going back, because the guard asks `canLeave` on the way out.
        this.forceLeave = true;
        void this.goBack();
    }
}
