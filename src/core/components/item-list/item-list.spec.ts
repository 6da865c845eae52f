/*
 * Opens a page with a list of a hundred numbers through the router and counts the rows that are
 * drawn. The source gives all items at once, so what grows is only the part of them that
 * `shownItems` cuts out, by the selected item or by the button below the list.
 */
import { Component } from '@angular/core';
import { provideRouter, RouteReuseStrategy } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreNavigator } from '@core/services/navigator';
import { NgZone } from '@core/singletons/angular';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { ITEM_LIST_PARTS } from './item-list';

class Numbers extends CoreRoutedItemsManagerSource<number> {
    /**
     * The list tracks its rows by this path, so it must differ from item to item.
     */
    override getItemPath(item: number): string {
        return String(item);
    }

    protected override async loadPageItems(): Promise<LoadedItemsPage<number>> {
        return { items: Array.from({ length: 100 }, (_, index) => index) };
    }
}

const source = new Numbers();

@Component({ selector: 'test-root', imports: [IonRouterOutlet], template: '<ion-router-outlet />' })
class RootComponent {}

@Component({
    selector: 'test-numbers',
    imports: [IonContent, ITEM_LIST_PARTS],
    template: `
        <ion-content>
            <core-item-list [by]="loader" emptyIcon="fas-inbox" emptyText="">
                <p *coreItem="let number of numbers">{{ number }}</p>
            </core-item-list>
        </ion-content>
    `,
})
class NumbersComponent {
    /**
     * The router creates the page, so the test has no instance of it. The field below leaves the
     * manager here while the page is built.
     */
    static numbers: CoreListItemsManager<number>;
    readonly numbers = (NumbersComponent.numbers = new CoreListItemsManager<number>(source, NumbersComponent));
    readonly loader = new CoreLoader({ list: this.numbers });
}

describe('CoreItemListComponent', () => {
    const app = useApp([
        provideRouter([{ path: 'numbers', component: NumbersComponent }]),
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    ]);

    it('draws a long list bit by bit, and at once up to the item that is open', async () => {
        const expectRows = (count: number): Promise<void> =>
            vi.waitFor(() => expect(document.querySelectorAll('test-numbers p')).toHaveLength(count));
        const findMore = (): HTMLElement | null =>
            document.querySelector('test-numbers core-infinite-loading ion-button');

        // The outlet must be there before the navigation, or the page has no place to appear in.
        render(app, RootComponent);
        await NgZone.run(() => CoreNavigator.navigate('/numbers', { animated: false }));
        await expectRows(40);

        // Item 49 has index 49, so 49 + 1 = 50 rows are needed, and the larger of 40 and 50
        // counts.
        NgZone.run(() => NumbersComponent.numbers.setSelectedItem(49));
        await expectRows(50);

        findMore()?.click();
        await expectRows(90);
        // Another 40 would make 130, but the slice ends with the 100 items. The count is then no
        // longer below the length, which takes the button away.
        findMore()?.click();
        await expectRows(100);
        expect(findMore()).toBeNull();
    });
});
