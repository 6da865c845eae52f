import { CoreDomUtils } from '@core/services/utils/dom';
import { Translate } from '@core/singletons/translate';
import { CoreRemindersSetReminderMenuComponent, type ReminderMenuResult } from './set-reminder-menu';

type MenuInputs = Partial<
    Pick<CoreRemindersSetReminderMenuComponent, 'eventTime' | 'initialValue' | 'noReminderLabel'>
>;

/** Lets the user choose when to be reminded. Resolves with the seconds before, or with nothing. */
export async function openReminderMenu(event: Event, inputs: MenuInputs): Promise<number | undefined> {
    const result = await CoreDomUtils.openPopover<ReminderMenuResult>({
        event,
        component: CoreRemindersSetReminderMenuComponent,
        componentProps: inputs,
        htmlAttributes: { role: 'dialog', 'aria-label': Translate.instant('core.reminders.setreminder') },
    });

    return result?.timeBefore;
}
