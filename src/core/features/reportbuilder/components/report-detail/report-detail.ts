import { booleanAttribute, Component, EventEmitter, Input, Output } from '@angular/core';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CorePlainNamePipe } from '@core/pipes/plain-name';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreScreen } from '@core/services/screen';
import { REPORT_CARD_SETTINGS, REPORT_PAGE } from '@core/site-protocol/reports';
import { ignoreErrors } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';
import { CoreReportBuilder } from '../../services/reportbuilder';
import type { LoadedReport, ReportDetails, ReportRow } from '../../services/types';
import { CoreReportBuilderReportColumnComponent } from '../report-column/report-column';

/** The rows of a report: a table where there is room, else cards. */
@Component({
    selector: 'core-report-builder-report-detail',
    imports: [
        BASIC_PARTS,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CorePlainNamePipe,
        CoreReportBuilderReportColumnComponent,
    ],
    templateUrl: './report-detail.html',
    styleUrl: './report-detail.scss',
})
export class CoreReportBuilderReportDetailComponent {
    @Input() reportId = '';

    /** Whether it is a part of another page, which doesn't tell the report's name. */
    @Input({ transform: booleanAttribute }) isBlock = true;

    /** "card", "adaptative" for cards on phones, or anything else for a table. */
    @Input() layout = 'adaptative';
    @Output() readonly onReportLoaded = new EventEmitter<ReportDetails>();

    /** Each is the report with a page of its rows. */
    protected readonly pages = new CorePages<LoadedReport>(async page => {
        const report = await CoreReportBuilder.loadReport(parseInt(this.reportId, 10), page);
        const hasRows = !!report.data.rows.length;

        return { items: hasRows || !page ? [report] : [], hasMoreItems: hasRows };
    });
    protected readonly loader = new CoreLoader({
        list: this.pages,
        read: async choice => {
            const show = await this.pages.reload(choice);

            return () => {
                show();
                this.cards = readCardSettings(this.pages.items[0].details);
                this.onReportLoaded.emit(this.pages.items[0].details);
            };
        },
        forget: () => CoreReportBuilder.invalidateReport(),
        logView: () => this.logView(this.pages.items[0].details),
    });
    protected cards = readCardSettings({});

    get isCardLayout(): boolean {
        return this.layout === 'card' || (this.layout === 'adaptative' && CoreScreen.isMobile);
    }

    /** What the report reads, by the last part of its class name. */
    protected get source(): string {
        return this.pages.items[0].details.source.split('\\').at(-1)!;
    }

    protected isString(value: unknown): value is string {
        return CoreReportBuilder.isString(value);
    }

    /** Opens or closes a card. */
    protected toggle(row: ReportRow): void {
        row.isExpanded = !row.isExpanded;
    }

    private async logView({ name }: ReportDetails): Promise<void> {
        const { reportId } = this;

        await ignoreErrors(CoreReportBuilder.viewReport(reportId));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_reportbuilder_view_report',
            name,
            data: { id: reportId, category: 'reportbuilder' },
            url: `${REPORT_PAGE}?id=${reportId}`,
        });
    }
}

/** How many columns a closed card shows, and whether it names the first one too. */
function readCardSettings({ settingsdata }: Partial<ReportDetails>): { visible: number; hasFirstTitle: boolean } {
    let settings: Record<string, unknown> = {};

    try {
        settings = (JSON.parse(settingsdata || '{}') ?? {}) as Record<string, unknown>;
    } catch {
        // A report without settings that can be read has the usual ones.
    }

    return {
        hasFirstTitle: isTrueOrOne(settings[REPORT_CARD_SETTINGS.SHOW_FIRST_TITLE]),
        visible: Math.max(1, Number(settings[REPORT_CARD_SETTINGS.VISIBLE_COLUMNS]) || 1),
    };
}
