/*
 * Runs a question in which markers are put to any point of a picture. The answer lives in the
 * hidden fields: a drop, a tap or a key leads to put(), which writes the points of one item as
 * text, and draw() then removes the marker elements and builds them anew from the fields. put()
 * works from the list of the last drawing, so a drawing has to follow each change. What was tapped
 * waits in a field of the class, what is dragged in a variable of listen(). One abort signal ends
 * the listeners and the observer.
 */
import type { QuestionDraggingData } from '@core/site-protocol/question-dragging';
import type { CoreCoordinates } from '@core/singletons/dom';
import { Translate } from '@core/singletons/translate';
import { listenToDrags } from '../../dragging/gesture';
import { showMark } from '../../dragging/marks';
import { QuestionPicture } from '../../dragging/picture';
import { copyContent, createHiddenText, createShadow, ItemStock, setField, type StockItem } from '../../dragging/stock';
import { createDrawing, drawZone, getMiddle } from './graphics_api';

/** How far above the finger a dragged marker points, in pixels: the finger hides what is below it. */
const LIFT = 40;

/** How far the arrow keys move a marker, as a share of the picture. */
const STEP = 0.02;

/**
 * Unit steps in the picture's coordinates, where y grows downwards; press() multiplies them by the
 * length of a step.
 */
const DIRECTIONS: Record<string, [x: number, y: number]> = {
    ArrowLeft: [-1, 0],
    ArrowRight: [1, 0],
    ArrowUp: [0, -1],
    ArrowDown: [0, 1],
};

/** A marker on the picture. */
interface Marker extends CoreCoordinates {
    /**
     * Several markers can share one item, each being a copy of it.
     */
    item: StockItem;
    /**
     * Belongs to one drawing: the next draw() removes it and makes another.
     */
    element: HTMLElement;
}

/**
 * What is about to be put down. With a marker it is a copy that already lies on the picture,
 * without one a new copy from the stock.
 */
interface Held {
    item: StockItem;
    marker?: Marker;
}

/** The picture of a question, what there is to drag, and the site's fields. */
export class AddonQtypeDdMarkerQuestionDocStructure {
    readonly stock: ItemStock;
    readonly picture: QuestionPicture;

    constructor(
        root: HTMLElement,
        private readonly fields: HTMLInputElement[],
        isReadOnly: boolean,
        signal: AbortSignal,
        onPictureLoad: () => void,
    ) {
        // The stock comes first, because the points are looked up item by item, and the picture
        // needs the extent of those points.
        this.stock = new ItemStock(root, isReadOnly);
        const points = this.stock.items.flatMap(item => this.getPoints(item));
        // The 1 keeps the maximum finite when there are no points, as Math.max() of nothing is
        // -Infinity. Points at 20,30 and 120,80 give an extent of 120 by 80.
        const extent = {
            x: Math.max(1, ...points.map(({ x }) => x)),
            y: Math.max(1, ...points.map(({ y }) => y)),
        };
        this.picture = new QuestionPicture(root, extent, signal, onPictureLoad);
    }

    /**
     * Undefined if no field has the item's choice. Such an item shows no markers, and put() writes
     * nothing for it.
     */
    getField({ choice }: StockItem): HTMLInputElement | undefined {
        return this.fields.find(({ dataset }) => Number(dataset['choice']) === choice);
    }

    /** Where the copies of an item lie. */
    getPoints(item: StockItem): CoreCoordinates[] {
        // An empty field still splits into one part, which becomes [0] and is dropped for its lack
        // of a y. The text "20,30;120,80" gives two points, in the order of the field.
        return (this.getField(item)?.value ?? '')
            .split(';')
            .map(point => point.split(',').map(Number))
            .filter(([x, y]) => Number.isFinite(x) && Number.isFinite(y))
            .map(([x, y]) => ({ x, y }));
    }
}

/** Markers that are put to any point of a picture. The answer is in the fields; the markers show it. */
export class AddonQtypeDdMarkerQuestion {
    private readonly structure: AddonQtypeDdMarkerQuestionDocStructure;
    /**
     * Aborted once, by destroy(); an engine can't be started again after that.
     */
    private readonly ending = new AbortController();
    private readonly isReadOnly: boolean;
    /**
     * In the order of the stock, and within an item in the order of its field. put() writes the
     * points back in this order, and draw() finds a marker again by its index.
     */
    private markers: Marker[] = [];

    /** Tapped, and waiting for a point. */
    private held?: Held;

    /**
     * @param root The rendered question.
     * @param fields The site's hidden fields: where the copies of each marker lie.
     */
    constructor(
        private readonly root: HTMLElement,
        fields: HTMLInputElement[],
        private readonly data: QuestionDraggingData,
    ) {
        const { signal } = this.ending;
        this.isReadOnly = !!data.readonly;
        // The labels of the markers depend on the picture's width and height, so they are drawn
        // again once it has loaded.
        this.structure = new AddonQtypeDdMarkerQuestionDocStructure(root, fields, this.isReadOnly, signal, () =>
            this.draw(),
        );
        this.draw();

        // Markers show copies of an item's content, so a later change within the content has to be
        // copied again.
        const changes = new MutationObserver(() => this.draw());
        for (const { content } of this.structure.stock.items) {
            changes.observe(content, { attributes: true, characterData: true, childList: true, subtree: true });
        }
        // An observer takes no signal of its own and has to be disconnected by hand.
        signal.addEventListener('abort', () => changes.disconnect());

        // A read-only question is still drawn, but nothing here reacts to clicks, keys or drags.
        if (!this.isReadOnly) {
            this.listen();
        }
    }

    destroy(): void {
        this.ending.abort();
    }

    /**
     * The listeners sit on the root and not on the markers, since draw() replaces those.
     */
    private listen(): void {
        const { signal } = this.ending;
        const { picture } = this.structure;
        // Set when a drag starts and cleared when it ends, so that the callbacks work on the same
        // thing.
        let dragged: Held | undefined;

        this.root.addEventListener('click', event => this.tap(event), { signal });
        this.root.addEventListener('keydown', event => this.press(event), { signal });
        listenToDrags(
            this.root,
            '.qtype-drag, .qtype-marker',
            {
                onStart: source => {
                    dragged = this.take(source);
                    // A drag takes the place of an earlier tap, even if there turns out to be
                    // nothing to drag.
                    this.held = undefined;
                    if (!dragged) {
                        return;
                    }

                    // Only the stock is drawn here. A full draw() would replace the marker being
                    // dragged, and put(), which looks for that very object, would no longer find
                    // it.
                    this.drawStock(dragged);
                    dragged.marker?.element.classList.add('qtype-marker-away');
                    // The class is assigned rather than added, so that an item from the stock
                    // looks like a marker while it is dragged.
                    const shadow = createShadow(dragged.item);
                    shadow.className = 'qtype-marker';

                    return shadow;
                },
                onMove: point => picture.area.classList.toggle('qtype-drop-over', !!picture.getPoint(point)),
                // Beside the picture there is no point: a marker then leaves the picture, and a
                // new copy isn't added.
                onDrop: point => {
                    if (dragged) {
                        this.put(dragged, picture.getPoint(point));
                    }
                },
                // Draws even if nothing was put down, because onStart has marked the marker as
                // away or counted one more copy as used.
                onEnd: () => {
                    dragged = undefined;
                    picture.area.classList.remove('qtype-drop-over');
                    this.draw();
                },
            },
            signal,
            LIFT,
        );
    }

    /**
     * Accepts any element inside a marker or an item. Markers are looked up first; the stock is
     * asked when none contains the source, and the result is undefined if it finds nothing either.
     */
    private take(source: Element): Held | undefined {
        const marker = this.markers.find(({ element }) => element.contains(source));
        const item = marker?.item ?? this.structure.stock.find(source);

        return item && { item, marker };
    }

    /**
     * Picks something up or puts it down. The held item is let go first and only a new pick sets
     * it again, so a second tap on the same thing just drops the choice. A click made by a key has
     * a detail of 0, which tells it from a click of a pointer.
     */
    private tap(event: MouseEvent): void {
        const { stock, picture } = this.structure;
        const { held } = this;
        const target = event.target as Element;
        const tapped = this.take(target);
        this.held = undefined;

        if (held && stock.isTakeBack(target)) {
            this.put(held);
        } else if (tapped && !tapped.marker && !event.detail) {
            // By a key. From the middle the arrows move it on.
            this.put(tapped, picture.clamp({ x: picture.width / 2, y: picture.height / 2 }));
            // The new marker has no element until it is drawn, so this branch draws before it
            // moves the focus.
            this.draw();
            // put() adds a new copy at the end of its item's points, so the last marker of the
            // item is the new one.
            this.markers.findLast(({ item }) => item === tapped.item)?.element.focus();

            return;
        } else if (tapped && (tapped.item !== held?.item || tapped.marker !== held.marker)) {
            // Also reached while something else is held: the tapped item or marker replaces it,
            // and nothing is put down.
            this.held = tapped;
        } else if (held && !tapped && picture.area.contains(target)) {
            // A click has window coordinates; getPoint() turns them into the picture's.
            this.put(held, picture.getPoint({ x: event.clientX, y: event.clientY }));
        }
        this.draw();
    }

    /**
     * Moves or removes the marker that has the focus, or lets go of what is held. Other keys
     * return early and keep their usual effect.
     */
    private press(event: KeyboardEvent): void {
        const marker = this.markers.find(({ element }) => element === event.target);
        const direction = DIRECTIONS[event.key];
        const { picture } = this.structure;

        if (event.key === 'Escape' && this.held) {
            // This Escape is used up here and shouldn't also reach listeners further out.
            event.stopPropagation();
            this.held = undefined;
        } else if (marker && direction) {
            // With a width of 200 a step is 4 pixels, or 1 with Shift. Below a width of 50 the
            // share would be less than 1, so 1 is the least. The width counts for both directions,
            // which makes steps up as long as steps sideways.
            const step = event.shiftKey ? 1 : Math.max(1, picture.width * STEP);
            this.put(
                { item: marker.item, marker },
                picture.clamp({ x: marker.x + direction[0] * step, y: marker.y + direction[1] * step }),
            );
        } else if (marker && /^(Delete|Backspace)$/.test(event.key)) {
            this.put({ item: marker.item, marker });
            // The following draw() removes the focused marker, so the focus goes to the item's
            // home before it gets lost.
            marker.item.home.focus();
        } else {
            return;
        }
        // Arrow keys would otherwise scroll the page as well.
        event.preventDefault();
        this.draw();
    }

    /** Without a point the marker goes back to the stock. */
    private put({ item, marker }: Held, point?: CoreCoordinates): void {
        const field = this.structure.getField(item);
        // Replaces the point of a moved marker at its old index, or adds the point of a new copy
        // at the end. With markers at 20,30 and 120,80, moving the second to 20,20 gives
        // "20,30;20,20", and moving it to no point gives "20,30". The list of markers itself stays
        // as it was until the next draw().
        const points = this.markers
            .filter(other => other.item === item)
            .map(other => (other === marker ? point : other))
            .concat(marker ? [] : point);

        if (field) {
            // If no point is left the text is empty, which getPoints() reads as no markers.
            setField(
                field,
                points
                    .filter(place => !!place)
                    .map(({ x, y }) => `${x},${y}`)
                    .join(';'),
            );
        }
    }

    /**
     * Builds everything anew from the fields. The focus and the held marker hang on the old
     * objects, so both are carried over by index, which fits as long as the points keep their
     * number and order, as they do after an arrow key.
     */
    private draw(): void {
        const { stock, picture } = this.structure;
        // Has to be read before the elements are removed, since a removed element loses the focus.
        const focused = this.markers.findIndex(({ element }) => element === document.activeElement);
        const { held } = this;
        const heldIndex = held?.marker ? this.markers.indexOf(held.marker) : -1;

        this.markers.forEach(({ element }) => element.remove());
        this.markers = stock.items.flatMap(item =>
            this.structure.getPoints(item).map(point => this.createMarker(item, point)),
        );
        if (held?.marker) {
            // tap() and put() compare markers by identity, so the held one must be the object of
            // the new drawing.
            held.marker = this.markers[heldIndex];
            held.marker?.element.setAttribute('aria-pressed', 'true');
        }
        // With an index of -1 there is no element, so a drawing doesn't pull the focus into the
        // question.
        this.markers[focused]?.element.focus({ preventScroll: true });

        picture.area.classList.toggle('qtype-drop-fits', !!held);
        // Comes after the new markers, because the used copies are counted from them.
        this.drawStock();
        this.drawZones();
    }

    /**
     * Takes what is being dragged, if anything, so that a copy on its way counts as used already.
     * Two markers on the picture and a third copy dragged from the stock make 3. A dragged marker
     * adds nothing, as it is still in the list.
     */
    private drawStock(dragged?: Held): void {
        const { held } = this;

        // A held marker isn't passed on as a held item of the stock; it switches on the last
        // argument instead.
        this.structure.stock.draw(
            item =>
                this.markers.filter(marker => marker.item === item).length +
                (dragged?.item === item && !dragged.marker ? 1 : 0),
            held?.marker ? undefined : held?.item,
            !!held?.marker,
        );
    }

    private createMarker(item: StockItem, { x, y }: CoreCoordinates): Marker {
        const { picture } = this.structure;
        // A span takes neither focus nor clicks as a button does, which fits an answer that can't
        // be changed.
        const element = document.createElement(this.isReadOnly ? 'span' : 'button');
        const field = this.structure.getField(item);
        // Whole percentages for the spoken label and the classes below: an x of 104 in a width of
        // 200 gives 52.
        const place = {
            left: Math.round((x / picture.width) * 100),
            top: Math.round((y / picture.height) * 100),
        };

        element.className = 'qtype-marker';
        // It stays on the picture.
        element.classList.toggle('qtype-marker-before', place.left > 50);
        // Compares the rounded share: 19.4 percent counts as 19 and gets the class, 19.6 counts as
        // 20 and doesn't.
        element.classList.toggle('qtype-marker-below', place.top < 20);
        element.append(
            copyContent(item),
            createHiddenText(` ${Translate.instant('addon.qtype_ddmarker.point', place)}`),
        );
        // A button without a type submits the form around it.
        if (element instanceof HTMLButtonElement) {
            element.type = 'button';
        }
        // An item has one field for all of its copies, so they show the same mark.
        if (field) {
            showMark(element, field);
        }
        // Takes the point in the picture's pixels, not the percentages.
        picture.put(element, x, y);

        return { item, element, x, y };
    }

    /** Where the markers belong that aren't right. */
    private drawZones(): void {
        const { zones = [] } = this.data;
        const { picture, stock } = this.structure;

        // Each draw() comes through here, so without this the zones would pile up.
        picture.area.querySelectorAll('.qtype-zones, .qtype-zone').forEach(element => element.remove());
        if (!zones.length) {
            return;
        }

        // Zones are given in the picture's pixels, so the drawing takes the picture's own size for
        // its view box.
        const drawing = createDrawing(picture.width, picture.height);
        drawing.classList.add('qtype-zones');
        drawing.append(...zones.map(drawZone));
        picture.area.append(drawing);

        for (const zone of zones) {
            // If the stock has no item for the choice, the label keeps just its hidden text.
            const item = stock.get(zone.choice);
            const label = document.createElement('span');
            const { x, y } = getMiddle(zone);

            label.className = 'qtype-zone';
            label.append(
                createHiddenText(Translate.instant('addon.qtype_ddmarker.zone')),
                ...(item ? [copyContent(item)] : []),
            );
            picture.put(label, x, y);
        }
    }
}
