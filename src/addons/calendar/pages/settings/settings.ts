/*
 * Lets the user see and change how long before events reminders ring by default. The stored
 * seconds are read when the page opens and shown as a label; tapping the row opens a menu on that
 * value, and a choice is stored and then read again.
 */
import { Component, type OnInit } from '@angular/core';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { openReminderMenu } from '@core/features/reminders/components/set-reminder-menu/open-reminder-menu';
import { CoreReminders, CoreRemindersService } from '@core/features/reminders/services/reminders';

/** How long before events people are reminded, unless they say something else. */
@Component({
    selector: 'page-addon-calendar-settings',
    imports: [LIST_PARTS, PAGE_PARTS],
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start">
                    <ion-back-button [text]="'core.back' | translate" />
                </ion-buttons>
                <ion-title>
                    <h1>{{ 'addon.calendar.calendarreminders' | translate }}</h1>
                </ion-title>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <div class="core-narrow">
                <ion-list class="core-card-list">
                    <ion-item button detail class="ion-text-wrap" [core-action]="event => changeTime(event)">
                        <ion-icon slot="start" name="fas-bell" aria-hidden="true" />
                        <ion-label>
                            {{ 'addon.calendar.defaultnotificationtime' | translate }}
                            <p>{{ label }}</p>
                        </ion-label>
                    </ion-item>
                </ion-list>
            </div>
        </ion-content>
    `,
})
export class AddonCalendarSettingsPage implements OnInit {
    protected label = '';
    private time = 0;

    async ngOnInit(): Promise<void> {
        this.time = await CoreReminders.getDefaultNotificationTime();
        this.label = getLabel(this.time);
    }

    /**
     * The menu opens on the seconds that `ngOnInit` has kept, and its choice of no reminder gets
     * its words from `getLabel`, as the page's own label does.
     */
    protected async changeTime(event: Event): Promise<void> {
        const time = await openReminderMenu(event, {
            initialValue: this.time,
            noReminderLabel: getLabel(CoreRemindersService.DISABLED),
        });

        // Undefined means that the menu was left without a choice. A plain test for truth would
        // also drop 0 seconds.
        if (time !== undefined) {
            await CoreReminders.setDefaultNotificationTime(time);
            // Reading back sets `time` and `label` together, so the next menu opens on the new
            // value.
            await this.ngOnInit();
        }
    }
}

function getLabel(time: number): string {
    const { value, unit } = CoreRemindersService.convertSecondsToValueAndUnit(time);

    return CoreReminders.getUnitValueLabel(value, unit);
}
