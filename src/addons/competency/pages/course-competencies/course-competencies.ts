import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { ignoreErrors } from '@core/utils/promises';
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
        CoreLoadingComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './course-competencies.html',
    styleUrl: './course-competencies.scss',
})
export class AddonCompetencyCourseCompetenciesPage implements OnInit, OnDestroy {
    loaded = false;
    courseCompetencies?: CourseCompetenciesReply;

    /** Whose ratings they are, unless they are the reader's own. */
    user?: UserSummary;

    /** A tab of a course has the course's header. */
    protected readonly hasHeader = !!inject(ActivatedRoute).snapshot.data['hasHeader'];
    protected courseId?: number;
    private source?: AddonCompetencyCourseCompetenciesSource;
    private readonly logView = CoreTime.once(() => this.performLogView());

    async ngOnInit(): Promise<void> {
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(
                AddonCompetencyCourseCompetenciesSource,
                [this.courseId, CoreNavigator.getRouteNumberParam('userId')],
            );
            CoreRoutedItemsManagerSourcesTracker.addReference(this.source, this);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        await this.load();
    }

    ngOnDestroy(): void {
        if (this.source) {
            CoreRoutedItemsManagerSourcesTracker.removeReference(this.source, this);
        }
    }

    async refreshCourseCompetencies(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(this.source?.invalidateCache());
        await this.load();
        void refresher?.complete();
    }

    protected readonly openCompetency = ({ competency }: CourseCompetencyItem | PlanCompetencyItem): Promise<boolean> =>
        CoreNavigator.navigateToSitePath(
            `course/${this.courseId}/${COURSE_DETAILS_PAGE_NAME}/${COMPETENCIES_PAGE_NAME}/${competency.id}`,
            { params: this.source?.getItemQueryParams() },
        );

    private async load(): Promise<void> {
        try {
            await this.source?.reload();
            this.courseCompetencies = this.source?.courseCompetencies;
            this.user = this.source?.user;
            this.logView();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.competency.errorgetcompetency', true);
        }

        this.loaded = true;
    }

    private performLogView(): void {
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
