/*
 * Registers the month calendar block as a title that leads to the calendar, as long as the
 * calendar is enabled. In a course the link carries the course id, elsewhere no parameters.
 */
import { provideTitleBlock } from '@core/features/block/block-type';
import { isCalendarEnabled } from '@addons/calendar/enabled';

export const AddonBlockCalendarMonthModule = provideTitleBlock({
    name: 'AddonBlockCalendarMonth',
    blockName: 'calendar_month',
    title: 'addon.block_calendarmonth.pluginname',
    class: 'addon-block-calendar-month',
    isEnabled: () => isCalendarEnabled(),
    getLink: (contextLevel, instanceId) => ({
        link: 'calendar/index',
        linkParams: contextLevel === 'course' ? { courseId: instanceId } : {},
    }),
});
