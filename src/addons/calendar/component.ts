/** The owner of the reminders of events. It stands alone: the app's start needs nothing else of the calendar. */
export const CALENDAR_COMPONENT = 'AddonCalendarEvents';
