import { Injectable } from '@angular/core';
import { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { areReportsEnabled } from '../enabled';
import type { LoadedReport, ReportListEntry } from './types';

const CACHE_KEY = 'zqaReportBuilder:';

/** Reads the reports that people of the site have put together. */
@Injectable({ providedIn: 'root' })
export class CoreReportBuilderService {
    /** Most reports on a page of the list. */
    static readonly REPORTS_LIST_LIMIT = 20;

    /** Most rows on a page of a report. */
    static readonly REPORT_ROWS_LIMIT = 20;

    async isEnabled(siteId?: string): Promise<boolean> {
        return areReportsEnabled(await CoreSites.getSite(siteId));
    }

    /** @param page Begins at 0. Past the end there are none. */
    async getReports(page = 0, perPage = CoreReportBuilderService.REPORTS_LIST_LIMIT): Promise<ReportListEntry[]> {
        const { reports } = await CoreSites.getRequiredCurrentSite().read<{ reports: ReportListEntry[] }>(
            'core_reportbuilder_list_reports',
            { page, perpage: perPage },
            { cacheKey: `${CACHE_KEY}reports`, updateFrequency: CoreSite.FREQUENCY_RARELY },
        );

        return reports;
    }

    /** A report with a page of its rows. */
    async loadReport(
        reportId: number,
        page = 0,
        perPage = CoreReportBuilderService.REPORT_ROWS_LIMIT,
    ): Promise<LoadedReport> {
        return CoreSites.getRequiredCurrentSite().read<LoadedReport>(
            'core_reportbuilder_retrieve_report',
            { reportid: reportId, page, perpage: perPage },
            { cacheKey: `${CACHE_KEY}report`, updateFrequency: CoreSite.FREQUENCY_RARELY },
        );
    }

    /** Tells the site that the user has seen a report. */
    async viewReport(reportId: string): Promise<void> {
        await CoreSites.getRequiredCurrentSite().write('core_reportbuilder_view_report', {
            reportid: Number(reportId),
        });
    }

    async invalidateReportsList(): Promise<void> {
        await CoreSites.getRequiredCurrentSite().invalidateWsCacheForKey(`${CACHE_KEY}reports`);
    }

    /** Has all reports read anew. */
    async invalidateReport(): Promise<void> {
        await CoreSites.getRequiredCurrentSite().invalidateWsCacheForKey(`${CACHE_KEY}report`);
    }

    isString(value: unknown): value is string {
        return typeof value === 'string';
    }
}

export const CoreReportBuilder = makeSingleton(CoreReportBuilderService);
