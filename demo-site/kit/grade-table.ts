/*
 * Turns the flat list of gradebook entries into table rows. An item or a total becomes one row
 * with its name and the value columns; a category becomes a name across the full width and a
 * leader cell that spans the rows below it. This relies on the order of the list, where a
 * category's entries follow it directly and its length counts them, nested ones included.
 */
import { GRADE_ITEM_NAME_CLASS } from '../../src/core/site-protocol/grades';
import { findModule } from './activities';
import type { Call } from './call';
import { formatFeedback, formatGrade, getLetter } from './grade-report';
import type { Entry } from './gradebook';

/** Beside the names. */
const COLUMNS = ['weight', 'grade', 'range', 'percentage', 'lettergrade', 'feedback', 'contributiontocoursetotal'];

interface Cell {
    class?: string;
    colspan?: number;
    rowspan?: number;
    content?: string;
    id?: string;
}

type Row = Record<string, Cell>;

/**
 * The gradebook as the page of the site lays it out. At the left of what is in a category stands an empty cell, the "leader".
 * Newer sites give it a row of its own, older ones the row of the category's name.
 */
export function describeTable(
    call: Call,
    courseId: number,
    userId: number,
    entries: Entry[],
): { maxdepth: number; tabledata: Row[] } {
    // Needs at least one entry, since the maximum of nothing is -Infinity. readGradebook returns
    // at least the course and its total.
    const maxdepth = Math.max(...entries.map(({ level }) => level));
    const isOld = Number(call.site.settings.version.slice(0, 4)) < 2022;

    return {
        maxdepth,
        tabledata: entries.flatMap((entry, index): Row[] => {
            const { id, kind, level, length } = entry;
            const parity = level % 2 ? 'odd' : 'even';
            // Each level down has one more leader at its left, so the name gives up one column:
            // with a maxdepth of 3, level 1 spans 3 columns and level 3 spans 1.
            const colspan = maxdepth - level + 1;
            const itemname = {
                id: `row_${id}_${userId}`,
                class: `level${level} level${parity} ${kind === 'total' ? 'baggb' : kind} column-itemname`,
                content: describeName(call, entry),
            };

            if (kind !== 'category') {
                return [{ itemname: { ...itemname, colspan }, ...describeCells(call, courseId, entry) }];
            }

            const inside = entries.slice(index + 1, index + 1 + length);
            // On newer sites each nested category adds a row for its own leader, which length
            // doesn't count.
            const leadersInside = isOld ? 0 : inside.filter(({ kind }) => kind === 'category').length;
            // Take a category holding a nested category with one item. Below its name stand the
            // nested name, the item and two totals, so length is 4. Newer sites need 1 + 4 + 1 = 6
            // rows, older ones 5.
            const leader = {
                class: `level${level} level${parity} column-leader`,
                rowspan: 1 + length + leadersInside,
            };
            const width = colspan + COLUMNS.length;

            // On older sites the leader shares the row and takes one column, so the name gets one
            // less. With a maxdepth of 3 the course's row is 1 + 9 columns wide there, and 10 on
            // newer sites.
            return isOld
                ? [{ leader, itemname: { ...itemname, colspan: width - 1 } }]
                : [{ itemname: { ...itemname, colspan: width } }, { leader }];
        }),
    };
}

function describeName(call: Call, { name, kind, item }: Entry): string {
    const text = call.html(name);
    // Categories, totals and items without an activity have no cmid and end up as plain text
    // without a link.
    const module = item?.cmid ? findModule(call.site, item.cmid) : undefined;

    if (!module) {
        return `<span class="${GRADE_ITEM_NAME_CLASS}">${text}</span>${kind === 'total' ? '<p>Weighted mean of grades.</p>' : ''}`;
    }

    const { type, id } = module;
    const url = `${call.site.url}/mod/${type.name}/grade.php?id=${id}&amp;itemnumber=0`;

    return `<span class="dimmed_text">${type.name}</span> <a class="${GRADE_ITEM_NAME_CLASS}" href="${url}">${text}</a>`;
}

function describeCells(call: Call, courseId: number, entry: Entry): Row {
    const { kind, level, item, max, weight, result } = entry;
    // Undefined, not 0, while there is no grade: a real 0 has to show as "0.00 %" and a missing
    // grade as "-".
    const percentage = result.grade === null ? undefined : (result.grade / max) * 100;
    const isCounted = percentage !== undefined && !item?.excluded && !item?.hidden;
    // readGradebook puts a total one level below its category, so the course's own total stands at
    // level 2.
    const isCourseTotal = kind === 'total' && level === 2;
    // With a weight of 0.25 and a percentage of 80 the contribution reads "20.00 %". Hidden,
    // excluded and ungraded entries show "-" there, as does the course total.
    const texts: Record<string, string> = {
        weight: isCourseTotal || item?.excluded ? '-' : `${(weight * 100).toFixed(2)} %`,
        grade: formatGrade(entry),
        range: item?.scale ? `${item.scale[0]}&ndash;${item.scale.at(-1)}` : `0&ndash;${max}`,
        percentage: percentage === undefined ? '-' : `${percentage.toFixed(2)} %`,
        lettergrade: percentage === undefined ? '-' : getLetter(percentage),
        feedback: formatFeedback(call, courseId, entry) || '&nbsp;',
        contributiontocoursetotal: isCounted && !isCourseTotal ? `${(weight * percentage).toFixed(2)} %` : '-',
    };
    const classes = `level${level} ${item?.hidden ? 'dimmed_text hidden ' : ''}${item?.excluded ? 'excluded ' : ''}`;

    // COLUMNS sets the order of the cells. A name added there needs a text above as well; the
    // loose Record type wouldn't report a missing one.
    return Object.fromEntries(COLUMNS.map(name => [name, { class: `${classes}column-${name}`, content: texts[name] }]));
}
