/*
 * Shows either a month calendar or the list of upcoming events, and opens the pages for a day, an
 * event or the settings. The visible component loads its own data; this page tells it when to
 * refresh and when the filter has changed. `readParams` turns the route's parameters into the
 * filter, month and view, while synchronising, rights and the shared `filter` come from
 * `CalendarPage`.
 */
import { Component, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import type { Params } from '@angular/router';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { CoreContextMenuComponent } from '@core/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@core/components/context-menu/context-menu-item';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreFabDirective } from '@core/directives/fab';
import { CoreMainMenuDeepLinkManager } from '@core/features/mainmenu/classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '@core/features/mainmenu/components/user-menu-button/user-menu-button';
import { CoreNavigator } from '@core/services/navigator';
import { CalendarPage } from '../../classes/calendar-page';
import { AddonCalendarCalendarComponent, type CalendarDate } from '../../components/calendar/calendar';
import { AddonCalendarUpcomingEventsComponent } from '../../components/upcoming-events/upcoming-events';

/** The calendar: its months, or what comes next. */
@Component({
    selector: 'page-addon-calendar-index',
    imports: [
        AddonCalendarCalendarComponent,
        AddonCalendarUpcomingEventsComponent,
        CoreContextMenuComponent,
        CoreContextMenuItemComponent,
        CoreFabDirective,
        CoreMainMenuUserButtonComponent,
        CoreNoticeComponent,
        IonFab,
        IonFabButton,
        PAGE_PARTS,
    ],
    templateUrl: './index.html',
})
export class AddonCalendarIndexPage extends CalendarPage implements OnDestroy, OnInit {
    /**
     * Undefined while the component isn't rendered, as is `upcoming`, hence the optional calls on
     * both.
     */
    @ViewChild(AddonCalendarCalendarComponent) protected calendar?: AddonCalendarCalendarComponent;
    @ViewChild(AddonCalendarUpcomingEventsComponent) protected upcoming?: AddonCalendarUpcomingEventsComponent;

    /** Else the list of what comes next. */
    showCalendar = true;
    year?: number;

    /** 1 to 12. */
    month?: number;

    async ngOnInit(): Promise<void> {
        new CoreMainMenuDeepLinkManager().treatLink();
        // Comes before the awaits, so that the requested view doesn't have to wait for the
        // synchronisation.
        this.followParams();

        await this.sync({});
        await this.loadRights();
    }

    ngOnDestroy(): void {
        this.stopListening();
    }

    async doRefresh(refresher?: HTMLIonRefresherElement): Promise<void> {
        // Awaited first, so that the rights and the visible component are read after the
        // synchronisation and not alongside it.
        await this.sync({ isRefresh: true });
        await Promise.all([this.loadRights(), (this.calendar ?? this.upcoming)?.loader.refresh(refresher)]);
    }

    /**
     * Like `doRefresh`, but without synchronising first and without a refresher to complete.
     */
    override async refreshData(): Promise<void> {
        await Promise.all([this.loadRights(), (this.calendar ?? this.upcoming)?.loader.refresh(undefined, true)]);
    }

    toggleDisplay(): void {
        // Has to be read before the switch, while the calendar still exists. Coming from the list
        // there is no calendar, so the year and month stay as they are.
        const shown = this.calendar?.manager?.getSelectedItem()?.moment;
        if (shown) {
            // The user comes back to the same month.
            this.year = shown.year();
            // Moment counts months from 0: March comes as 2 and is kept as 3.
            this.month = shown.month() + 1;
        }
        this.showCalendar = !this.showCalendar;
    }

    async gotoEvent(eventId: number): Promise<void> {
        await CoreNavigator.navigateToSitePath(`calendar/event/${eventId}`);
    }

    async gotoDay(date: CalendarDate): Promise<void> {
        // The filter goes along, so the day page receives the same course or category.
        await CoreNavigator.navigateToSitePath('calendar/day', { params: { ...date, ...this.filter } });
    }

    async openSettings(): Promise<void> {
        await CoreNavigator.navigateToSitePath('calendar/calendar-settings');
    }

    protected override filterChanged(): void {
        this.calendar?.filterChanged();
        this.upcoming?.filterChanged();
    }

    protected override readParams(params: Params): void {
        const readNumber = (name: string): number | undefined => CoreNavigator.getRouteNumberParam(name, { params });

        // A missing parameter counts as false, so the calendar is the default.
        this.showCalendar = !CoreNavigator.getRouteBooleanParam('upcoming', { params });
        this.filter.courseId = this.readCourse(params);
        // Cleared so that a category chosen earlier doesn't linger beside the course from the
        // route.
        this.filter.categoryId = undefined;
        this.filter.filtered = !!this.filter.courseId;
        this.year = readNumber('year');
        this.month = readNumber('month');
        // Called once the filter is complete, because the components are told only that it
        // changed, not how.
        this.filterChanged();
        // Needs both values; with only a year, the calendar stays at its month. If it isn't
        // rendered yet, the call is skipped and the two fields keep the values.
        if (this.year && this.month) {
            void this.calendar?.viewMonth(this.month, this.year);
        }
    }
}
