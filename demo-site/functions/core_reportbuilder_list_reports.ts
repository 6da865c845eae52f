/*
 * Lists the reports that the caller may see, one page at a time. Filtering comes before slicing,
 * so hidden reports take up no room: page 1 with 10 per page gives visible reports 11 to 20.
 */
import { canSeeReport, reports } from '../content/reports';
import { defineFunction } from '../kit/function';
import { describeReport, reportRecord } from '../kit/report-records';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { page: int().default(0), perpage: int().default(10) },
    answer: { reports: list(reportRecord), warnings: warnings() },
    run: ({ page, perpage }, call) => ({
        reports: call.site
            .rows(reports)
            .all.filter(report => canSeeReport(call.user, report))
            .slice(page * perpage, (page + 1) * perpage)
            .map(report => describeReport(call, report)),
        warnings: [],
    }),
});
