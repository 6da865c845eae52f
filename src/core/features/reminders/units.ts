/** Seconds. */
export enum CoreRemindersUnits {
    MINUTE = 60,
    HOUR = 3_600,
    DAY = 86_400,
    WEEK = 604_800,
}

/** Language keys. */
export const REMINDER_UNITS_LABELS: Record<'single' | 'multi', Record<CoreRemindersUnits, string>> = {
    single: {
        [CoreRemindersUnits.MINUTE]: 'core.reminders.minute',
        [CoreRemindersUnits.HOUR]: 'core.reminders.hour',
        [CoreRemindersUnits.DAY]: 'core.reminders.day',
        [CoreRemindersUnits.WEEK]: 'core.reminders.week',
    },
    multi: {
        [CoreRemindersUnits.MINUTE]: 'core.reminders.minutes',
        [CoreRemindersUnits.HOUR]: 'core.reminders.hours',
        [CoreRemindersUnits.DAY]: 'core.reminders.days',
        [CoreRemindersUnits.WEEK]: 'core.reminders.weeks',
    },
};
