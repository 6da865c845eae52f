import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import { CorePlatform } from '@core/services/platform';
import { NgZone } from '@core/singletons/angular';
import { useApp } from '../../testing/unit/app';
import { render } from '../../testing/unit/render';
import { CoreSwipeNavigationDirective } from './swipe-navigation';

@Component({
    imports: [CoreSwipeNavigationDirective, IonContent],
    template: `
        <ion-content [core-swipe-navigation]="manager">
            <p>An item</p>
            <div style="width: 100px; overflow-x: auto"><pre style="width: 900px">Wide</pre></div>
        </ion-content>
    `,
})
class ItemComponent {
    manager?: CoreSwipeNavigationItemsManager;
}

describe('swiping from item to item', () => {
    const app = useApp();
    const opened: string[] = [];
    const manager = {
        hasNeighbour: () => false,
        navigateToNextItem: () => opened.push('next'),
        navigateToPreviousItem: () => opened.push('previous'),
    } as unknown as CoreSwipeNavigationItemsManager;

    afterEach(() => {
        opened.length = 0;
        vi.restoreAllMocks();
    });

    it.each([
        ['to the left', 'p', [-150, 0], false, ['next']],
        ['to the right', 'p', [150, 5], false, ['previous']],
        ['to the left where texts run from right to left', 'p', [-150, 0], true, ['previous']],
        ['not far enough', 'p', [-140, 0], false, []],
        ['down the page', 'p', [-150, 90], false, []],
        ['in a text that is wider than the screen', 'pre', [-150, 0], false, []],
    ] as const)('%s', async (_name, selector, [x, y], isRTL, expected) => {
        vi.spyOn(CorePlatform.instance, 'isRTL', 'get').mockReturnValue(isRTL);
        const page = NgZone.run(() => render(app, ItemComponent, { manager }));
        const target: HTMLElement = page.location.nativeElement.querySelector(selector);
        const touch = (type: string, dx: number, dy: number): void => {
            const touches = [new Touch({ identifier: 1, target, clientX: 200 + dx, clientY: 100 + dy })];
            target.dispatchEvent(
                new TouchEvent(type, { bubbles: true, cancelable: true, touches: type === 'touchend' ? [] : touches }),
            );
        };

        await vi.waitFor(() => expect(target.clientWidth).toBeGreaterThan(0));
        touch('touchstart', 0, 0);
        touch('touchmove', x / 2, y / 2);
        touch('touchmove', x, y);
        touch('touchend', x, y);

        expect(opened).toEqual(expected);
        page.destroy();
    });
});
