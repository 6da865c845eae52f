import { type AfterViewInit, Component, inject, type OnDestroy, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent, CoreSplitViewMode } from '@core/components/split-view/split-view';
import { CoreSites } from '@core/services/sites';
import { CoreSettingsHandlersSource } from '../../classes/settings-handlers-source';
import { CoreSettingsSyncAccountComponent } from '../../components/sync-account/sync-account';
import { CoreSettingsDelegate, type SettingsHandlerData } from '../../services/settings-delegate';

/** What the user can set for the account in use. */
@Component({
    selector: 'page-core-site-preferences',
    imports: [CoreSettingsSyncAccountComponent, CoreSplitViewComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './preferences.html',
})
export class CoreSitePreferencesPage implements AfterViewInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected readonly entries = new CoreListItemsManager<SettingsHandlerData>(
        new CoreSettingsHandlersSource(),
        inject(ActivatedRoute),
    );
    protected readonly menuOnly = CoreSplitViewMode.MENU_ONLY;
    protected readonly siteId = CoreSites.getCurrentSiteId();
    private changes?: Subscription;

    async ngAfterViewInit(): Promise<void> {
        // Plug-ins of the site add theirs late.
        this.changes = CoreSettingsDelegate.getHandlersObservable().subscribe(() => void this.entries.reload());
        await this.entries.load();
        await this.entries.start(this.splitView);
    }

    ngOnDestroy(): void {
        this.changes?.unsubscribe();
        this.entries.destroy();
    }
}
