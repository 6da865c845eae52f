/*
 * Runs the slides in a real layout, within a host component that is 200 pixels wide and marks the
 * active item with an exclamation mark. A test calls show(), which wraps a source of strings in a
 * manager, renders the host and loads the items. Then it moves by the component's methods, by
 * scrolling, or by loading another list into the same source. The outcome is read from the scroll
 * position, the manager's selected item and the host's log of events.
 */
import { Component, type ComponentRef, NgZone, ViewChild } from '@angular/core';
import { CoreSwipeSlidesItemsManager } from '@core/classes/items-management/swipe-slides-items-manager';
import { CoreSwipeSlidesItemsManagerSource } from '@core/classes/items-management/swipe-slides-items-manager-source';
import { nextTicks } from '@core/utils/timing';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreSwipeSlidesComponent, type SwipeSlidesOptions } from './swipe-slides';

/**
 * Its list can be exchanged: a test assigns months and calls load() again, as when items come in
 * later.
 */
class Months extends CoreSwipeSlidesItemsManagerSource<string> {
    constructor(
        public months: string[],
        initialItem?: string,
    ) {
        super(initialItem);
    }

    getItemId(month: string): string {
        return month;
    }

    protected async loadItems(): Promise<string[]> {
        return this.months;
    }
}

@Component({
    imports: [CoreSwipeSlidesComponent],
    template: `
        <core-swipe-slides
            style="width: 200px"
            [manager]="manager"
            [options]="options"
            (onWillChange)="log.push('will ' + $event.index)"
            (onDidChange)="log.push('did ' + $event.index)"
        >
            <ng-template let-month="item" let-active="active">{{ month }}{{ active ? '!' : '' }}</ng-template>
        </core-swipe-slides>
    `,
})
class CalendarComponent {
    manager = new CoreSwipeSlidesItemsManager<string>(new Months([]));
    options: SwipeSlidesOptions = {};
    log: string[] = [];

    @ViewChild(CoreSwipeSlidesComponent) slides!: CoreSwipeSlidesComponent<string>;
}

describe('CoreSwipeSlidesComponent', () => {
    const app = useApp();
    let calendar: ComponentRef<CalendarComponent>;
    let months: Months;

    // Angular updates the page after work in its zone, which the tests themselves have to enter.
    const run = <T>(action: () => T): T => app.injector.get(NgZone).run(action);
    const show = async (source: Months, options: SwipeSlidesOptions = {}): Promise<void> => {
        months = source;
        const manager = new CoreSwipeSlidesItemsManager<string>(source);
        calendar = run(() => render(app, CalendarComponent, { manager, options }));
        await run(() => source.load());
    };
    const getSelected = (): string | null => calendar.instance.manager.getSelectedItem();
    /** What is in the frame. */
    const getShown = (): string => {
        const slider = calendar.location.nativeElement.querySelector('.core-slides') as HTMLElement;

        // Position by width gives the index: 400 / 200 is slide 2. On the way, 300 / 200 gives
        // 1.5, where there is no child, so the result is undefined until a slide stands exactly in
        // its place.
        return (slider.children[slider.scrollLeft / slider.clientWidth] as HTMLElement)?.innerText;
    };

    afterEach(() => calendar.destroy());

    // An initialSlide of 1 wins over March at 2, as the option is asked first. Positions outside
    // of the three slides are clamped: 9 becomes 2 and -3 becomes 0.
    it.each([
        { initialSlide: undefined, initialItem: undefined, index: 0 },
        { initialSlide: undefined, initialItem: 'March', index: 2 },
        { initialSlide: undefined, initialItem: 'Never', index: 0 },
        { initialSlide: 1, initialItem: 'March', index: 1 },
        { initialSlide: 9, initialItem: undefined, index: 2 },
        { initialSlide: -3, initialItem: undefined, index: 0 },
    ])('begins with slide $index for $initialSlide and $initialItem', async ({ initialSlide, initialItem, index }) => {
        await show(new Months(['January', 'February', 'March'], initialItem), { initialSlide });

        await vi.waitFor(() => expect(getShown()).toBe(`${months.months[index]}!`));
        expect(getSelected()).toBe(months.months[index]);
        // Beginning counts as a change: select() emits both events. Scrolling to that slide must
        // not add another pair, as it is already the shown and active one.
        expect(calendar.instance.log).toEqual([`will ${index}`, `did ${index}`]);
    });

    it('is as high as the slide that is shown, also when that grows', async () => {
        await show(new Months(['January', 'February']), { autoHeight: true });
        await vi.waitFor(() => expect(getShown()).toBe('January!'));
        const slider = calendar.location.nativeElement.querySelector('.core-slides') as HTMLElement;
        const [january, february] = slider.children as unknown as HTMLElement[];
        const addPicture = (slide: HTMLElement, height: number): void => {
            slide.appendChild(document.createElement('div')).style.height = `${height}px`;
        };

        addPicture(january, 300);
        addPicture(february, 500);
        // No waiting here: reading offsetHeight has the browser lay out the page at once, before a
        // resize observer could be called.
        expect(slider.offsetHeight).toBe(january.offsetHeight);
        expect(slider.offsetHeight).toBeGreaterThan(300);
        expect(slider.offsetHeight).toBeLessThan(500);

        await run(() => calendar.instance.slides.slideNext(false));
        await vi.waitFor(() => expect(slider.offsetHeight).toBeGreaterThan(500));
        expect(slider.offsetHeight).toBe(february.offsetHeight);
    });

    it('has nothing to tell without items', async () => {
        await show(new Months([]));
        expect([getSelected(), calendar.instance.log]).toEqual([null, []]);
    });

    it('moves to items, also to those that have just come, and stays with one that others come before', async () => {
        await show(new Months(['March']));
        await vi.waitFor(() => expect(getShown()).toBe('March!'));
        calendar.instance.log = [];

        months.months = ['March', 'April', 'May'];
        // slideToIndex() waits for the update that this load begins. Otherwise it would scroll
        // before April and May are in the page.
        await run(async () => {
            await months.load();
            await calendar.instance.slides.slideToItem('May');
        });
        await vi.waitFor(() => expect(getShown()).toBe('May!'));
        // Nobody has seen April, which lies between.
        await vi.waitFor(() => expect(calendar.instance.log).toEqual(['will 2', 'did 2']));
        expect(getSelected()).toBe('May');

        calendar.instance.log = [];
        // May goes from index 2 to 3. keepItem() sets the shown index before it moves the slides,
        // so their scrolling finds nothing new to tell.
        months.months = ['February', ...months.months];
        await run(() => months.load());
        await run(() => calendar.instance.slides.slideToItem('Never'));
        await vi.waitFor(() => expect(getShown()).toBe('May!'));
        expect(calendar.instance.log).toEqual([]);

        await run(() => calendar.instance.slides.slidePrev(false));
        await vi.waitFor(() => expect(calendar.instance.log).toEqual(['will 2', 'did 2']));
        expect(getSelected()).toBe('April');
    });

    it('shows the right item when it comes into sight after everything has loaded', async () => {
        await show(new Months(['March']));
        await vi.waitFor(() => expect(getShown()).toBe('March!'));
        const element: HTMLElement = calendar.location.nativeElement;

        // Without a layout the slider's width is 0, so moving to slide 2 would scroll to 2 * 0.
        element.style.display = 'none';
        months.months = ['January', 'February', 'March'];
        await run(() => months.load());
        await nextTicks(2);
        // Browsers tell of sizes once a frame.
        await new Promise(requestAnimationFrame);
        // Frame callbacks run before sizes are told in the same frame, so only after a second one
        // has the component noted the width of 0. Shown again earlier, the width would seem
        // unchanged and nothing would move the slides to March.
        await new Promise(requestAnimationFrame);
        element.style.display = '';
        await vi.waitFor(() => expect(getShown()).toBe('March!'));
        expect(getSelected()).toBe('March');
    });

    it('tells of an item of another list in the place of the one that was shown', async () => {
        await show(new Months(['May', 'June', 'July'], 'June'));
        await vi.waitFor(() => expect(getShown()).toBe('June!'));
        calendar.instance.log = [];

        // December takes index 1, where June was. As there is nothing to scroll, slideToIndex()
        // has to see that the selected item is another one and select December itself.
        months.months = ['November', 'December', 'January'];
        await run(async () => {
            await months.load();
            await calendar.instance.slides.slideToItem('December');
        });
        await vi.waitFor(() => expect(getShown()).toBe('December!'));
        expect(getSelected()).toBe('December');
        expect(calendar.instance.log).toEqual(['will 1', 'did 1']);
    });

    it('lets somebody who swipes go on when the data of the item come', async () => {
        await show(new Months(['March', 'April', 'May'], 'April'));
        await vi.waitFor(() => expect(getShown()).toBe('April!'));
        const slider = calendar.location.nativeElement.querySelector('.core-slides') as HTMLElement;

        slider.scrollBy({ left: slider.clientWidth, behavior: 'smooth' });
        await vi.waitFor(() => expect(slider.scrollLeft).toBeGreaterThan(slider.clientWidth));
        // The selected item is still at the shown index, so keepItem() moves nothing. A jump to
        // that slide would break off the swipe.
        run(() => months.notifyItemsUpdated());

        await vi.waitFor(() => expect(getShown()).toBe('May!'));
    });
});
