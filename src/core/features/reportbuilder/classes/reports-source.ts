/*
 * Supplies a list of reports with its pages, its order and the path of each entry. A page counts
 * as having a successor as long as it holds any report, so the end is known only once an empty
 * page has come.
 */
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { CoreReportBuilder, CoreReportBuilderService } from '../services/reportbuilder';
import type { ReportListEntry } from '../services/types';

/** The reports that the site has for the user, the newest first. */
export class CoreReportBuilderReportsSource extends CoreRoutedItemsManagerSource<ReportListEntry> {
    override getPageLength(): number {
        return CoreReportBuilderService.REPORTS_LIST_LIMIT;
    }

    override getItemPath({ id }: ReportListEntry): string {
        return String(id);
    }

    override setItems(reports: ReportListEntry[], hasMoreItems?: boolean): void {
        // Sorts a copy, because `sort` works in place and would reorder the caller's array. The
        // whole list is sorted, not just the page added last.
        super.setItems(
            [...reports].sort((a, b) => b.timemodified - a.timemodified),
            hasMoreItems,
        );
    }

    protected override async loadPageItems(page: number): Promise<LoadedItemsPage<ReportListEntry>> {
        const reports = await CoreReportBuilder.getReports(page, this.getPageLength());

        return { items: reports, hasMoreItems: reports.length > 0 };
    }
}
