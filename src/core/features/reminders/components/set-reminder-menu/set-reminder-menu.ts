/*
 * Builds a menu of times before an event and closes its popover with the chosen seconds. The list
 * is made once when the component starts, from fixed times plus the present choice, with past ones
 * disabled. A custom time comes from a second popover, and its result goes through the same
 * closing step as a tap on a listed choice.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { Component, Input, type OnInit } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreDomUtils } from '@core/services/utils/dom';
import { PopoverController } from '@core/singletons/ionic';
import { Translate } from '@core/singletons/translate';
import { CoreReminders, CoreRemindersService } from '../../services/reminders';
import { CoreRemindersUnits } from '../../units';
import { CoreRemindersSetReminderCustomComponent } from '../set-reminder-custom/set-reminder-custom';

/** What the menu closes with, if the user has chosen anything. */
export interface ReminderMenuResult {
    /** Seconds, or `DISABLED` for no reminder. */
    timeBefore: number;
}

const { DAY, HOUR, MINUTE, WEEK } = CoreRemindersUnits;
/**
 * In seconds; 0 is the moment of the event itself.
 */
const TIMES = [0, 10 * MINUTE, 30 * MINUTE, HOUR, 2 * HOUR, DAY, 2 * DAY, WEEK];

/** The times before something at which the user may be reminded, for a popover. */
@Component({
    selector: 'core-reminders-set-reminder-menu',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-list>
            @for (choice of choices; track choice.seconds) {
                <ion-item
                    button
                    detail="false"
                    [disabled]="choice.isPast"
                    [attr.aria-current]="choice.seconds === initialValue ? 'true' : null"
                    [core-action]="() => choose(choice.seconds)"
                >
                    <ion-label>{{ choice.label }}</ion-label>
                    @if (choice.seconds === initialValue) {
                        <ion-icon slot="end" name="fas-check" aria-hidden="true" />
                    }
                </ion-item>
            }
            <ion-item button detail="false" [core-action]="() => chooseCustom()">
                <ion-label>{{ 'core.reminders.custom' | translate }}</ion-label>
            </ion-item>
        </ion-list>
    `,
})
export class CoreRemindersSetReminderMenuComponent implements OnInit {
    /** Seconds: the choice that holds now. */
    @Input() initialValue?: number;

    /** Seconds. */
    @Input() eventTime?: number;

    /** Offers to have no reminder, by this name. */
    @Input() noReminderLabel = '';

    protected choices: { seconds: number; label: string; isPast: boolean }[] = [];

    ngOnInit(): void {
        const { initialValue = 0 } = this;
        // The present value joins the fixed times unless it is among them: 900 lands between 600
        // and 1800, while 600 adds nothing. A negative value becomes 0, so it does not show up as
        // a time of its own. Without a comparison function, sort would order the numbers as text.
        const times = [...new Set([...TIMES, Math.max(initialValue, 0)])].sort((a, b) => a - b);

        this.choices = times.map(seconds => ({ seconds, label: getLabel(seconds), isPast: this.isPast(seconds) }));
        // Added after sorting so that it comes first, and not disabled, so a reminder can be
        // removed even when the listed times are past.
        if (this.noReminderLabel) {
            this.choices.unshift({
                seconds: CoreRemindersService.DISABLED,
                label: this.noReminderLabel,
                isPast: false,
            });
        }
    }

    protected async choose(timeBefore: number): Promise<void> {
        await PopoverController.dismiss({ timeBefore } satisfies ReminderMenuResult);
    }

    protected async chooseCustom(): Promise<void> {
        const result = await CoreDomUtils.openPopover<ReminderMenuResult>({
            component: CoreRemindersSetReminderCustomComponent,
            componentProps: { eventTime: this.eventTime },
            cssClass: 'core-form-popover',
            // Until it is gone, it would be closed in place of the menu.
            waitForDismissCompleted: true,
            htmlAttributes: { role: 'dialog', 'aria-label': Translate.instant('core.reminders.custom') },
        });

        // Closing the custom popover without a result leaves the menu open for another choice.
        if (result) {
            await this.choose(result.timeBefore);
        }
    }

    /**
     * A reminder due exactly now counts as past. For an event 1800 seconds away, 1800 and more are
     * disabled while 600 can be chosen. Without an event time nothing is past.
     */
    private isPast(seconds: number): boolean {
        return !!this.eventTime && (this.eventTime - seconds) * 1000 <= CoreTimeUtils.now();
    }
}

function getLabel(seconds: number): string {
    const { value, unit } = CoreRemindersService.convertSecondsToValueAndUnit(seconds);

    return CoreReminders.getUnitValueLabel(value, unit);
}
