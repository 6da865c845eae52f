import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { DATA_OPTION_SEPARATOR, DATA_SEARCH_SUFFIXES, DATA_SUBFIELDS } from '@core/site-protocol/data';
import { formatFloat, unformatFloat } from '@core/utils/numbers';
import { Translate } from '@core/singletons/translate';
import type { FieldForm } from '../classes/field-form';
import type { DatabaseEntryContent, DatabaseField } from './types';

/** One value that the site takes. Without a subfield it is the field's only one. */
interface EditItem {
    subfield?: string;
    value?: unknown;

    /** The value is their draft area, then. */
    hasFiles?: boolean;
}

type Content = Partial<Pick<DatabaseEntryContent, 'content' | 'content1'>>;

/** All that sets a type of field apart, but its looks. */
interface FieldType {
    toForm(content: DatabaseEntryContent, field: DatabaseField): Partial<FieldForm>;
    toItems(form: FieldForm): EditItem[];

    /** What an entry shows of values that wait on the device, by their subfields. */
    toContent(values: Record<string, unknown>): Content;

    /** The content in words, where it isn't one already. */
    describe?(content: Content): string;

    /** What a search asks for, by the end of its name. Nothing when the user left the field empty. */
    toSearch?(form: FieldForm): Record<string, unknown> | undefined;

    /** A language key that says what is wrong: the site would refuse it, or take it and lose a part. */
    findError?(form: FieldForm): string | undefined;
}

const { ALT_TEXT, DAY, FILE, FORMAT, LATITUDE, LINK_TEXT, LONGITUDE, MONTH, URL, YEAR } = DATA_SUBFIELDS;
const HTML_FORMAT = 1;
const toText = (value: unknown): string => String(value ?? '');

const TEXT: FieldType = {
    toForm: ({ content }) => ({ text: content ?? '' }),
    toItems: ({ text }) => [{ value: text }],
    toContent: values => ({ content: toText(values['']) }),
};

const NUMBER: FieldType = {
    ...TEXT,
    toForm({ content }) {
        const number = parseFloat(content ?? '');

        return { text: isNaN(number) ? '' : formatFloat(number) };
    },
    toItems: ({ text }) => [{ value: readNumber(text) }],
    toSearch: ({ text }) => (text ? { '': String(readNumber(text)) } : undefined),
    describe: ({ content }) => (isNaN(Number(content)) ? toText(content) : formatFloat(content)),
    findError: ({ text }) => findWords(text),
};

const CHOICE: FieldType = {
    ...TEXT,
    // Earlier versions of the app have stored the end of the option's line as well.
    toForm: ({ content }) => ({ text: (content ?? '').replace(/\r$/, '') }),
};

const CHOICES: FieldType = {
    toForm({ content }, field) {
        const options = getOptions(field);
        const chosen = content ? content.split(DATA_OPTION_SEPARATOR) : [];

        return { chosen: chosen.filter(option => options.includes(option)) };
    },
    toItems: ({ chosen }) => [{ value: chosen }],
    toContent: values => ({ content: ((values[''] as string[] | undefined) ?? []).join(DATA_OPTION_SEPARATOR) }),
    toSearch: ({ chosen, isAllRequired }) =>
        chosen.length
            ? { '': chosen, ...(isAllRequired ? { [DATA_SEARCH_SUFFIXES.ALL_REQUIRED]: true } : {}) }
            : undefined,
};

const FILES: FieldType = {
    toForm: ({ content1, files }) => ({ files, extra: content1 ?? '' }),
    toItems: () => [{ subfield: FILE, hasFiles: true }],
    toContent: () => ({}),
    describe: () => '',
};

export const FIELD_TYPES: Partial<Record<string, FieldType>> = {
    text: TEXT,
    menu: CHOICE,
    radiobutton: CHOICE,
    number: NUMBER,
    checkbox: CHOICES,
    multimenu: CHOICES,
    file: FILES,
    picture: {
        ...FILES,
        toItems: ({ extra }) => [
            { subfield: FILE, hasFiles: true },
            { subfield: ALT_TEXT, value: extra },
        ],
        toContent: values => ({ content1: toText(values[ALT_TEXT]) }),
        describe: ({ content1 }) => toText(content1),
    },
    textarea: {
        toForm: ({ content, files }) => ({
            text: CoreTextUtils.replacePluginfileUrls(content ?? '', files as RemoteFileInfo[]),
            files,
        }),
        // The site keeps the files that the text has.
        toItems: ({ files, text }) => [
            { value: CoreTextUtils.restorePluginfileUrls(text, files as RemoteFileInfo[]) },
            { subfield: FORMAT, value: HTML_FORMAT },
        ],
        toContent: TEXT.toContent,
    },
    url: {
        toForm: ({ content, content1 }) => ({ text: content ?? '', extra: content1 ?? '' }),
        toItems: ({ text, extra }) => [
            { subfield: URL, value: text.trim() },
            { subfield: LINK_TEXT, value: extra },
        ],
        toContent: values => ({ content: toText(values[URL]), content1: toText(values[LINK_TEXT]) }),
        describe: ({ content, content1 }) => [content, content1].filter(Boolean).join(' '),
    },
    latlong: {
        toForm: ({ content, content1 }) => ({ text: content ?? '', extra: content1 ?? '' }),
        toItems: ({ text, extra }) => [
            { subfield: LATITUDE, value: readCoordinate(text) },
            { subfield: LONGITUDE, value: readCoordinate(extra) },
        ],
        toContent: values => ({ content: toText(values[LATITUDE]), content1: toText(values[LONGITUDE]) }),
        toSearch: ({ text, extra }) =>
            text && extra ? { '': [text, extra].map(value => String(readCoordinate(value))) } : undefined,
        describe: ({ content, content1 }) => [content, content1].filter(Boolean).join(', '),
        findError: ({ text, extra }) =>
            !text === !extra
                ? [text, extra].map(readCoordinate).map(String).map(findWords).find(Boolean)
                : 'addon.mod_data.latlongboth',
    },
    date: {
        toForm: ({ content }) => ({ text: content ? getDay(Number(content)) : '' }),
        toItems({ text }) {
            const [year, month, day] = text ? text.split('-').map(Number) : [];

            return [
                { subfield: DAY, value: day },
                { subfield: MONTH, value: month },
                { subfield: YEAR, value: year },
            ];
        },
        toContent({ [DAY]: day, [MONTH]: month, [YEAR]: year }) {
            return { content: year ? String(Date.UTC(Number(year), Number(month) - 1, Number(day)) / 1000) : '' };
        },
        toSearch: ({ text }) => (text ? { [DATA_SEARCH_SUFFIXES.DATE]: text } : undefined),
        describe: ({ content }) =>
            content ? CoreTimeUtils.userDate(getLocalDay(Number(content)), 'core.strftimedaydate') : '',
    },
};

/** The options that an entry has of a field, as HTML. Undefined for fields without options. */
export function getChosenHtml(field: DatabaseField, { content }: Content): string[] | undefined {
    if (!['checkbox', 'menu', 'multimenu', 'radiobutton'].includes(field.type)) {
        return undefined;
    }

    const options = getOptions(field);
    const chosen = (content ?? '').split(FIELD_TYPES[field.type] === CHOICES ? DATA_OPTION_SEPARATOR : /\r?$/);

    // The filters keep the reader's language of what the teacher wrote in several. Nothing else is markup.
    return chosen
        .filter(Boolean)
        .map(option => (hasLanguages(option) && options.includes(option) ? option : CoreTextUtils.escapeHTML(option)));
}

/** As the site reads it: some keyboards only have a comma. What is no number stays. */
function readNumber(text: string): number | string {
    const number = unformatFloat(text, true);

    return number === false ? text : number;
}

/** These have no thousands, whose sign could be taken for that of the fraction. */
const readCoordinate = (text: string): number | string =>
    readNumber(text.replace(/[.,]/, () => Translate.instant('core.decsep')));

function findWords(text: string): string | undefined {
    return unformatFloat(text, true) === false ? 'addon.mod_data.errornumber' : undefined;
}

/** What the user can choose, as the site stores it: each line of a list. Lists that were written on Windows end lines otherwise. */
export function getOptions({ param1 }: DatabaseField): string[] {
    return (param1 ?? '').split(/\r?\n/).filter(line => line.trim());
}

/** Whether a text has a version for each of several languages, of which the site or the app shows one. */
export const hasLanguages = (text: string): boolean => /\bmultilang\b|\{\s*mlang\b/i.test(text);

/** Sites keep days as their first moment in Greenwich. */
function getDay(seconds: number): string {
    const date = new Date(seconds * 1000);

    return isNaN(date.getTime()) ? '' : date.toISOString().slice(0, 10);
}

/** The same day on the user's clock, in milliseconds. */
function getLocalDay(seconds: number): number {
    const date = new Date(seconds * 1000);

    return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()).getTime();
}

/** Files of a long text are part of it. */
export function isFieldEmpty({ chosen, files, text }: FieldForm, { type }: DatabaseField): boolean {
    return !text.trim() && !chosen.length && (!files.length || type === 'textarea');
}
