/*
 * Shows events as a list and reports which one the user taps. The parent hands in events whose
 * time is already written out in formattedtime; nothing is read, sorted or filtered here. A tap
 * sends the event's id up, and the parent decides where that leads. Events that the site doesn't
 * have in this state yet stay in the list with a clock below their time.
 */
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { FormattedCalendarEvent } from '../../services/types';

/** Events with their times, one below the other. */
@Component({
    selector: 'addon-calendar-event-list',
    imports: [BASIC_PARTS, CoreFormatTextDirective, LIST_PARTS],
    template: `
        <ion-list class="core-card-list">
            @for (event of events; track event.id) {
                <ion-item
                    button
                    detail
                    class="ion-text-wrap"
                    [class.past]="event.ispast"
                    [class.deleted]="event.deleted"
                    [core-action]="() => eventClicked.emit(event.id)"
                >
                    @if (event.moduleIcon) {
                        <img slot="start" [src]="event.moduleIcon" [alt]="event.iconTitle" />
                    } @else {
                        <ion-icon slot="start" [name]="event.eventIcon" aria-hidden="true" />
                    }
                    <ion-label>
                        <core-format-text
                            class="name"
                            [text]="event.name"
                            [contextLevel]="event.contextLevel"
                            [contextInstanceId]="event.contextInstanceId"
                        />
                        <p>{{ event.formattedtime }}</p>
                        @if (event.deleted || event.offline) {
                            <p>
                                <ion-icon name="fas-clock" aria-hidden="true" />
                                {{ (event.deleted ? 'addon.calendar.willbedeleted' : 'core.notsentyet') | translate }}
                            </p>
                        }
                    </ion-label>
                </ion-item>
            }
        </ion-list>
    `,
    styles: `
        img {
            width: var(--core-icon-item);
            height: var(--core-icon-item);
        }

        .past .name {
            color: var(--core-text-soft);
        }

        .deleted .name {
            text-decoration: line-through;
        }
    `,
})
export class AddonCalendarEventListComponent {
    /**
     * Rows are tracked by id, so ids have to differ within a list; a row whose id is still there
     * after the parent passes a new array keeps its element. If an event is both deleted and
     * offline, the text about the deletion wins, because the template asks for that first.
     */
    @Input() events: FormattedCalendarEvent[] = [];

    /** The id of the event. */
    @Output() readonly eventClicked = new EventEmitter<number>();
}
