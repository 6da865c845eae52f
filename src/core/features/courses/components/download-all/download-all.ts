/*
 * Reads a common download status for the user's courses in the list and draws a button from it, or
 * a badge with a spinner while a download runs. Each change of the input starts a new reading, and
 * so does the end of a download. Readings overlap with both, so a result is only taken over if it
 * still fits what is shown.
 */
import { Component, Input, type OnChanges } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import type { CoursePrefetchInfo } from '@core/features/course/services/course-helper/course-downloads';
import type { ListedCourseRecord } from '../../services/types';

/** A button that downloads the courses of a list that the user is in, and tells how many are done. */
@Component({
    selector: 'core-courses-download-all',
    imports: [BASIC_PARTS],
    template: `
        @if (isDownloading) {
            <span role="status" [attr.aria-label]="prefetch.badgeA11yText">{{ prefetch.badge }}</span>
            <ion-spinner [attr.aria-label]="'core.downloading' | translate" />
        } @else if (prefetch.icon) {
            <ion-button fill="clear" size="small" [core-action]="() => download()">
                <ion-icon slot="start" [name]="prefetch.icon" aria-hidden="true" />
                {{ prefetch.statusTranslatable ?? '' | translate }}
            </ion-button>
        }
    `,
})
export class CoreCoursesDownloadAllComponent implements OnChanges {
    /** Those on the screen. A new list takes the place of an older one. */
    @Input({ required: true }) courses: ListedCourseRecord[] = [];

    /**
     * The empty icon keeps the button hidden until the first reading is done.
     */
    protected prefetch: CoursePrefetchInfo = { icon: '', status: '', statusTranslatable: '', loading: false };
    protected isDownloading = false;

    ngOnChanges(): void {
        void this.readStatus();
    }

    protected async download(): Promise<void> {
        this.isDownloading = true;
        try {
            // The template's own object is handed over, and readStatus doesn't replace it while
            // isDownloading is set.
            await CoreCourseHelper.prefetchCourses(this.ownCourses, this.prefetch);
        } finally {
            // The flag must fall before the reading, which would otherwise drop its result. This
            // also happens after a failed download.
            this.isDownloading = false;
            await this.readStatus();
        }
    }

    private get ownCourses(): ListedCourseRecord[] {
        // A course whose isEnrolled is still undefined is left out too.
        return this.courses.filter(({ isEnrolled }) => isEnrolled);
    }

    private async readStatus(): Promise<void> {
        const { courses } = this;
        // Working on a copy keeps a reading that is dropped later from touching what is shown.
        const prefetch = await CoreCourseHelper.initPrefetchCoursesIcons(this.ownCourses, { ...this.prefetch });

        if (!this.isDownloading && courses === this.courses) {
            this.prefetch = prefetch;
        }
    }
}
