import { Translate } from '@core/singletons/translate';

/** Something to drag, as often as there are copies of it. */
export interface StockItem {
    choice: number;
    group: string;
    copies: number;

    /** In the stock: a button, unless nothing can be moved. */
    home: HTMLElement;
    content: HTMLElement;
    count: HTMLElement;
}

const USED = '.qtype-drag-used';

/** What there is to drag: the items in the site's element of class "drags". */
export class ItemStock {
    readonly items: StockItem[] = [];
    private readonly element: HTMLElement | null;
    private readonly takeBack = document.createElement('button');

    constructor(
        root: HTMLElement,
        private readonly isReadOnly: boolean,
    ) {
        this.element = root.querySelector<HTMLElement>('.drags');

        for (const source of root.querySelectorAll<HTMLElement>('.drags .drag')) {
            const { choice, group = '', copies = '1' } = source.dataset;
            const home = document.createElement(isReadOnly ? 'span' : 'button');
            const content = document.createElement('span');
            const count = document.createElement('span');

            home.className = 'qtype-drag';
            home.dataset['group'] = group;
            content.append(...source.childNodes);
            count.className = 'qtype-drag-count';
            home.append(content, count);
            source.replaceWith(home);

            this.items.push({
                choice: Number(choice),
                group,
                copies: Number(copies) || Infinity,
                home,
                content,
                count,
            });
        }
        root.querySelectorAll<HTMLButtonElement>('button.qtype-drag').forEach(button => (button.type = 'button'));

        this.takeBack.type = 'button';
        this.takeBack.className = 'qtype-drag-back';
        this.takeBack.textContent = Translate.instant('addon.qtype_dragging.takeback');
        this.takeBack.hidden = true;
        if (!isReadOnly) {
            this.element?.append(this.takeBack);
        }
    }

    /** The item whose home holds the element, if any of it is left there. */
    find(element: Element): StockItem | undefined {
        return this.items.find(({ home }) => home.contains(element) && !home.matches(USED));
    }

    get(choice: number, group?: string): StockItem | undefined {
        return this.items.find(item => item.choice === choice && item.group === (group ?? item.group));
    }

    /** The button for what was tapped where it lies. */
    isTakeBack(element: Element): boolean {
        return this.takeBack.contains(element);
    }

    /** Shows which items are left, which one is held, and whether something can come back. */
    draw(used: (item: StockItem) => number, held: StockItem | undefined, canTakeBack: boolean): void {
        for (const item of this.items) {
            const left = item.copies - used(item);
            const { home, count } = item;

            home.classList.toggle('qtype-drag-used', left <= 0);
            if (home instanceof HTMLButtonElement) {
                // Not `disabled`: a drag that begins with the last copy would end.
                home.setAttribute('aria-disabled', String(left <= 0));
                home.setAttribute('aria-pressed', String(item === held));
            }
            count.textContent =
                !this.isReadOnly && left > 0 && item.copies > 1 && item.copies < Infinity
                    ? ` ${Translate.instant('addon.qtype_dragging.left', { $a: left })}`
                    : '';
        }
        this.takeBack.hidden = !canTakeBack;
    }
}

/** A copy of an item's words and pictures, to be shown elsewhere. */
export function copyContent({ content }: StockItem): HTMLElement {
    const copy = content.cloneNode(true) as HTMLElement;
    copy.querySelectorAll('[id]').forEach(element => element.removeAttribute('id'));

    return copy;
}

/** What follows the pointer while an item is dragged. */
export function createShadow(item: StockItem, size?: HTMLElement): HTMLElement {
    const shadow = document.createElement('span');
    shadow.className = 'qtype-drag';
    shadow.dataset['group'] = item.group;
    shadow.append(copyContent(item));
    if (size) {
        shadow.style.width = `${size.offsetWidth}px`;
    }

    return shadow;
}

/** Words for screen readers only. */
export function createHiddenText(text: string): HTMLElement {
    const element = document.createElement('span');
    element.className = 'sr-only';
    element.textContent = text;

    return element;
}

/** Writes an answer into the site's field, and tells the form. */
export function setField(field: HTMLInputElement, value: string): void {
    if (field.value !== value) {
        field.value = value;
        field.dispatchEvent(new Event('change', { bubbles: true }));
    }
}
