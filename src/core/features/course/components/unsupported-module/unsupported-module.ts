/*
 * Fills the place of an activity with a message that depends on whether its type is disabled on
 * the site. If the record has a URL, a button offers to open it in the browser instead.
 */
import { Component, Input, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import type { CourseModuleRecord } from '../../services/types';

/** Stands in for the screen of an activity that the app can't show, and says why. */
@Component({
    selector: 'core-course-unsupported-module',
    imports: [BASIC_PARTS, CoreEmptyBoxComponent, CoreLinkDirective],
    template: `
        <core-empty-box
            class="core-empty-box-clickable"
            icon="fas-puzzle-piece"
            [message]="
                (isDisabledInSite ? 'core.course.activitydisabled' : 'core.course.activitynotyetviewableapp')
                    | translate
            "
        >
            @if (module?.url) {
                <p>{{ 'core.course.useactivityonbrowser' | translate }}</p>
                <ion-button fill="outline" [href]="module?.url" core-link [showBrowserWarning]="false">
                    <ion-icon slot="start" name="fas-up-right-from-square" aria-hidden="true" />
                    {{ 'core.openinbrowser' | translate }}
                </ion-button>
            }
        </core-empty-box>
    `,
})
export class CoreCourseUnsupportedModuleComponent implements OnInit {
    @Input() courseId?: number;
    /**
     * Without a record the general message shows and there is no button.
     */
    @Input() module?: CourseModuleRecord;

    isDisabledInSite = false;

    /**
     * Decided once, from the record that is set when the component starts. A type that isn't
     * disabled on the site, and likewise a missing record, gives false and so the message that the
     * app can't show it yet.
     */
    ngOnInit(): void {
        this.isDisabledInSite = !!this.module && CoreCourseModuleDelegate.isModuleDisabledInSite(this.module.modname);
    }
}
