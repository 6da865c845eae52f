import { CoreSites } from '@core/services/sites';
import { GRADE_COLUMNS } from '@core/site-protocol/grades';
import type {
    GradesColumn,
    GradesColumnName,
    GradesRow,
    GradesTableView,
    SiteGradesTable,
    SiteGradesTableRow,
} from '../types';
import { findActivityLink, getItemId, hasActivityLink, readItemName, readMarkup, readText } from './cells';

const COLUMN_NAMES = GRADE_COLUMNS.map((name): GradesColumnName => (name === 'itemname' ? 'gradeitem' : name));

/** One of them stands beside the names where there is room for no more. */
const PHONE_COLUMNS = ['grade', 'percentage', 'lettergrade'] as const;
const NO_BORDER_CLASS = 'ion-no-border';

/** Sites before 4.1 put the cell that spans a category into the row of the category's name, not into one of its own. */
export function usesLegacyLayout(): boolean {
    return !CoreSites.getCurrentSite()?.isVersionGreaterEqualThan('4.1');
}

export async function formatGradesTable({ maxdepth, tabledata = [] }: SiteGradesTable): Promise<GradesTableView> {
    const rows = await formatGradesTableRows(tabledata);
    const items = rows.filter(({ itemtype }) => itemtype !== 'leader');
    // Its columns are those of the whole table. The name of a category has nothing beside it.
    const representative =
        items.find(({ grade, percentage }) => grade !== undefined || percentage !== undefined) ??
        items.find(({ expandable }) => expandable) ??
        items.at(0);
    const phoneColumn = PHONE_COLUMNS.find(name => representative?.[name] !== undefined);

    return {
        columns: COLUMN_NAMES.filter(name => representative?.[name] !== undefined).map((name): GradesColumn => ({
            name,
            colspan: name === 'gradeitem' ? maxdepth : 1,
            hiddenPhone: name !== 'gradeitem' && name !== phoneColumn,
        })),
        rows,
    };
}

export async function formatGradesTableRows(siteRows: SiteGradesTableRow[]): Promise<GradesRow[]> {
    const isLegacy = usesLegacyLayout();
    const late: Promise<void>[] = [];
    const rows = siteRows.map(row => formatRow(row, isLegacy, late));

    await Promise.all(late);

    if (!isLegacy) {
        rows.slice(0, -1).forEach((row, index) => {
            const previous = rows[index - 1];

            if (row.itemtype === 'leader' && previous) {
                row.colspan = previous.colspan;
                previous.rowclass = `${previous.rowclass} ${NO_BORDER_CLASS}`.trim();
            }
        });
    }

    return rows;
}

export async function formatGradeRowForTable(siteRow: SiteGradesTableRow, isLegacy: boolean): Promise<GradesRow> {
    const late: Promise<void>[] = [];
    const row = formatRow(siteRow, isLegacy, late);

    await Promise.all(late);

    return row;
}

/** @param late Gets what has to be waited for: some names, and no others, since a promise for each row takes its time. */
function formatRow(siteRow: SiteGradesTableRow, isLegacy: boolean, late: Promise<void>[]): GradesRow {
    const { itemname, leader, feedback, ...others } = siteRow;
    const row: GradesRow = { rowclass: '' };
    const fill = (text: string | Promise<string>, set: (text: string) => void): void => {
        if (typeof text === 'string') {
            set(text);
        } else {
            late.push(text.then(set));
        }
    };

    if (leader && !itemname) {
        Object.assign(row, { itemtype: 'leader', rowspan: leader.rowspan, colspan: leader.colspan });
        setRowStyleClasses(row, leader.class ?? '');

        return row;
    }

    for (const [name, cell] of Object.entries(others)) {
        if (cell.content !== undefined && cell.content !== null) {
            const column = name as keyof typeof others;

            // The column is there, whenever its text comes.
            row[column] = '';
            fill(readText(cell), text => (row[column] = text));
        }
    }
    if (feedback?.content !== undefined && feedback.content !== null) {
        row.feedback = readMarkup(feedback);
    }

    if (itemname) {
        // The name of a category has nothing beside it.
        const isItem = COLUMN_NAMES.some(name => name !== 'gradeitem' && row[name] !== undefined);

        fill(readItemName(itemname), name => (row.gradeitem = row.ariaLabel = name));
        Object.assign(row, {
            id: getItemId(itemname),
            moduleId: findActivityLink(itemname)?.moduleId || undefined,
            colspan: itemname.colspan,
            rowspan: isLegacy && !isItem ? leader?.rowspan : undefined,
            expandable: isItem,
            itemtype: hasActivityLink(itemname)
                ? 'activity'
                : !isItem
                  ? 'category'
                  : isTotal(itemname.class)
                    ? 'total'
                    : 'manual',
        } satisfies Partial<GradesRow>);
        setRowStyleClasses(row, itemname.class ?? '');
    }

    return row;
}

export function setRowStyleClasses(row: GradesRow, siteClasses: string): void {
    const level = Number(/(?:^|\s)level(\d+)(?:\s|$)/.exec(siteClasses)?.[1] ?? 0);
    const isBold = /(?:^|\s)category(?:\s|$)/.test(siteClasses) || isTotal(siteClasses);

    row.rowclass = `${row.rowclass} ${level % 2 ? 'odd' : 'even'}${isBold ? ' core-bold' : ''}`.trim();
}

/** Whether the row sums up a category, above its items or below. */
function isTotal(siteClasses = ''): boolean {
    return /(?:^|\s)bagg[bt](?:\s|$)/.test(siteClasses);
}
