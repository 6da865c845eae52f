/*
 * Drives the three dragging engines in a real document and checks what ends up in the hidden
 * fields. show() builds a form with the rendered text and its fields, a test creates an engine on
 * them, and drags, clicks and keys then act on elements that are looked up anew for each step,
 * since an engine may have replaced them. The root, the engine and the count of changes are
 * shared, so each test has to set them through show() and its own engine before the clean-up
 * destroys them.
 */
import { useApp } from '../../../testing/unit/app';
import { AddonQtypeDdImageOrTextQuestion } from '../ddimageortext/classes/ddimageortext';
import { AddonQtypeDdMarkerQuestion } from '../ddmarker/classes/ddmarker';
import { AddonQtypeDdwtosQuestion } from '../ddwtos/classes/ddwtos';

/**
 * Choice 1 exists in both groups, so only the group tells fish from reeds. The tests use reeds
 * once at most, while water, with its copies set to 0, fills two gaps at the same time.
 */
const WORDS = `
    <p>Herons eat <span class="drop" data-place="1" data-group="1"></span> in
        <span class="drop" data-place="2" data-group="2"></span> and
        <span class="drop" data-place="3" data-group="2"></span>.</p>
    <div class="drags">
        <span class="drag" data-choice="1" data-group="1">fish</span>
        <span class="drag" data-choice="1" data-group="2">reeds</span>
        <span class="drag" data-choice="2" data-group="2" data-copies="0">water</span>
    </div>`;
/**
 * The width and height stand for the picture's own size, to which the expected points refer. There
 * are two copies of nest.
 */
const PICTURE = `
    <img class="dropbackground" width="200" height="100" alt="A heron">
    <div class="drags">
        <span class="drag" data-choice="1" data-group="1">beak</span>
        <span class="drag" data-choice="2" data-copies="2">nest</span>
    </div>`;

describe('Answering by dragging', () => {
    useApp();

    let root: HTMLElement;
    let engine: { destroy(): void };
    let changes: number;

    // The fields go into the form but not into the root, as in the component, so an engine can
    // redraw the root without losing them.
    const show = (html: string, fields: Record<string, string>): HTMLInputElement[] => {
        const form = document.body.appendChild(document.createElement('form'));
        root = form.appendChild(document.createElement('div'));
        // Gives the gaps a fixed size and some distance, so that the middle of one doesn't lie in
        // another.
        root.innerHTML = `<style>.qtype-drop { display: inline-block; width: 60px; height: 30px; margin: 20px; }</style>${html}`;
        changes = 0;
        // The events bubble, so one listener on the form counts the changes of all fields.
        form.addEventListener('change', () => changes++);

        return Object.entries(fields).map(([name, value]) => {
            const field = form.appendChild(document.createElement('input'));
            field.type = 'hidden';
            field.name = name;
            field.value = value;
            // The first letter of the name decides the kind: p1 is the field of place 1, c2 that
            // of choice 2.
            field.dataset[name.startsWith('p') ? 'place' : 'choice'] = name.substring(1);

            return field;
        });
    };
    // The values come in the order in which the fields were added, which is the order of the
    // expected lists.
    const getAnswers = (): string[] => [...new FormData(root.closest('form')!).values()] as string[];
    const find = (selector: string, index = 0): HTMLElement => root.querySelectorAll<HTMLElement>(selector)[index];
    // Searches the stock alone, because a gap or a marker can show the same word.
    const item = (text: string): HTMLElement =>
        [...root.querySelectorAll<HTMLElement>('.drags .qtype-drag')].find(({ textContent }) =>
            textContent.includes(text),
        )!;
    // In window coordinates, like those of a pointer event.
    const getMiddle = (element: Element): { clientX: number; clientY: number } => {
        const { left, top, width, height } = element.getBoundingClientRect();

        return { clientX: left + width / 2, clientY: top + height / 2 };
    };
    // Has to bubble, as keys are listened for on the root and not on the element itself.
    const press = (element: Element, key: string): void => {
        element.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    };

    /** As a mouse does it: a finger's marker points above the finger. */
    const drag = (source: Element, to: { clientX: number; clientY: number }): void => {
        // All three events go to the source, wherever the pointer is, as they do while a pointer
        // is captured.
        const send = (type: string, point: object): void => {
            const options = { bubbles: true, isPrimary: true, pointerId: 1, pointerType: 'mouse', ...point };
            source.dispatchEvent(new PointerEvent(type, options));
        };

        send('pointerdown', getMiddle(source));
        send('pointermove', to);
        send('pointerup', to);
        // A browser sends a click after the release, and it mustn't count as a tap on top of the
        // drop. If the drop has replaced the source, the root gets the click instead.
        (source.isConnected ? source : root).dispatchEvent(new MouseEvent('click', { bubbles: true }));
    };

    beforeEach(() => {
        // The browser only knows pointers of its own.
        vi.spyOn(Element.prototype, 'setPointerCapture').mockReturnValue();
    });
    afterEach(() => {
        engine.destroy();
        root.closest('form')!.remove();
        vi.restoreAllMocks();
    });

    describe('words into gaps', () => {
        const begin = (fields: Record<string, string>, isReadOnly = false): void => {
            const elements = show(WORDS, fields);
            engine = new AddonQtypeDdwtosQuestion(root, elements, isReadOnly);
        };

        it('shows what the fields hold', () => {
            begin({ p1: '', p2: '2', p3: '2' });

            // The name and state of a gap are part of its text; the line breaks of the markup are
            // folded into single spaces first.
            expect(root.querySelector('p')!.textContent.replace(/\s+/g, ' ')).toBe(
                'Herons eat Gap 1: empty in Gap 2: water and Gap 3: water.',
            );
        });

        it('takes words from the stock to a gap of their group, from gap to gap, and back', () => {
            begin({ p1: '', p2: '', p3: '2' });

            // Index 1 is gap 2, which is of the other group, so fish isn't taken.
            drag(item('fish'), getMiddle(find('.qtype-drop', 1)));
            expect(getAnswers()).toEqual(['', '', '2']);
            drag(item('fish'), getMiddle(find('.qtype-drop')));
            drag(item('reeds'), getMiddle(find('.qtype-drop', 1)));
            expect(getAnswers()).toEqual(['1', '1', '2']);
            // Its only copy is used.
            drag(item('reeds'), getMiddle(find('.qtype-drop', 2)));
            expect(getAnswers()).toEqual(['1', '1', '2']);
            // Both gaps are filled, with reeds and water, so the two words change places.
            drag(find('.qtype-drop', 1), getMiddle(find('.qtype-drop', 2)));
            expect(getAnswers()).toEqual(['1', '2', '1']);
            // Far away from any gap, which sends the word back to the stock.
            drag(find('.qtype-drop'), { clientX: 900, clientY: 900 });
            expect(getAnswers()).toEqual(['', '2', '1']);
            // One each for fish and reeds, two for the exchange, which changes both fields, and
            // one for taking fish out. The refused drops don't count.
            expect(changes).toBe(5);
        });

        it('does the same by taps and keys', () => {
            begin({ p1: '', p2: '', p3: '' });

            // The first gap is of another group than water, so the tap on it changes nothing.
            item('water').click();
            find('.qtype-drop').click();
            expect(getAnswers()).toEqual(['', '', '']);
            item('water').click();
            find('.qtype-drop', 1).click();
            // The other way round: an empty gap is tapped first, and the word tapped next goes
            // into it.
            find('.qtype-drop', 2).click();
            item('reeds').click();
            expect(getAnswers()).toEqual(['', '2', '1']);
            // Tapping a filled gap picks up its word, which can then be given back.
            find('.qtype-drop', 2).click();
            find('.qtype-drag-back').click();
            expect(getAnswers()).toEqual(['', '2', '']);
            press(find('.qtype-drop', 1), 'Delete');
            expect(getAnswers()).toEqual(['', '', '']);
        });

        it('leaves an answer alone that is over', () => {
            begin({ p1: '1', p2: '', p3: '' }, true);

            // In an open answer this drag would empty the gap.
            drag(find('.qtype-drop'), { clientX: 900, clientY: 900 });
            item('water').click();
            find('.qtype-drop', 1).click();
            expect(getAnswers()).toEqual(['1', '', '']);
            // Without buttons the keyboard has nothing to press either.
            expect(root.querySelector('button')).toBeNull();
        });
    });

    it('puts items onto places of a picture that is shown smaller than it is', () => {
        const fields = show(PICTURE, { p1: '', p2: '' });
        // Both places are of group 1, like beak, so the drop below depends on the position alone.
        const size = { group: 1, width: 40, height: 20 };
        engine = new AddonQtypeDdImageOrTextQuestion(root, fields, {
            places: [
                { place: 1, x: 20, y: 10, ...size, label: 'Head' },
                { place: 2, x: 120, y: 60, ...size },
            ],
        });

        // A place without a label is named by its number.
        expect([...root.querySelectorAll('.qtype-drop')].map(({ textContent }) => textContent)).toEqual([
            'Head: empty',
            'Place 2: empty',
        ]);
        drag(item('beak'), getMiddle(find('.qtype-drop', 1)));
        expect(getAnswers()).toEqual(['', '1']);
    });

    it('puts markers to any point of a picture', () => {
        const fields = show(PICTURE, { c1: '', c2: '20,30' });
        engine = new AddonQtypeDdMarkerQuestion(root, fields, {});
        const picture = find('.qtype-picture');
        // Half of 200 by 100, so distances on the screen have to be doubled to get the picture's
        // pixels.
        Object.assign(picture.style, { position: 'relative', width: '100px', height: '50px' });
        const { left, top } = picture.getBoundingClientRect();
        // Counts from the upper left corner of the picture as it is shown.
        const at = (x: number, y: number): { clientX: number; clientY: number } => ({
            clientX: left + x,
            clientY: top + y,
        });

        // The picture is half its size.
        drag(item('nest'), at(60, 40));
        expect(getAnswers()).toEqual(['', '20,30;120,80']);
        // Both copies of nest lie on the picture by now, so there is none left to drag.
        drag(item('nest'), at(10, 10));
        expect(getAnswers()).toEqual(['', '20,30;120,80']);
        // The first marker moves to 20,20. The second is then dropped below the picture, which is
        // 50 pixels high on the screen, and its point disappears.
        drag(find('.qtype-marker'), at(10, 10));
        drag(find('.qtype-marker', 1), at(10, 200));
        expect(getAnswers()).toEqual(['', '20,20']);

        // By keys: to the middle, and on from there.
        item('beak').click();
        press(document.activeElement!, 'ArrowRight');
        // One step is 2 percent of the width of 200, so x grows from 100 to 104, which the label
        // gives as 52 percent.
        expect(getAnswers()).toEqual(['104,50', '20,20']);
        expect(document.activeElement!.textContent).toBe('beak 52% from the left, 50% from the top');
        press(document.activeElement!, 'Delete');
        expect(getAnswers()).toEqual(['', '20,20']);
    });

    it('shows where markers belong', () => {
        const fields = show(PICTURE, { c1: '10,10', c2: '' });
        // The engine takes the mark of an answer from its field, and the class stands for it here.
        fields[0].className = 'core-question-incorrect';
        engine = new AddonQtypeDdMarkerQuestion(root, fields, {
            readonly: true,
            zones: [{ choice: 1, shape: 'circle', x: 50, y: 50, radius: 20 }],
        });

        expect(find('.qtype-marker').querySelector('ion-icon')!.getAttribute('aria-label')).toBe('Incorrect');
        // The picture's own size, so that the circle at 50,50 needs no conversion.
        expect(find('.qtype-zones').getAttribute('viewBox')).toBe('0 0 200 100');
        // The zone is for choice 1, so its label copies the content of beak after the hidden
        // words.
        expect(find('.qtype-zone').textContent).toBe('Belongs here: beak');
    });
});
