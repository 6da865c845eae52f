/*
 * Shows an account as a list item and synchronises it when tapped. One run reads the Wi-Fi
 * setting, synchronises, then looks up what the site has refused, and ends in a toast or an error
 * dialog. `isRunning` drives the spinner and keeps a second run from starting meanwhile.
 */
import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreConfig } from '@core/services/config';
import { CoreRefusedWork, describeBriefly } from '@core/services/refused-work';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { CoreSettingsHelper } from '../../services/settings-helper';

/** An entry of a list that synchronises an account. */
@Component({
    selector: 'core-settings-sync-account',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-item
            button
            class="ion-text-wrap"
            [detail]="false"
            [attr.aria-busy]="isRunning"
            [core-action]="() => synchronize()"
        >
            <ion-icon slot="start" name="fas-arrows-rotate" aria-hidden="true" />
            <ion-label>
                {{ name }}
                <p>{{ note }}</p>
            </ion-label>
            @if (isRunning) {
                <ion-spinner slot="end" [attr.aria-label]="'core.settings.synchronizing' | translate" />
            }
        </ion-item>
    `,
})
export class CoreSettingsSyncAccountComponent {
    @Input({ required: true }) siteId!: string;
    @Input({ required: true }) name!: string;
    @Input() note = '';

    protected isRunning = false;

    protected async synchronize(): Promise<void> {
        if (this.isRunning) {
            return;
        }

        // Set before the first await, so a second tap finds it already true and returns.
        this.isRunning = true;

        try {
            const isOnlyOnWifi = !!(await CoreConfig.get(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, 0));
            await CoreSettingsHelper.synchronizeSite(isOnlyOnWifi, this.siteId);
            // Asked for after the synchronisation, so that work refused during this run is
            // included. Refusals don't throw here; they change the message from success to a short
            // description, which stays for longer.
            const refused = await CoreRefusedWork.getAll(this.siteId);
            void (refused.length
                ? CoreDomUtils.showToast(describeBriefly(refused), false, ToastDuration.LONG)
                : CoreDomUtils.showToast('core.settings.synchronized', true));
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.settings.sitesyncfailed', true);
        } finally {
            // Runs after a failure too, or the entry would stay busy and ignore further taps.
            this.isRunning = false;
        }
    }
}
