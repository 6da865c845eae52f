import { Component, Input, type OnInit } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import type { CourseModuleRecord } from '../../services/types';

/** Stands in for the screen of an activity that the app can't show, and says why. */
@Component({
    selector: 'core-course-unsupported-module',
    imports: [CoreEmptyBoxComponent, TranslatePipe],
    template: `
        <core-empty-box
            icon="fas-puzzle-piece"
            [message]="
                (isDisabledInSite ? 'core.course.activitydisabled' : 'core.course.activitynotyetviewableapp')
                    | translate
            "
        >
            <p>{{ 'core.course.useactivityonbrowser' | translate }}</p>
        </core-empty-box>
    `,
})
export class CoreCourseUnsupportedModuleComponent implements OnInit {
    @Input() courseId?: number;
    @Input() module?: CourseModuleRecord;

    isDisabledInSite = false;

    ngOnInit(): void {
        this.isDisabledInSite = !!this.module && CoreCourseModuleDelegate.isModuleDisabledInSite(this.module.modname);
    }
}
