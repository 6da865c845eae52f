/*
 * Turns the values of an entry into HTML, with a heading for each field that has text, in the
 * order of `getFields`. Without values it asks for no fields and returns an empty text.
 */
import { CoreTextUtils } from '@core/services/utils/text';
import { DATA_SUBFIELDS } from '@core/site-protocol/data';
import { AddonModData } from './data';
import type { DatabaseEntryFieldValue } from './types';

/** The words of an entry, for people to read and copy when the site refuses it. */
export async function describeValues(
    dataId: number,
    values: DatabaseEntryFieldValue[],
    siteId: string,
): Promise<string> {
    const fields = values.length ? await AddonModData.getFields(dataId, { siteId }) : [];
    const hidden: string[] = [DATA_SUBFIELDS.FILE, DATA_SUBFIELDS.FORMAT];

    return fields
        .map(({ id, name, type }) => {
            // Values are read as JSON, with the raw value as the fallback. A list is joined with
            // commas.
            const texts = values
                .filter(({ fieldid, subfield, value }) => fieldid === id && value && !hidden.includes(subfield))
                .map(({ value }) => CoreTextUtils.parseJSON<unknown>(value, value))
                .map(value => (Array.isArray(value) ? value.join(', ') : String(value)));
            // Date parts 5, 3 and 2024 become `5. 3. 2024`.
            const text = texts.join(type === 'date' ? '. ' : ' ');

            return text && `<h4>${name}</h4>${type === 'textarea' ? text : `<p>${CoreTextUtils.escapeHTML(text)}</p>`}`;
        })
        .join('');
}
