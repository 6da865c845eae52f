import { putIntoLanguages } from '@core/classes/outbox/languages';
import { isSameContent } from '@core/classes/outbox/same-text';
import { CoreTextUtils } from '@core/services/utils/text';
import { DATA_SUBFIELDS } from '@core/site-protocol/data';
import { getForm, getFormValues } from './contents';
import type { DatabaseEntry, DatabaseEntryFieldValue, DatabaseField } from './types';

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
