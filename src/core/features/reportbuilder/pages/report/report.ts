/*
 * Takes the report's id from the route and opens a side panel with the report's details on
 * request. The class loads nothing itself: the detail component that it imports reads the report
 * by its id and emits the details once they are there.
 */
import { Component, type OnInit } from '@angular/core';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreReportBuilderReportDetailComponent } from '../../components/report-detail/report-detail';
import { CoreReportBuilderReportSummaryComponent } from '../../components/report-summary/report-summary';
import type { ReportDetails } from '../../services/types';

/** The page of a report. */
@Component({
    selector: 'core-report-builder-report',
    imports: [CoreFormatTextDirective, CoreReportBuilderReportDetailComponent, PAGE_PARTS],
    templateUrl: './report.html',
})
export class CoreReportBuilderReportPage implements OnInit {
    reportId = '';
    /**
     * Undefined at first, as the route gives only the id.
     */
    reportDetail?: ReportDetails;

    ngOnInit(): void {
        try {
            this.reportId = CoreNavigator.getRequiredRouteParam('id');
        } catch (error) {
            // Without an id there is nothing to show, so the page is left again. Neither call is
            // awaited: going back doesn't wait for the message to be closed.
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();
        }
    }

    async openInfo(): Promise<void> {
        await CoreDomUtils.openSideModal({
            component: CoreReportBuilderReportSummaryComponent,
            componentProps: { reportDetail: this.reportDetail },
        });
    }
}
