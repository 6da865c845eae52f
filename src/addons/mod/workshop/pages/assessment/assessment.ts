/*
 * Shows one assessment of a submission and, to those with the right, the form for evaluating it.
 * The route's ids are read first; `fetchAssessment` then loads the data and returns a function
 * that fills the fields and reloads the child forms. Changes of the same workshop, made here or by
 * a sync, mark the page as outdated. Leaving asks for confirmation while the evaluation has
 * unsaved changes, unless `leave` was used.
 */
import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreUser } from '@core/features/user/services/user';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { AddonModWorkshopPhase } from '@core/site-protocol/workshop';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { AddonModWorkshopAssessmentStrategyComponent } from '../../components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from '../../components/evaluation/evaluation';
import { WORKSHOP_CHANGED } from '../../services/events';
import { describePart } from '../../services/rules';
import type { WorkshopAccessInfo, WorkshopAssessment, WorkshopRecord } from '../../services/types';
import { AddonModWorkshop } from '../../services/workshop';
import { WORKSHOP_AUTO_SYNCED } from '../../services/workshop-sync';

/** What somebody has said of a submission, and what a teacher says of that. */
@Component({
    selector: 'page-addon-mod-workshop-assessment',
    imports: [
        AddonModWorkshopAssessmentStrategyComponent,
        AddonModWorkshopEvaluationComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        PAGE_PARTS,
    ],
    templateUrl: './assessment.html',
    styleUrl: '../submission/submission.scss',
})
export class AddonModWorkshopAssessmentPage implements CanLeave, OnDestroy, OnInit {
    @ViewChild(AddonModWorkshopAssessmentStrategyComponent)
    protected form?: AddonModWorkshopAssessmentStrategyComponent;
    /**
     * Undefined while the template doesn't show the form, so each use has to allow for its
     * absence.
     */
    @ViewChild(AddonModWorkshopEvaluationComponent) protected evaluation?: AddonModWorkshopEvaluationComponent;

    readonly keepsDraft = true;

    courseId!: number;
    cmId!: number;
    workshop?: WorkshopRecord;
    access?: WorkshopAccessInfo;
    assessment?: WorkshopAssessment;
    /**
     * Stays empty if the assessment comes without the id of its reviewer.
     */
    reviewer = '';
    grade?: string;

    /** What the reviewer gets for it. */
    gradingGrade?: string;
    canEvaluate = false;

    protected readonly loader = new CoreLoader({
        read: () => this.fetchAssessment(),
        // Before the first load the workshop's id isn't known, and there is nothing to invalidate
        // by it.
        forget: async () => this.workshop && AddonModWorkshop.invalidateContentById(this.workshop.id, this.courseId),
        hasForm: true,
        errorText: 'addon.mod_workshop.errorloadingassessment',
        logView: () => this.logView(),
    });

    private assessmentId = 0;
    /**
     * Once set, `canLeave` no longer asks and events no longer reload the page.
     */
    private forceLeave = false;
    private observers: ListenerHandle[] = [];
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack();

    ngOnInit(): void {
        const { route } = this;

        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
            this.assessmentId = CoreNavigator.getRequiredRouteNumberParam('assessmentId', { route });
        } catch (error) {
            // A missing id ends the setup here. No listeners have been added yet, and
            // `ngOnDestroy` copes with the empty list.
            this.loader.leave(error);

            return;
        }

        const siteId = CoreSites.getCurrentSiteId();
        const follow = ({ workshopId }: { workshopId: number }): void => {
            // Events of other workshops are ignored, and so are those that arrive when the page is
            // already being left through `leave`.
            if (workshopId === this.workshop?.id && !this.forceLeave) {
                void this.loader.setOutdated();
                // Also when nobody sees it: who comes back may save it at once.
                void this.evaluation?.reload();
            }
        };
        // Both are limited to the site that was current when the page opened, since ids of
        // workshops can repeat on another site.
        this.observers = [
            CoreEvents.on(WORKSHOP_CHANGED, follow, siteId),
            CoreEvents.on(WORKSHOP_AUTO_SYNCED, data => follow(data as { workshopId: number }), siteId),
        ];
    }

    ngOnDestroy(): void {
        this.observers.forEach(observer => observer.off());
    }

    ionViewWillEnter(): void {
        // The page can stay alive while another one covers it, so the form is told when it is seen
        // and when it isn't.
        this.evaluation?.setShown(true);
    }

    ionViewDidLeave(): void {
        this.evaluation?.setShown(false);
    }

    async canLeave(): Promise<boolean> {
        if (!this.forceLeave && this.evaluation?.hasDataChanged()) {
            // `giveUp` has to wait for this: if the promise is rejected, the method ends here, and
            // both the page and the changes stay.
            await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            this.evaluation.giveUp();
        }

        return true;
    }

    protected async leave(): Promise<void> {
        // Must be set before going back, because that can lead to `canLeave`, which would
        // otherwise ask about changes.
        this.forceLeave = true;
        await this.goBack();
    }

    private async fetchAssessment(): Promise<ShowContent> {
        const { assessmentId, cmId, courseId } = this;
        // The requests below need the workshop's id, which the route doesn't carry; it is found
        // through the course module.
        const workshop = await AddonModWorkshop.getWorkshop(courseId, cmId);
        const [access, assessment] = await Promise.all([
            AddonModWorkshop.getWorkshopAccessInformation(workshop.id, { cmId }),
            AddonModWorkshop.getAssessment(workshop.id, assessmentId, { cmId }),
        ]);
        const { gradinggrade, gradinggradeover, reviewerid } = assessment;
        const reviewer = reviewerid ? await CoreUser.getUserFullNameWithDefault(reviewerid, courseId) : '';

        return () => {
            this.access = access;
            this.assessment = assessment;
            this.reviewer = reviewer;
            this.workshop = workshop;
            this.grade = describePart(assessment.grade, workshop.grade, workshop.gradedecimals);
            // A grade given by a teacher comes before the calculated one. `??` keeps an override
            // of 0: with 60 calculated and 0 given, 0 is described, where `||` would have taken
            // 60.
            this.gradingGrade = describePart(
                gradinggradeover ?? gradinggrade,
                workshop.gradinggrade,
                workshop.gradedecimals,
            );
            // Either right is enough, but the phase must be assessment or a later one before
            // closed. In a closed workshop the form isn't offered, whatever the rights.
            this.canEvaluate =
                (access.canallocate || access.canoverridegrades) &&
                workshop.phase >= AddonModWorkshopPhase.PHASE_ASSESSMENT &&
                workshop.phase < AddonModWorkshopPhase.PHASE_CLOSED;
            // Comes after the fields are set, so the forms don't start to reload while the page
            // still holds the old data. Neither is awaited, and on the first load they may not
            // exist yet.
            void this.form?.reload();
            void this.evaluation?.reload();
        };
    }

    private logView(): void {
        const { assessmentId, workshop } = this;

        // Not awaited, so logging doesn't hold up the page.
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_workshop_get_assessment',
            name: workshop?.name ?? '',
            data: { id: workshop?.id, assessmentid: assessmentId, category: 'workshop' },
            url: `/mod/workshop/assessment.php?asid=${assessmentId}`,
        });
    }
}
