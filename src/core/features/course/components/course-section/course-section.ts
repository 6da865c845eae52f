import { Component, Input, type OnChanges } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { CourseAnyRecord, CourseModuleRecord, CourseSectionRecord } from '../../services/types';
import { CoreCourseModuleComponent } from '../module/module';
import { countCompletion, type SectionCompletion } from './completion';

/** A section of a course: its name, what the teacher says about it, and its activities. */
@Component({
    selector: 'core-course-section',
    imports: [BASIC_PARTS, CoreCourseModuleComponent, CoreFormatTextDirective, LIST_PARTS],
    templateUrl: './course-section.html',
    styleUrl: './course-section.scss',
})
export class CoreCourseSectionComponent implements OnChanges {
    @Input() course?: CourseAnyRecord;
    @Input({ required: true }) section!: CourseSectionRecord;

    /** What the section is marked with, if it is the one that the format points at. */
    @Input() highlighted?: string;

    /** The activity that the user has opened last. */
    @Input() lastModuleId?: number;
    @Input() showProgress = false;

    protected modules: CourseModuleRecord[] = [];

    ngOnChanges(): void {
        this.modules = (this.section.modules ?? []).filter(({ isStealth }) => !isStealth);
    }

    /** Ticks change it while the section is shown. */
    protected getCompletion(): SectionCompletion | undefined {
        return this.showProgress ? countCompletion(this.modules) : undefined;
    }
}
