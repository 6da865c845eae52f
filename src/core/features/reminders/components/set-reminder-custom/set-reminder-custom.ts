/*
 * Turns a number and a unit into a time before an event and closes the popover with it. The form
 * fields write to value and unit; timeBefore derives the seconds from them whenever it is read,
 * and isPossible uses that both to enable the button and to guard the submission.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { Component, Input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { PopoverController } from '@core/singletons/ionic';
import { CoreRemindersUnits, REMINDER_UNITS_LABELS } from '../../units';

/** Asks for a number of minutes, hours, days or weeks, in a popover that closes with `timeBefore` in seconds. */
@Component({
    selector: 'core-reminders-set-reminder-custom',
    imports: [BASIC_PARTS, CoreAutoFocusDirective, FORM_PARTS, FormsModule],
    template: `
        <form [core-action]="() => set()">
            <ion-input
                name="value"
                [core-auto-focus]="true"
                type="number"
                inputmode="decimal"
                min="0"
                step="any"
                fill="outline"
                labelPlacement="stacked"
                [label]="'core.reminders.value' | translate"
                [(ngModel)]="value"
            />
            <ion-select
                name="unit"
                interface="popover"
                fill="outline"
                labelPlacement="stacked"
                [label]="'core.reminders.unit' | translate"
                [(ngModel)]="unit"
            >
                @for (option of units; track option) {
                    <ion-select-option [value]="option">{{ labels[option] | translate }}</ion-select-option>
                }
            </ion-select>
            <ion-button type="submit" expand="block" [disabled]="!isPossible">
                {{ 'core.reminders.setreminder' | translate }}
            </ion-button>
        </form>
    `,
    styles: `
        form {
            display: grid;
            gap: var(--core-space-2);
            padding: var(--core-space-2);

            // A phone on its side has room for one row above the keyboard.
            @media (min-width: 36rem) and (max-height: 30rem) {
                grid-template-columns: 1fr 1fr auto;
                align-items: center;
            }
        }
    `,
})
export class CoreRemindersSetReminderCustomComponent {
    /** Seconds. */
    @Input() eventTime?: number;

    protected value = 10;
    /**
     * The value of a unit is its length in seconds, so it can be multiplied directly.
     */
    protected unit = CoreRemindersUnits.MINUTE;
    protected readonly units = [
        CoreRemindersUnits.MINUTE,
        CoreRemindersUnits.HOUR,
        CoreRemindersUnits.DAY,
        CoreRemindersUnits.WEEK,
    ];
    protected readonly labels = REMINDER_UNITS_LABELS.multi;

    /**
     * Rounds to whole minutes: 1.5 hours are 5400 seconds, or 90 minutes, and stay 5400, while 0.3
     * minutes round to 0. An emptied field, be it null or empty text, also counts as 0.
     */
    private get timeBefore(): number {
        return Math.round((Number(this.value) * this.unit) / CoreRemindersUnits.MINUTE) * CoreRemindersUnits.MINUTE;
    }

    /**
     * Needs at least one minute after rounding and a reminder that is still in the future; one due
     * exactly now is refused. Without an event time the second check is left out.
     */
    protected get isPossible(): boolean {
        return (
            this.timeBefore > 0 && (!this.eventTime || (this.eventTime - this.timeBefore) * 1000 > CoreTimeUtils.now())
        );
    }

    protected async set(): Promise<void> {
        // Checked again on submission, since the time may have run out after the button was drawn.
        if (this.isPossible) {
            await PopoverController.dismiss({ timeBefore: this.timeBefore });
        }
    }
}
