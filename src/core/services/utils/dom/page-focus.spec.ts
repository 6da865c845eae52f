/*
 * Checks where the keyboard's focus lands after elements vanish, pages change, a menu opens or a
 * form is refused. The first group fills one page element anew for each case and sends Ionic's
 * events by hand. The listeners are registered once, and the record of what had the focus lives on
 * between cases until newer elements push old ones out.
 */
import { focusRefusedField, moveFocusWithPages, nameMenus, restoreFocus } from './page-focus';

describe('restoreFocus', () => {
    const page = document.createElement('div');
    // In a front window the event comes twice, which does no harm: the record drops its older
    // entry for the same element.
    const focus = (selector: string): void => {
        const element = page.querySelector<HTMLElement>(selector)!;
        element.focus();
        // Browsers tell it only in the window that is in front.
        element.dispatchEvent(new FocusEvent('focusin', { bubbles: true }));
    };

    beforeAll(() => {
        page.className = 'ion-page';
        document.body.append(page);
        moveFocusWithPages();
    });
    afterAll(() => page.remove());

    // The next sibling is tried first, then the one before, then what encloses them: without B
    // that is C, without C it is B. The removed form is followed by the list, yet the button wins,
    // since it had the focus before and lies in the neighbouring paragraph.
    it.each([
        { gone: 'an item', focused: ['#b button'], removed: '#b', next: 'c' },
        { gone: 'the last item', focused: ['#c button'], removed: '#c', next: 'b' },
        { gone: 'an item and the one after it', focused: ['#b button'], removed: '#b, #c', next: 'a' },
        { gone: 'the whole content of a list', focused: ['#b button'], removed: 'li', next: 'list' },
        { gone: 'only the button', focused: ['#b button'], removed: '#b button', next: 'b' },
        { gone: 'a form below its button', focused: ['#open', 'input'], removed: 'form', next: 'open' },
        { gone: 'nothing', focused: ['#a button', '#open'], removed: 'i', next: 'open' },
    ])('without $gone, the keyboard goes on at "$next"', ({ focused, removed, next }) => {
        // The fixed height matters once the items are gone: an empty list would be zero pixels
        // high, and such an element is passed over.
        page.innerHTML = `
            <h1>Comments</h1>
            <p><button id="open">Answer</button></p><form><input /></form>
            <ul id="list" style="height: 9px">
                <li id="a">A <button>Delete</button></li>
                <li id="b">B <button>Delete</button></li>
                <li id="c">C <button>Delete</button></li>
            </ul>`;
        focused.forEach(focus);
        page.querySelectorAll(removed).forEach(element => element.remove());
        restoreFocus();

        expect(document.activeElement?.id).toBe(next);
    });

    it('leads from a large title to the one in the bar when that is read in its place', () => {
        page.innerHTML =
            '<h1 id="bar">Comments</h1><button id="old"></button><h1 id="large" tabindex="-1">Comments</h1>';
        focus('#old');
        focus('#large');
        const title = document.activeElement as HTMLElement;
        // The hidden title is newest in the record and ends the search there, so the older button
        // doesn't get the focus, though it is still visible.
        title.ariaHidden = 'true';
        title.blur();
        restoreFocus();

        expect(document.activeElement?.id).toBe('bar');
    });

    it('leads to the title of a page that opens, also when it is drawn late', async () => {
        page.innerHTML = '<header class="late"><h1>Comments</h1></header><style>.late { visibility: hidden }</style>';
        (document.activeElement as HTMLElement | null)?.blur();
        // The same page plays both parts: leaving notes its parent, and an entering page with
        // another parent is ignored.
        page.dispatchEvent(new Event('ionViewWillLeave'));
        page.dispatchEvent(new Event('ionViewDidEnter'));
        expect(document.activeElement).toBe(page);

        page.querySelector('header')!.className = '';
        await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Comments'));
    });

    it('leads to the name of what is open where the list beside it has the title', () => {
        // A direct child that isn't displayed switches the search from h1 to h2. With visibility:
        // hidden it wouldn't, as the plain check ignores that property.
        page.innerHTML =
            '<header class="core-title-of-list" style="display: none"><h1>Essays</h1></header><h2>By Ana</h2>';
        page.dispatchEvent(new Event('ionViewWillLeave'));
        page.dispatchEvent(new Event('ionViewDidEnter'));

        expect(document.activeElement?.textContent).toBe('By Ana');
    });

    it('names a menu after its button, which has lost the focus by then', () => {
        nameMenus();
        page.innerHTML = '<button id="open" aria-label="Duration, Until">Until</button>';
        focus('#open');
        (document.activeElement as HTMLElement).blur();
        const menu = Object.assign(document.createElement('div'), { focusTrap: true });
        page.append(menu);
        menu.dispatchEvent(new Event('ionPopoverWillPresent', { bubbles: true }));

        expect([menu.role, menu.ariaLabel]).toEqual(['dialog', 'Duration, Until']);
    });

    it('leads back to what has opened a page, also if a field of that one had the focus at once', () => {
        page.innerHTML = '<h1>Courses</h1><button id="search">Search</button>';
        const search = document.body.appendChild(document.createElement('div'));
        search.innerHTML = '<input />';
        focus('#search');
        search.querySelector('input')!.focus();

        page.dispatchEvent(new Event('ionViewWillLeave'));
        // This makes it the page left last, so the focus in its field may be moved when the first
        // page enters again.
        search.dispatchEvent(new Event('ionViewWillLeave'));
        page.dispatchEvent(new Event('ionViewDidEnter'));
        expect(document.activeElement?.id).toBe('search');
        search.remove();
    });
});

// The field is sought in the marked element itself, then in the siblings before it, nearest first,
// then in those after it. So the second form yields the select in the div, not the one that
// follows the message.
it.each([
    ['<select></select><select id="wrong" class="ng-invalid ng-touched"></select>'],
    ['<select></select><div><select id="wrong"></select></div><p role="alert">Missing</p><select></select>'],
    ['<select></select><section><h3>Two</h3><p role="alert">Missing</p><select id="wrong"></select></section>'],
])('the first field that says what is wrong gets the focus: %s', async html => {
    const form = document.body.appendChild(document.createElement('form'));
    form.innerHTML = html;
    await focusRefusedField(form);

    expect(document.activeElement?.id).toBe('wrong');
    form.remove();
});
