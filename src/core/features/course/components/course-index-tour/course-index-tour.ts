import { Component } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserToursStepComponent } from '@core/features/usertours/components/step/step';

/** Tells what the course index is for. */
@Component({
    selector: 'core-course-course-index-tour',
    imports: [BASIC_PARTS, CoreUserToursStepComponent],
    template: `
        <core-user-tours-step [heading]="'core.course.tour_navigation_course_index_student_title' | translate">
            {{ 'core.course.tour_navigation_course_index_student_content' | translate }}
        </core-user-tours-step>
    `,
})
export class CoreCourseCourseIndexTourComponent {}
