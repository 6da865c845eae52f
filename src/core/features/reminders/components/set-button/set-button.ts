/*
 * Shows a bell beside a date that lies ahead and lets the user set, change or remove the reminder
 * for it. When inputs change, the stored reminder for the same component, instance and type is
 * looked up; it fills in the current choice and is moved if the date has changed. A tap opens the
 * menu, and its answer replaces what was stored. The field timebefore is the shared state:
 * undefined means no reminder, while 0 is a reminder at the date itself.
 */
import { Component, Input, type OnChanges } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreTimeUtils } from '@core/services/utils/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import type { ReminderRow } from '../../services/database/reminders';
import { CoreReminders, CoreRemindersService } from '../../services/reminders';
import { openReminderMenu } from '../set-reminder-menu/open-reminder-menu';

/** Milliseconds to read a confirmation of two sentences. */
const READING_TIME = 8000;

/** Has the user reminded of a date. The bell is full while there is a reminder. */
@Component({
    selector: 'core-reminders-set-button',
    imports: [BASIC_PARTS],
    template: `
        @if (isAhead) {
            <ion-button
                fill="clear"
                [attr.aria-label]="'core.reminders.setreminderfor' | translate: { $a: label || title }"
                [attr.aria-pressed]="timebefore !== undefined"
                [core-action]="event => openMenu(event)"
            >
                <ion-icon
                    slot="icon-only"
                    [name]="timebefore === undefined ? 'far-bell' : 'fas-bell'"
                    aria-hidden="true"
                />
            </ion-button>
        }
    `,
})
export class CoreRemindersSetButtonComponent implements OnChanges {
    @Input({ required: true }) component!: string;

    /** Of activities, the id of the course module. */
    @Input({ required: true }) instanceId!: number;

    /** Which of its dates. */
    @Input() type = '';

    /** The date, in seconds. */
    @Input({ required: true }) time!: number;

    /** Seconds. Unless given, that of the reminder there is. */
    @Input() timebefore?: number;
    @Input() title = '';
    @Input() url = '';

    /** What the date is, for screen readers. */
    @Input() label = '';

    protected get isAhead(): boolean {
        return CoreReminders.isEnabled() && this.time * 1000 > CoreTimeUtils.now();
    }

    private get selector(): Pick<ReminderRow, 'component' | 'instanceId' | 'type'> {
        return { component: this.component, instanceId: this.instanceId, type: this.type };
    }

    async ngOnChanges(): Promise<void> {
        if (!this.isAhead) {
            return;
        }

        // A failed lookup counts as no reminder. If several rows match, the first one is used.
        const [reminder] = (await ignoreErrors(CoreReminders.getReminders(this.selector))) ?? [];
        // A value from the input or from an earlier choice has priority over the stored one.
        this.timebefore ??= reminder?.timebefore;

        // The teacher has put the date off.
        if (reminder && reminder.time !== this.time) {
            await CoreReminders.updateReminder({ ...reminder, time: this.time });
        }
    }

    protected async openMenu(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();

        // An empty label leaves the choice of no reminder out of the menu, since there is nothing
        // to remove yet.
        const timeBefore = await openReminderMenu(event, {
            initialValue: this.timebefore,
            eventTime: this.time,
            noReminderLabel: this.timebefore === undefined ? '' : Translate.instant('core.reminders.noreminder'),
        });

        // Compared with undefined because 0 is a valid choice. Closing the menu without choosing
        // changes nothing.
        if (timeBefore !== undefined) {
            await this.setReminder(timeBefore);
        }
    }

    private async setReminder(timebefore: number): Promise<void> {
        const { selector, time, url } = this;
        // Removed before adding, so choosing again replaces the reminder instead of adding a
        // second one.
        await CoreReminders.removeReminders(selector);

        if (timebefore === CoreRemindersService.DISABLED) {
            this.timebefore = undefined;
            void CoreDomUtils.showToast('core.reminders.removed', true, ToastDuration.LONG);

            return;
        }

        // Empty parts drop out, so no dash is left over: Exam and Due give Exam – Due, while Exam
        // alone stays Exam.
        const title = [await getPlainName(this.title), this.label].filter(Boolean).join(' – ');
        await CoreReminders.addReminder({ ...selector, time, timebefore, title, url });
        // Set after the reminder is stored, so the bell does not fill if storing fails.
        this.timebefore = timebefore;

        // Seconds become milliseconds: a date at 60000 with 600 before it gives 59400000.
        const date = CoreTimeUtils.userDate((time - timebefore) * 1000, 'core.strftimedaydatetime');
        const confirmation = Translate.instant('core.reminders.set', { $a: date });

        if (CoreLocalNotifications.isPluginAvailable()) {
            void CoreDomUtils.showToast(confirmation, false, ToastDuration.LONG);
        } else {
            const condition = Translate.instant('core.reminders.onlywhileopen');
            void CoreDomUtils.showToast(`${confirmation} ${condition}`, false, READING_TIME);
        }
    }
}
