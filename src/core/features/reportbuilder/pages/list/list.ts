import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { CoreReportBuilderReportsSource } from '../../classes/reports-source';
import { CoreReportBuilder } from '../../services/reportbuilder';
import type { ReportListEntry } from '../../services/types';

/** The reports that the site has for the user. */
@Component({
    selector: 'core-report-builder-list',
    imports: [
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
        CoreTimeAgoPipe,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './list.html',
})
export class CoreReportBuilderListPage implements OnInit, OnDestroy {
    readonly reports = new CoreListItemsManager<ReportListEntry, CoreReportBuilderReportsSource>(
        CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(CoreReportBuilderReportsSource, []),
        CoreReportBuilderListPage,
    );
    loaded = false;
    loadMoreError = false;

    async ngOnInit(): Promise<void> {
        await this.load(() => this.reports.reload());
        this.loaded = true;
        await this.reports.start();
    }

    ngOnDestroy(): void {
        this.reports.destroy();
    }

    async refreshReports(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(CoreReportBuilder.invalidateReportsList());
        await this.load(() => this.reports.reload());
        void refresher?.complete();
    }

    async loadMore(complete: () => void): Promise<void> {
        await this.load(() => this.reports.load());
        complete();
    }

    private async load(run: () => Promise<void>): Promise<void> {
        try {
            await run();
            this.loadMoreError = false;
        } catch (error) {
            this.loadMoreError = true;
            void CoreDomUtils.showErrorModalDefault(error, 'core.reportbuilder.errorloadmore', true);
        }
    }
}
