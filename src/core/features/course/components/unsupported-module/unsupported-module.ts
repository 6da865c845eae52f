import { Component, Input } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import type { CourseModuleRecord } from '../../services/types';

/** Stands in for the screen of an activity that the app can't show. */
@Component({
    selector: 'core-course-unsupported-module',
    imports: [CoreEmptyBoxComponent],
    template: '<core-empty-box icon="fas-puzzle-piece" [message]="module?.name ?? \'\'" />',
})
export class CoreCourseUnsupportedModuleComponent {
    @Input() courseId?: number;
    @Input() module?: CourseModuleRecord;
}
