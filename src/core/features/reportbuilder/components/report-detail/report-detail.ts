import { AsyncPipe } from '@angular/common';
import { booleanAttribute, Component, EventEmitter, Input, type OnInit, Output } from '@angular/core';
import { BehaviorSubject, map, type Observable } from 'rxjs';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CorePlainNamePipe } from '@core/pipes/plain-name';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreScreen } from '@core/services/screen';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTime } from '@core/singletons/time';
import { REPORT_CARD_SETTINGS, REPORT_PAGE } from '@core/site-protocol/reports';
import { ignoreErrors } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';
import { CoreReportBuilder, CoreReportBuilderService } from '../../services/reportbuilder';
import type { LoadedReport, ReportDetails } from '../../services/types';
import { CoreReportBuilderReportColumnComponent } from '../report-column/report-column';

export interface ReportDetailState {
    /** With all rows that are loaded. */
    report: LoadedReport | null;
    loaded: boolean;
    canLoadMoreRows: boolean;
    errorLoadingRows: boolean;

    /** Whether cards name the first column too. */
    cardviewShowFirstTitle: boolean;

    /** How many columns a closed card shows. */
    cardVisibleColumns: number;

    /** The last page of rows that was asked for. */
    page: number;
}

/** The rows of a report: a table where there is room, else cards. */
@Component({
    selector: 'core-report-builder-report-detail',
    imports: [
        AsyncPipe,
        BASIC_PARTS,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CorePlainNamePipe,
        CoreReportBuilderReportColumnComponent,
    ],
    templateUrl: './report-detail.html',
    styleUrl: './report-detail.scss',
})
export class CoreReportBuilderReportDetailComponent implements OnInit {
    @Input() reportId = '';

    /** Whether it is a part of another page, which doesn't tell the report's name. */
    @Input({ transform: booleanAttribute }) isBlock = true;

    /** "card", "adaptative" for cards on phones, or anything else for a table. */
    @Input() layout = 'adaptative';
    @Output() readonly onReportLoaded = new EventEmitter<ReportDetails>();

    readonly state$ = new BehaviorSubject<ReportDetailState>({
        report: null,
        loaded: false,
        canLoadMoreRows: true,
        errorLoadingRows: false,
        cardviewShowFirstTitle: false,
        cardVisibleColumns: 1,
        page: 0,
    });

    /** What the report reads, by the last part of its class name. */
    readonly source$: Observable<string> = this.state$.pipe(
        map(({ report }) => report?.details.source.split('\\').at(-1) ?? 'system'),
    );

    /** The last page whose rows are shown. */
    private shownPage = 0;

    /** Counts the refreshes: rows that were asked for before the last one are out of date. */
    private refreshes = 0;
    private readonly logView = CoreTime.once((details: ReportDetails) => this.performLogView(details));

    get isCardLayout(): boolean {
        return this.layout === 'card' || (this.layout === 'adaptative' && CoreScreen.isMobile);
    }

    async ngOnInit(): Promise<void> {
        await this.loadFirstPage();
        this.update({ loaded: true });
    }

    isString(value: unknown): value is string {
        return CoreReportBuilder.isString(value);
    }

    async refreshReport(refresher?: HTMLIonRefresherElement): Promise<void> {
        const refresh = ++this.refreshes;

        await ignoreErrors(CoreReportBuilder.invalidateReport());
        this.update({ page: 0, canLoadMoreRows: false });
        const isLoaded = await this.loadFirstPage();
        void refresher?.complete();

        if (refresh === this.refreshes) {
            this.update({ canLoadMoreRows: true, ...(!isLoaded && { page: this.shownPage }) });
        }
    }

    /** @param complete Called once, whatever comes. */
    async fetchMoreInfo(complete: () => void): Promise<void> {
        const { canLoadMoreRows, page: lastPage } = this.state$.value;
        if (!canLoadMoreRows) {
            complete();

            return;
        }

        const refresh = this.refreshes;
        const page = lastPage + 1;
        this.update({ page });

        try {
            const more = await this.readPage(page);
            if (refresh !== this.refreshes) {
                return;
            }

            const { report } = this.state$.value;
            if (!report || !more?.data.rows.length) {
                this.update({ canLoadMoreRows: false });

                return;
            }

            this.shownPage = page;
            this.update({
                report: { ...report, data: { ...report.data, rows: [...report.data.rows, ...more.data.rows] } },
            });
        } catch (error) {
            if (refresh === this.refreshes) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.reportbuilder.errorloadmore', true);
                this.update({ canLoadMoreRows: false });
                this.update({ errorLoadingRows: true });
            }
        } finally {
            complete();
        }
    }

    /** Opens or closes a card. */
    toggleRow(rowIndex: number): void {
        const row = this.state$.value.report?.data.rows[rowIndex];

        if (row) {
            row.isExpanded = !row.isExpanded;
            this.update({});
        }
    }

    private async loadFirstPage(): Promise<boolean> {
        const refresh = this.refreshes;

        try {
            const report = await this.readPage(0);
            if (!report || refresh !== this.refreshes) {
                return false;
            }

            this.shownPage = 0;
            this.update({ report, errorLoadingRows: false, ...readCardSettings(report.details) });
            this.onReportLoaded.emit(report.details);
            this.logView(report.details);

            return true;
        } catch (error) {
            // What is shown stays, and whoever refreshes sees that it does.
            if (!this.state$.value.report) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.errorloadingcontent', true);
            }

            return false;
        }
    }

    private readPage(page: number): Promise<LoadedReport | undefined> {
        return CoreReportBuilder.loadReport(
            parseInt(this.reportId, 10),
            page,
            CoreReportBuilderService.REPORT_ROWS_LIMIT,
        );
    }

    private update(changes: Partial<ReportDetailState>): void {
        this.state$.next({ ...this.state$.value, ...changes });
    }

    private async performLogView({ name }: ReportDetails): Promise<void> {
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

function readCardSettings({
    settingsdata,
}: ReportDetails): Pick<ReportDetailState, 'cardviewShowFirstTitle' | 'cardVisibleColumns'> {
    let settings: Record<string, unknown> = {};

    try {
        settings = (JSON.parse(settingsdata || '{}') ?? {}) as Record<string, unknown>;
    } catch {
        // A report without settings that can be read has the usual ones.
    }

    return {
        cardviewShowFirstTitle: isTrueOrOne(settings[REPORT_CARD_SETTINGS.SHOW_FIRST_TITLE]),
        cardVisibleColumns: Math.max(1, Number(settings[REPORT_CARD_SETTINGS.VISIBLE_COLUMNS]) || 1),
    };
}
