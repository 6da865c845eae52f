/*
 * Looks up the report by its id and answers with success; nothing about the view is stored here.
 */
import { reports } from '../content/reports';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { reportid: int() },
    answer: { status: bool(), warnings: warnings() },
    run({ reportid }, { site }) {
        site.rows(reports).get(reportid);

        return { status: true, warnings: [] };
    },
});
