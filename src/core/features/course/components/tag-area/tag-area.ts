/*
 * Lists courses as cards, each with its category if that has a name, and hands the id of a tapped
 * one to the course helper.
 */
import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreCourseHelper } from '../../services/course-helper';

/** A course as the site lists it under a tag. */
export interface TaggedCourse {
    /**
     * Also the key by which the list tracks its rows, so it should be unique among the items.
     */
    courseId: number;
    courseName: string;
    categoryId?: number;
    categoryName?: string;
}

/** The courses that have a tag. */
@Component({
    selector: 'core-course-tag-area',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-list class="core-card-list">
            @for (item of items; track item.courseId) {
                <ion-item button detail [core-action]="() => openCourse(item.courseId)">
                    <ion-label class="ion-text-wrap">
                        {{ item.courseName }}
                        @if (item.categoryName) {
                            <p>{{ item.categoryName }}</p>
                        }
                    </ion-label>
                </ion-item>
            }
        </ion-list>
    `,
})
export class CoreCourseTagAreaComponent {
    @Input() items: TaggedCourse[] = [];

    /**
     * Waits for the helper, so a failure to open the course reaches the caller.
     */
    async openCourse(courseId: number): Promise<void> {
        await CoreCourseHelper.getAndOpenCourse(courseId);
    }
}
