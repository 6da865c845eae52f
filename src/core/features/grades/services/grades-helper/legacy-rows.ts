/*
 * Turns a row of the site's grades table into a flat record of strings, one property for each
 * filled column, and can pick the row to format by its grade item's id.
 */
import { CoreTextUtils } from '@core/services/utils/text';
import type { LegacyGradesRow, SiteGradesTable, SiteGradesTableRow } from '../types';
import { findActivityLink, getItemId } from './cells';
import { formatGradeRowForTable } from './table';

export async function formatGradeRow(siteRow: SiteGradesTableRow): Promise<LegacyGradesRow> {
    const row: LegacyGradesRow = { rowclass: '' };

    for (const [column, cell] of Object.entries(siteRow)) {
        if (!cell.content) {
            continue;
        }

        let content = String(cell.content);

        if (column === 'itemname') {
            const link = findActivityLink(cell);

            // Only itemtype is taken from this result. The false affects nothing but the rowspan,
            // which goes unused here.
            row.itemtype = (await formatGradeRowForTable(siteRow, false)).itemtype;
            row.icon = /<img[^>]*\bsrc="([^"]*)"/i.exec(content)?.[1] ?? link?.modname;
            row.link = link?.url;
            row.rowclass += ['hidden', 'dimmed_text']
                .filter(name => cell.class?.includes(name))
                .map(name => ` ${name}`)
                .join('');
            // Closing spans become line breaks before the tags go, so that the texts of
            // neighbouring spans don't run together.
            content = CoreTextUtils.cleanTags(content.replace(/<\/span>/gi, '\n'));
        } else {
            content = CoreTextUtils.replaceNewLines(content, '<br>');
        }

        // A lone "&nbsp;" leaves the column present but empty, unlike a cell without content,
        // which was skipped above.
        row[column as keyof Omit<LegacyGradesRow, 'rowclass'>] = content === '&nbsp;' ? '' : content.trim();
    }

    return row;
}

export async function getGradesTableRow(
    { tabledata }: SiteGradesTable,
    gradeId: number,
): Promise<LegacyGradesRow | undefined> {
    const row = tabledata?.find(({ itemname }) => getItemId(itemname) === Number(gradeId));

    return row && formatGradeRow(row);
}
