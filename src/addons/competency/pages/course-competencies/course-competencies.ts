/*
 * Shows the competencies of a course with somebody's ratings, either as a tab or as a page with
 * its own header. The data lives in a source that the tracker hands out by course and user, so
 * other pages may hold the same one. The page registers itself as a user of the source on start
 * and takes itself off the list when it goes. In between, the loader has the source reload, copies
 * the result into the fields for the template and reports the view.
 */
import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { Translate } from '@core/singletons/translate';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { AddonCompetencyCourseCompetenciesSource } from '../../classes/course-competencies-source';
import { AddonCompetencyListComponent } from '../../components/competency-list/competency-list';
import { COMPETENCIES_PAGE_NAME, COURSE_DETAILS_PAGE_NAME } from '../../constants';
import type { CourseCompetenciesReply, CourseCompetencyItem, PlanCompetencyItem } from '../../services/types';

/** What a course teaches, and how well somebody does in it. */
@Component({
    selector: 'page-addon-competency-course-competencies',
    imports: [
        AddonCompetencyListComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './course-competencies.html',
    styleUrl: './course-competencies.scss',
})
export class AddonCompetencyCourseCompetenciesPage implements OnInit, OnDestroy {
    courseCompetencies?: CourseCompetenciesReply;

    /** Whose ratings they are, unless they are the reader's own. */
    user?: UserSummary;

    /** A tab of a course has the course's header. */
    protected readonly hasHeader = !!inject(ActivatedRoute).snapshot.data['hasHeader'];
    protected courseId?: number;
    private source?: AddonCompetencyCourseCompetenciesSource;
    protected readonly loader = new CoreLoader({
        // The source is always reloaded, even on the first reading, since a shared one may already
        // hold older data. The fields are copied only when the loader shows the result, and they
        // take what the source holds at that moment.
        read: async () => {
            await this.source?.reload();

            return () => {
                this.courseCompetencies = this.source?.courseCompetencies;
                this.user = this.source?.user;
            };
        },
        forget: async () => this.source?.invalidateCache(),
        errorText: 'addon.competency.errorgetcompetency',
        logView: () => this.logView(),
    });

    ngOnInit(): void {
        try {
            // The course id is required and comes before the source. If it is missing, `source`
            // stays undefined, which is why later uses are optional.
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            // Course and user together identify the source: the same course with another person
            // gets a different one.
            this.source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(
                AddonCompetencyCourseCompetenciesSource,
                [this.courseId, CoreNavigator.getRouteNumberParam('userId')],
            );
            // Pairs with `removeReference` in `ngOnDestroy`. The same two arguments are needed
            // there, or the tracker would go on counting this page as a user.
            CoreRoutedItemsManagerSourcesTracker.addReference(this.source, this);
        } catch (error) {
            this.loader.leave(error);
        }
    }

    ngOnDestroy(): void {
        // There is no reference to give back if `ngOnInit` failed before it had a source.
        if (this.source) {
            CoreRoutedItemsManagerSourcesTracker.removeReference(this.source, this);
        }
    }

    /**
     * Goes to the competency's page below the course, not below the tab: course 7 and competency
     * 12 give `course/7/competency/competencies/12`. The source adds its query parameters so that
     * the next page can find the matching list.
     */
    protected readonly openCompetency = ({ competency }: CourseCompetencyItem | PlanCompetencyItem): Promise<boolean> =>
        CoreNavigator.navigateToSitePath(
            `course/${this.courseId}/${COURSE_DETAILS_PAGE_NAME}/${COMPETENCIES_PAGE_NAME}/${competency.id}`,
            { params: this.source?.getItemQueryParams() },
        );

    /**
     * Runs once a reading is done. It sends the analytics event without waiting for it, and the
     * person comes from the source rather than from `user`, which is empty for the reader.
     */
    private logView(): void {
        const { courseId } = this;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'tool_lp_data_for_course_competencies_page',
            name: Translate.instant('addon.competency.coursecompetencies'),
            data: { courseid: courseId, userid: this.source?.USER_ID, category: 'competency' },
            url: `${LEARNING_PLANS_PATH}coursecompetencies.php?courseid=${courseId}`,
        });
    }
}
