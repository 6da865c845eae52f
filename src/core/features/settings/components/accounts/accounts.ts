import { Component, Input } from '@angular/core';
import type { AnyLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';

/** Around what a page shows of each account on the device, or says that there is none. */
@Component({
    selector: 'core-settings-accounts',
    imports: [CoreLoadedComponent],
    template: `
        <core-loaded
            [by]="loader"
            [refresher]="false"
            [isEmpty]="!accounts.length"
            emptyIcon="fas-user"
            emptyText="core.settings.noaccounts"
        >
            @if (accounts.length) {
                <ng-content />
            }
        </core-loaded>
    `,
    host: { class: 'core-narrow' },
})
export class CoreSettingsAccountsComponent {
    @Input({ required: true }) loader!: AnyLoader;
    @Input({ required: true }) accounts!: unknown[];
}
