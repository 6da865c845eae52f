/** Seconds. */
export enum CoreRemindersUnits {
    /**
     * The values serve as divisors in `convertSecondsToValueAndUnit` and as keys of the labels
     * below, so a new unit needs a label in both groups.
     */
    MINUTE = 60,
    HOUR = 3_600,
    DAY = 86_400,
    /**
     * Seven days. Each unit is a whole multiple of the smaller ones.
     */
    WEEK = 604_800,
}

/** Language keys. */
export const REMINDER_UNITS_LABELS: Record<'multi' | 'before', Record<CoreRemindersUnits, string>> = {
    before: {
        [CoreRemindersUnits.MINUTE]: 'core.reminders.minutesbefore',
        [CoreRemindersUnits.HOUR]: 'core.reminders.hoursbefore',
        [CoreRemindersUnits.DAY]: 'core.reminders.daysbefore',
        [CoreRemindersUnits.WEEK]: 'core.reminders.weeksbefore',
    },
    multi: {
        [CoreRemindersUnits.MINUTE]: 'core.reminders.minutes',
        [CoreRemindersUnits.HOUR]: 'core.reminders.hours',
        [CoreRemindersUnits.DAY]: 'core.reminders.days',
        [CoreRemindersUnits.WEEK]: 'core.reminders.weeks',
    },
};
