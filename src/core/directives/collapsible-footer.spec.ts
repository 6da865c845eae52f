/*
 * Scrolls an ion-content and measures how much of the bar stays in view while it folds, settles
 * and comes back. The bar is 60 pixels high: 20 of padding, 16 for its first row and 24 for its
 * second. Tests call show first, because the directive attaches its scroll listeners only after
 * several asynchronous steps.
 */
import { Component, type ComponentRef, CUSTOM_ELEMENTS_SCHEMA } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { useApp } from '../../testing/unit/app';
import { render } from '../../testing/unit/render';
import { CoreCollapsibleFooterDirective } from './collapsible-footer';
import { CoreContentDirective } from './content';

/**
 * The custom elements schema admits core-course-module-navigation without its component. A plain
 * block of 24 pixels is enough, as the directive only finds it by its tag and reads its height.
 */
@Component({
    imports: [CoreCollapsibleFooterDirective, CoreContentDirective, IonContent],
    schemas: [CUSTOM_ELEMENTS_SCHEMA],
    template: `
        <div class="ion-page" style="height: 500px">
            <ion-content style="--padding-bottom: 16px">
                <div style="height: 2000px"><button style="margin-top: 470px">Field</button></div>
                @if (isShown) {
                    <div>
                        <div class="bar" style="padding: 10px 0" collapsible-footer [appearOnBottom]="appearOnBottom">
                            <div style="height: 16px">Buttons</div>
                            @if (hasNavigation) {
                                <core-course-module-navigation style="display: block; height: 24px" />
                            } @else {
                                <div style="height: 24px">More</div>
                            }
                        </div>
                    </div>
                }
            </ion-content>
        </div>
    `,
})
class TestComponent {
    isShown = true;
    appearOnBottom?: boolean;
    hasNavigation = false;
}

describe('CoreCollapsibleFooterDirective', () => {
    const app = useApp();
    let component: ComponentRef<TestComponent>;
    let scrollElement: HTMLElement;

    const find = <T extends HTMLElement>(selector: string): T =>
        component.location.nativeElement.querySelector(selector);
    /** How much of the bar can be seen. */
    const getHeight = (): number =>
        Math.round(find('ion-content').getBoundingClientRect().bottom - find('.bar').getBoundingClientRect().top);

    async function show(members: Partial<TestComponent> = {}): Promise<void> {
        component = render(app, TestComponent, members);
        const content = find<HTMLIonContentElement>('ion-content');
        // The directive sets this class right before it adds its listeners, in the same
        // synchronous run, so a scroll after this wait is noticed. The content is far higher than
        // the page, so it is not at its bottom, where the class would be left out.
        await vi.waitFor(() => expect(content.classList).toContain('core-footer-shadow'));
        scrollElement = await content.getScrollElement();
        expect(getHeight()).toBe(60);
    }

    afterEach(() => component.destroy());

    // The bar loses as many pixels as the content scrolls: 60 - 20 = 40. When the scroll ends,
    // less than half of 60 folds away and the rest comes back, so 20 goes to 0, while exactly 30
    // still returns to 60.
    it.each([
        { scrollTop: 20, height: 40, heightAtEnd: 60 },
        { scrollTop: 30, height: 30, heightAtEnd: 60 },
        { scrollTop: 40, height: 20, heightAtEnd: 0 },
    ])('is $height pixels high after a scroll of $scrollTop, and $heightAtEnd at its end', async expected => {
        await show();
        scrollElement.scrollTop = expected.scrollTop;

        // This height lasts only until the scroll ends, so it is polled every 5 milliseconds.
        await vi.waitFor(() => expect(getHeight()).toBe(expected.height), { interval: 5 });
        await vi.waitFor(() => expect(getHeight()).toBe(expected.heightAtEnd));
    });

    it.each([
        { appearOnBottom: true, hasNavigation: false, height: 60 },
        { appearOnBottom: undefined, hasNavigation: false, height: 0 },
        { appearOnBottom: undefined, hasNavigation: true, height: 36 },
    ])('is $height pixels high at the end of the content, and whole at its top: %o', async ({ height, ...members }) => {
        await show(members);
        scrollElement.scrollTop = 500;
        // A scroll of 500 is more than the bar can lose, so it stops at its final height: 0, or 60
        // - 24 = 36 with the navigation. Folding it first shows that a height of 60 at the end is
        // a real return.
        await vi.waitFor(() => expect(getHeight()).toBe(members.hasNavigation ? 36 : 0));

        scrollElement.scrollTop = scrollElement.scrollHeight;
        await vi.waitFor(() => expect(getHeight()).toBe(height));

        scrollElement.scrollTop = 0;
        await vi.waitFor(() => expect(getHeight()).toBe(60));
    });

    it('shows a field that was reached by keyboard behind it', async () => {
        await show();
        // The button starts 470 pixels down, behind a bar whose top is at 440. With preventScroll
        // the browser leaves it there, so only the directive's answer to the Tab key can move the
        // content.
        find('button').focus({ preventScroll: true });
        find('button').dispatchEvent(new KeyboardEvent('keyup', { key: 'Tab', bubbles: true }));

        expect(scrollElement.scrollTop).toBeGreaterThan(100);
    });

    it('makes room at the end of the content, and gives it back with the bar', async () => {
        await show();
        expect(getComputedStyle(scrollElement).paddingBottom).toBe('76px');

        component.instance.isShown = false;
        component.changeDetectorRef.detectChanges();
        // The directive has moved the bar out of the block that the template removes, so the bar
        // goes only because ngOnDestroy removes it itself.
        expect(find('.bar')).toBeNull();
        expect(getComputedStyle(scrollElement).paddingBottom).toBe('16px');
    });
});
