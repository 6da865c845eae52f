import { booleanAttribute, Component, Input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { CourseModuleRecord, CourseSectionRecord } from '../../services/types';

/** An activity in a list. */
@Component({
    selector: 'core-course-module',
    imports: [CoreFormatTextDirective, IonItem, IonLabel],
    template: `
        <ion-item button lines="none" class="core-card ion-text-wrap" (click)="moduleClicked($event)">
            <img slot="start" width="32" alt="" [src]="module.handlerData?.icon" />
            <ion-label>
                <core-format-text
                    [text]="module.handlerData?.title"
                    contextLevel="module"
                    [contextInstanceId]="module.id"
                    [courseId]="module.course"
                />
            </ion-label>
        </ion-item>
    `,
})
export class CoreCourseModuleComponent {
    @Input({ required: true }) module!: CourseModuleRecord;
    @Input() section?: CourseSectionRecord;
    @Input({ transform: booleanAttribute }) showActivityDates = false;
    @Input({ transform: booleanAttribute }) showCompletionConditions = false;
    @Input({ transform: booleanAttribute }) isLastViewed = false;

    moduleClicked(event: Event): void {
        void this.module.handlerData?.action?.(event, this.module, this.module.course);
    }
}
