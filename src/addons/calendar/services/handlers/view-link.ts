/*
 * Turns links to the site's calendar page into navigation within the app. A link has to match the
 * pattern, and its view has to pass isEnabled; getActions then reads the date and course from the
 * query and leaves one action, which navigates only when it is called.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreTimeUtils } from '@core/services/utils/time';
import { makeSingleton } from '@core/singletons/singletons';
import { CALENDAR_FEATURE, CALENDAR_VIEWS } from '@core/site-protocol/calendar';
import { dayjs } from '@core/utils/dates';

/** Opens the site's calendar: a month, a day, or what comes next. */
@Injectable({ providedIn: 'root' })
export class AddonCalendarViewLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonCalendarViewLinkHandler';
    override featureName = CALENDAR_FEATURE;
    override pattern = /\/calendar\/view\.php/;

    override getActions(
        _siteIds: string[],
        _url: string,
        { view = 'month', time, course }: Record<string, string>,
    ): ContentLinkAction[] {
        // The address has seconds and dayjs takes milliseconds. A time that is missing, 0 or not a
        // number falls back to now. With time=1769904000 on a clock in UTC, the date is 1 February
        // 2026, which gives year 2026 and month 2.
        const date = dayjs(Number(time) ? Number(time) * 1000 : CoreTimeUtils.now());
        // Months count from 0 in dayjs, hence the 1 added. A course of 0 or none becomes
        // undefined.
        const params = { courseId: Number(course) || undefined, year: date.year(), month: date.month() + 1 };

        return [
            {
                // Views other than the day share the index page, where undefined instead of false
                // stands for a month.
                action: siteId =>
                    view === 'day'
                        ? CoreNavigator.navigateToSitePath('calendar/day', {
                              params: { ...params, day: date.date() },
                              siteId,
                          })
                        : CoreNavigator.navigateToSitePath('calendar/index', {
                              params: { ...params, upcoming: view.startsWith('upcoming') || undefined },
                              siteId,
                          }),
            },
        ];
    }

    override async isEnabled(_siteId: string, _url: string, { view }: Record<string, string>): Promise<boolean> {
        // A link without a view is accepted because getActions takes it for a month.
        return !view || (CALENDAR_VIEWS as readonly string[]).includes(view);
    }
}

export const AddonCalendarViewLinkHandler = makeSingleton(AddonCalendarViewLinkHandlerService);
