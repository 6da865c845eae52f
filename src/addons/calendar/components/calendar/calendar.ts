import { Component, EventEmitter, Input, type OnDestroy, type OnInit, Output, ViewChild } from '@angular/core';
import { CoreSwipeSlidesDynamicItemsManager } from '@core/classes/items-management/swipe-slides-dynamic-items-manager';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreSwipeSlidesComponent } from '@core/components/swipe-slides/swipe-slides';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { dayjs } from '@core/utils/dates';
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
        CoreLoadingComponent,
        CoreSwipeSlidesComponent,
    ],
    templateUrl: './calendar.html',
    styleUrl: './calendar.scss',
})
export class AddonCalendarCalendarComponent implements OnDestroy, OnInit {
    @Input() initialYear?: number;

    /** 1 to 12. */
    @Input() initialMonth?: number;
    @Input({ required: true }) filter!: CalendarFilter;

    /** The id of the event. */
    @Output() readonly onEventClicked = new EventEmitter<number>();
    @Output() readonly onDayClicked = new EventEmitter<CalendarDate>();

    @ViewChild(CoreSwipeSlidesComponent) protected slides?: CoreSwipeSlidesComponent<CalendarMonthItem>;

    manager?: CoreSwipeSlidesDynamicItemsManager<CalendarMonthItem, AddonCalendarMonthSlidesItemsManagerSource>;
    loaded = false;
    periodName = '';

    private readonly logView = CoreTime.once(() => {
        const course = this.filter.courseId;
        const time = this.manager?.getSelectedItem()?.moment.unix();

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_calendar_get_calendar_monthly_view',
            name: Translate.instant('addon.calendar.detailedmonthviewtitle', { $a: this.periodName }),
            data: { course, time, category: 'calendar' },
            url: CoreUrlUtils.addParamsToUrl('/calendar/view.php?view=month', { course, time }),
        });
    });

    get selectedMonthIsCurrent(): boolean {
        return !!this.manager?.getSelectedItem()?.moment.isSame(dayjs(CoreTimeUtils.now()), 'month');
    }

    async ngOnInit(): Promise<void> {
        const { initialYear, initialMonth, filter } = this;
        const first =
            initialYear && initialMonth
                ? getMonth(initialYear, initialMonth)
                : dayjs(CoreTimeUtils.now()).startOf('month');

        this.manager = new CoreSwipeSlidesDynamicItemsManager(
            new AddonCalendarMonthSlidesItemsManagerSource(first, filter),
        );
        this.manager.addListener({
            onSelectedItemUpdated: item =>
                (this.periodName = item ? CoreTimeUtils.userDate(item.moment.valueOf(), 'core.strftimemonthyear') : ''),
        });
        await this.fetchData();
    }

    ngOnDestroy(): void {
        this.manager?.destroy();
    }

    async refreshData(): Promise<void> {
        const source = this.manager?.getSource();

        source?.markAllItemsDirty();
        await source?.data.invalidate();
        await this.fetchData();
    }

    filterChanged(): void {
        this.manager?.getSource().filterEvents();
    }

    async viewMonth(month: number, year: number): Promise<void> {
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

    protected getDayName(month: CalendarMonthItem, day: CalendarWeekDay): string {
        return CoreTimeUtils.userDate(month.moment.date(day.mday).valueOf(), 'core.strftimedaydate');
    }

    /** The names of the week's days, in the order of the month's columns. */
    protected getColumnNames({ moment, weeks }: CalendarMonthItem): { short: string; long: string }[] {
        const first = moment.date(1).subtract(weeks?.[0]?.prepadding.length ?? 0, 'day');

        return Array.from({ length: 7 }, (_, index) => {
            const day = first.add(index, 'day');

            return { short: day.format('dd'), long: day.format('dddd') };
        });
    }

    protected dayClicked({ moment }: CalendarMonthItem, { mday }: CalendarWeekDay): void {
        this.onDayClicked.emit({ day: mday, month: moment.month() + 1, year: moment.year() });
    }

    private async fetchData(): Promise<void> {
        const source = this.manager?.getSource();

        try {
            await source?.data.load();
            await source?.load(this.manager?.getSelectedItem());
            this.logView();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.calendar.errorloadevents', true);
        }

        this.loaded = true;
    }

    private async goTo(item: CalendarMonthItem): Promise<void> {
        try {
            await this.manager?.getSource().loadItem(item);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.calendar.errorloadevents', true);
        }
        await this.slides?.slideToItem(item);
    }
}

const getMonth = (year: number, month: number) =>
    dayjs(CoreTimeUtils.now())
        .startOf('month')
        .year(year)
        .month(month - 1);
