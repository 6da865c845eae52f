/*
 * Registers the block of upcoming events as a title that opens the calendar with upcoming set. A
 * course adds its id to that parameter, and a disabled calendar disables the block.
 */
import { provideTitleBlock } from '@core/features/block/block-type';
import { isCalendarEnabled } from '@addons/calendar/enabled';

export const AddonBlockCalendarUpcomingModule = provideTitleBlock({
    name: 'AddonBlockCalendarUpcoming',
    blockName: 'calendar_upcoming',
    title: 'addon.block_calendarupcoming.pluginname',
    class: 'addon-block-calendar-upcoming',
    isEnabled: () => isCalendarEnabled(),
    getLink: (contextLevel, instanceId) => ({
        link: 'calendar/index',
        linkParams: { upcoming: true, ...(contextLevel === 'course' ? { courseId: instanceId } : {}) },
    }),
});
