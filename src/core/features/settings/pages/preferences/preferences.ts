/*
 * Lists the preferences of the current account in a split view and counts the work that its site
 * has refused. A list manager holds the entries and reloads them when the delegate reports other
 * handlers. The count is read once at the start and again after each event about refused work.
 * Both subscriptions end with the page.
 */
import { type AfterViewInit, Component, inject, type OnDestroy, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent, CoreSplitViewMode } from '@core/components/split-view/split-view';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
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
    /**
     * Read once when the page is made, so the listener, the count and the screen it opens all
     * concern the same account.
     */
    protected readonly siteId = CoreSites.getCurrentSiteId();
    protected refusedCount = 0;
    private changes?: Subscription;
    private refusals?: ListenerHandle;

    /**
     * Subscribes before the first load, so that a handler added while it runs still leads to a
     * reload. The count is not waited for, and a slow one does not delay the list.
     */
    async ngAfterViewInit(): Promise<void> {
        // Plug-ins of the site add theirs late.
        this.changes = CoreSettingsDelegate.getHandlersObservable().subscribe(() => void this.entries.reload());
        this.refusals = CoreEvents.on('refused_work_changed', () => void this.updateRefusedCount(), this.siteId);
        void this.updateRefusedCount();
        await this.entries.load();
        await this.entries.start(this.splitView);
    }

    /**
     * The subscriptions are optional here because they are made only after the view is built, and
     * the page may be destroyed before that.
     */
    ngOnDestroy(): void {
        this.changes?.unsubscribe();
        this.refusals?.off();
        this.entries.destroy();
    }

    protected showRefused(): Promise<void> {
        return CoreRefusedWork.open({}, this.siteId);
    }

    /**
     * Reads the whole list each time instead of adding or subtracting, so a missed or doubled
     * event can't leave the number wrong for good.
     */
    private async updateRefusedCount(): Promise<void> {
        this.refusedCount = (await CoreRefusedWork.getAll(this.siteId)).length;
    }
}
