/*
 * Keeps places and a stock of items in step with the site's fields. Drags, taps and keys write to
 * the fields, and the elements are then drawn from them, so there is no second copy of the answer
 * that could drift away. Between taps, `held` or `waiting` remembers half a move, and at most one
 * of the two is set. Writing a field here doesn't draw anything by itself, so whoever changes a
 * field or this state has to call `draw` afterwards. The stock must exist before the first
 * drawing, which looks up its items.
 */
import type { CoreCoordinates } from '@core/singletons/dom';
import { Translate } from '@core/singletons/translate';
import { listenToDrags } from './gesture';
import { showMark } from './marks';
import { copyContent, createHiddenText, createShadow, ItemStock, setField, type StockItem } from './stock';

/**
 * Choices are looked up within the group, so two groups may use the same number for different
 * items.
 */
export interface DropPlace {
    group: string;

    /** What it is called by those who can't see it. */
    label: string;

    /** Empty: it shows what lies there. */
    element: HTMLElement;

    /** The site's field, with the number of the choice that lies there. */
    field: HTMLInputElement;
}

/** Makes the element of a place. Nothing without the site's field for it. */
export function createPlace(
    { place, group = '', label }: { place: number; group?: string | number; label: string },
    fields: HTMLInputElement[],
    isReadOnly: boolean,
): DropPlace | undefined {
    // A field without a place number gives NaN, which equals nothing, so it is passed over.
    const field = fields.find(({ dataset }) => Number(dataset['place']) === place);
    if (!field) {
        return;
    }

    const element = document.createElement(isReadOnly ? 'span' : 'button');
    element.className = 'qtype-drop';
    element.dataset['group'] = String(group);
    // Without a type, a button submits the form around it.
    if (element instanceof HTMLButtonElement) {
        element.type = 'button';
    }

    return { element, field, group: String(group), label };
}

/** Pixels that a finger may miss a place by. */
const TOLERANCE = 28;

/**
 * Items that are put into places: dragged, or tapped one after the other, which is also the way of the keyboard. The answer
 * is in the fields and nowhere else.
 */
export class ItemsInPlaces {
    protected readonly signal: AbortSignal;
    private readonly ending = new AbortController();
    private readonly stock: ItemStock;

    /** Tapped, and waiting for a place: an item of the stock or one that lies in `from`. */
    private held?: { item: StockItem; from?: DropPlace };

    /** An empty place that was tapped and waits for an item. */
    private waiting?: DropPlace;

    constructor(
        private readonly root: HTMLElement,
        protected readonly places: DropPlace[],
        isReadOnly: boolean,
    ) {
        this.signal = this.ending.signal;
        this.stock = new ItemStock(root, isReadOnly);
        this.draw();

        // Formulas are set and pictures arrive later.
        const changes = new MutationObserver(() => this.draw());
        // Only the originals in the stock are watched. Drawing changes copies of them and the
        // counts beside them, so it doesn't set off the observer again.
        for (const { content } of this.stock.items) {
            changes.observe(content, { attributes: true, characterData: true, childList: true, subtree: true });
        }
        this.signal.addEventListener('abort', () => changes.disconnect());

        if (!isReadOnly) {
            this.listen();
        }
    }

    /**
     * Ends the listeners, the observer and a drag that is under way. The fields keep their values.
     */
    destroy(): void {
        this.ending.abort();
    }

    private listen(): void {
        const { signal } = this;
        let dragged: { item: StockItem; from?: DropPlace } | undefined;

        this.root.addEventListener('click', event => this.tap(event), { signal });
        this.root.addEventListener('keydown', event => this.press(event), { signal });
        listenToDrags(
            this.root,
            '.qtype-drag, .qtype-drop',
            {
                onStart: source => {
                    dragged = this.take(source);
                    this.held = this.waiting = undefined;
                    if (!dragged) {
                        return;
                    }

                    // The fields stay untouched until the drop. The place that the item came from
                    // is merely drawn empty, so a drag that is broken off needs no undoing:
                    // `onEnd` draws what the fields still say.
                    this.draw(dragged);

                    return createShadow(dragged.item);
                },
                onMove: point => {
                    const place = dragged && this.findPlace(point, dragged.item.group);
                    this.places.forEach(other => other.element.classList.toggle('qtype-drop-over', other === place));
                },
                onDrop: point => {
                    if (dragged) {
                        // Too far from every place of the group, this passes no place, and an item
                        // that came from one goes back to the stock.
                        this.put(dragged.item, this.findPlace(point, dragged.item.group), dragged.from);
                    }
                },
                onEnd: () => {
                    dragged = undefined;
                    this.draw();
                },
            },
            signal,
        );
    }

    /**
     * Places are asked before the stock. The result is undefined for an empty place and for an
     * item without copies left.
     */
    private take(source: Element): { item: StockItem; from?: DropPlace } | undefined {
        const from = this.places.find(({ element }) => element.contains(source));
        const item = from ? this.getItem(from) : this.stock.find(source);

        return item && { item, from };
    }

    /**
     * A value that matches no choice of the group gives undefined, which counts as an empty place.
     */
    private getItem({ field, group }: DropPlace): StockItem | undefined {
        return this.stock.get(Number(field.value), group);
    }

    /**
     * The first case that fits wins, and all of them work with the state from before the tap. That
     * state is cleared first, so a tap that fits no case, such as a second one on the held item,
     * simply lets go.
     */
    private tap(event: MouseEvent): void {
        const { held, waiting } = this;
        const target = event.target as Element;
        const place =
            this.places.find(({ element }) => element.contains(target)) ??
            // On small screens pictures and their places shrink.
            (target.closest('.qtype-picture')
                ? this.findPlace({ x: event.clientX, y: event.clientY }, held?.item.group)
                : undefined);
        const item = this.stock.find(target);
        this.held = this.waiting = undefined;

        if (held && this.stock.isTakeBack(target)) {
            this.put(held.item, undefined, held.from);
            // The tapped button is hidden by the drawing below and would lose the focus.
            held.from?.element.focus({ preventScroll: true });
        } else if (held && place && place !== held.from && place.group === held.item.group) {
            // A place of another group doesn't get here. It falls through to the case for places,
            // which picks up what lies there or lets the place wait.
            this.put(held.item, place, held.from);
        } else if (item && waiting?.group === item.group) {
            this.put(item, waiting);
            waiting.element.focus();
        } else if (place && place !== waiting && place !== held?.from) {
            this.held = this.take(place.element);
            this.waiting = this.held ? undefined : place;
        } else if (item && (item !== held?.item || held.from)) {
            // If the held copy lies in a place, a tap on the same item in the stock picks up
            // another copy instead of letting go.
            this.held = { item };
        }
        this.draw();
    }

    private press(event: KeyboardEvent): void {
        const place = this.places.find(({ element }) => element === event.target);

        if (event.key === 'Escape' && (this.held || this.waiting)) {
            // Keeps the key from handlers further up, which might close something around the
            // question.
            event.stopPropagation();
            this.held = this.waiting = undefined;
        } else if (place && /^(Delete|Backspace)$/.test(event.key)) {
            event.preventDefault();
            this.held = this.waiting = undefined;
            setField(place.field, '');
        } else {
            return;
        }
        this.draw();
    }

    /** Without a place the item goes back to the stock. What lay in the place goes where the item came from. */
    private put(item: StockItem, place?: DropPlace, from?: DropPlace): void {
        // Dropped where it was, or taken from the stock and dropped beside the places, when both
        // are undefined.
        if (place === from) {
            return;
        }

        // Read before anything is written. If `from` holds 3 and `place` holds 5, they end up with
        // 5 and 3. An item from the stock just overwrites the 5, which is then free again, as the
        // stock counts what the fields hold. Callers make sure that the group fits.
        const other = place?.field.value ?? '';
        if (from) {
            setField(from.field, other);
        }
        if (place) {
            setField(place.field, String(item.choice));
        }
    }

    /** The nearest place, of the group if there is one, that isn't too far off. */
    private findPlace({ x, y }: CoreCoordinates, group?: string): DropPlace | undefined {
        let nearest: DropPlace | undefined;
        let distance = TOLERANCE;

        for (const place of this.places) {
            const { left, right, top, bottom } = place.element.getBoundingClientRect();
            // The distance to the rectangle, 0 inside it. With a place from 100 to 150 across and
            // a point level with it, x = 160 is 10 away and counts, while x = 180 is 30 away and
            // doesn't.
            const away = Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom));
            if ((group ?? place.group) === place.group && away < distance) {
                nearest = place;
                distance = away;
            }
        }

        return nearest;
    }

    /**
     * Can run at any time, as it builds everything from the fields and the state. `dragged` is
     * passed only at the start of a drag, whose item then takes the part of the held one.
     */
    private draw(dragged?: { item: StockItem; from?: DropPlace }): void {
        const { held, waiting } = this;
        const target = (dragged ?? held)?.item.group;

        for (const place of this.places) {
            const { element, field, group, label } = place;
            const item = place === dragged?.from ? undefined : this.getItem(place);
            const empty = Translate.instant('addon.qtype_dragging.empty');

            element.classList.toggle('qtype-drop-filled', !!item);
            element.classList.toggle('qtype-drop-fits', group === target && place !== (dragged ?? held)?.from);
            element.classList.remove('qtype-drop-over');
            if (element instanceof HTMLButtonElement) {
                element.setAttribute('aria-pressed', String(place === waiting || (!!held && place === held.from)));
            }
            // Also removes the sign that `showMark` added last time, so signs don't pile up.
            element.replaceChildren(createHiddenText(`${label}: ${item ? '' : empty}`));
            if (item) {
                element.append(copyContent(item));
            }
            showMark(element, field);
        }

        // An item dragged from the stock is in no field yet, so it is added to the count. One
        // dragged from a place is still in that place's field and would count twice. With two
        // copies, one placed and one being dragged from the stock, 1 + 1 are used and none is
        // left.
        this.stock.draw(
            item =>
                this.places.filter(place => this.getItem(place) === item).length +
                (dragged?.item === item && !dragged.from ? 1 : 0),
            held?.from ? undefined : held?.item,
            !!held?.from,
        );
        this.stock.items.forEach(({ group, home }) =>
            home.classList.toggle('qtype-drop-fits', group === waiting?.group),
        );
    }
}
