import type { Params } from '@angular/router';
import { useApp } from '../../../testing/unit/app';
import { CoreRoutedItemsManagerSource, type LoadedItemsPage } from './routed-items-manager-source';
import { CoreRoutedItemsManagerSourcesTracker } from './routed-items-manager-sources-tracker';
import {
    CoreSwipeSlidesDynamicItemsManagerSource,
    type SwipeSlidesDynamicItem,
} from './swipe-slides-dynamic-items-manager-source';

class Letters extends CoreRoutedItemsManagerSource<string> {
    pages = [['a', 'b'], ['c', 'd'], ['e']];
    requests: number[] = [];

    constructor(readonly alphabet: string) {
        super();
    }

    override getItemPath(item: string): string {
        return item;
    }

    override getItemQueryParams(): Params {
        return {};
    }

    protected override async loadPageItems(page: number): Promise<LoadedItemsPage<string>> {
        this.requests.push(page);
        await Promise.resolve();

        return { items: this.pages[page], hasMoreItems: page < this.pages.length - 1 };
    }
}

interface Day extends SwipeSlidesDynamicItem {
    day: number;
    events?: string;
}

class Days extends CoreSwipeSlidesDynamicItemsManagerSource<Day> {
    fetched: number[] = [];

    override getItemId({ day }: Day): number {
        return day;
    }

    protected override getPreviousItem({ day }: Day): Day {
        return { day: day - 1 };
    }

    protected override getNextItem({ day }: Day): Day {
        return { day: day + 1 };
    }

    protected override async loadItemData({ day }: Day, preload?: boolean): Promise<Day> {
        if (!preload) {
            this.fetched.push(day);
        }

        return preload ? { day } : { day, events: `events of ${day}` };
    }
}

describe('Lists that load in pages', () => {
    useApp();

    it('append pages, and begin again when they are dirty or reloaded', async () => {
        const source = new Letters('latin');

        await Promise.all([source.load(), source.load()]);
        expect(source.getItems()).toEqual(['a', 'b']);

        await source.load();
        expect([source.getItems(), source.isCompleted()]).toEqual([['a', 'b', 'c', 'd'], false]);

        // A page that is on its way doesn't end up behind the new first page.
        await Promise.all([source.load(), source.reload()]);
        expect(source.getItems()).toEqual(['a', 'b']);

        source.setDirty(true);
        await source.load();
        expect(source.getItems()).toEqual(['a', 'b']);
        expect(source.requests).toEqual([0, 1, 2, 0, 0]);
    });

    it('share what is loaded between screens until the last one closes', async () => {
        const list = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(Letters, ['latin']);
        CoreRoutedItemsManagerSourcesTracker.addReference(list, 'list');
        await list.load();

        const item = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(Letters, ['latin']);
        CoreRoutedItemsManagerSourcesTracker.addReference(item, 'item');
        expect(item).toBe(list);
        expect(CoreRoutedItemsManagerSourcesTracker.getSource(Letters, ['greek'])).toBeUndefined();

        CoreRoutedItemsManagerSourcesTracker.removeReference(list, 'list');
        expect(CoreRoutedItemsManagerSourcesTracker.getSource(Letters, ['latin'])).toBe(list);
        CoreRoutedItemsManagerSourcesTracker.removeReference(list, 'item');
        expect(CoreRoutedItemsManagerSourcesTracker.getSource(Letters, ['latin'])).toBeUndefined();
    });
});

describe('Slides that are made on the way', () => {
    it('have neighbours, and fetch each item once until it is dirty', async () => {
        const source = new Days({ day: 5 });

        await source.load();
        expect(source.getItems()?.map(({ day, loaded }) => [day, !!loaded])).toEqual([
            [4, false],
            [5, true],
            [6, false],
        ]);

        await source.loadItem({ day: 6 });
        await source.loadItem({ day: 5 });
        expect(source.getItems()?.map(({ day }) => day)).toEqual([4, 5, 6, 7]);
        expect(source.fetched).toEqual([5, 6]);

        source.markAllItemsDirty();
        await source.load({ day: 5 });
        await source.loadItem({ day: 20 });
        expect(source.getItems()?.map(({ day }) => day)).toEqual([19, 20, 21]);
        expect([source.fetched, source.getItem(20)?.events]).toEqual([[5, 6, 5, 20], 'events of 20']);
    });
});
