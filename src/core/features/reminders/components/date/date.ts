import { Component, Input } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreRemindersSetButtonComponent } from '../set-button/set-button';

/** A date of a course or an activity, with the button for a reminder while it lies ahead. */
@Component({
    selector: 'core-reminders-date',
    imports: [BASIC_PARTS, CoreFormatDatePipe, CoreRemindersSetButtonComponent],
    template: `
        <ion-icon name="far-calendar" aria-hidden="true" />
        <span>
            <strong dir="auto">{{ label }}</strong>&ngsp;
            <bdi>{{ time * 1000 | coreFormatDate: 'strftimedatetime' }}</bdi>
        </span>
        @if (component) {
            <core-reminders-set-button
                [component]="component"
                [instanceId]="instanceId"
                [type]="type"
                [time]="time"
                [title]="title"
                [url]="url"
                [label]="label"
            />
        }
    `,
    styles: `
        :host {
            display: flex;
            align-items: center;
            gap: var(--core-space-1);
        }

        ion-icon {
            flex: none;
        }
    `,
})
export class CoreRemindersDateComponent {
    /** Whose date it is. Without it there are no reminders. */
    @Input() component?: string;
    @Input() instanceId = 0;
    @Input() type = '';

    /** Seconds. */
    @Input({ required: true }) time!: number;
    @Input() title = '';
    @Input() url = '';
    @Input() label = '';
}
