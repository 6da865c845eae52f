/*
 * Answers with a report's description, its headers and one page of its rows. The caller's right to
 * see the report is checked before any row is produced.
 */
import { canSeeReport, reports } from '../content/reports';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { describeReport, reportRecord } from '../kit/report-records';
import { int, list, record, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { reportid: int(), page: int().default(0), perpage: int().default(10) },
    answer: {
        details: reportRecord,
        data: record({
            headers: list(text()),
            rows: list({ columns: list(text().nullable()) }),
            totalrowcount: int(),
        }),
        warnings: warnings(),
    },
    run({ reportid, page, perpage }, call) {
        const report = call.site.rows(reports).get(reportid);

        if (!canSeeReport(call.user, report)) {
            throw refusal('errorreportview', 'You cannot view this report');
        }

        // Holds the full set of rows, because the total count is taken from it before the page is
        // cut out.
        const rows = report.rows(call.site);

        // With page 2 and 10 per page, the slice runs from 20 up to but not including 30. A null
        // cell stays null instead of being passed to call.html.
        return {
            details: describeReport(call, report),
            data: {
                headers: report.headers,
                rows: rows
                    .slice(page * perpage, (page + 1) * perpage)
                    .map(columns => ({ columns: columns.map(cell => (cell === null ? null : call.html(cell))) })),
                totalrowcount: rows.length,
            },
            warnings: [],
        };
    },
});
