import { Component, Input, type OnChanges } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreCoursesHelper } from '@core/features/courses/services/courses-helper';
import type { EnrolledCourseRecord } from '@core/features/courses/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreColors } from '@core/singletons/colors';
import { ignoreErrors } from '@core/utils/promises';
import type { CourseAnyRecord } from '../../services/types';

/** A course's picture, or a pattern in its colour. */
@Component({
    selector: 'core-course-cover',
    imports: [BASIC_PARTS, CoreExternalContentDirective],
    template: `
        @if (image && image !== brokenImage) {
            <img core-external-content [src]="image" [siteId]="siteId" alt="" (error)="brokenImage = image" />
        } @else {
            <ion-icon name="fas-graduation-cap" aria-hidden="true" />
        }
    `,
    styleUrl: './course-cover.scss',
    host: {
        '[class]': "colorNumber === undefined ? '' : 'course-color-' + colorNumber",
        '[style.--course-color]': 'color',
        '[style.--course-color-tint]': 'tint',
    },
})
export class CoreCourseCoverComponent implements OnChanges {
    @Input() course?: CourseAnyRecord;

    protected readonly siteId = CoreSites.getCurrentSiteId();
    protected image?: string;
    protected brokenImage?: string;
    protected color?: string;
    protected tint?: string;
    protected colorNumber?: number;

    async ngOnChanges(): Promise<void> {
        const course = this.course as EnrolledCourseRecord | undefined;
        if (!course) {
            return;
        }

        await ignoreErrors(CoreCoursesHelper.loadCourseColorAndImage(course));
        if (course !== (this.course as EnrolledCourseRecord | undefined)) {
            return;
        }

        this.image = course.courseimage;
        this.colorNumber = course.colorNumber ?? course.id % 10;

        // It is behind the picture until that has loaded, and instead of one that can't be loaded.
        const colors = await ignoreErrors(CoreCoursesHelper.loadCourseSiteColors());
        if (course === (this.course as EnrolledCourseRecord | undefined)) {
            this.color = colors?.[this.colorNumber];
            this.tint = this.color && CoreColors.lighter(this.color, 50);
        }
    }
}
