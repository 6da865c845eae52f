/*
 * Shows one competency with somebody's rating and evidence, and lets the reader swipe to its
 * neighbours. The source behind the swipe manager tells whether it belongs to a plan or a course,
 * and fetching, invalidating and logging each branch on that. A reading first makes sure that an
 * item is selected, then asks for the details and returns a function that fills the fields. The
 * loader calls that function, so an outdated answer can be dropped as a whole. Logging works from
 * the filled fields and therefore has to come after showing.
 */
import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CorePlainNamePipe } from '@core/pipes/plain-name';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { ignoreErrors } from '@core/utils/promises';
import { AddonCompetencyCompetenciesSwipeManager } from '../../classes/competencies-swipe-manager';
import { AddonCompetencyPlanCompetenciesSource } from '../../classes/plan-competencies-source';
import { getSourceOfRoute } from '../../classes/route-source';
import { AddonCompetencyAboutComponent, getFrameworkUrl } from '../../components/competency-about/competency-about';
import { LEARNING_PLANS_PAGE_NAME } from '../../constants';
import { AddonCompetency, AddonCompetencyProvider } from '../../services/competency';
import { AddonCompetencyHelper } from '../../services/competency-helper';
import type {
    CompetencyCourseModule,
    CompetencyRating,
    LearningPlan,
    UserCompetencySummaryRecord,
} from '../../services/types';
import { openCompetencySummary } from '../open-summary';

/** How well somebody does in one thing, in a plan or in a course, and what speaks for it. */
@Component({
    selector: 'page-addon-competency-competency',
    imports: [
        AddonCompetencyAboutComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadedComponent,
        CorePlainNamePipe,
        CoreSwipeNavigationDirective,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './competency.html',
    styleUrl: './competency.scss',
})
export class AddonCompetencyCompetencyPage implements OnDestroy, OnInit {
    competencies?: AddonCompetencyCompetenciesSwipeManager;
    competency?: UserCompetencySummaryRecord;

    /** Whose competency it is, unless it is the reader's own. */
    user?: UserSummary;
    userCompetency?: CompetencyRating;
    contextLevel?: string;
    contextInstanceId?: number;

    // In a plan.
    planStatus?: number;

    // In a course.
    coursemodules?: CompetencyCourseModule[];
    protected plans?: LearningPlan[];

    private readonly route = inject(ActivatedRoute);
    /**
     * The three callbacks share the manager's source and selected item, so forgetting drops the
     * answer that the next reading asks for.
     */
    protected readonly loader = new CoreLoader({
        read: () => this.fetchCompetency(),
        forget: () => this.invalidateCompetency(),
        errorText: 'addon.competency.errorgetcompetency',
        logView: () => this.logView(),
    });

    get courseId(): number | undefined {
        const source = this.competencies?.getSource();

        // Only a source with a `COURSE_ID` belongs to a course; for a plan, or before there is a
        // manager, the result is undefined.
        return source && 'COURSE_ID' in source ? source.COURSE_ID : undefined;
    }

    get competencyFrameworkUrl(): string | undefined {
        return this.competency && getFrameworkUrl(this.competency.competency.comppath);
    }

    ngOnInit(): void {
        try {
            // Both finding the source and building the manager may throw; the page then keeps no
            // manager and the loader gets the error.
            this.competencies = new AddonCompetencyCompetenciesSwipeManager(getSourceOfRoute(this.route));
        } catch (error) {
            this.loader.leave(error);
        }
    }

    ngOnDestroy(): void {
        this.competencies?.destroy();
    }

    /**
     * The name in the body means the imported function, not this property, so it doesn't call
     * itself. The context is read at the click, since it is known only after a reading.
     */
    readonly openCompetencySummary = (competencyId: number): Promise<boolean> =>
        openCompetencySummary(competencyId, this.contextLevel, this.contextInstanceId);

    protected openPlan({ id }: LearningPlan): Promise<boolean> {
        return CoreNavigator.navigateToSitePath(`${LEARNING_PLANS_PAGE_NAME}/${id}`);
    }

    /**
     * Turns a missing selection into an error, which happens when the id in the route matches
     * nothing in the list or the list never loaded.
     */
    protected requireCompetencyId(): number {
        const item = this.competencies?.getSelectedItem();
        if (!item) {
            throw new CoreError('Failed to get competency id from selected item');
        }

        return item.competency.id;
    }

    private async fetchCompetency(): Promise<ShowContent> {
        // Nothing is selected yet on a first reading. The source is filled before the manager
        // starts, so that there are items to select from. Later readings find the item and skip
        // the list, which means a refresh renews the competency but not its neighbours.
        if (!this.competencies?.getSelectedItem()) {
            await this.competencies?.getSource().reload();
            await this.competencies?.start();
        }

        const source = this.competencies!.getSource();
        const competencyId = this.requireCompetencyId();

        if (source instanceof AddonCompetencyPlanCompetenciesSource) {
            const { plan, usercompetencysummary: summary } = await AddonCompetency.getCompetencyInPlan(
                source.PLAN_ID,
                competencyId,
            );

            // The status comes as a number; its name is written into the answer before the answer
            // is shown. A summary without a general rating has nothing to name.
            if (summary.usercompetency) {
                summary.usercompetency.statusname = AddonCompetencyHelper.getCompetencyStatusName(
                    summary.usercompetency.status,
                );
            }

            // No field is touched before this function runs. All values of one answer are set
            // together, so the rating and the context can't come from different readings.
            return () => {
                this.showSummary(summary);
                this.planStatus = plan.status;
                // A rating kept with the plan goes before the person's general one. If the plan
                // has grade 2 and the general rating 3, the page shows 2.
                this.userCompetency = summary.usercompetencyplan ?? summary.usercompetency;
                this.contextLevel = 'user';
                // The names are formatted in the context of the person: the plan's user if the
                // source knows one, otherwise the user in the summary.
                this.contextInstanceId = source.user?.id ?? summary.user.id;
            };
        }

        const {
            coursemodules,
            plans,
            usercompetencysummary: summary,
        } = await AddonCompetency.getCompetencyInCourse(source.COURSE_ID, competencyId, source.USER_ID);

        return () => {
            this.showSummary(summary);
            this.coursemodules = coursemodules;
            this.plans = plans;
            // The same preference as in a plan: the rating in this course first, the general one
            // only if the course has none.
            this.userCompetency = summary.usercompetencycourse ?? summary.usercompetency;
            this.contextLevel = 'course';
            this.contextInstanceId = source.COURSE_ID;
        };
    }

    /**
     * Does what plans and courses have in common, and runs only from the functions that show an
     * answer. The evidence is described in place before the summary reaches the template.
     */
    private showSummary(summary: UserCompetencySummaryRecord): void {
        AddonCompetencyHelper.describeEvidence(summary.evidence);
        this.competency = summary;
        // The reader's own competency leaves `user` undefined; this also clears a person left from
        // an earlier answer.
        this.user = summary.user.id === CoreSites.getCurrentSiteUserId() ? undefined : summary.user;
    }

    /**
     * Takes the same ids as the fetch, including `USER_ID` for a course, so that it hits the same
     * cached answer. It throws if nothing is selected.
     */
    private async invalidateCompetency(): Promise<void> {
        const source = this.competencies!.getSource();
        const competencyId = this.requireCompetencyId();

        await (source instanceof AddonCompetencyPlanCompetenciesSource
            ? AddonCompetency.invalidateCompetencyInPlan(source.PLAN_ID, competencyId)
            : AddonCompetency.invalidateCompetencyInCourse(source.COURSE_ID, competencyId, source.USER_ID));
    }

    private async logView(): Promise<void> {
        // Copies the fields before the first wait, so the log and the event describe the same
        // competency even if another answer is shown meanwhile.
        const { competency, competencies, planStatus } = this;
        if (!competency || !competencies) {
            return;
        }

        const source = competencies.getSource();
        const { id, shortname } = competency.competency.competency;
        const userId = source.user?.id;

        if (source instanceof AddonCompetencyPlanCompetenciesSource) {
            // Without a status there is nothing to log for a plan. A status of 0 counts as none
            // here and ends the method too.
            if (!planStatus) {
                return;
            }

            const { PLAN_ID: planId } = source;
            // A failed log on the site is ignored, and the event is sent regardless.
            await ignoreErrors(AddonCompetency.logCompetencyInPlanView(planId, id, planStatus, userId));

            void CoreAnalytics.logEvent({
                type: CoreAnalyticsEventType.VIEW_ITEM,
                ws:
                    planStatus === AddonCompetencyProvider.STATUS_COMPLETE
                        ? 'core_competency_user_competency_plan_viewed'
                        : 'core_competency_user_competency_viewed_in_plan',
                name: shortname,
                data: { id, category: 'competency', planid: planId, planstatus: planStatus, userid: userId },
                url: CoreUrlUtils.addParamsToUrl(`${LEARNING_PLANS_PATH}user_competency_in_plan.php`, {
                    planid: planId,
                    userid: userId,
                    competencyid: id,
                }),
            });

            return;
        }

        // What is left is a course. The site's log gets the `USER_ID` of the source, the event the
        // id of the loaded user, which may be undefined.
        const { COURSE_ID: courseId, USER_ID } = source;
        await ignoreErrors(AddonCompetency.logCompetencyInCourseView(courseId, id, USER_ID));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_competency_user_competency_viewed_in_course',
            name: shortname,
            data: { id, category: 'competency', courseid: courseId, userid: userId },
            url: CoreUrlUtils.addParamsToUrl(`${LEARNING_PLANS_PATH}user_competency_in_course.php`, {
                courseid: courseId,
                competencyid: id,
                userid: userId,
            }),
        });
    }
}
