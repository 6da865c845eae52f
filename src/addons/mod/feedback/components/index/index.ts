/*
 * Shows a feedback's overview and its analysis, and opens the form, the responses and the people
 * who haven't answered. Loading has two stages: fetchContent brings the feedback, the access
 * rights and what waits on the device, and the analysis is a separate part of the loader that
 * builds on those rights. Both hand back a function that sets the fields, instead of setting them
 * while they read. The chosen group lives in the loader's choice, which the analysis and the
 * opened pages share. Coming back from the form, or an event that it was submitted, loads
 * everything again.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, inject, type OnDestroy, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { skip, type Subscription } from 'rxjs';
import type { ShowContent } from '@core/classes/loader/loader';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreTabComponent } from '@core/components/tabs/tab';
import { CoreTabsComponent } from '@core/components/tabs/tabs';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { hasClosedOffline } from '@core/features/course/services/closing-date';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { followParams } from '@core/utils/routes';
import { nextTick } from '@core/utils/timing';
import { findAnalysisWarning, type FeedbackAnalysisItem, readAnalysis } from '../../services/analysis';
import { AddonModFeedback, AddonModFeedbackProvider } from '../../services/feedback';
import { AddonModFeedbackOffline } from '../../services/feedback-offline';
import { AddonModFeedbackSync, type FeedbackSyncResult } from '../../services/feedback-sync';
import { isFinishedOffline } from '../../services/process-page';
import type { FeedbackAccessInfo, FeedbackAnalysis, FeedbackRecord } from '../../services/types';
import { AddonModFeedbackAnalysisComponent } from '../analysis/analysis';

/**
 * The position here is used as the index of the tab, so the order has to match the tabs on the
 * page.
 */
const TABS = ['overview', 'analysis'];

/** Leads people to the form, and shows teachers what has come out. */
@Component({
    selector: 'addon-mod-feedback-index',
    imports: [
        AddonModFeedbackAnalysisComponent,
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreGroupSelectorComponent,
        CoreLoadedComponent,
        CoreLoadingComponent,
        CoreNoticeComponent,
        CoreTabComponent,
        CoreTabsComponent,
        LIST_PARTS,
        NgTemplateOutlet,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModFeedbackIndexComponent
    extends CoreCourseModuleMainActivityComponent<FeedbackSyncResult>
    implements OnDestroy
{
    @ViewChild(CoreTabsComponent) protected tabs?: CoreTabsComponent;

    protected override readonly service = AddonModFeedback;
    protected override readonly sender = AddonModFeedbackSync;

    /**
     * This and the access rights stay unset until the content has first been loaded; the getters
     * below answer false until then.
     */
    feedback?: FeedbackRecord;
    access?: FeedbackAccessInfo;
    groupInfo?: ActivityGroupInfo;

    /** Where the user goes on. Nothing when that is the beginning. */
    goPage?: number;

    /** Unknown until the site has told them. */
    completedCount?: number;
    itemsCount?: number;
    items: FeedbackAnalysisItem[] = [];

    /** Why there is nothing to see of a group. */
    warning = '';

    /** Whether the device has answers that the site lacks. They can be read in the form, also after it has closed. */
    protected isBegunHere = false;

    /** Whether the whole form waits on the device. */
    protected isFinishedHere = false;
    protected firstSelectedTab = 0;

    /** Answering goes on without what has come out so far. */
    protected readonly analysisLoader = this.loader.addPart({
        // Takes the rights from the component, so they have to be set before this runs. Without
        // the right to see the analysis, or with a form that has no questions, nothing is asked of
        // the site and the fields are emptied.
        read: async ({ groupId }) => {
            const { access, feedback } = this;
            const analysis =
                feedback && access?.canviewanalysis && !access.isempty
                    ? await AddonModFeedback.getAnalysis(feedback.id, { groupId, cmId: this.module.id })
                    : undefined;

            const items = analysis ? await readAnalysis(analysis) : [];

            return () => this.setAnalysis(analysis, items);
        },
        fallBack: () => this.setAnalysis(),
    });

    private readonly route = inject(ActivatedRoute);
    private submittedObserver?: ListenerHandle;
    private routeSubscription?: Subscription;

    /** Whether the user is in the form, or was: what is shown here may be different then. */
    private hasAnswered = false;

    protected get showAnalysis(): boolean {
        return !!this.access?.canviewanalysis && !this.access.isempty;
    }

    /**
     * Answers kept on the device stand in for an open form, but not for the right to answer or for
     * questions. A form that closed a minute ago with no connection has isopen false: with one
     * kept answer this is still true, with none it is false.
     */
    protected get canAnswer(): boolean {
        const { access, isBegunHere } = this;

        return !!access?.cancomplete && access.cansubmit && (access.isopen || isBegunHere) && !access.isempty;
    }

    protected override prepare(): void {
        super.prepare();
        this.loader.followTime();

        const { route } = this;
        // A missing or unknown tab gives -1, which becomes 0, the overview; "analysis" gives 1.
        this.firstSelectedTab = Math.max(TABS.indexOf(CoreNavigator.getRouteParam('tab', { route }) ?? ''), 0);
        // Taken from the address unchecked; fetchContent validates it once the groups are known.
        this.loader.choice.groupId = CoreNavigator.getRouteNumberParam('group', { route }) ?? 0;
        this.submittedObserver = CoreEvents.on(
            AddonModFeedbackProvider.FORM_SUBMITTED,
            data => {
                // The event is heard for the whole site, so submissions of other feedbacks are
                // passed over.
                if (data.feedbackId === this.feedback?.id) {
                    void this.followSubmission(data);
                }
            },
            this.siteId,
        );

        // A link can lead to the other tab. Whoever comes back to the page stays where he was.
        this.routeSubscription = followParams(route)
            .pipe(skip(1))
            .subscribe(({ tab }) => void this.showTab(String(tab)));
    }

    /**
     * The listener and the subscription outlive the component unless they are ended here.
     */
    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.submittedObserver?.off();
        this.routeSubscription?.unsubscribe();
    }

    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        if (this.hasAnswered) {
            // Cleared before the refresh, so that entering the page another time doesn't load it
            // again for nothing.
            this.hasAnswered = false;
            void this.refreshContent(true);
        }
    }

    /**
     * Times are in seconds, while the formatter takes milliseconds. An unset time, 0 or undefined,
     * gives an empty text instead of a date in 1970.
     */
    protected getDate(seconds?: number): string {
        return seconds ? CoreTimeUtils.userDate(seconds * 1000) : '';
    }

    protected gotoAnswerQuestions(preview = false): Promise<void> {
        // Set before the form opens, for ionViewDidEnter to find on the way back. A preview
        // changes nothing that would need a refresh.
        this.hasAnswered = !preview;

        return this.openPage('form', { preview, fromIndex: true });
    }

    protected openAttempts(): Promise<void> {
        return this.openPage('attempts', { group: this.loader.choice.groupId });
    }

    protected openNonRespondents(): Promise<void> {
        return this.openPage('nonrespondents', { group: this.loader.choice.groupId });
    }

    protected override async invalidateContent(): Promise<void> {
        await Promise.all([
            AddonModFeedback.invalidateContent(this.module.id, this.courseId),
            CoreGroups.invalidateActivityGroupInfo(this.module.id),
        ]);
    }

    /**
     * The feedback and the access rights are needed, so their failure fails the whole load. What
     * follows them has fallbacks, and a failure there costs just that detail.
     */
    protected override async fetchContent(): Promise<ShowContent> {
        const cmId = this.module.id;
        const feedback = await AddonModFeedback.getFeedback(this.courseId, cmId);
        // It opens and closes, and people answer on the site, too.
        const options = { cmId, readingStrategy: ReadingStrategy.PREFER_NETWORK };
        const access = await AddonModFeedback.getFeedbackAccessInformation(feedback.id, options);
        // This can close a form that the site called open, but never open a closed one. It has to
        // come before the requests below, because the page to resume at is asked for only while
        // the form is open.
        access.isopen &&= !hasClosedOffline(feedback.timeclose);
        const [groupInfo, goPage, isFinishedHere, answers] = await Promise.all([
            access.canviewanalysis ? ignoreErrors(CoreGroups.getActivityGroupInfo(cmId)) : undefined,
            access.cancomplete && access.cansubmit && access.isopen
                ? ignoreErrors(AddonModFeedback.getResumePage(feedback.id, options), 0)
                : 0,
            ignoreErrors(isFinishedOffline(feedback.id, { cmId }), false),
            ignoreErrors(AddonModFeedbackOffline.getAnswers(feedback.id, this.siteId), []),
        ]);

        return () => {
            this.access = access;
            this.feedback = feedback;
            this.groupInfo = groupInfo;
            this.isFinishedHere = isFinishedHere;
            this.isBegunHere = answers.length > 0;
            // Page 0 is the beginning, so it becomes undefined, as does a resume page that
            // couldn't be read.
            this.goPage = goPage || undefined;
            this.description = feedback.intro;
            // There are no groups without the right to see the analysis or when they couldn't be
            // loaded, and then the choice falls back to 0.
            this.loader.choice.groupId = groupInfo
                ? CoreGroups.validateGroupId(this.loader.choice.groupId, groupInfo)
                : 0;
            this.dataRetrieved.emit(feedback);
        };
    }

    /**
     * Called without arguments it empties all four fields, so that no numbers or warnings of a
     * group shown before remain.
     */
    private setAnalysis(analysis?: FeedbackAnalysis, items: FeedbackAnalysisItem[] = []): void {
        this.completedCount = analysis?.completedcount;
        this.itemsCount = analysis?.itemscount;
        this.items = items;
        this.warning = (analysis && findAnalysisWarning(analysis)) ?? '';
    }

    private async followSubmission({ tab }: { tab: string }): Promise<void> {
        // The refresh below already covers the answers, so coming back to the page needn't start a
        // second one.
        this.hasAnswered = false;
        this.showLoading = true;
        // Awaited because the tab depends on the rights: they may allow the analysis only after
        // the submission.
        await this.refreshContent();
        await this.showTab(tab);
    }

    private async showTab(tab: string): Promise<void> {
        // Who has just answered may see the analysis for the first time.
        await nextTick();
        // A tab that is unknown or can't be seen leaves the user where he is. An address without a
        // tab arrives as the text "undefined" and ends here, too.
        if (this.showAnalysis && TABS.includes(tab)) {
            await this.tabs?.selectByIndex(TABS.indexOf(tab));
        }
    }
}
