/*
 * Shows one course as a card and keeps its favourite mark, completion tracking and download status
 * in step with the course record. Initialising checks whether the site lets whole courses be
 * downloaded and, if so, follows the status through the base class; a site update repeats that
 * check. The showAll input governs the star, the progress and the menu, and an enabled menu hides
 * the download button.
 */
import { booleanAttribute, Component, Input, type OnDestroy, type OnInit } from '@angular/core';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreCourses } from '../../services/courses';
import { CoreCoursesCourseCardBase, COURSE_CARD_IMPORTS } from '../course-card';

/** One of the user's own courses, as a card. */
@Component({
    selector: 'core-courses-course-progress',
    imports: COURSE_CARD_IMPORTS,
    templateUrl: '../course-card.html',
    styleUrl: '../course-card.scss',
    host: { class: 'core-course-as-card' },
})
export class CoreCoursesCourseProgressComponent extends CoreCoursesCourseCardBase implements OnInit, OnDestroy {
    /** Adds the menu, the star and the progress. */
    @Input({ transform: booleanAttribute }) showAll = false;

    /** Whether there may be a download button; the menu takes its place. */
    @Input({ transform: booleanAttribute }) showDownload = true;

    downloadCourseEnabled = false;
    isFavourite = false;

    protected siteUpdatedObserver?: ListenerHandle;

    override get progress(): number {
        // A progress of 0, null or undefined becomes -1, while 45 stays 45.
        return this.course.progress || -1;
    }

    protected get canDownload(): boolean {
        return this.downloadCourseEnabled && this.showDownload && !this.courseOptionMenuEnabled;
    }

    protected get isStarred(): boolean {
        return this.showAll && this.isFavourite;
    }

    protected override get showProgress(): boolean {
        return this.showAll && super.showProgress;
    }

    ngOnInit(): void {
        this.updateDownloadEnabled();
        // Only an undefined isfavourite rules the menu out: false still means that the site told
        // the state.
        this.courseOptionMenuEnabled = this.showAll && this.course.isfavourite !== undefined;
        this.siteUpdatedObserver = CoreEvents.on(
            CoreEvents.SITE_UPDATED,
            () => this.updateDownloadEnabled(),
            CoreSites.getCurrentSiteId(),
        );
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        // The observer is missing if the card goes before ngOnInit has run.
        this.siteUpdatedObserver?.off();
    }

    openCourse(): void {
        void CoreCourseHelper.openCourse(this.course);
    }

    protected updateCourseFields(): void {
        this.isFavourite = !!this.course.isfavourite;
        this.completionUserTracked = this.course.completionusertracked ?? false;
    }

    private updateDownloadEnabled(): void {
        this.downloadCourseEnabled = !CoreCourses.isDownloadCourseDisabledInSite();
        // This runs again at each site update, so followCourseStatus can be called several times
        // for one card.
        if (this.downloadCourseEnabled) {
            void this.followCourseStatus();
        }
    }
}
