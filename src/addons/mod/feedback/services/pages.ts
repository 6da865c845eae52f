import { FEEDBACK_SEPARATORS as SEPARATORS } from '@core/site-protocol/feedback';
import type { FeedbackItem, FeedbackPageItems } from './types';

// The rules by which a form shows its pages, for when the site can't be asked.

/** The subtype of an item with choices: "r" for one of several, "c" for several, "d" for a list that folds out. */
export function getSubtype({ presentation }: FeedbackItem): string {
    return presentation.includes(SEPARATORS.MULTICHOICE_TYPE)
        ? presentation.split(SEPARATORS.MULTICHOICE_TYPE)[0] || 'r'
        : 'r';
}

export const isMultichoice = ({ typ }: FeedbackItem): boolean => typ === 'multichoice' || typ === 'multichoicerated';

/** Cuts a page out of all items of a form. */
export function cutPage(items: FeedbackItem[], page: number): FeedbackPageItems {
    const earlier: FeedbackItem[] = [];
    const pages: FeedbackItem[][] = [[]];

    for (const item of items) {
        if (item.typ === 'pagebreak') {
            pages.push([]);
        } else {
            pages.at(-1)?.push(item);
        }
    }

    const isShown = (item: FeedbackItem): boolean =>
        item.dependitem <= 0 || !earlier.length || checkDependencyItem(earlier, item);

    for (const ofPage of pages.slice(0, page)) {
        // What was written on a page before an earlier answer has hidden it decides nothing.
        earlier.push(...ofPage.map(item => (isShown(item) ? item : { ...item, rawValue: undefined })));
    }

    return {
        items: (pages[page] ?? []).filter(isShown),
        hasprevpage: page > 0,
        hasnextpage: pages.length > page + 1,
    };
}

/** Whether the answers on earlier pages have an item shown. */
export function checkDependencyItem(items: FeedbackItem[], item: FeedbackItem): boolean {
    const cause = items.find(({ id }) => Number(id) === Number(item.dependitem));

    // One that is gone, or stands on the same page, decides nothing.
    if (!cause) {
        return true;
    }
    if (cause.typ === 'label') {
        return false;
    }

    return isMultichoice(cause)
        ? compareDependItemMultichoice(cause, item.dependvalue)
        : cause.rawValue !== undefined && String(cause.rawValue) === String(item.dependvalue);
}

/** Whether a choice with this text is selected. */
export function compareDependItemMultichoice(item: FeedbackItem, dependValue: string): boolean {
    const [, choices = ''] = item.presentation.split(SEPARATORS.MULTICHOICE_TYPE);
    const texts = choices.split(SEPARATORS.MULTICHOICE_ADJUST)[0].split(SEPARATORS.LINE);
    const selected = String(item.rawValue ?? '').split(SEPARATORS.LINE);

    return texts.some((text, index) => {
        const name = item.typ === 'multichoicerated' ? (text.split(SEPARATORS.MULTICHOICERATED_VALUE)[1] ?? '') : text;

        return selected.includes(String(index + 1)) && name.trim() === dependValue;
    });
}

/** Puts what waits on the device in the place of the site's answers. */
export function fillStoredValues(items: FeedbackItem[], pages: { responses: Record<string, unknown> }[]): void {
    const values = new Map<number, unknown[]>();

    for (const [name, value] of pages.flatMap(({ responses }) => Object.entries(responses))) {
        // "multichoice_12[3]" belongs to the item 12.
        const id = parseInt(name.substring(name.indexOf('_') + 1), 10);
        values.set(id, [...(values.get(id) ?? []), value]);
    }

    for (const item of items) {
        const stored = values.get(item.id);

        if (item.hasvalue && stored) {
            item.rawValue =
                isMultichoice(item) && getSubtype(item) === 'c'
                    ? stored.filter(value => Number(value) > 0).join(SEPARATORS.LINE)
                    : (stored[0] as string | number);
        }
    }
}
