import { AddonCalendarEventType, type CalendarFilter } from '../services/types';

/** Lets everything through, but for the events of other courses when one is given. */
export function makeFilter(courseId?: number): CalendarFilter {
    const types = Object.values(AddonCalendarEventType).map(type => [type, true]);

    return { ...Object.fromEntries(types), courseId, filtered: !!courseId } as CalendarFilter;
}
