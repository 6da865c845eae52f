/*
 * Shows the sections in a split view and leaves loading and selection to a list manager. The
 * manager is made together with the page, loads its entries once the view exists, is then started
 * with the split view, and is destroyed with the page.
 */
import { type AfterViewInit, Component, inject, type OnDestroy, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreSettingsSectionsSource, type SettingsSection } from '../../classes/settings-sections-source';

/** The sections of the app's settings, for everybody who has the app. */
@Component({
    selector: 'page-core-settings-index',
    imports: [CoreSplitViewComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './index.html',
})
export class CoreSettingsIndexPage implements AfterViewInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    /**
     * Built in a field initializer because inject works only while the page is being constructed.
     */
    protected readonly sections = new CoreListItemsManager<SettingsSection>(
        new CoreSettingsSectionsSource(),
        inject(ActivatedRoute),
    );

    /**
     * Waits for this hook because splitView is not set before the view has been built. The entries
     * are loaded first, so the manager has them when it starts.
     */
    async ngAfterViewInit(): Promise<void> {
        await this.sections.load();
        await this.sections.start(this.splitView);
    }

    ngOnDestroy(): void {
        this.sections.destroy();
    }
}
