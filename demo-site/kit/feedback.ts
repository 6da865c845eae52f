/*
 * Works out what a feedback shows, which answers it takes and how they read back. The items form
 * one flat list, and an item's place in it, counted from 1, gives the id under which its answer is
 * kept. readValues makes such a record from form fields; getShownItems and requireValid look
 * answers up in it by the same id. Pages are cut from the list anew whenever they are needed, so
 * page numbers hold only as long as the items stay the same.
 */
import {
    FEEDBACK_CAPTCHA_FIELD,
    FEEDBACK_CURRENT_TIME,
    FEEDBACK_INFO_MODES,
    FEEDBACK_SEPARATORS as SEPARATORS,
} from '../../src/core/site-protocol/feedback';
import {
    type Feedback,
    type FeedbackItem,
    feedbackResponses,
    type FeedbackResponse,
    feedbacks,
} from '../content/activities/feedback';
import { groups } from '../content/groups';
import type { User } from '../content/people';
import type { Site } from '../site';
import { getModuleFor, isTeacher } from './access';
import { getModuleId } from './activities';
import { describeFile } from './assign';
import type { Call } from './call';
import { now } from './clock';
import { contextId } from './contexts';
import { refusal } from './errors';
import { defineTable } from './table';
import { bool, file, int, list, text } from './types';

/**
 * Remembers the captcha answers that requirePerson has accepted, for the whole site and not for
 * each feedback or user.
 */
const usedCaptchas = defineTable<{ id: number; answer: string }>('feedback_captchas');

/**
 * Items of these types get no item number. The captcha is an exception in describeItem, where it
 * still reports a value.
 */
const WITHOUT_ANSWER = ['label', 'pagebreak', 'captcha'];

/** A feedback that the caller may open. */
export function getFeedbackFor({ site, user }: Call, feedbackId: number): Feedback {
    getModuleFor(site, user, getModuleId('feedback', feedbackId));

    return site.rows(feedbacks).get(feedbackId);
}

/**
 * Places count from 1: the second item of feedback 7 has the id 7002. Ids of different feedbacks
 * stay apart as long as none has 1000 items or more.
 */
export const getItemId = (feedback: Feedback, place: number): number => feedback.id * 1000 + place;

/**
 * The declared shape of what describeItem returns; a field changed in one has to change in the
 * other.
 */
export const feedbackItem = {
    id: int(),
    feedback: int(),
    template: int(),
    name: text(),
    label: text(),
    presentation: text(),
    typ: text(),
    hasvalue: int(),
    position: int(),
    required: bool(),
    dependitem: int(),
    dependvalue: text(),
    options: text(),
    itemfiles: list(file),
    itemnumber: int().nullable(),
    otherdata: text().nullable(),
};

/**
 * The item has to be the very object from feedback.items, because its place is found by identity.
 * A copy would get place 0, and with it a wrong id and no files of its own.
 */
export function describeItem(call: Call, feedback: Feedback, item: FeedbackItem) {
    const place = feedback.items.indexOf(item) + 1;
    const context = contextId('module', getModuleId('feedback', feedback.id));
    const isCaptcha = item.typ === 'captcha';

    return {
        id: getItemId(feedback, place),
        feedback: feedback.id,
        template: 0,
        name: call.html(item.name ?? ''),
        label: '',
        presentation: call.html(item.presentation ?? ''),
        typ: item.typ,
        hasvalue: Number(!WITHOUT_ANSWER.includes(item.typ) || isCaptcha),
        position: place,
        required: !!item.required,
        dependitem: item.depends ? getItemId(feedback, item.depends.on) : 0,
        dependvalue: item.depends?.value ?? '',
        options: item.options ?? '',
        itemfiles: call.site.files
            .where({ contextid: context, component: 'mod_feedback', filearea: 'item', itemid: place })
            .map(stored => describeFile(call, stored)),
        itemnumber: WITHOUT_ANSWER.includes(item.typ) ? null : place,
        otherdata: item.otherdata ?? null,
    };
}

/** The items of each page, as the teacher has made them. */
export function getPages({ items }: Feedback): FeedbackItem[][] {
    // Starting with one empty page makes a break at the very beginning leave an empty first page.
    // Two breaks in a row leave one too; findPage steps over them.
    const pages: FeedbackItem[][] = [[]];

    for (const item of items) {
        if (item.typ === 'pagebreak') {
            pages.push([]);
        } else {
            pages.at(-1)?.push(item);
        }
    }

    return pages;
}

/** What somebody with these answers sees of a page. */
export function getShownItems(feedback: Feedback, page: number, values: Record<number, string>): FeedbackItem[] {
    // A page number out of range gives an empty list.
    return (getPages(feedback)[page] ?? []).filter(({ depends }) => {
        const cause = depends && feedback.items[depends.on - 1];

        // An item that depends on another of the same page is shown whatever the answers are,
        // since that answer may still change while the page is open. One that depends on an
        // earlier page needs the wanted answer. A dependency that points to no item hides nothing.
        return !cause || getPages(feedback)[page].includes(cause) || isAnswered(feedback, cause, depends.value, values);
    });
}

function isAnswered(feedback: Feedback, item: FeedbackItem, wanted: string, values: Record<number, string>): boolean {
    const value = values[getItemId(feedback, feedback.items.indexOf(item) + 1)] ?? '';

    // Multiple choice answers hold the numbers of choices, counted from 1, while the wanted value
    // is a text. With the choices "Yes" and "No", the answer "2" matches "No". For "0" the index
    // is -1, which matches nothing. With several choices, one match is enough.
    return item.typ.startsWith('multichoice')
        ? value.split(SEPARATORS.LINE).some(choice => getChoices(item)[Number(choice) - 1] === wanted)
        : value === wanted;
}

/** The next page with something on it. */
export function findPage(
    feedback: Feedback,
    from: number,
    step: 1 | -1,
    values: Record<number, string>,
): number | undefined {
    // The page started from is left out, so -1 with step 1 finds the first page that shows
    // something.
    for (let page = from + step; page >= 0 && page < getPages(feedback).length; page += step) {
        if (getShownItems(feedback, page, values).length) {
            return page;
        }
    }

    return undefined;
}

/** The texts of the choices, without their weights. */
export function getChoices({ presentation = '' }: FeedbackItem): string[] {
    // A type marker may come before the choices; without one, the whole text is the first part.
    // Whatever follows the adjustment separator is cut off.
    const [first, second] = presentation.split(SEPARATORS.MULTICHOICE_TYPE);
    const [choices] = (second ?? first).split(SEPARATORS.MULTICHOICE_ADJUST);

    return choices
        .split(SEPARATORS.LINE)
        .map(choice => (choice.split(SEPARATORS.MULTICHOICERATED_VALUE)[1] ?? choice).trim());
}

/** The answers to a page by item, from the fields of its form. */
export function readValues(feedback: Feedback, fields: { name: string; value: string }[]): Record<number, string> {
    // Collects a list for each item, because a form sends one field for each ticked box under the
    // same item id.
    const values = new Map<number, string[]>();

    for (const { name, value } of fields) {
        // For feedback 7, "multichoice_7002[1]" gives the type "multichoice" and the id 7002; less
        // 7001, that is index 1, the second item. Other names give NaN and so no item, and a type
        // that differs from the item's is passed over too.
        const [, typ, id] = /^([a-z]+)_(\d+)(?:\[\d+\])?$/.exec(name) ?? [];
        const item = feedback.items[Number(id) - getItemId(feedback, 1)];

        if (item && item.typ === typ) {
            values.set(Number(id), [...(values.get(Number(id)) ?? []), value]);
        }
    }

    return Object.fromEntries(
        [...values].map(([id, given]) => {
            // Among several values, empty ones and "0" stand for nothing chosen: "0", "1" and "3"
            // keep "1" and "3". A value that comes alone is kept as it is, even "0".
            const chosen = given.filter(value => value && value !== '0');
            const [first = ''] = given;

            return [
                id,
                given.length > 1
                    ? chosen.join(SEPARATORS.LINE)
                    : first === FEEDBACK_CURRENT_TIME
                      ? String(now())
                      : first,
            ];
        }),
    );
}

/** Fails as a site does when an answer of a page can't be taken. */
export function requireValid(feedback: Feedback, items: FeedbackItem[], values: Record<number, string>): void {
    // Checks only the items handed in, so the caller decides whether hidden ones count.
    for (const item of items) {
        const value = values[getItemId(feedback, feedback.items.indexOf(item) + 1)] ?? '';
        // Means something only for numeric items, whose presentation holds the two bounds. A bound
        // that is no number becomes NaN, and as comparisons with NaN are false, that side has no
        // limit.
        const [from, to] = (item.presentation ?? '').split(SEPARATORS.LINE).map(bound => parseInt(bound, 10));

        // For multiple choice, "0" is the answer of somebody who has chosen nothing, so it doesn't
        // satisfy a required item.
        if (item.required && (!value || (item.typ.startsWith('multichoice') && value === '0'))) {
            throw refusal('required', `An answer is required: ${item.name}`);
        }
        if (item.typ === 'numeric' && value && (Number(value) < from || Number(value) > to)) {
            throw refusal('numberoutofrange', `Number out of range: ${item.name}`);
        }
    }
}

/** Fails unless a person has just answered the captcha of the page. An answer counts once. */
export function requirePerson(site: Site, items: FeedbackItem[], fields: { name: string; value: string }[]): void {
    if (!items.some(({ typ }) => typ === 'captcha')) {
        return;
    }

    const answer = fields.find(({ name }) => name === FEEDBACK_CAPTCHA_FIELD)?.value;
    const used = site.rows(usedCaptchas);

    // The answer is stored only after this check, so the first use passes and a second one is
    // refused, whoever sends it.
    if (!answer || used.first({ answer })) {
        throw refusal('recaptcha', 'Please show once more that you are a person.');
    }
    used.add({ answer });
}

export function getUnfinished(site: Site, feedback: Feedback, user: User): FeedbackResponse | undefined {
    return site.rows(feedbackResponses).first({ feedback: feedback.id, user: user.id, isFinished: false });
}

/**
 * A feedback that may be answered several times can have several finished responses; the last row
 * is taken.
 */
export function getFinished(site: Site, feedback: Feedback, user: User): FeedbackResponse | undefined {
    return site.rows(feedbackResponses).where({ feedback: feedback.id, user: user.id, isFinished: true }).at(-1);
}

/** What each item's own record says of its response, such as "3 - Good" on the site's own pages. */
export function printValue(item: FeedbackItem, value: string): string {
    if (item.typ.startsWith('multichoice')) {
        return value
            .split(SEPARATORS.LINE)
            .map(choice => getChoices(item)[Number(choice) - 1] ?? '')
            .filter(Boolean)
            .join(', ');
    }
    // The stored time is in seconds and Date wants milliseconds. An empty value is returned as it
    // is, or it would print as a date in 1970.
    if (item.typ === 'info' && Number(item.presentation) === FEEDBACK_INFO_MODES.RESPONSE_TIME) {
        return (
            value && new Date(Number(value) * 1000).toLocaleString('en-GB', { dateStyle: 'full', timeStyle: 'short' })
        );
    }

    return value;
}

export function requireOpen(call: Call, feedback: Feedback): void {
    const { timeopen = 0, timeclose = 0, multiple } = feedback;

    // A time of 0 means no limit on that side. At the exact second of opening or closing the
    // feedback is still open.
    if (timeopen > now() || (timeclose && timeclose < now())) {
        throw refusal('feedback_is_not_open', 'The feedback is not open');
    }
    if (!multiple && getFinished(call.site, feedback, call.user)) {
        throw refusal('this_feedback_is_already_submitted', "You've already completed this activity.");
    }
}

export function requireReports(call: Call, feedback: Feedback): void {
    if (!isTeacher(call.site, call.user, feedback.course)) {
        throw refusal('nopermissions', 'Sorry, but you do not currently have permissions to do that (View reports).');
    }
}

/** The finished responses of a group, or of all with 0. */
export function getResponses(site: Site, feedback: Feedback, groupId: number): FeedbackResponse[] {
    // Group 0 leaves members undefined, which the filter below takes as everybody. A group without
    // members gives an empty list instead.
    const members = groupId ? site.rows(groups).get(groupId).members : undefined;

    return site
        .rows(feedbackResponses)
        .where({ feedback: feedback.id, isFinished: true })
        .filter(({ user }) => !members || members.includes(user));
}
