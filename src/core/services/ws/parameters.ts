import { CoreTextUtils } from '@core/services/utils/text';

/** Site settings that travel with a call and are written "true" or "false", unlike all other booleans. */
const SETTING_FLAGS = ['orvelawssettingfilter', 'orvelawssettingfileurl'];

/** Parameters in the form that travels: texts, and lists and records of texts. */
export type WSParameters = { [name: string]: WSParameter };
export type WSParameter = string | WSParameter[] | WSParameters;

/**
 * Turns parameters into texts, keeping their nesting; missing values are left out.
 * Gives nothing when `stripUnicode` empties a text, since the site would take that for a blank answer.
 */
export function convertValuesToString(data: unknown[], stripUnicode?: boolean): WSParameter[] | null;
export function convertValuesToString(data?: object | null, stripUnicode?: boolean): WSParameters | null;
export function convertValuesToString(data?: object | null, stripUnicode = false): WSParameter[] | WSParameters | null {
    const entries: [string, WSParameter][] = [];

    for (const [key, value] of Object.entries(data ?? {})) {
        const converted = convertValue(key, value, stripUnicode);

        if (converted === null) {
            return null;
        }
        if (converted !== undefined) {
            entries.push([key, converted]);
        }
    }

    return Array.isArray(data) ? entries.map(([, value]) => value) : Object.fromEntries(entries);
}

/** Nothing (undefined) for a value to leave out, null for a text that stripping emptied. */
function convertValue(key: string, value: unknown, stripUnicode: boolean): WSParameter | null | undefined {
    switch (typeof value) {
        case 'string':
            return stripUnicode ? stripText(value) : value;
        case 'boolean':
            return SETTING_FLAGS.includes(key) ? String(value) : value ? '1' : '0';
        case 'number':
            return String(value);
        case 'object':
            return value ? convertValuesToString(value, stripUnicode) : undefined;
        default:
            return undefined;
    }
}

function stripText(text: string): string | null {
    const stripped = CoreTextUtils.stripUnicode(text);

    return stripped !== text && !stripped.trim() ? null : stripped;
}

/**
 * Writes parameters as form fields. Nested ones are named the way the site reads them: `a[0][b]`.
 *
 * @param keepEmpty Whether missing values become empty texts. Otherwise they are left out.
 */
export function toFormFields(data: object, keepEmpty = false): [string, string][] {
    const fields: [string, string][] = [];

    const add = (name: string, value: unknown): void => {
        if (value && typeof value === 'object') {
            Object.entries(value).forEach(([key, item]) => add(`${name}[${key}]`, item));
        } else if (keepEmpty || (value !== null && value !== undefined)) {
            fields.push([name, String(value ?? '')]);
        }
    };

    for (const [name, value] of Object.entries(data)) {
        add(name, value);
    }

    return fields;
}
