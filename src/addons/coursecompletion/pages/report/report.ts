/*
 * Shows the completion of one course for one user and lets readers declare their own. The route's
 * parameters set the course and the user; the loader then reads the status and the person, and
 * `readCompletion` hands back a function that fills the page's fields. Declaring completion ends
 * with a refresh through the same loader.
 */
import { Component, type OnInit } from '@angular/core';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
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
import { Translate } from '@core/singletons/translate';
import { COURSE_COMPLETION_AGGREGATION, NOT_TRACKED_ERROR } from '@core/site-protocol/completion';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { AddonCourseCompletion, type CourseCompletionStatus } from '../../services/coursecompletion';

/** What a course asks for before it is complete, and how far somebody is with each of it. */
@Component({
    selector: 'page-addon-course-completion-report',
    imports: [
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadedComponent,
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
    completion?: CourseCompletionStatus;

    protected statusText = '';
    /**
     * True on the reader's own page while a self-completion criterion is still open.
     * `completeCourse` looks at it again after a refresh.
     */
    protected isSelfCompletable = false;
    protected requiresAll = true;

    /** Whose completion it is, unless it is the reader's own. */
    protected student?: UserSummary;
    protected readonly loader = new CoreLoader({
        read: () => this.readCompletion(),
        forget: () => AddonCourseCompletion.invalidateCourseCompletion(this.courseId, this.userId),
        errorText: 'addon.coursecompletion.couldnotloadreport',
        logView: () => this.logView(),
    });

    /**
     * Number of criteria met, 0 until a status has arrived. Two complete ones out of three give 2.
     */
    protected get done(): number {
        return this.completion?.completions.filter(({ complete }) => complete).length ?? 0;
    }

    ngOnInit(): void {
        this.loader.follow(params => {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { params });
            // With `||`, a user id of 0 means the reader too, just like a missing one.
            this.userId = CoreNavigator.getRouteNumberParam('userId', { params }) || CoreSites.getCurrentSiteUserId();
        });
    }

    async completeCourse(): Promise<void> {
        // A rejected confirmation ends the method here, before anything is sent.
        await CoreDomUtils.showConfirm(
            Translate.instant('addon.coursecompletion.completecourseconfirm'),
            undefined,
            Translate.instant('addon.coursecompletion.completecourse'),
        );
        // An error counts as success if three things hold: it is a refusal by the site, the
        // refresh works, and the fresh status no longer lets the user complete the course. The
        // order matters, because `isSelfCompletable` is the old value until the refresh has run.
        try {
            await AddonCourseCompletion.markCourseAsSelfCompleted(this.courseId);
        } catch (error) {
            // When its answer was lost, the site refuses what it has heard already.
            if (!isRefusedBySite(error) || !(await this.loader.refresh()) || this.isSelfCompletable) {
                throw error;
            }
        }
        void CoreDomUtils.showSaved();

        // The lists of courses mark the completed ones.
        await ignoreErrors(CoreCourses.invalidateUserCourses());
        // Needed on the ordinary path, where nothing has been read since the write.
        await this.loader.refresh();
    }

    private async readCompletion(): Promise<ShowContent> {
        // Held in constants, so the function returned below still judges the user it was read for
        // if the route changes meanwhile.
        const { courseId, userId } = this;
        const isOwn = userId === CoreSites.getCurrentSiteUserId();
        const [completion, student] = await Promise.all([
            AddonCourseCompletion.getCompletion(courseId, userId).catch((error: { errorcode?: string }) => {
                // A course that doesn't track completion is a valid answer: the catch then yields
                // undefined and the page has no `completion`. Other errors fail the read.
                if (error.errorcode !== NOT_TRACKED_ERROR) {
                    throw error;
                }
            }),
            isOwn ? undefined : ignoreErrors(CoreUser.getProfile(userId, courseId, true)),
        ]);

        // The fields change together, after both reads are over. A profile that can't be read
        // doesn't fail the report.
        return () => {
            this.completion = completion ?? undefined;
            this.student = student;
            if (completion) {
                this.statusText = AddonCourseCompletion.getCompletedStatusText(completion);
                this.isSelfCompletable = AddonCourseCompletion.canMarkSelfCompleted(userId, completion);
                this.requiresAll = completion.aggregation === COURSE_COMPLETION_AGGREGATION.ALL;
            }
        };
    }

    private logView(): void {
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
