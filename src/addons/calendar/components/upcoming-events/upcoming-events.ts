import { CoreTimeUtils } from '@core/services/utils/time';
import { Component, EventEmitter, Input, type OnInit, Output } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { dayjs } from '@core/utils/dates';
import { CalendarViewData } from '../../classes/view-data';
import { AddonCalendar } from '../../services/calendar';
import { AddonCalendarHelper } from '../../services/calendar-helper';
import type { CalendarFilter, FormattedCalendarEvent } from '../../services/types';
import { AddonCalendarEventListComponent } from '../event-list/event-list';

/** How many days an endless look ahead has. */
const MOST_DAYS = 3_650;

/** What comes next, as far as the user wants to look ahead. */
@Component({
    selector: 'addon-calendar-upcoming-events',
    imports: [
        AddonCalendarEventListComponent,
        BASIC_PARTS,
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
    ],
    template: `
        <core-loading [hideUntil]="loaded">
            <addon-calendar-event-list [events]="filteredEvents" (eventClicked)="onEventClicked.emit($event)" />
            @if (!filteredEvents.length) {
                @if (loadFailed) {
                    <core-load-error
                        [message]="'addon.calendar.errorloadevents' | translate"
                        [retry]="() => fetchData()"
                    />
                } @else {
                    <core-empty-box icon="far-calendar" [message]="'addon.calendar.noevents' | translate" />
                }
            }
        </core-loading>
    `,
})
export class AddonCalendarUpcomingEventsComponent implements OnInit {
    @Input({ required: true }) filter!: CalendarFilter;

    /** The id of the event. */
    @Output() readonly onEventClicked = new EventEmitter<number>();

    events: FormattedCalendarEvent[] = [];
    filteredEvents: FormattedCalendarEvent[] = [];
    loaded = false;
    protected loadFailed = false;
    private readonly data = new CalendarViewData();

    /** Counts loads: only the newest one shows what it has read. */
    private load = 0;
    private readonly logView = CoreTime.once(() => {
        const course = this.filter.courseId;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_calendar_get_calendar_upcoming_view',
            name: Translate.instant('addon.calendar.upcomingevents'),
            data: { course, category: 'calendar' },
            url: CoreUrlUtils.addParamsToUrl('/calendar/view.php?view=upcoming', { course }),
        });
    });

    async ngOnInit(): Promise<void> {
        await this.fetchData();
    }

    async refreshData(): Promise<void> {
        await this.data.invalidate();
        await this.fetchData();
    }

    filterChanged(): void {
        this.filteredEvents = AddonCalendarHelper.getFilteredEvents(this.events, this.filter, this.data.categories);
    }

    protected async fetchData(): Promise<void> {
        const load = ++this.load;

        try {
            const [{ events }, lookAhead] = await Promise.all([
                AddonCalendar.getUpcomingEvents(),
                AddonCalendar.getCalendarLookAhead(),
                this.data.load(),
            ]);
            const now = dayjs(CoreTimeUtils.now());
            const end = now.add(Math.min(lookAhead, MOST_DAYS) * CoreConstants.SECONDS_DAY, 'second');
            const merged = (await this.data.merge(events, now, end)).filter(
                event => !event.offline || !AddonCalendarHelper.isEventPast(event),
            );
            if (load !== this.load) {
                return;
            }

            merged.forEach(event => (event.formattedtime = AddonCalendar.formatEventTime(event, this.data.timeFormat)));
            this.events = merged;
            this.loadFailed = false;
            this.filterChanged();
            this.logView();
        } catch (error) {
            if (load !== this.load) {
                return;
            }

            this.loadFailed = true;
            void CoreDomUtils.showErrorModalDefault(error, 'addon.calendar.errorloadevents', true);
        }

        this.loaded = true;
    }
}
