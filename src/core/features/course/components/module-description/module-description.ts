/*
 * Shows an activity's description, collapsible unless showFull is set, and a note below it. Each
 * part appears only when it has a text; the remaining inputs are handed on to the directive that
 * formats the description.
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCollapsibleItemDirective } from '@core/directives/collapsible-item';

/** An activity's description. New screens use `core-course-module-info`, which shows it with what else there is to know. */
@Component({
    selector: 'core-course-module-description',
    imports: [CoreCollapsibleItemDirective, CoreFormatTextDirective],
    template: `
        @if (description) {
            <div [collapsible-item]="showFull ? null : ''">
                <core-format-text
                    [text]="description"
                    [component]="component"
                    [componentId]="componentId"
                    [contextLevel]="contextLevel"
                    [contextInstanceId]="contextInstanceId"
                    [courseId]="courseId"
                />
            </div>
        }
        @if (note) {
            <p class="core-module-note">{{ note }}</p>
        }
    `,
    styles: ':host { display: block; padding: var(--core-space-2); }',
})
export class CoreCourseModuleDescriptionComponent {
    @Input() description?: string;
    @Input() note?: string;
    @Input() component?: string;
    @Input() componentId?: string | number;
    /**
     * When true, the collapsible directive gets null. In a template the bare attribute counts as
     * true, and the text "false" as false.
     */
    @Input({ transform: booleanAttribute }) showFull = false;
    @Input() contextLevel?: string;
    @Input() contextInstanceId?: number;
    @Input() courseId?: number;
}
