import { Component, Input, type OnChanges } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { CourseAnyRecord, CourseModuleRecord, CourseSectionRecord } from '../../services/types';
import { CoreCourseModuleComponent } from '../module/module';
import { countCompletion, type SectionCompletion } from './completion';

/** A section of a course: its name, what the teacher says about it, and its activities. */
@Component({
    selector: 'core-course-section',
    imports: [
        CoreCourseModuleComponent,
        CoreFaIconDirective,
        CoreFormatTextDirective,
        IonBadge,
        IonIcon,
        TranslatePipe,
    ],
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
