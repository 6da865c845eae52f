import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreUtils } from '@core/services/utils/utils';
import {
    FEEDBACK_CAPTCHA_FIELD,
    FEEDBACK_CURRENT_TIME,
    FEEDBACK_HIDE_NO_SELECT,
    FEEDBACK_INFO_MODES,
    FEEDBACK_SEPARATORS as SEPARATORS,
} from '@core/site-protocol/feedback';
import { Translate } from '@core/singletons/translate';
import { getSubtype, isMultichoice } from './pages';
import type { FeedbackItem, FeedbackPageResponses } from './types';

export interface FeedbackItemChoice {
    /** Its place, counted from 1. 0 stands for no choice. */
    value: number;
    label: string;
    checked?: boolean;
}

/** An item as a form shows it. */
export interface FeedbackFormItem extends FeedbackItem {
    /** The control that shows it. */
    templateName: string;
    value: number | string;
    hasTextInput: boolean;

    /** The bounds of a number, as they are shown behind the question. */
    postfix?: string;
    rangefrom?: number | '';
    rangeto?: number | '';

    /** The most characters that an answer may have. */
    length?: number;
    subtype?: string;
    choices?: FeedbackItemChoice[];
    captcha?: { recaptchapublickey: string };

    /** An answer is missing. */
    isEmpty?: boolean;

    /** A number is out of range. */
    hasError?: boolean;
}

const DEFAULT_LENGTH = 255;

/** The forms of a page's items, without those that have none. */
export async function getItemForms(items: FeedbackItem[], preview: boolean): Promise<FeedbackFormItem[]> {
    const forms = items.flatMap(item => getItemForm(item, preview) ?? []);

    // Lists that fold out show no markup.
    for (const choice of forms.flatMap(({ subtype, choices = [] }) => (subtype === 'd' ? choices : []))) {
        choice.label = await getPlainName(choice.label);
    }

    return forms;
}

/** The form of an item. Page breaks have one only in a preview, where all pages stand below each other. */
function getItemForm(item: FeedbackItem, preview: boolean): FeedbackFormItem | undefined {
    switch (item.typ) {
        case 'label':
            return getItemFormLabel(item);
        case 'info':
            return getItemFormInfo(item);
        case 'numeric':
            return getItemFormNumeric(item);
        case 'textfield':
            return getItemFormTextfield(item);
        case 'textarea':
            return getItemFormTextarea(item);
        case 'multichoice':
        case 'multichoicerated':
            return getItemFormMultichoice(item);
        case 'captcha':
            return getItemFormCaptcha(item);
        case 'pagebreak':
            return preview ? makeForm(item, { templateName: 'pagebreak' }) : undefined;
        default:
            return undefined;
    }
}

export function getItemFormLabel(item: FeedbackItem): FeedbackFormItem {
    return makeForm(item, {
        templateName: 'label',
        name: '',
        presentation: CoreTextUtils.replacePluginfileUrls(item.presentation, item.itemfiles),
    });
}

export function getItemFormInfo(item: FeedbackItem): FeedbackFormItem | undefined {
    const { rawValue } = item;

    switch (parseInt(item.presentation, 10)) {
        case FEEDBACK_INFO_MODES.COURSE:
        case FEEDBACK_INFO_MODES.CATEGORY:
            return makeForm(item, {
                templateName: 'label',
                presentation: item.otherdata ?? '',
                value: rawValue ?? item.otherdata ?? '',
            });
        case FEEDBACK_INFO_MODES.RESPONSE_TIME: {
            const time = parseInt(String(rawValue), 10);

            return makeForm(item, {
                templateName: 'label',
                presentation: CoreTimeUtils.userDate(time ? time * 1000 : CoreTimeUtils.timestamp() * 1000),
                value: FEEDBACK_CURRENT_TIME,
            });
        }
        default:
            return undefined;
    }
}

export function getItemFormNumeric(item: FeedbackItem): FeedbackFormItem {
    const [rangefrom, rangeto] = item.presentation.split(SEPARATORS.LINE).map(bound => {
        const number = parseInt(bound, 10);

        return Number.isNaN(number) ? '' : number;
    });

    return makeForm(item, {
        templateName: 'numeric',
        hasTextInput: true,
        value: readNumber(item.rawValue),
        rangefrom,
        rangeto: rangeto ?? '',
        postfix: getNumericBoundariesForDisplay(rangefrom, rangeto ?? ''),
    });
}

/** What somebody has left out is no 0, and what is half-written no number yet. */
function readNumber(answer: string | number = ''): string | number {
    return answer === '' || Number.isNaN(Number(answer)) ? answer : Number(answer);
}

/** Such as " (1 - 10)". */
export function getNumericBoundariesForDisplay(rangeFrom: number | '', rangeTo: number | ''): string {
    const [from, to] = [rangeFrom, rangeTo].map(bound => (bound === '' ? '' : CoreUtils.formatFloat(bound)));

    if (from && to) {
        return ` (${from} - ${to})`;
    }
    if (from) {
        return ` (${Translate.instant('addon.mod_feedback.minimal')}: ${from})`;
    }

    return to && ` (${Translate.instant('addon.mod_feedback.maximal')}: ${to})`;
}

export function getItemFormTextfield(item: FeedbackItem): FeedbackFormItem {
    return makeForm(item, {
        templateName: 'textfield',
        hasTextInput: true,
        value: item.rawValue ?? '',
        length: Number(item.presentation.split(SEPARATORS.LINE)[1]) || DEFAULT_LENGTH,
    });
}

export function getItemFormTextarea(item: FeedbackItem): FeedbackFormItem {
    return makeForm(item, { templateName: 'textarea', hasTextInput: true, value: item.rawValue ?? '' });
}

export function getItemFormMultichoice(item: FeedbackItem): FeedbackFormItem {
    const subtype = getSubtype(item);
    const all = item.presentation.split(SEPARATORS.MULTICHOICE_TYPE)[1] ?? '';
    const presentation = subtype === 'd' ? all : all.split(SEPARATORS.MULTICHOICE_ADJUST)[0];
    const chosen = String(item.rawValue ?? '').split(SEPARATORS.LINE);
    const choices: FeedbackItemChoice[] = presentation.split(SEPARATORS.LINE).map((line, index) => {
        const [weight, label] = line.split(SEPARATORS.MULTICHOICERATED_VALUE);

        return { value: index + 1, label: label === undefined ? line : `(${weight}) ${label}` };
    });
    let none: number | '' = '';

    if (subtype === 'c') {
        choices.forEach(choice => (choice.checked = chosen.includes(String(choice.value))));
    } else if (subtype === 'd' || (subtype === 'r' && !item.options.includes(FEEDBACK_HIDE_NO_SELECT))) {
        none = 0;
        choices.unshift({
            value: 0,
            label: subtype === 'd' ? '' : Translate.instant('addon.mod_feedback.not_selected'),
        });
    }

    return makeForm(item, {
        templateName: `multichoice-${subtype}`,
        subtype,
        presentation,
        choices,
        value: subtype === 'c' || !item.rawValue ? none : Number(item.rawValue),
    });
}

export function getItemFormCaptcha(item: FeedbackItem): FeedbackFormItem {
    // One that can't be read has no key, and so no captcha.
    const data = CoreTextUtils.parseJSON<unknown>(item.otherdata ?? '', null);

    return makeForm(item, {
        templateName: 'captcha',
        captcha: Array.isArray(data) && data.length > 3 ? { recaptchapublickey: String(data[3]) } : undefined,
    });
}

/** The answers on a page by the names of their fields. Notes on the items what is missing or wrong. */
export function getPageItemsResponses(items: FeedbackFormItem[]): FeedbackPageResponses {
    return Object.assign({}, ...items.map(getResponses)) as FeedbackPageResponses;
}

function getResponses(item: FeedbackFormItem): FeedbackPageResponses {
    const name = `${item.typ}_${item.id}`;
    const { value } = item;

    item.hasError = false;
    if (item.typ === 'captcha') {
        item.isEmpty = item.required && !value;

        return { [name]: 1, [FEEDBACK_CAPTCHA_FIELD]: value, recaptcha_element: 'dummyvalue' };
    }
    if (!item.hasvalue) {
        return {};
    }
    if (isMultichoice(item) && item.subtype === 'c') {
        const choices = item.choices ?? [];
        item.isEmpty = item.required && !choices.some(({ checked }) => checked);

        return Object.fromEntries([
            [`${name}[0]`, 0],
            ...choices.map(choice => [`${name}[${choice.value}]`, choice.checked ? choice.value : 0]),
        ]) as FeedbackPageResponses;
    }
    if (isMultichoice(item)) {
        item.isEmpty = item.required && !value;

        return { [item.typ === 'multichoice' && item.subtype !== 'r' ? `${name}[0]` : name]: value || 0 };
    }

    const isGiven = value !== '' && value !== null && value !== undefined;
    const { rangefrom = '', rangeto = '' } = item;

    item.isEmpty = item.required && !isGiven;
    item.hasError =
        item.typ === 'numeric' &&
        isGiven &&
        (typeof value !== 'number' || (rangefrom !== '' && value < rangefrom) || (rangeto !== '' && value > rangeto));

    return { [name]: isGiven ? value : '' };
}

/** An answer as people read it. */
export async function getAnswerText(item: FeedbackItem): Promise<string> {
    if (!isMultichoice(item)) {
        return item.typ === 'info' ? '' : String(item.rawValue ?? '');
    }

    const chosen = String(item.rawValue ?? '').split(SEPARATORS.LINE);

    return getPlainName(
        (getItemFormMultichoice({ ...item }).choices ?? [])
            .filter(({ value }) => value && chosen.includes(String(value)))
            .map(({ label }) => label)
            .join(', '),
    );
}

/** Changes the item itself: its record belongs to the page. */
function makeForm(item: FeedbackItem, form: Partial<FeedbackFormItem> & { templateName: string }): FeedbackFormItem {
    return Object.assign(item, { value: '', hasTextInput: false, ...form });
}
