/*
 * Shows months as slides and lets people move through them by swiping, buttons or keyboard. The
 * inputs are read once on init to make a manager with its source; from then on the loader fills
 * the source, and the template shows what it holds. Clicks on days leave as events for the parent.
 * The parent calls filterChanged after changing the shared filter, and viewMonth or
 * goToCurrentMonth to jump.
 */
import {
    Component,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnDestroy,
    type OnInit,
    Output,
    ViewChild,
} from '@angular/core';
import { CoreSwipeSlidesDynamicItemsManager } from '@core/classes/items-management/swipe-slides-dynamic-items-manager';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreSwipeSlidesComponent } from '@core/components/swipe-slides/swipe-slides';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CorePlatform } from '@core/services/platform';
import { CoreScreen } from '@core/services/screen';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreUrlUtils } from '@core/services/utils/url';
import { Translate } from '@core/singletons/translate';
import { dayjs, type Dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import { nextTicks } from '@core/utils/timing';
import { AddonCalendarMonthSlidesItemsManagerSource, type CalendarMonthItem } from '../../classes/month-slides-source';
import type { CalendarFilter, CalendarWeekDay } from '../../services/types';

export interface CalendarDate {
    day: number;

    /** 1 to 12. */
    month: number;
    year: number;
}

/** One month after the other, with what is on each day. */
@Component({
    selector: 'addon-calendar-calendar',
    imports: [
        BASIC_PARTS,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadedComponent,
        CoreSwipeSlidesComponent,
    ],
    templateUrl: './calendar.html',
    styleUrl: './calendar.scss',
})
export class AddonCalendarCalendarComponent implements OnDestroy, OnInit {
    /**
     * Counts only together with initialMonth. If either is missing, the view starts with the
     * current month.
     */
    @Input() initialYear?: number;

    /** 1 to 12. */
    @Input() initialMonth?: number;
    /**
     * The source keeps this very object, so a parent changes it in place and then calls
     * filterChanged. Another object bound after init would not be noticed.
     */
    @Input({ required: true }) filter!: CalendarFilter;

    /** The id of the event. */
    @Output() readonly onEventClicked = new EventEmitter<number>();
    @Output() readonly onDayClicked = new EventEmitter<CalendarDate>();

    @ViewChild(CoreSwipeSlidesComponent) protected slides?: CoreSwipeSlidesComponent<CalendarMonthItem>;

    /**
     * Made in ngOnInit, because it needs the inputs. Until then it is undefined, hence the
     * optional calls.
     */
    manager?: CoreSwipeSlidesDynamicItemsManager<CalendarMonthItem, AddonCalendarMonthSlidesItemsManagerSource>;
    periodName = '';
    readonly loader = new CoreLoader({
        // A month that can't be read says so in its place.
        read: async (_, { isRefresh, isQuiet }) => {
            const source = this.manager?.getSource();

            // Months that are already loaded would otherwise be kept. The first load has nothing
            // to mark.
            if (isRefresh || isQuiet) {
                source?.markAllItemsDirty();
            }
            // Both run at once, yet the month's events wait inside merge until the view data is
            // there. Errors of the month are dropped here, while those of the view data reach the
            // loader.
            await Promise.all([source?.data.load(), ignoreErrors(source?.load(this.manager?.getSelectedItem()))]);
        },
        forget: async () => this.manager?.getSource().data.invalidate(),
        errorText: 'addon.calendar.errorloadevents',
        logView: () => this.logView(),
    });

    /** The day that had the focus last. The Tab key leads back to it, and past all others. */
    private focusedDate?: Dayjs;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    /** Phones have room for dots only: the day has the names. */
    protected get hasRoomForNames(): boolean {
        return CoreScreen.isTablet;
    }

    get selectedMonthIsCurrent(): boolean {
        // False as long as there is no manager or no selected month.
        return !!this.manager?.getSelectedItem()?.moment.isSame(dayjs(CoreTimeUtils.now()), 'month');
    }

    ngOnInit(): void {
        this.loader.followTime();

        const { initialYear, initialMonth, filter } = this;
        // Either way this is the first of a month, as the source expects.
        const first =
            initialYear && initialMonth
                ? getMonth(initialYear, initialMonth)
                : dayjs(CoreTimeUtils.now()).startOf('month');

        this.manager = new CoreSwipeSlidesDynamicItemsManager(
            new AddonCalendarMonthSlidesItemsManagerSource(first, filter),
        );
        // Keeps the title in step with the selected month, and empties it without one. The
        // analytics entry uses the same text.
        this.manager.addListener({
            onSelectedItemUpdated: item =>
                (this.periodName = item ? CoreTimeUtils.userDate(item.moment.valueOf(), 'core.strftimemonthyear') : ''),
        });
    }

    ngOnDestroy(): void {
        this.manager?.destroy();
    }

    filterChanged(): void {
        // Works on what is loaded, without a request.
        this.manager?.getSource().filterEvents();
    }

    async viewMonth(month: number, year: number): Promise<void> {
        // Mind the order: this method takes the month first, getMonth the year.
        await this.goTo({ moment: getMonth(year, month) });
    }

    async goToCurrentMonth(): Promise<void> {
        await this.goTo({ moment: dayjs(CoreTimeUtils.now()).startOf('month') });
    }

    async loadNext(): Promise<void> {
        await this.slides?.slideNext();
    }

    async loadPrevious(): Promise<void> {
        await this.slides?.slidePrev();
    }

    /** The day of the month that the Tab key leads to. */
    protected getTabStop({ moment }: CalendarMonthItem): number | undefined {
        // The first of these that lies in the given month wins: the day focused last, then today,
        // then the 1st. With focus last on 14 June, June gives 14 and any other month falls back
        // to today or 1. The 1st fits its own month, so a loaded month has a stop.
        const dates = [this.focusedDate, dayjs(CoreTimeUtils.now()), moment.date(1)];

        return dates.find(date => date?.isSame(moment, 'month'))?.date();
    }

    /** Arrows lead to the days around one, and from the edges of a month to the next. */
    protected async moveFocus(event: KeyboardEvent, date: Dayjs): Promise<void> {
        // Where text runs from right to left, the day to the left is the later one: subtracting -1
        // adds a day.
        const forwards = CorePlatform.isRTL ? -1 : 1;
        // Lengths of months are taken care of by dayjs, so Page Down on 31 January leads to the
        // last day of February.
        const steps: Partial<Record<string, Dayjs>> = {
            ArrowLeft: date.subtract(forwards, 'day'),
            ArrowRight: date.add(forwards, 'day'),
            ArrowUp: date.subtract(1, 'week'),
            ArrowDown: date.add(1, 'week'),
            Home: date.startOf('week'),
            End: date.endOf('week'),
            PageUp: date.subtract(1, 'month'),
            PageDown: date.add(1, 'month'),
        };
        // Combinations such as Alt and an arrow belong to the browser or the system and pass
        // through, as do keys without a step.
        const target = event.altKey || event.ctrlKey || event.metaKey ? undefined : steps[event.key];
        if (!target) {
            return;
        }

        // Keeps the page from scrolling and handlers further up from acting on the same key. It
        // stands after the check so that unhandled keys keep their effect.
        event.preventDefault();
        event.stopPropagation();
        // Set before the month changes, so that the new slide is already drawn with this day as
        // its tab stop.
        this.focusedDate = target;
        // The cell of another month may not exist yet. The month is loaded and slid to first, then
        // two ticks leave time for it to be drawn; looking earlier could find nothing, and the
        // focus would not move.
        if (!target.isSame(date, 'month')) {
            await this.viewMonth(target.month() + 1, target.year());
            await nextTicks(2);
        }
        // Scrolling to the focused cell is turned off, as it could shift the slides. If there is
        // no such cell, nothing happens.
        this.element
            .querySelector<HTMLElement>(`[data-date="${target.format('YYYY-MM-DD')}"]`)
            ?.focus({ preventScroll: true });
    }

    protected dayClicked({ moment }: CalendarMonthItem, { mday }: CalendarWeekDay): void {
        // The month is raised by one because dayjs counts from 0 and CalendarDate from 1.
        this.onDayClicked.emit({ day: mday, month: moment.month() + 1, year: moment.year() });
    }

    private logView(): void {
        const course = this.filter.courseId;
        // Seconds at the start of the selected month, used both in the data and in the address.
        const time = this.manager?.getSelectedItem()?.moment.unix();

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_calendar_get_calendar_monthly_view',
            name: Translate.instant('addon.calendar.detailedmonthviewtitle', { $a: this.periodName }),
            data: { course, time, category: 'calendar' },
            url: CoreUrlUtils.addParamsToUrl('/calendar/view.php?view=month', { course, time }),
        });
    }

    private async goTo(item: CalendarMonthItem): Promise<void> {
        // Loading comes first so that the source has the month before the slides move to it. An
        // error is dropped, so the move still takes place.
        await ignoreErrors(this.manager?.getSource().loadItem(item));
        await this.slides?.slideToItem(item);
    }
}

/**
 * Going to the start of the month before setting year and month matters: on the 31st, asking for
 * February would otherwise end on its last day and not the 1st. The month comes in as 1 to 12, so
 * 2 becomes 1, which is February for dayjs.
 */
const getMonth = (year: number, month: number) =>
    dayjs(CoreTimeUtils.now())
        .startOf('month')
        .year(year)
        .month(month - 1);
