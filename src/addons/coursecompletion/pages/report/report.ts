import { Component, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourses } from '@core/features/courses/services/courses';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { COURSE_COMPLETION_AGGREGATION, NOT_TRACKED_ERROR } from '@core/site-protocol/completion';
import { ignoreErrors } from '@core/utils/promises';
import { AddonCourseCompletion, type CourseCompletionStatus } from '../../services/coursecompletion';

/** What a course asks for before it is complete, and how far somebody is with each of it. */
@Component({
    selector: 'page-addon-course-completion-report',
    imports: [
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './report.html',
    styleUrl: './report.scss',
})
export class AddonCourseCompletionReportPage implements OnInit {
    courseId!: number;
    userId!: number;
    loaded = false;
    completion?: CourseCompletionStatus;

    protected statusText = '';
    protected isSelfCompletable = false;
    protected isTracked = true;
    protected requiresAll = true;

    /** Whose completion it is, unless it is the reader's own. */
    protected student?: UserSummary;
    private readonly logView = CoreTime.once(() => this.performLogView());

    protected get done(): number {
        return this.completion?.completions.filter(({ complete }) => complete).length ?? 0;
    }

    async ngOnInit(): Promise<void> {
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.userId = CoreNavigator.getRouteNumberParam('userId') || CoreSites.getCurrentSiteUserId();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        await this.load();
    }

    async refreshCompletion(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(AddonCourseCompletion.invalidateCourseCompletion(this.courseId, this.userId));
        await this.load();
        void refresher?.complete();
    }

    async completeCourse(): Promise<void> {
        await CoreDomUtils.showConfirm(
            Translate.instant('addon.coursecompletion.completecourseconfirm'),
            undefined,
            Translate.instant('addon.coursecompletion.completecourse'),
        );
        await AddonCourseCompletion.markCourseAsSelfCompleted(this.courseId);
        void CoreDomUtils.showSaved();

        // The lists of courses mark the completed ones.
        await ignoreErrors(CoreCourses.invalidateUserCourses());
        await this.refreshCompletion();
    }

    protected async load(): Promise<void> {
        const { courseId, userId } = this;
        const isOwn = userId === CoreSites.getCurrentSiteUserId();

        try {
            const [completion, student] = await Promise.all([
                AddonCourseCompletion.getCompletion(courseId, userId),
                isOwn ? undefined : ignoreErrors(CoreUser.getProfile(userId, courseId, true)),
            ]);

            this.completion = completion;
            this.student = student;
            this.isTracked = true;
            this.statusText = AddonCourseCompletion.getCompletedStatusText(completion);
            this.isSelfCompletable = AddonCourseCompletion.canMarkSelfCompleted(userId, completion);
            this.requiresAll = completion.aggregation === COURSE_COMPLETION_AGGREGATION.ALL;
            this.logView();
        } catch (error) {
            this.isTracked = (error as { errorcode?: string }).errorcode !== NOT_TRACKED_ERROR;
            if (this.isTracked) {
                void CoreDomUtils.showErrorModalDefault(error, 'addon.coursecompletion.couldnotloadreport', true);
            } else {
                this.completion = undefined;
            }
        }

        this.loaded = true;
    }

    private performLogView(): void {
        const { courseId, userId } = this;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_completion_get_course_completion_status',
            name: Translate.instant('addon.coursecompletion.coursecompletion'),
            data: { course: courseId, user: userId, category: 'coursecompletion' },
            url: `/blocks/completionstatus/details.php?course=${courseId}&user=${userId}`,
        });
    }
}
