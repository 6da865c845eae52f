import { Component, Input } from '@angular/core';
import type { CourseAnyRecord } from '../../services/types';

/** Presents a course, and lets the user into it. */
@Component({ selector: 'core-course-summary-page', template: '' })
export class CoreCourseSummaryPage {
    @Input() courseId = 0;
    @Input() course?: CourseAnyRecord;
}
