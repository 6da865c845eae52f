/*
 * Puts the component below a filler in a scroll area 200px high and counts how often it asks for
 * more. Scrolling or the filler's height decides when the end comes into view. Each question hands
 * over a function that ends the load, and until it is called no other question comes.
 */
import { Component, type ComponentRef, NgZone, ViewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { useApp } from '../../../testing/unit/app';
import { findByLabel, render } from '../../../testing/unit/render';
import { CoreInfiniteLoadingComponent } from './infinite-loading';

@Component({
    imports: [CoreInfiniteLoadingComponent, IonContent],
    template: `
        <ion-content style="display: block; height: 200px; --offset-bottom: 0px">
            <div [style.height.px]="height"></div>
            <core-infinite-loading [enabled]="enabled" [error]="error" (action)="finish = $event; asked = asked + 1" />
        </ion-content>
    `,
})
class ListComponent {
    height = 1000;
    enabled = true;
    error = false;
    asked = 0;
    finish?: () => void;

    @ViewChild(IonContent) content!: IonContent;
    @ViewChild(CoreInfiniteLoadingComponent) loading!: CoreInfiniteLoadingComponent;
}

describe('CoreInfiniteLoadingComponent', () => {
    const app = useApp();
    let list: ComponentRef<ListComponent>;
    let test: ListComponent;

    /** What the page does when it has got more, or failed. */
    const finishLoad = (members: Partial<ListComponent>): void =>
        app.injector.get(NgZone).run(() => {
            Object.assign(test, members);
            // Undefined before the first question, when only the fields change. The observer
            // reports after this run, so it finds the new height.
            test.finish?.();
        });
    const scrollTo = async (top: number): Promise<void> => {
        const scrollElement = await test.content.getScrollElement();
        // Listens before it moves. A call with the present position would fire no scroll event and
        // never end.
        const scrolled = new Promise(resolve => scrollElement.addEventListener('scroll', resolve, { once: true }));
        scrollElement.scrollTop = top;
        await scrolled;
    };
    const getText = (): string => test.loading.hostElement.innerText;

    beforeEach(async () => {
        list = app.injector.get(NgZone).run(() => render(app, ListComponent));
        test = list.instance;
        await vi.waitFor(() =>
            expect(list.location.nativeElement.querySelector('.infinite-scroll-enabled')).toBeTruthy(),
        );
    });

    afterEach(() => list.destroy());

    it('asks for more near the end, and again when what came was short', async () => {
        await scrollTo(400);
        expect(test.asked).toBe(0);

        // The screen now ends at 845 + 200 = 1045, past the filler's 1000; before, it ended at
        // 600.
        await scrollTo(845);
        expect(test.asked).toBe(1);
        await vi.waitFor(() => expect(findByLabel(test.loading.hostElement, 'Loading')).toHaveLength(1));

        // The end is still in view, but the first load isn't over, so `loadMore` returns early.
        await scrollTo(840);
        expect(test.asked).toBe(1);

        finishLoad({ height: 1005 });
        await scrollTo(850);
        expect(test.asked).toBe(2);
    });

    it('asks until a short list fills the screen', async () => {
        finishLoad({ height: 50 });
        await vi.waitFor(() => expect(test.asked).toBe(1));

        // The end stays in view, which is no change to an observer. Only because `complete`
        // observes the host anew does another report come.
        finishLoad({ height: 100 });
        await vi.waitFor(() => expect(test.asked).toBe(2));

        finishLoad({ height: 300 });
        await scrollTo(20);
        expect(test.asked).toBe(2);
    });

    it('says that it has failed, and waits for the button then', async () => {
        await scrollTo(845);
        finishLoad({ error: true });
        await vi.waitFor(() => expect(getText()).toMatch(/could not be loaded.\s+Try again$/));

        // While `error` is set, neither the scrolling nor the observer asks.
        await scrollTo(400);
        await scrollTo(845);
        expect(test.asked).toBe(1);

        test.loading.hostElement.querySelector('ion-button')?.click();
        expect(test.asked).toBe(2);
    });

    it('takes no room when there is no more', () => {
        expect(test.loading.hostElement.offsetHeight).toBeGreaterThan(0);

        finishLoad({ enabled: false });
        expect(test.loading.hostElement.offsetHeight).toBe(0);
    });
});
