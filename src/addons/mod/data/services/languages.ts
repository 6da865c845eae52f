import { hasSameWords, isSameContent } from '@core/classes/outbox/same-text';
import { CoreLang } from '@core/services/lang';
import { CoreTextUtils } from '@core/services/utils/text';
import { DATA_SUBFIELDS } from '@core/site-protocol/data';
import { getForm, getFormValues } from './contents';
import type { DatabaseEntry, DatabaseEntryFieldValue, DatabaseField } from './types';

/** Letters around a change that tell where it belongs. */
const CONTEXT = 40;

/**
 * Puts what was written in a form that had texts in the user's language only into the site's texts, which keep their other
 * languages.
 *
 * @param shown The site's entry in the user's language.
 * @param written The same in all languages.
 * @returns Nothing when it isn't clear where a change belongs.
 */
export async function keepLanguages(
    values: DatabaseEntryFieldValue[],
    fields: DatabaseField[],
    shown: DatabaseEntry,
    written: DatabaseEntry,
): Promise<DatabaseEntryFieldValue[] | undefined> {
    const versions = await Promise.all(
        [shown, written].map(({ contents }) => getFormValues(getForm(fields, contents), fields, async () => 0)),
    );
    const kept = await Promise.all(
        values.map(async item => {
            const { fieldid, subfield, value } = item;
            const [one, all] = versions.map(
                version => version.find(other => other.fieldid === fieldid && other.subfield === subfield)?.value ?? '',
            );

            if (subfield === DATA_SUBFIELDS.FILE || one === all) {
                return item;
            }
            if (isSameContent(value, one)) {
                return { ...item, value: all };
            }
            if (!isFreeText(item, fields)) {
                return item;
            }

            const [allText, oneText, ownText] = [all, one, value].map(json => CoreTextUtils.parseJSON(json, ''));
            const text = await putIntoLanguages(allText, oneText, ownText);

            return text === undefined ? undefined : { ...item, value: JSON.stringify(text) };
        }),
    );

    return kept.every(item => item !== undefined) ? kept : undefined;
}

/** Others are chosen from a list, and have all their languages there. */
function isFreeText({ fieldid, subfield }: DatabaseEntryFieldValue, fields: DatabaseField[]): boolean {
    const type = fields.find(({ id }) => id === fieldid)?.type ?? '';

    return subfield
        ? [DATA_SUBFIELDS.ALT_TEXT, DATA_SUBFIELDS.LINK_TEXT].some(name => name === subfield)
        : ['text', 'textarea'].includes(type);
}

async function putIntoLanguages(all: string, one: string, own: string): Promise<string | undefined> {
    const shortest = Math.min(one.length, own.length);
    let start = 0;
    let end = 0;
    while (start < shortest && one[start] === own[start]) {
        start++;
    }
    while (end < shortest - start && one.at(-1 - end) === own.at(-1 - end)) {
        end++;
    }

    // What was replaced, with as much around it as stands together in all languages.
    let [from, to] = [start, one.length - end];
    while (from > Math.max(0, start - CONTEXT) && all.includes(one.slice(from - 1, to))) {
        from--;
    }
    while (to < Math.min(one.length, one.length - end + CONTEXT) && all.includes(one.slice(from, to + 1))) {
        to++;
    }

    const old = one.slice(from, to);
    const change = own.slice(from, own.length - (one.length - to));
    for (let at = old ? all.indexOf(old) : -1; at >= 0; at = all.indexOf(old, at + 1)) {
        const text = all.slice(0, at) + change + all.slice(at + old.length);
        // Another language may have the same words.
        if (hasSameWords(await CoreLang.filterMultilang(text), own)) {
            return text;
        }
    }

    return undefined;
}
