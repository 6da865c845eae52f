/*
 * Lists the events from now until the end of the user's look ahead. The loader runs readEvents,
 * which merges what the site sends with what waits on the device, and then show keeps the full
 * list and derives the filtered one from it. If the site can't be read, the events from the device
 * stand in. A change of the filter needs no new reading, just filterChanged, which the parent has
 * to call because the filter object is changed in place.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreConstants } from '@core/constants';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreUrlUtils } from '@core/services/utils/url';
import { Translate } from '@core/singletons/translate';
import { dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import { CalendarViewData } from '../../classes/view-data';
import { AddonCalendar } from '../../services/calendar';
import { AddonCalendarHelper } from '../../services/calendar-helper';
import type { CalendarEventData, CalendarFilter, FormattedCalendarEvent } from '../../services/types';
import { AddonCalendarEventListComponent } from '../event-list/event-list';

/** How many days an endless look ahead has. */
const MOST_DAYS = 3_650;

/** What comes next, as far as the user wants to look ahead. */
@Component({
    selector: 'addon-calendar-upcoming-events',
    imports: [AddonCalendarEventListComponent, CoreLoadedComponent],
    template: `
        <core-loaded
            [by]="loader"
            [refresher]="false"
            [isEmpty]="!filteredEvents.length && !loader.isFallBack"
            emptyIcon="far-calendar"
            emptyText="addon.calendar.noevents"
        >
            <addon-calendar-event-list [events]="filteredEvents" (eventClicked)="onEventClicked.emit($event)" />
        </core-loaded>
    `,
})
export class AddonCalendarUpcomingEventsComponent {
    @Input({ required: true }) filter!: CalendarFilter;

    /** The id of the event. */
    @Output() readonly onEventClicked = new EventEmitter<number>();

    /**
     * The unfiltered list stays here so that loosening the filter can bring events back.
     */
    events: FormattedCalendarEvent[] = [];
    filteredEvents: FormattedCalendarEvent[] = [];
    readonly loader = new CoreLoader({
        read: async () => {
            const events = await this.readEvents();

            return () => this.show(events);
        },
        // An empty fallback doesn't count as an empty calendar: the template leaves out the notice
        // about no events while this is shown.
        fallBack: () => this.show(this.ownEvents),
        forget: () => this.data.invalidate(),
        errorText: 'addon.calendar.errorloadevents',
        logView: () => this.logView(),
    });
    private readonly data = new CalendarViewData();

    /** Those that wait on the device. */
    private ownEvents: FormattedCalendarEvent[] = [];

    constructor() {
        this.loader.followTime();
    }

    filterChanged(): void {
        this.filteredEvents = AddonCalendarHelper.getFilteredEvents(this.events, this.filter, this.data.categories);
    }

    private show(events: FormattedCalendarEvent[]): void {
        this.events = events;
        this.filterChanged();
    }

    private async readEvents(): Promise<FormattedCalendarEvent[]> {
        const onSite = AddonCalendar.getUpcomingEvents();
        // The answer is awaited further down. If it fails before that, this keeps the failure from
        // being reported as unhandled; the later await still throws it.
        void ignoreErrors(onSite);
        const [lookAhead] = await Promise.all([AddonCalendar.getCalendarLookAhead(), this.data.load()]);

        // Has to come before the wait for the site, or the fallback would have nothing to show
        // when that fails. It needs the data loaded above.
        this.ownEvents = await this.merge([], lookAhead);

        return this.merge((await onSite).events, lookAhead);
    }

    private async merge(events: CalendarEventData[], lookAhead: number): Promise<FormattedCalendarEvent[]> {
        const now = dayjs(CoreTimeUtils.now());
        // The look ahead counts days. 21 stays 21 days from this moment, while 10000 is cut to
        // 3650.
        const end = now.add(Math.min(lookAhead, MOST_DAYS) * CoreConstants.SECONDS_DAY, 'second');
        const merged = await this.data.merge(events, now, end);

        // Events that wait on the device are dropped once they are past; those of the site stay as
        // they were sent. The time is written onto copies, not onto the merged events.
        return merged
            .filter(event => !event.offline || !AddonCalendarHelper.isEventPast(event))
            .map(event => ({ ...event, formattedtime: AddonCalendar.formatEventTime(event, this.data.timeFormat) }));
    }

    private logView(): void {
        const course = this.filter.courseId;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_calendar_get_calendar_upcoming_view',
            name: Translate.instant('addon.calendar.upcomingevents'),
            data: { course, category: 'calendar' },
            url: CoreUrlUtils.addParamsToUrl('/calendar/view.php?view=upcoming', { course }),
        });
    }
}
