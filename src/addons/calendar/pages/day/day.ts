/*
 * Shows the events of one day in slides that the user swipes through. The route's parameters fill
 * the filter and choose the day: the first time they build the manager that holds the days, later
 * they move it. The loader sends what waits, then reads the shared data, the rights and the
 * selected day. Tapping an event hands the day's filtered events to a list that the event's page
 * can share, and the page holds on to those lists until it is destroyed.
 */
import { Component, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import type { Params } from '@angular/router';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreSwipeSlidesDynamicItemsManager } from '@core/classes/items-management/swipe-slides-dynamic-items-manager';
import { CoreContextMenuComponent } from '@core/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@core/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreSwipeSlidesComponent } from '@core/components/swipe-slides/swipe-slides';
import { CoreFabDirective } from '@core/directives/fab';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreUrlUtils } from '@core/services/utils/url';
import { dayjs, type Dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import { CalendarPage } from '../../classes/calendar-page';
import {
    AddonCalendarDaySlidesItemsManagerSource,
    type CalendarDayItem,
    makeDay,
} from '../../classes/day-slides-source';
import { AddonCalendarEventsSource } from '../../classes/events-source';
import { AddonCalendarEventListComponent } from '../../components/event-list/event-list';
import { AddonCalendarEventType } from '../../services/types';

/** What is on a day; the user swipes to the next one. */
@Component({
    selector: 'page-addon-calendar-day',
    imports: [
        AddonCalendarEventListComponent,
        CoreContextMenuComponent,
        CoreContextMenuItemComponent,
        CoreEmptyBoxComponent,
        CoreFabDirective,
        CoreLoadedComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreNoticeComponent,
        CoreSwipeSlidesComponent,
        IonFab,
        IonFabButton,
        PAGE_PARTS,
    ],
    templateUrl: './day.html',
    styleUrl: './day.scss',
})
export class AddonCalendarDayPage extends CalendarPage implements OnDestroy, OnInit {
    /**
     * Undefined until the view has rendered the slides, hence the optional calls on it.
     */
    @ViewChild(CoreSwipeSlidesComponent) protected slides?: CoreSwipeSlidesComponent<CalendarDayItem>;

    /**
     * Is made in start, once the route's parameters are known; code that can run earlier has to
     * allow for its absence.
     */
    manager?: CoreSwipeSlidesDynamicItemsManager<CalendarDayItem, AddonCalendarDaySlidesItemsManagerSource>;
    periodName = '';

    protected readonly loader = new CoreLoader({
        // A day that can't be read says so in its place.
        read: async (_, load) => {
            // Nothing is marked on the first load, as no day has been read yet that could be old.
            const source = this.manager?.getSource();

            // Comes before the reading, so that the days read below already hold what was sent.
            await this.sync(load);
            if (load.isRefresh || load.isQuiet) {
                source?.markAllItemsDirty();
            }
            await Promise.all([
                source?.data.load(),
                this.loadRights(),
                ignoreErrors(source?.load(this.manager?.getSelectedItem())),
            ]);
        },
        // Forgets the data that the days share; the days themselves are marked dirty by the read
        // that follows.
        forget: async () => this.manager?.getSource().data.invalidate(),
        errorText: 'addon.calendar.errorloadevents',
        logView: () => this.logView(),
    });

    /** The lists that the pages of events have from here. */
    private readonly eventsSources = new Set<AddonCalendarEventsSource>();

    /**
     * Is worked out anew each time it is asked, so it stays right past midnight. It is false while
     * no day is selected.
     */
    get selectedDayIsCurrent(): boolean {
        return !!this.manager?.getSelectedItem()?.moment.isSame(dayjs(CoreTimeUtils.now()), 'day');
    }

    ngOnInit(): void {
        this.loader.followTime();
        this.followParams();
    }

    /**
     * The lists were taken in gotoEvent under this page's name. Each has to be given back here, or
     * the tracker would go on counting this page as a user of it.
     */
    ngOnDestroy(): void {
        this.stopListening();
        this.manager?.destroy();
        this.eventsSources.forEach(source => CoreRoutedItemsManagerSourcesTracker.removeReference(source, this));
    }

    override async refreshData(): Promise<void> {
        await this.loader.refresh(undefined, true);
    }

    async goToCurrentDay(): Promise<void> {
        await this.goTo(makeDay(dayjs(CoreTimeUtils.now())));
    }

    async loadNext(): Promise<void> {
        await this.slides?.slideNext();
    }

    async loadPrevious(): Promise<void> {
        await this.slides?.slidePrev();
    }

    /**
     * Opens an event with its neighbours at hand. The list is found by its date, so 5 March 2024
     * becomes 03052024, and the same text travels as a parameter to the event's page.
     */
    async gotoEvent(eventId: number, day: CalendarDayItem): Promise<void> {
        const date = day.moment.format('MMDDYYYY');
        const source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonCalendarEventsSource, [date]);

        CoreRoutedItemsManagerSourcesTracker.addReference(source, this);
        // A set, so a second tap on the same day doesn't make the page give the list back twice.
        this.eventsSources.add(source);
        // Filled and reloaded before navigating, so that the list has its events when the next
        // page opens.
        source.setEvents(day.filteredEvents);
        await source.reload();
        await CoreNavigator.navigateToSitePath(`calendar/event/${eventId}`, { params: { date } });
    }

    /** Begins a new event on the day that is shown, at this time of the day. */
    async addEvent(): Promise<void> {
        const now = dayjs(CoreTimeUtils.now());
        const day = this.manager?.getSelectedItem()?.moment ?? now;

        // Takes the date from the slide and hour and minute from the clock: with 12 May shown at
        // 14:35, the form gets 12 May 14:35, in milliseconds.
        await this.openEdit(day.hour(now.hour()).minute(now.minute()).valueOf());
    }

    /**
     * The days that are already read are filtered again; nothing is fetched.
     */
    protected override filterChanged(): void {
        this.manager?.getSource().filterEvents();
    }

    /**
     * Works on the filter object in place, because the source of the days was given that same
     * object in start.
     */
    protected override readParams(params: Params): void {
        const { filter } = this;
        const readNumber = (name: string): number | undefined => CoreNavigator.getRouteNumberParam(name, { params });
        const types = Object.values(AddonCalendarEventType);

        // A kind that the parameters don't mention is switched on.
        types.forEach(type => (filter[type] = CoreNavigator.getRouteBooleanParam(type, { params }) ?? true));
        filter.courseId = this.readCourse(params);
        // An id of 0 means no category here, as undefined does.
        filter.categoryId = readNumber('categoryId') || undefined;
        filter.filtered = !!filter.courseId || types.some(type => !filter[type]);

        const now = dayjs(CoreTimeUtils.now());
        // The day comes last, when year and month are settled. Months count from 1 in the route
        // and from 0 in dayjs, so month 3 becomes 2, which is March. Parts that are missing are
        // taken from today.
        const day = now
            .date(1)
            .year(readNumber('year') ?? now.year())
            .month((readNumber('month') ?? now.month() + 1) - 1)
            .date(readNumber('day') ?? now.date());

        // Filtering comes first, so that the days at hand already fit the new parameters when the
        // slides move.
        if (this.manager) {
            this.filterChanged();
            void this.goTo(makeDay(day));
        } else {
            this.start(day);
        }
    }

    private start(day: Dayjs): void {
        this.manager = new CoreSwipeSlidesDynamicItemsManager(
            new AddonCalendarDaySlidesItemsManagerSource(day, this.filter),
        );
        // Keeps the title in step with the slide; it is empty while no day is selected.
        this.manager.addListener({
            onSelectedItemUpdated: item =>
                (this.periodName = item ? CoreTimeUtils.userDate(item.moment.valueOf(), 'core.strftimedaydate') : ''),
        });
    }

    private logView(): void {
        const course = this.filter.courseId;
        // In seconds, where the manager's own moments convert to milliseconds with valueOf.
        const time = this.manager?.getSelectedItem()?.moment.unix();

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_calendar_get_calendar_day_view',
            name: this.periodName,
            data: { course, time, category: 'calendar' },
            url: CoreUrlUtils.addParamsToUrl('/calendar/view.php?view=day', { course, time }),
        });
    }

    private async goTo(day: CalendarDayItem): Promise<void> {
        // The day has to be in the source before the slides can move to it. A failed reading is
        // ignored, so the user still gets there.
        await ignoreErrors(this.manager?.getSource().loadItem(day));
        await this.slides?.slideToItem(day);
    }
}
