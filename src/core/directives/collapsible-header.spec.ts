/*
 * Tests in a real layout how a page's large title gives way to the one in the bar, first with one
 * scrolling content and then above tabs. In the first part a small host component provides the
 * page, `show` renders it and enters it by hand, and `scrollTo` moves the content. The outcome is
 * read where the directive leaves it: in the progress property and the collapsed class of the page
 * element, and in the events gathered in a list. The second part lets the router open a page with
 * two tabs.
 */
import { Component, type ComponentRef } from '@angular/core';
import { provideRouter, RouteReuseStrategy } from '@angular/router';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreTabsOutletComponent } from '@core/components/tabs-outlet/tabs-outlet';
import { CoreNavigator } from '@core/services/navigator';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { useApp } from '../../testing/unit/app';
import { render } from '../../testing/unit/render';
import { CoreCollapsibleHeaderDirective, COLLAPSIBLE_HEADER_UPDATED } from './collapsible-header';
import { CoreContentDirective } from './content';

const kit = [IonHeader, IonItem, IonLabel, IonTitle, IonToolbar];

/**
 * Resolves after the content has scrolled. The listener is added before the position is set, so
 * that the event can't be missed. The position must differ from the present one: at 0, a call with
 * 0 fires no event and the promise stays pending. The overflow is awaited first, since a content
 * that isn't taller than its box can't scroll.
 */
async function scrollTo(content: HTMLIonContentElement, scrollTop: number): Promise<void> {
    const element = await content.getScrollElement();
    await vi.waitFor(() => expect(element.scrollHeight).toBeGreaterThan(element.clientHeight));
    const scrolled = new Promise(resolve => element.addEventListener('scroll', resolve, { once: true }));
    element.scrollTop = scrollTop;
    await scrolled;
}

@Component({
    imports: [CoreCollapsibleHeaderDirective, CoreContentDirective, IonButtons, IonContent, ...kit],
    template: `
        <div class="ion-page" style="height: 500px">
            <ion-header [collapsible]="collapsible">
                <ion-toolbar>
                    <ion-buttons slot="start"><button style="width: 48px">Back</button></ion-buttons>
                    <ion-title
                        ><h1>{{ title }}</h1></ion-title
                    >
                </ion-toolbar>
            </ion-header>
            <ion-content>
                @if (hasExpandedHeader) {
                    <ion-item collapsible lines="none">
                        <ion-label
                            ><h1>{{ title }}</h1></ion-label
                        >
                    </ion-item>
                }
                <div style="height: 2000px">Text</div>
            </ion-content>
        </div>
    `,
})
class TestComponent {
    title = 'Wetlands and their birds';
    collapsible: boolean | string = true;
    hasExpandedHeader = true;
}

describe('CoreCollapsibleHeaderDirective', () => {
    const app = useApp();
    let component: ComponentRef<TestComponent>;
    let content: HTMLIonContentElement;
    let listener: ListenerHandle;
    let events: boolean[];

    const find = <T extends HTMLElement>(selector: string): T =>
        component.location.nativeElement.querySelector(selector);
    // NaN as long as the property isn't set, so a wait for 0 or 1 can't end before the directive
    // has written a progress.
    const getProgress = (): number =>
        parseFloat(find('.ion-page').style.getPropertyValue('--collapsible-header-progress'));
    const isCollapsed = (): boolean => find('.ion-page').classList.contains('collapsible-header-page-is-collapsed');

    // The order matters: the directive begins to listen for the page's event while it is rendered,
    // and only this dispatch enters the page here. With no large title the directive goes to 1,
    // otherwise its first reading at the top gives 0.
    async function show(members: Partial<TestComponent> = {}): Promise<void> {
        component = render(app, TestComponent, members);
        find('.ion-page').dispatchEvent(new CustomEvent('ionViewDidEnter'));
        content = find('ion-content');
        await vi.waitFor(() => expect(getProgress()).toBe(members.hasExpandedHeader === false ? 1 : 0));
    }

    beforeEach(() => {
        events = [];
        listener = CoreEvents.on(COLLAPSIBLE_HEADER_UPDATED, ({ collapsed }) => events.push(collapsed));
    });
    afterEach(() => {
        component.destroy();
        listener.off();
    });

    it('moves the title bit by bit, and tells once when it has arrived', async () => {
        await show();
        const height = find('ion-item').offsetHeight;
        const progress = [];

        // With a title 50 pixels high, the share 0.2 scrolls to 10 and gives 10 / 50 = 0.2, while
        // 2 scrolls to 100, which is cut to 50 and gives 1.
        for (const share of [0.2, 0.5, 1, 2, 3, 0.5, 0]) {
            await scrollTo(content, height * share);
            progress.push(Math.round(getProgress() * 10) / 10);
            expect(isCollapsed()).toBe(share >= 1);
        }

        expect(progress).toEqual([0.2, 0.5, 1, 1, 1, 0.5, 0]);
        // The shares 1, 2 and 3 give one event together, and 0.5 on the way back gives the other.
        // Going on to 0 changes nothing more.
        expect(events).toEqual([true, false]);
    });

    it('shows a title that changes in both places', async () => {
        await show();
        component.instance.title = 'Weather';
        component.changeDetectorRef.detectChanges();

        // The binding changes the original only. An observer replaces the copy a little later,
        // hence the wait, and the count of two shows that the old copy is gone.
        await vi.waitFor(() => expect(find('.collapsible-header-floating-title').textContent).toBe('Weather'));
        expect(component.location.nativeElement.querySelectorAll('ion-item h1')).toHaveLength(2);
        expect(find('.collapsible-header-original-title').textContent).toBe('Weather');
    });

    it('shows the large title again that a spinner has hidden while the user was taken to the top', async () => {
        await show();
        const shift = find('.collapsible-header-floating-title').style.cssText;
        await scrollTo(content, 500);

        // Without a box the title has the height 0 and the scroll handler does nothing, so the
        // page stays collapsed even at the top. The new text also leads to a new copy, whose shift
        // can't be measured properly until the title is shown again.
        find('ion-item').style.display = 'none';
        component.instance.title = 'Weather';
        component.changeDetectorRef.detectChanges();
        await scrollTo(content, 0);
        expect(isCollapsed()).toBe(true);

        find('ion-item').style.display = '';
        // The title's size observer measures the copy again and then reads the position 0. The
        // style must be that of the beginning, although the copy is another element.
        await vi.waitFor(() => expect([getProgress(), isCollapsed()]).toEqual([0, false]));
        expect(find('.collapsible-header-floating-title').style.cssText).toBe(shift);
    });

    it('keeps the title in the bar until there is a large one', async () => {
        const warn = vi.spyOn(console, 'warn').mockReturnValue();
        // Run in Angular's zone, so that an observer started there could make `onMicrotaskEmpty`
        // emit if the code didn't leave the zone.
        await NgZone.run(() => show({ hasExpandedHeader: false }));

        expect(isCollapsed()).toBe(true);
        expect(events).toEqual([true]);
        expect(String(warn.mock.calls[0])).toContain("Couldn't initialize expanded header");
        warn.mockRestore();

        // What changes in the page doesn't redraw it, which could change it again, and so on for ever.
        const redraw = vi.fn();
        const redraws = NgZone.onMicrotaskEmpty.subscribe(redraw);
        content.append(document.createElement('p'));
        // Callbacks of a mutation observer are microtasks queued by the append, so they have had
        // their turn when this one continues.
        await Promise.resolve();
        expect(redraw).not.toHaveBeenCalled();
        redraws.unsubscribe();

        // Somebody has tried again.
        component.instance.hasExpandedHeader = true;
        component.changeDetectorRef.detectChanges();
        await vi.waitFor(() => expect([getProgress(), isCollapsed()]).toEqual([0, false]));
        await scrollTo(content, 500);
        expect(isCollapsed()).toBe(true);
    });

    it('can be switched off and on', async () => {
        await show();
        const change = async (collapsible: boolean | string): Promise<void> => {
            component.instance.collapsible = collapsible;
            component.changeDetectorRef.detectChanges();
            await new Promise(resolve => setTimeout(resolve, 250));
        };

        // The text 'false' counts as off. The progress goes to 1, and scrolling to 10 leaves it
        // there, because the handler stops while the title isn't enabled.
        await change('false');
        await scrollTo(content, 10);
        await vi.waitFor(() => expect(getProgress()).toBe(1));

        // At position 10, switching on doesn't make the title large by itself. That happens with
        // the next scroll, here to 0.
        await change(true);
        await vi.waitFor(() => expect(isCollapsed()).toBe(true));
        await scrollTo(content, 0);
        await vi.waitFor(() => expect(getProgress()).toBe(0));
    });
});

@Component({
    selector: 'test-tab',
    imports: [CoreContentDirective, IonContent],
    template: '<ion-content><div style="height: 2000px">Text</div></ion-content>',
})
class TabPageComponent {}

/**
 * The list's content lies inside another one, so the directive has to track the inner one, which
 * scrolls.
 */
@Component({
    selector: 'test-list-tab',
    imports: [CoreContentDirective, CoreSplitViewComponent, IonContent],
    template: `
        <ion-content>
            <core-split-view><div style="height: 2000px">List</div></core-split-view>
        </ion-content>
    `,
})
class ListTabPageComponent {}

/**
 * The large title stands beside the tabs, so no tab's content contains it. The header's parent is
 * the host element `test-page`, which therefore carries the progress.
 */
@Component({
    selector: 'test-page',
    imports: [CoreCollapsibleHeaderDirective, CoreTabsOutletComponent, ...kit],
    template: `
        <ion-header collapsible
            ><ion-toolbar
                ><ion-title><h1>Birds</h1></ion-title></ion-toolbar
            ></ion-header
        >
        <ion-item collapsible lines="none"
            ><ion-label><h1>Birds</h1></ion-label></ion-item
        >
        <core-tabs-outlet hideUntil [tabs]="tabs" />
    `,
})
class TabsPageComponent {
    tabs = [
        { title: 'A', page: 'a', id: 'a' },
        { title: 'B', page: 'b', id: 'b' },
    ];
}

@Component({ selector: 'test-root', imports: [IonRouterOutlet], template: '<ion-router-outlet />' })
class RootComponent {}

describe('CoreCollapsibleHeaderDirective above tabs', () => {
    const app = useApp([
        provideRouter([
            {
                path: 'page',
                component: TabsPageComponent,
                children: [
                    { path: 'a', component: TabPageComponent },
                    { path: 'b', component: ListTabPageComponent },
                ],
            },
        ]),
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    ]);

    it('follows the open tab, whose text moves as far as it is scrolled', async () => {
        const root: HTMLElement = render(app, RootComponent).location.nativeElement;
        root.style.cssText = 'position: absolute; inset: 0';
        await NgZone.run(() => CoreNavigator.navigate('/page'));

        const getProgress = (): string | undefined =>
            root.querySelector<HTMLElement>('test-page')?.style.getPropertyValue('--collapsible-header-progress');
        await vi.waitFor(() => expect(getProgress()).toBe('0'));

        const content = await vi.waitFor(() => {
            const found = root.querySelector<HTMLIonContentElement>('#a ion-content');
            expect(found).not.toBeNull();

            return found as HTMLIonContentElement;
        });
        const getTop = (): number => content.querySelector('div')?.getBoundingClientRect().top ?? 0;
        const top = getTop();
        // The collapsing header must not move the text on top of the scrolling: a text that began
        // at 150 has to be at 110 after 40 pixels.
        for (const scrollTop of [20, 40, 200]) {
            await scrollTo(content, scrollTop);
            expect(top - getTop()).toBe(scrollTop);
        }
        expect(getProgress()).toBe('1');

        root.querySelector<HTMLElement>('#b-tab')?.click();
        await vi.waitFor(() => expect(getProgress()).toBe('0'));
        await scrollTo(root.querySelector('#b core-split-view ion-content')!, 200);
        await vi.waitFor(() => expect(getProgress()).toBe('1'));
        // Tab A has kept its position of 200. The directive reads it when the tab is activated, so
        // the progress is 1 without a new scroll by the test.
        root.querySelector<HTMLElement>('#a-tab')?.click();
        await vi.waitFor(() => expect(top - getTop()).toBe(200));
        expect(getProgress()).toBe('1');
    });
});
