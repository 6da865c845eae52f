import { Component, type OnInit } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreCourses } from '../../services/courses';
import { CoreCoursesCourseCardBase } from '../course-card';

/** Downloads the open course, or removes it from the device. */
@Component({
    selector: 'core-courses-course-downloads-button',
    imports: [BASIC_PARTS],
    template: `
        @if (canDownload) {
            <ion-button
                fill="clear"
                [attr.aria-label]="'core.course.managedownloads' | translate"
                [core-action]="event => showCourseOptionsMenu(event)"
            >
                @if (prefetchCourseData.loading) {
                    <ion-spinner slot="icon-only" aria-hidden="true" />
                } @else {
                    <ion-icon slot="icon-only" [name]="prefetchCourseData.icon" aria-hidden="true" />
                }
            </ion-button>
        }
    `,
})
export class CoreCoursesCourseDownloadsButtonComponent extends CoreCoursesCourseCardBase implements OnInit {
    protected override readonly hasDownloadsOnly = true;
    protected readonly canDownload = !CoreCourses.isDownloadCourseDisabledInSite();
    protected readonly isStarred = false;

    ngOnInit(): void {
        if (this.canDownload) {
            void this.followCourseStatus();
        }
    }

    /** The course is open already. */
    openCourse(): void {}

    protected updateCourseFields(): void {}
}
