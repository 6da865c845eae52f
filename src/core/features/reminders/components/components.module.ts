import { CoreRemindersDateComponent } from './date/date';
import { CoreRemindersSetButtonComponent } from './set-button/set-button';
import { CoreRemindersSetReminderCustomComponent } from './set-reminder-custom/set-reminder-custom';
import { CoreRemindersSetReminderMenuComponent } from './set-reminder-menu/set-reminder-menu';

/** For screens that show dates which the user may want to be reminded of. */
export const CoreRemindersComponentsModule = [
    CoreRemindersDateComponent,
    CoreRemindersSetButtonComponent,
    CoreRemindersSetReminderCustomComponent,
    CoreRemindersSetReminderMenuComponent,
] as const;
