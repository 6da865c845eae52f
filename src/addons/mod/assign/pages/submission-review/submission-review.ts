/*
 * Shows one submission for grading and moves to its neighbours in the list. A change of the query
 * parameters runs open, which reads the ids, gets the source for them and puts a new swipe manager
 * in place of the old one; updates of the source then rebuild the navigation bar through
 * showPlace. The grading itself is left to the child component, which submitGrade and canLeave
 * turn to. submitId ties this together: it finds the person, marks the current place and decides
 * whether openSubmitId of the source is still this page's to clear.
 */
import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreNavigationBarComponent, type NavigationBarItem } from '@core/components/navigation-bar/navigation-bar';
import { PAGE_PARTS } from '@core/components/parts';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import {
    AddonModAssignSubmissionsSource,
    AddonModAssignSubmissionSwipeItemsManager,
    type AssignListedSubmission,
} from '../../classes/submissions-source';
import { AddonModAssignSubmissionComponent } from '../../components/submission/submission';
import { AddonModAssign } from '../../services/assign';
import type { AssignRecord } from '../../services/types';

/** One student's submission, to grade it, with the way to the next one of the list. */
@Component({
    selector: 'page-addon-mod-assign-submission-review',
    imports: [
        AddonModAssignSubmissionComponent,
        CoreFormatTextDirective,
        CoreNavigationBarComponent,
        CoreSwipeNavigationDirective,
        PAGE_PARTS,
    ],
    templateUrl: './submission-review.html',
})
export class AddonModAssignSubmissionReviewPage implements CanLeave, OnDestroy, OnInit {
    /**
     * Undefined while the view has no such component. Then canLeave lets the user go, and
     * submitGrade does nothing.
     */
    @ViewChild(AddonModAssignSubmissionComponent) submissionComponent?: AddonModAssignSubmissionComponent;

    readonly keepsDraft = true;

    title = '';
    /**
     * Set by open, which first runs within ngOnInit and so before the template is rendered. If a
     * required parameter is missing, open shows the error and goes back.
     */
    moduleId!: number;
    courseId!: number;
    submitId = 0;
    blindId?: number;
    submissions?: AddonModAssignSubmissionSwipeItemsManager;

    protected person?: AssignListedSubmission;
    protected places: NavigationBarItem<AssignListedSubmission>[] = [];
    /**
     * Once true, it stays so: this page no longer asks the component before it is left.
     */
    private forceLeave = false;
    private subscription?: Subscription;
    private stopListening?: () => void;
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack();
    private readonly logView = CoreTime.once((assign: AssignRecord) => this.performLogView(assign));

    ngOnInit(): void {
        // The route emits its current parameters on subscribing, so open runs at once, and again
        // when they change while the page stays.
        this.subscription = this.route.queryParams.subscribe(() => this.open());
    }

    ngOnDestroy(): void {
        this.subscription?.unsubscribe();
        this.leaveList();
    }

    /**
     * Ionic calls its view hooks on the page and not on components inside it, so they are handed
     * on here.
     */
    ionViewDidEnter(): void {
        this.submissionComponent?.ionViewDidEnter();
    }

    ionViewDidLeave(): void {
        this.submissionComponent?.ionViewDidLeave();
    }

    async canLeave(): Promise<boolean> {
        return this.forceLeave || !this.submissionComponent || this.submissionComponent.canLeave();
    }

    /**
     * An arrow function, so that it keeps its `this` when it is passed on as a callback.
     */
    protected readonly submitGrade = async (goesOn = false): Promise<void> => {
        if (!this.submissionComponent) {
            return;
        }

        try {
            const given = await this.submissionComponent.submitGrade();
            // Without a result the list stays as it is, but the page still moves on as after a
            // success.
            if (given) {
                this.submissions?.getSource().showGrade(given);
            }
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.error', true);

            // Ends here so that a failed submit neither opens the next submission nor leaves this
            // one.
            return;
        }

        // Where there is no next submission to go to, this goes on as if goesOn were false.
        if (goesOn && (await this.submissions?.navigateToNextItem())) {
            return;
        }
        // On tablets the list is already beside the submission, so the page stays.
        if (!CoreScreen.isTablet) {
            // Must come before goBack, or canLeave would ask the component again about a grade
            // that was just submitted.
            this.forceLeave = true;
            await this.goBack();
        }
    };

    protected showAssignment(assign: AssignRecord): void {
        this.title = assign.name ?? '';
        this.logView(assign);
    }

    protected get hasNext(): boolean {
        return !!this.submissions?.hasNeighbour(1);
    }

    protected async goTo({ submitid }: AssignListedSubmission): Promise<void> {
        const position = (id: number): number => this.places.findIndex(({ item }) => item.submitid === id);

        // Moves by a single step, so the target should be a neighbour. With the open submission at
        // 2, a target at 1 leads to the previous item and one at 3 to the next. If the open one
        // isn't in the list, its position is -1 and the step goes forward.
        if (position(submitid) < position(this.submitId)) {
            await this.submissions?.navigateToPreviousItem();
        } else {
            await this.submissions?.navigateToNextItem();
        }
    }

    private open(): void {
        const { route } = this;
        let source: AddonModAssignSubmissionsSource;

        try {
            this.moduleId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            this.submitId = CoreNavigator.getRouteNumberParam('submitId', { route }) ?? 0;
            this.blindId = CoreNavigator.getRouteNumberParam('blindId', { route });

            // Same key as on the list page, so a list that is loaded there can be used here with
            // its order and group.
            source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModAssignSubmissionsSource, [
                this.courseId,
                this.moduleId,
                CoreNavigator.getRouteParam<string>('selectedStatus', { route }),
            ]);
            // Who was given only the address sees the submission among those of all groups.
            source.groupId = CoreNavigator.getRouteNumberParam('groupId', { route }) ?? source.groupId;
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        // Comes after the parameters were read, so a wrong address leaves the old manager in place
        // until the page is destroyed. It must precede the next lines, which overwrite the only
        // references to the old manager and listener.
        this.leaveList();
        this.submissions = new AddonModAssignSubmissionSwipeItemsManager(source);
        this.stopListening = source.addListener({ onItemsUpdated: () => this.showPlace() });
        // Set after leaveList, which would clear it again when the same submission is opened twice
        // in a row.
        source.openSubmitId = this.submitId;
        void this.submissions.start();
        // A source that is loaded already need not send an update, so the bar is filled here once.
        this.showPlace();
        this.title = source.assign?.name ?? this.title;
        if (!source.isLoaded()) {
            // Who comes by a link gets on to the neighbours as well.
            void ignoreErrors(source.loadAssignment());
        }
    }

    private leaveList(): void {
        // On the first open there is no manager yet, and the whole method has no effect.
        const source = this.submissions?.getSource();

        this.stopListening?.();
        this.submissions?.destroy();
        // The next submission may be open already.
        if (source?.openSubmitId === this.submitId) {
            // Reached only while the source still names this submission. If this page shows 12 and
            // the next one has set 15, the 15 stays.
            source.openSubmitId = undefined;
        }
    }

    private showPlace(): void {
        const items = this.submissions?.items ?? [];

        // Keeps the person found before when the list, perhaps empty during a reload, doesn't have
        // the submission.
        this.person = items.find(({ submitid }) => submitid === this.submitId) ?? this.person;
        this.places = items.map(item => ({
            item,
            title: item.userfullname ?? Translate.instant('addon.mod_assign.hiddenuser', { $a: item.submitid }),
            current: item.submitid === this.submitId,
            enabled: true,
        }));
    }

    private performLogView(assign: AssignRecord): void {
        // With blind marking, the list names people by the ids that hide them.
        const { submitId: id } = this;
        // The same number goes under one of two names: for submitId 7 the address ends in
        // blindid=7 with blind marking, and in userid=7 without.
        const name = AddonModAssign.isBlindMarking(assign) ? 'blindid' : 'userid';

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_assign_get_submission_status',
            name: Translate.instant('addon.mod_assign.subpagetitle', {
                contextname: assign.name,
                subpage: Translate.instant('addon.mod_assign.grading'),
            }),
            data: { id, assignid: assign.id, category: 'assign' },
            url: `/mod/assign/view.php?id=${assign.cmid}&action=grader&${name}=${id}`,
        });
    }
}
