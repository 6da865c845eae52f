import { getPlainName } from '@core/services/utils/text/plain-name';
import { GRADE_ITEM_NAME_CLASS } from '@core/site-protocol/grades';
import type { SiteGradesCell } from '../types';

/** An address of an activity, in a cell's markup. */
const ACTIVITY_LINK = /\bhref=(["'])([^"'?#]*\/mod\/([^/"'?#]+)\/[^/"'?#]+\.php)\?([^"'#]*)/i;

/** A name that is a plain text: most are, and a table has thousands. */
const PLAIN_NAME = new RegExp(
    `<(\\w+)[^>]*\\bclass="(?:[^"]*\\s)?${GRADE_ITEM_NAME_CLASS}(?:\\s[^"]*)?"[^>]*>([^<&{]*)</\\1>`,
);

/** A text in several languages, such as a step of a scale. */
const MULTILANG = /<span\b[^>]*\bmultilang\b|\{\s*mlang\b/i;

/** Ranges and the like are the same in row after row. */
let lastText = { content: '', text: '' };

/** Nothing in it is loaded or run. There is one for thousands of cells. */
const template = document.createElement('template');

export interface ActivityLink {
    url: string;

    /** Such as "quiz". */
    modname: string;

    /** Course module id. */
    moduleId: number;
}

export function hasActivityLink(cell: SiteGradesCell): boolean {
    return ACTIVITY_LINK.test(String(cell.content ?? ''));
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

export function readText(cell: SiteGradesCell): string | Promise<string> {
    const content = String(cell.content ?? '');

    if (!/[<&{]/.test(content)) {
        return content.trim();
    }

    if (MULTILANG.test(content)) {
        return getPlainName(content).then(text => text.trim());
    }

    if (content !== lastText.content) {
        template.innerHTML = content.replace(/<br\s*\/?>/gi, ' ');
        lastText = { content, text: getText(template.content) };
    }

    return lastText.text;
}

/** The name of an item in the user's language, without the kind of activity and other things beside it. */
export function readItemName(cell: SiteGradesCell): string | Promise<string> {
    const content = String(cell.content ?? '');
    const plainName = PLAIN_NAME.exec(content)?.[2];
    if (plainName !== undefined) {
        return plainName.replace(/\s+/g, ' ').trim();
    }

    template.innerHTML = content;
    const element = template.content.querySelector(`.${GRADE_ITEM_NAME_CLASS}`);
    const html = (element ?? template).innerHTML;

    return /[<{]/.test(html) ? getPlainName(html).then(name => name.trim()) : getText(element ?? template.content);
}

/** Markup, or nothing when the site fills an empty cell with a blank. */
export function readMarkup(cell: SiteGradesCell): string {
    const content = String(cell.content ?? '');

    if (!/^[\s&]|[\s;]$/.test(content)) {
        return content;
    }

    return content.replace(/^(\s|&nbsp;)+|(\s|&nbsp;)+$/g, '').trim();
}

function getText(node: Node): string {
    return (node.textContent ?? '').replace(/\s+/g, ' ').trim();
}
