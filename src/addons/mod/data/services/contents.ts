import { describeFiles } from '@core/components/newer-version/newer-version';
import { CoreFile } from '@core/services/file';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';
import { DATA_SUBFIELDS } from '@core/site-protocol/data';
import { type DatabaseForm, getEmptyFieldForm } from '../classes/field-form';
import { AddonModDataOffline } from './data-offline';
import type { DatabaseOfflineRow } from './database/data';
import { FIELD_TYPES, getChosenHtml } from './field-types';
import type { DatabaseEntry, DatabaseEntryContent, DatabaseEntryFieldValue, DatabaseField } from './types';

type Contents = DatabaseEntry['contents'];

export const readValues = ({ fields }: Pick<DatabaseOfflineRow, 'fields'>): DatabaseEntryFieldValue[] =>
    CoreTextUtils.parseJSON(fields, []);

/** What an entry has once the site gets the values. Files stay as they are. */
export function getContents(
    fields: DatabaseField[],
    values: DatabaseEntryFieldValue[],
    known: Contents = {},
): Contents {
    return Object.fromEntries(
        fields.flatMap(({ id, type }) => {
            const own = values.filter(({ fieldid }) => fieldid === id);
            const old = known[id];
            if (!own.length) {
                return old ? [[id, old]] : [];
            }

            const parsed = Object.fromEntries(own.map(({ subfield, value }) => [subfield, parseValue(value)]));

            return [[id, { ...(old ?? getEmptyContent(id)), ...FIELD_TYPES[type]?.toContent(parsed) }]];
        }),
    );
}

/** Adds the files that wait on the device. */
export async function addStoredFiles(contents: Contents, row: DatabaseOfflineRow, siteId?: string): Promise<void> {
    for (const { fieldid, subfield, value } of readValues(row)) {
        if (subfield === DATA_SUBFIELDS.FILE && contents[fieldid]) {
            const files = await AddonModDataOffline.getStoredFiles(row, fieldid, value, siteId);
            contents[fieldid] = { ...contents[fieldid], files, content: files.length ? 'files' : '' };
        }
    }
}

/** An entry without its files, as HTML: for people to read and copy, and to see whether the site has it. */
export function describeContents(fields: DatabaseField[], contents: Contents): string {
    return fields
        .map(field => {
            const { id, name, type } = field;
            const content = contents[id];
            const text = content && (FIELD_TYPES[type]?.describe?.(content) ?? content.content);
            const isLong = type === 'textarea';
            const html = isLong
                ? CoreTextUtils.replacePluginfileUrls(text ?? '', content?.files as RemoteFileInfo[])
                : ((content && getChosenHtml(field, content)?.join(', ')) ?? CoreTextUtils.escapeHTML(text));

            return text && `<p><strong>${name}</strong>${isLong ? `</p>${html}` : `<br>${html}</p>`}`;
        })
        .join('');
}

/** The same with the names of its files, by which an entry is also compared with one whose files are still on the device. */
export const describeEntry = (fields: DatabaseField[], contents: Contents): string =>
    describeContents(fields, contents) +
    describeFiles(getFiles(fields, contents).map(file => ({ filename: CoreFile.getFileName(file) })));

/** The same for people who compare two versions: files of the same name can differ. */
export const describeVersion = (fields: DatabaseField[], contents: Contents): string =>
    describeContents(fields, contents) + describeFiles(getFiles(fields, contents));

export const getEmptyContent = (fieldid: number): DatabaseEntryContent => ({
    id: 0,
    recordid: 0,
    fieldid,
    content: '',
    files: [],
});

/** The form of an entry, as it stands before anybody has changed it. */
export const getForm = (fields: DatabaseField[], contents: Contents = {}): DatabaseForm =>
    Object.fromEntries(
        fields.map(field => [
            field.id,
            {
                ...getEmptyFieldForm(),
                ...FIELD_TYPES[field.type]?.toForm(contents[field.id] ?? getEmptyContent(field.id), field),
            },
        ]),
    );

/** The values of a form as the site takes them. The files of fields are on the device first. */
export async function getFormValues(
    form: DatabaseForm,
    fields: DatabaseField[],
    storeFiles: (fieldId: number) => Promise<unknown>,
): Promise<DatabaseEntryFieldValue[]> {
    const values: DatabaseEntryFieldValue[] = [];

    for (const { id, type } of fields) {
        for (const { hasFiles, subfield = '', value } of FIELD_TYPES[type]?.toItems(form[id]) ?? []) {
            const sent = hasFiles ? await storeFiles(id) : value;
            values.push({ fieldid: id, subfield, value: sent || sent === 0 ? JSON.stringify(sent) : '' });
        }
    }

    return values;
}

const getFiles = (fields: DatabaseField[], contents: Contents): FileItem[] =>
    fields.flatMap(({ id, type }) => (type === 'textarea' ? [] : (contents[id]?.files ?? [])));

const parseValue = (value: string): unknown => (value ? CoreTextUtils.parseJSON<unknown>(value, value) : '');
