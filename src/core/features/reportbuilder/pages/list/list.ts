/*
 * Shows the user's reports in a list that grows page by page. The source fetches and sorts the
 * reports, the manager holds them for the page, and the loader drives the loading and drops the
 * service's stored list when fresh data is wanted. The manager is created with the page and has to
 * be destroyed with it.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { CoreReportBuilderReportsSource } from '../../classes/reports-source';
import { CoreReportBuilder } from '../../services/reportbuilder';
import type { ReportListEntry } from '../../services/types';

/** The reports that the site has for the user. */
@Component({
    selector: 'core-report-builder-list',
    imports: [CoreFormatTextDirective, CoreLoadedComponent, CoreTimeAgoPipe, LIST_PARTS, PAGE_PARTS],
    templateUrl: './list.html',
})
export class CoreReportBuilderListPage implements OnInit, OnDestroy {
    /**
     * The empty array means that the source takes no arguments: the list doesn't depend on
     * anything in the route.
     */
    readonly reports = new CoreListItemsManager<ReportListEntry, CoreReportBuilderReportsSource>(
        CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(CoreReportBuilderReportsSource, []),
        CoreReportBuilderListPage,
    );
    protected readonly loader = new CoreLoader({
        list: this.reports,
        // Concerns the list only; a single report is invalidated by its own component.
        forget: () => CoreReportBuilder.invalidateReportsList(),
        errorText: 'core.reportbuilder.errorloadmore',
    });

    async ngOnInit(): Promise<void> {
        await this.loader.begin();
        // Comes after the loader's beginning, so that the manager starts with the outcome of the
        // first load.
        await this.reports.start();
    }

    ngOnDestroy(): void {
        this.reports.destroy();
    }
}
