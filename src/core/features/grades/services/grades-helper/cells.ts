import { getPlainName } from '@core/services/utils/text/plain-name';
import { GRADE_ITEM_NAME_CLASS } from '@core/site-protocol/grades';
import type { SiteGradesCell } from '../types';

/** An address of an activity, in a cell's markup. */
const ACTIVITY_LINK = /\bhref=(["'])([^"'?#]*\/mod\/([^/"'?#]+)\/[^/"'?#]+\.php)\?([^"'#]*)/i;

/** Nothing in it is loaded or run. There is one for thousands of cells. */
const template = document.createElement('template');

export interface ActivityLink {
    url: string;

    /** Such as "quiz". */
    modname: string;

    /** Course module id. */
    moduleId: number;
}

/** The first link to an activity, if there is one. */
export function findActivityLink(cell?: SiteGradesCell): ActivityLink | undefined {
    const match = ACTIVITY_LINK.exec(String(cell?.content ?? ''));

    if (!match) {
        return undefined;
    }

    const [, , page, modname, escapedQuery] = match;
    const query = escapedQuery.replaceAll('&amp;', '&');

    return {
        url: `${page}?${query}`,
        modname,
        moduleId: parseInt(new URLSearchParams(query).get('id') ?? '', 10),
    };
}

/** A grade item's id, which its cell has between two others. */
export function getItemId(cell?: SiteGradesCell): number | undefined {
    const id = cell?.id?.startsWith('row') ? parseInt(cell.id.split('_')[1], 10) : NaN;

    return isNaN(id) ? undefined : id;
}

export function readText(cell: SiteGradesCell): string {
    const content = String(cell.content ?? '');

    if (!/[<&]/.test(content)) {
        return content.trim();
    }

    template.innerHTML = content.replace(/<br\s*\/?>/gi, ' ');

    return getText(template.content);
}

/** The name of an item in the user's language, without the kind of activity and other things beside it. */
export async function readItemName(cell: SiteGradesCell): Promise<string> {
    template.innerHTML = String(cell.content ?? '');

    const element = template.content.querySelector(`.${GRADE_ITEM_NAME_CLASS}`);
    const html = (element ?? template).innerHTML;

    // Nearly all names are plain texts, and a table has thousands.
    return /[<{]/.test(html) ? (await getPlainName(html)).trim() : getText(element ?? template.content);
}

/** Markup, or nothing when the site fills an empty cell with a blank. */
export function readMarkup(cell: SiteGradesCell): string {
    return String(cell.content ?? '')
        .replace(/^(\s|&nbsp;)+|(\s|&nbsp;)+$/g, '')
        .trim();
}

function getText(node: Node): string {
    return (node.textContent ?? '').replace(/\s+/g, ' ').trim();
}
