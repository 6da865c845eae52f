import { Component, inject, Input, type OnChanges } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreSites } from '@core/services/sites';
import { CORE_REFRESH_CONTEXT } from '@core/utils/refresh-context';
import { updateClosedSection } from '../../services/course-helper/closed';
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
    /** The site's front page has none. */
    @Input() course?: CourseAnyRecord;
    @Input({ required: true }) section!: CourseSectionRecord;

    /** What the section is marked with, if it is the one that the format points at. */
    @Input() highlighted?: string;

    /** The activity that the user has opened last. */
    @Input() lastModuleId?: number;
    @Input() showProgress = false;

    protected modules: CourseModuleRecord[] = [];
    private readonly page = inject(CORE_REFRESH_CONTEXT, { optional: true });

    ngOnChanges(): void {
        this.modules = (this.section.modules ?? []).filter(({ isStealth }) => !isStealth);
    }

    protected async openClosed(): Promise<void> {
        await updateClosedSection(this.section, this.course?.id ?? CoreSites.getCurrentSiteHomeId(), this.page);
    }

    /** Ticks change it while the section is shown. */
    protected getCompletion(): SectionCompletion | undefined {
        return this.showProgress ? countCompletion(this.modules) : undefined;
    }
}
