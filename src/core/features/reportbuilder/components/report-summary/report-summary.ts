/*
 * Shows the details of a report that its opener hands over, and closes the modal it stands in. It
 * loads nothing itself.
 */
import { Component, Input } from '@angular/core';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { ModalController } from '@core/singletons/ionic';
import type { ReportDetails } from '../../services/types';

/** A panel that tells what a report reads, and who has made it. */
@Component({
    selector: 'core-report-builder-report-summary',
    imports: [CoreFormatDatePipe, CoreFormatTextDirective, LIST_PARTS, PAGE_PARTS],
    templateUrl: './report-summary.html',
})
export class CoreReportBuilderReportSummaryComponent {
    /**
     * Angular checks `required` in templates only, not for properties handed to a modal.
     */
    @Input({ required: true }) reportDetail!: ReportDetails;

    async closeModal(): Promise<void> {
        // Passes no data, so the opener gets no result.
        await ModalController.dismiss();
    }
}
