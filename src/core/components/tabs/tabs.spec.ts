/*
 * Renders tabs inside small host components and checks them from outside, by the text that can be
 * seen, the ARIA states, the focus and the ids they emit. The helpers share one fixture, which
 * show() creates anew and the hook after each test destroys. Opening a tab is asynchronous, so
 * most expectations are polled until they hold. The last group fills the bar with more buttons
 * than it has room for and measures where they lie.
 */
import { Component, type ComponentRef, ViewChild } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { CorePlatform } from '@core/services/platform';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreTabComponent } from './tab';
import { CoreTabsComponent } from './tabs';

/**
 * Host whose fields the tests change while it runs. A panel says "loaded" only once its tab has
 * been open, which shows that content can wait until then.
 */
@Component({
    imports: [CoreTabComponent, CoreTabsComponent],
    template: `
        <div class="ion-page" style="width: 100%">
            <core-tabs [hideUntil]="isReady" [selectedIndex]="selectedIndex" (ionChange)="opened.push($event.id)">
                @for (tab of tabs; track tab.id) {
                    <core-tab [id]="tab.id" [title]="tab.id" [enabled]="tab.enabled" #panel>
                        In {{ tab.id }}{{ panel.loaded ? ', loaded' : '' }}
                    </core-tab>
                }
            </core-tabs>
        </div>
    `,
})
class TestComponent {
    isReady = true;
    selectedIndex = 0;
    tabs: { id: string; enabled?: boolean }[] = [{ id: 'a' }, { id: 'b' }, { id: 'c' }];
    /**
     * Ids in the order in which the tabs reported them, the one opened at the start included.
     */
    opened: string[] = [];

    @ViewChild(CoreTabsComponent, { static: true }) component!: CoreTabsComponent;
}

/**
 * Has a real header with a place for buttons at its end, since the tabs' own buttons are to turn
 * up there and not in the panels.
 */
@Component({
    imports: [CoreNavBarButtonsComponent, CoreTabComponent, CoreTabsComponent, IonButtons, IonHeader, IonToolbar],
    template: `
        <div class="ion-page">
            <ion-header
                ><ion-toolbar><ion-buttons slot="end" /></ion-toolbar
            ></ion-header>
            <core-tabs hideUntil>
                <core-tab id="a"
                    ><core-navbar-buttons slot="end"><button>Edit a</button></core-navbar-buttons></core-tab
                >
                <core-tab id="b"
                    ><core-navbar-buttons slot="end"><button>Edit b</button></core-navbar-buttons></core-tab
                >
            </core-tabs>
        </div>
    `,
})
class ButtonsComponent {}

describe('CoreTabsComponent', () => {
    const app = useApp();
    let fixture: ComponentRef<TestComponent>;
    let test: TestComponent;

    const findAll = (selector: string): HTMLElement[] => [...fixture.location.nativeElement.querySelectorAll(selector)];
    const find = (selector: string): HTMLElement => findAll(selector)[0];
    // innerText leaves out what CSS hides, so this gives the words of the bar followed by those of
    // the open panel alone.
    const getText = (): string => find('core-tabs').innerText.replace(/\s+/g, ' ').trim();
    const expectText = (text: string): Promise<void> =>
        vi.waitFor(() => {
            // Runs at each try: fields that a test has just set reach the template only through
            // change detection, and so may what a tab did meanwhile.
            fixture.changeDetectorRef.detectChanges();
            expect(getText()).toBe(text);
        });
    const show = async (members: Partial<TestComponent> = {}): Promise<void> => {
        fixture = render(app, TestComponent, members);
        test = fixture.instance;
        // While the tabs are held back, ready() stays pending, and waiting for it here would block
        // the test.
        if (test.isReady) {
            await test.component.ready();
            fixture.changeDetectorRef.detectChanges();
        }
    };
    /** Presses the phone's back button, which the tabs may leave to others. */
    const goBack = async (expected: { isLeft: boolean; selected: string }): Promise<void> => {
        // Without any handler the page would be left. A handler that registers takes the press
        // over, and gives it back by calling the function it is passed.
        let isLeft = true;
        const register = (_: number, handler: (processNextHandler: () => void) => void): void => {
            isLeft = false;
            handler(() => (isLeft = true));
        };
        document.dispatchEvent(new CustomEvent('ionBackButton', { detail: { register } }));
        // Both are compared together, so a press that goes to the right tab but also leaves the
        // page fails.
        await vi.waitFor(() => expect({ isLeft, selected: test.component.selected }).toEqual(expected));
    };

    afterEach(() => fixture.destroy());

    it('keeps nobody waiting when it goes before a tab was open', async () => {
        await show({ isReady: false });
        // Asked for before the fixture goes, so that the promise is still open when the tabs are
        // destroyed.
        const ready = test.component.ready();
        fixture.destroy();

        await expect(ready).resolves.toBeUndefined();
    });

    // The index counts disabled tabs too. When it points to a disabled tab or past the end, the
    // first enabled one opens. In the last case a single tab is left, and the bar with its word is
    // gone.
    it.each([
        { selectedIndex: 0, disabled: '', text: 'a b c In a, loaded' },
        { selectedIndex: 2, disabled: '', text: 'a b c In c, loaded' },
        { selectedIndex: 1, disabled: 'b', text: 'a c In a, loaded' },
        { selectedIndex: 7, disabled: 'a', text: 'b c In b, loaded' },
        { selectedIndex: 0, disabled: 'ac', text: 'In b, loaded' },
    ])(
        'opens tab $selectedIndex first, but for the disabled ones: $disabled',
        async ({ selectedIndex, disabled, text }) => {
            await show({ selectedIndex, tabs: ['a', 'b', 'c'].map(id => ({ id, enabled: !disabled.includes(id) })) });

            await expectText(text);
        },
    );

    it('waits until the tabs can be shown', async () => {
        await show({ isReady: false });
        const ready = vi.fn();
        void CoreDirectivesRegistry.waitDirectiveReady(find('core-tabs'), CoreTabsComponent).then(ready);
        // Gives a promise that resolves too early the time to do so; without the pause the check
        // below could pass by mere speed.
        await new Promise(resolve => setTimeout(resolve, 20));
        await expectText('Loading');
        expect(ready).not.toHaveBeenCalled();

        test.isReady = true;
        await expectText('a b c In a, loaded');
        await vi.waitFor(() => expect(ready).toHaveBeenCalled());
    });

    it('opens tabs by tap, id and position, and tells once about each', async () => {
        await show({ tabs: [{ id: '1' }, { id: '2' }, { id: '3', enabled: false }] });

        // An id that starts with a digit has to be escaped in a selector: "\32 " stands for the
        // character 2.
        find('#\\32 -tab').click();
        // None of these four calls may change or report anything: tab 2 is open already, "nowhere"
        // is no tab, index 2 belongs to the disabled one and -1 to none.
        await test.component.selectTab(2);
        await test.component.selectTab('nowhere');
        await test.component.selectByIndex(2);
        await test.component.selectByIndex(-1);
        await expectText('1 2 In 2, loaded');
        // Looks at buttons and panels at once: exactly one of each may be marked as open, and they
        // must belong together.
        expect(findAll('[aria-selected=true], core-tab[aria-hidden=false]').map(({ id }) => id)).toEqual([
            '2-tab',
            '2',
        ]);

        await test.component.selectByIndex(0);
        // The first 1 comes from the opening at the start, the second from going back to it.
        expect(test.opened).toEqual(['1', '2', '1']);
    });

    it('opens a tab at the second try when the first has failed', async () => {
        await show();
        // The method is protected, hence the cast. It is replaced only after show(), so the first
        // tab opens normally, and only for one call.
        const { component } = test as unknown as { component: { loadTab(): Promise<void> } };
        vi.spyOn(component, 'loadTab').mockRejectedValueOnce(new Error('No connection'));

        await expect(test.component.selectTab('b')).rejects.toThrow('No connection');
        // A failed try must not leave b noted as the open tab, or this call would take it for
        // done.
        await test.component.selectTab('b');
        await expectText('a b c In b, loaded');
    });

    it('follows tabs that come, go and are disabled', async () => {
        await show({ tabs: [{ id: 'b' }] });
        await expectText('In b, loaded');

        // The new tab registers last but stands first in the page, and the bar has to follow the
        // page. The open tab stays the same although its position moves from 0 to 1.
        test.tabs.unshift({ id: 'a' });
        await expectText('a b In b, loaded');

        // Disabling the open tab makes the first enabled one open in its place.
        test.tabs[1].enabled = false;
        test.tabs.push({ id: 'c' });
        await expectText('a c In a, loaded');
    });

    it('goes back through the open tabs before the page is left', async () => {
        await show();
        await test.component.selectTab('b');
        await test.component.selectTab('c');

        await goBack({ isLeft: false, selected: 'b' });
        // While another page lies on top, the press belongs to that page. The history is kept
        // meanwhile: after the return, the next press still leads from b to a.
        find('.ion-page').dispatchEvent(new CustomEvent('ionViewDidLeave'));
        await goBack({ isLeft: true, selected: 'b' });
        find('.ion-page').dispatchEvent(new CustomEvent('ionViewDidEnter'));
        await goBack({ isLeft: false, selected: 'a' });
        await goBack({ isLeft: true, selected: 'a' });
    });

    it('is worked by keyboard', async () => {
        await show();
        const press = (key: string): void => {
            document.activeElement?.dispatchEvent(
                new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
            );
        };

        // Arrows go round, so left of the first tab comes the last. They move only the focus; it
        // takes Enter to open the tab that has it.
        find('#a-tab').focus();
        press('ArrowLeft');
        expect(document.activeElement?.id).toBe('c-tab');
        press('Home');
        press('ArrowRight');
        press('Enter');
        await expectText('a b c In b, loaded');
    });

    it("shows only the open tab's buttons in the header", async () => {
        const component = render(app, ButtonsComponent);
        const root: HTMLElement = component.location.nativeElement;
        const getButtons = (): string => root.querySelector('ion-header')?.innerText.trim() ?? '';
        // Also covers the tab that is open from the start: the buttons of b must be hidden without
        // b ever having been opened.
        await vi.waitFor(() => expect(getButtons()).toBe('Edit a'));

        root.querySelector<HTMLElement>('#b-tab')?.click();
        await vi.waitFor(() => expect(getButtons()).toBe('Edit b'));
        component.destroy();
    });

    describe('with more tabs than fit', () => {
        const tabs = Array.from({ length: 10 }, (_, index) => ({ id: `Competencies${index}` }));
        /** Positions of the buttons that can be read to their end. */
        const getVisible = (): number[] => {
            const { left, right } = find('core-tabs-bar').getBoundingClientRect();
            const isVisible = (tab: HTMLElement): boolean => {
                const box = tab.getBoundingClientRect();

                // A pixel of tolerance on both sides, as boxes can lie at fractions.
                return box.left >= left - 1 && box.right <= right + 1;
            };

            return findAll('[role=tab]').flatMap((tab, index) => (isVisible(tab) ? [index] : []));
        };
        const getArrows = (): HTMLElement[] => findAll('core-tabs-bar > button');
        const isCutOff = ({ clientWidth, scrollWidth }: HTMLElement): boolean => scrollWidth > clientWidth;

        it.each(['ltr', 'rtl'])('turns pages of buttons, whose words are whole (%s)', async direction => {
            document.dir = direction;
            // Makes the bar jump instead of glide, so that positions are final right after a
            // click. Like the direction of the document it outlives the fixture, and both are put
            // back at the end.
            const motion = vi.spyOn(CorePlatform.instance, 'prefersReducedMotion').mockReturnValue(true);
            await show({ tabs });
            // At the very start there is nothing before, so the arrow forward is the only one.
            await vi.waitFor(() => expect(getArrows().map(({ className }) => className)).toEqual(['core-tabs-on']));
            expect(getVisible()).toContain(0);
            expect(findAll('[role=tab] span').some(isCutOff)).toBe(false);

            const seen = new Set(getVisible());
            // Serves as a loop: each failed try notes the visible buttons and turns one page,
            // until only the arrow back is left.
            await vi.waitFor(() => {
                getVisible().forEach(index => seen.add(index));
                find('.core-tabs-on')?.click();
                expect(getArrows().map(({ className }) => className)).toEqual(['core-tabs-back']);
            });
            expect(getVisible()).toContain(9);
            getVisible().forEach(index => seen.add(index));
            // All ten were seen whole at some time, so no page skips a button.
            expect(seen.size).toBe(10);

            find('.core-tabs-back').click();
            await vi.waitFor(() => expect(getVisible()).not.toContain(9));
            document.dir = '';
            motion.mockRestore();
        });

        it('brings the open one into view, past disabled ones', async () => {
            await show({ tabs: tabs.map((tab, index) => ({ ...tab, enabled: index > 2 })), selectedIndex: 7 });

            // The index 7 counts all ten tabs, but the bar has no buttons for the three disabled
            // ones: 7 - 3 = 4.
            await vi.waitFor(() => expect(getVisible()).toContain(4));
            expect(findAll('[role=tab]')[4].ariaSelected).toBe('true');
        });
    });
});
