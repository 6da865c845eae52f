/*
 * Checks when a block is folded, and how taps, the keyboard and a new measuring change that. The
 * tests of the directive render a host whose block starts 300 pixels high, wait until it has been
 * measured, and then read its height, the text of its button and its CSS properties. The last part
 * goes through the text directive, where the content is replaced while the limit stays.
 */
import { Component, type ComponentRef } from '@angular/core';
import { useApp } from '../../testing/unit/app';
import { render } from '../../testing/unit/render';
import { CoreCollapsibleItemDirective } from './collapsible-item';
import { CoreFormatTextDirective } from './format-text';

/**
 * The colour is set on the page and not on the block, so the directive has to go up through the
 * parents to find it.
 */
@Component({
    imports: [CoreCollapsibleItemDirective],
    template: `
        <div class="ion-page" style="background: rgb(1, 2, 3)">
            <div class="block" [collapsible-item]="limit">
                <div [style.height.px]="height"><a href="#here">Link</a><span>Text</span></div>
            </div>
        </div>
    `,
})
class TestComponent {
    limit: number | string | null = 100;
    height = 300;
}

describe('CoreCollapsibleItemDirective', () => {
    const app = useApp();
    let component: ComponentRef<TestComponent>;

    const find = (selector: string): HTMLElement | null => component.location.nativeElement.querySelector(selector);
    const getBlock = (): HTMLElement => find('.block') as HTMLElement;
    const getLimit = (): string => getBlock().style.getPropertyValue('--collapsible-height');
    const isFolded = (): boolean => getBlock().offsetHeight < component.instance.height;

    // Angular doesn't wait for the promise that `ngOnInit` returns. The spy still calls the method
    // and keeps its result, so a test goes on only after the first measuring.
    async function show(members: Partial<TestComponent> = {}): Promise<void> {
        const init = vi.spyOn(CoreCollapsibleItemDirective.prototype, 'ngOnInit');
        component = render(app, TestComponent, members);
        await init.mock.results.at(-1)?.value;
    }

    afterEach(() => component.destroy());

    // Limits under 56, such as '40' and 0, become 80, and '120px' is read as 120. At 300 the block
    // is folded although it just fits, at 301 it isn't. With 'abc' or null the directive does
    // nothing.
    it.each([
        { limit: '', shown: 80 },
        { limit: '40', shown: 80 },
        { limit: 0, shown: 80 },
        { limit: 100, shown: 100 },
        { limit: '120px', shown: 120 },
        { limit: 300, shown: 300 },
        { limit: 301, shown: undefined },
        { limit: 'abc', shown: undefined },
        { limit: null, shown: undefined },
    ])('with the limit $limit, shows $shown of 300 pixels and a button for the rest', async ({ limit, shown }) => {
        await show({ limit });

        expect(getBlock().offsetHeight).toBe(shown ?? 300);
        // Without a button both sides are undefined.
        expect(find('ion-button.collapsible-toggle')?.textContent).toBe(shown && 'Show more');
        expect(getBlock().style.getPropertyValue('--background-gradient-rgb')).toBe(shown ? '1,2,3' : '');
    });

    it('unfolds and folds with a tap, unless the tap is for something inside', async () => {
        await show();
        const toggle = find('ion-button.collapsible-toggle');

        find('span')?.click();
        expect(isFolded()).toBe(false);
        expect(toggle?.textContent).toBe('Show less');

        toggle?.click();
        expect(isFolded()).toBe(true);
        expect(toggle?.textContent).toBe('Show more');

        find('a')?.click();
        // The click reaches the span before the block, which then finds it handled already and
        // stays folded.
        find('span')?.addEventListener('click', event => event.preventDefault());
        find('span')?.click();
        expect(isFolded()).toBe(true);
    });

    it('unfolds for somebody whose keyboard reaches into the folded part', async () => {
        await show();
        const link = find('a')!;
        link.focus();
        await new Promise(resolve => setTimeout(resolve, 50));
        expect(isFolded()).toBe(true);

        link.blur();
        // 250 lies below the limit of 100, so the focus makes the browser scroll inside the block.
        // The directive answers by unfolding it and scrolling it back to 0.
        link.style.cssText = 'position: relative; top: 250px';
        link.focus();
        await vi.waitFor(() => expect(isFolded()).toBe(false));
        expect(getBlock().scrollTop).toBe(0);
    });

    it('measures again when the page is entered: what has become short stays open', async () => {
        await show();
        component.instance.height = 50;
        component.changeDetectorRef.detectChanges();
        find('.ion-page')?.dispatchEvent(new CustomEvent('ionViewDidEnter'));
        // 50 is under the limit of 100, so the block gets its measured height instead of the
        // limit, and a tap does nothing any more.
        await vi.waitFor(() => expect(getLimit()).toBe('50px'));

        find('span')?.click();
        expect(getBlock().classList).not.toContain('collapsible-enabled');
        expect(getBlock().offsetHeight).toBe(50);
    });
});

@Component({
    imports: [CoreFormatTextDirective],
    template: '<core-format-text [text]="text" [maxHeight]="100" />',
})
class TextComponent {
    text = '<p>A long text</p>'.repeat(20);
}

describe('A text of the site with a limit', () => {
    const app = useApp();

    it('keeps its button when the text changes, and a tap unfolds it once', async () => {
        const component = render(app, TextComponent);
        const text: HTMLElement = component.location.nativeElement.querySelector('core-format-text');
        const getToggles = (): unknown[] => [...text.querySelectorAll('ion-button')].map(toggle => toggle.textContent);
        await vi.waitFor(() => expect(getToggles()).toEqual(['Show more']));

        component.instance.text = '<p>Another text</p>'.repeat(20);
        component.changeDetectorRef.detectChanges();
        await vi.waitFor(() => expect(text.textContent).toContain('Another'));
        await vi.waitFor(() => expect(getToggles()).toEqual(['Show more']));
        expect(text.offsetHeight).toBe(100);

        // Two handlers on the element would unfold it and fold it again, and the button would say
        // 'Show more'.
        text.querySelector('p')?.click();
        expect(getToggles()).toEqual(['Show less']);
        component.destroy();
    });
});
