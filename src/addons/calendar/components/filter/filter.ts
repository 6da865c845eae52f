/*
 * Lets the user pick a course and switch kinds of events on and off in a modal. There is no button
 * to apply: each control writes into the filter object that the opener passed in, then onChange
 * works out whether anything is filtered and tells the rest of the app. Closing therefore hands
 * nothing back.
 */
import { Component, Input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import type { EnrolledCourseRecord } from '@core/features/courses/services/types';
import { CoreEvents } from '@core/singletons/events';
import { ModalController } from '@core/singletons/ionic';
import { AddonCalendarEventIcons } from '../../services/calendar-helper';
import { AddonCalendarEventType, type CalendarFilter } from '../../services/types';

/** Chooses which events a calendar shows. What the user changes counts at once. */
@Component({
    selector: 'addon-calendar-filter',
    imports: [FORM_PARTS, FormsModule, LIST_PARTS, PAGE_PARTS],
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>
                    <h1>{{ 'addon.calendar.filter' | translate }}</h1>
                </ion-title>
                <ion-buttons slot="end">
                    <ion-button
                        fill="clear"
                        [attr.aria-label]="'core.close' | translate"
                        [core-action]="() => closeModal()"
                    >
                        <ion-icon slot="icon-only" name="fas-xmark" aria-hidden="true" />
                    </ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <ion-list class="core-card-list">
                <ion-item>
                    <ion-select
                        interface="popover"
                        [label]="'core.course' | translate"
                        [(ngModel)]="courseId"
                        (ngModelChange)="onChange()"
                    >
                        @for (course of courses; track course.id) {
                            <ion-select-option [value]="course.id">{{ course.fullname }}</ion-select-option>
                        }
                    </ion-select>
                </ion-item>
                @for (type of types; track type) {
                    <ion-item>
                        <ion-icon slot="start" [name]="icons[type]" aria-hidden="true" />
                        <ion-toggle [(ngModel)]="filter[type]" (ngModelChange)="onChange()">
                            {{ 'addon.calendar.type' + type | translate }}
                        </ion-toggle>
                    </ion-item>
                }
            </ion-list>
        </ion-content>
    `,
})
export class AddonCalendarFilterComponent {
    /** The first one stands for all. */
    @Input() courses: EnrolledCourseRecord[] = [];

    /** Is changed in place. */
    @Input({ required: true }) filter!: CalendarFilter;

    /**
     * Each value serves three times: as a key of the filter, as a key of the icons and as the end
     * of the translation key for the toggle.
     */
    protected readonly types = Object.values(AddonCalendarEventType);
    protected readonly icons = AddonCalendarEventIcons;

    /**
     * With no course in the filter the select shows the first entry, so the choice for all courses
     * looks selected without being stored.
     */
    protected get courseId(): number {
        return this.filter.courseId ?? this.courses[0]?.id;
    }

    /**
     * The category follows the course. Course 5 of category 2 stores 5 and 2; an id that isn't
     * above 0, or that no course in the list has, clears both.
     */
    protected set courseId(id: number) {
        const course = id > 0 ? this.courses.find(course => course.id === id) : undefined;

        this.filter.courseId = course?.id;
        this.filter.categoryId = course?.categoryid;
    }

    protected onChange(): void {
        // Has to be worked out after the control has written its value. No course and all toggles
        // on gives false; one toggle off, or a course, gives true.
        this.filter.filtered = !!this.filter.courseId || this.types.some(type => !this.filter[type]);
        // Listeners get the very object that the modal goes on changing, not a copy.
        CoreEvents.trigger('addon_calendar_filter_changed', this.filter);
    }

    protected async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }
}
