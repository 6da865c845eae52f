/*
 * Tests the sources that hold lists and slides, along with the managers and the tracker that use
 * them. Small subclasses replace the site: they answer from arrays or make items up, and record
 * each request, so a test can check both the resulting items and how often something was fetched.
 * Several tests start a load, wait until its request is out, change the source and then let both
 * finish, which shows whose answer counts.
 */
import type { Params } from '@angular/router';
import { useApp } from '../../../testing/unit/app';
import { CoreListItemsManager } from './list-items-manager';
import { CoreRoutedItemsManagerSource, type LoadedItemsPage } from './routed-items-manager-source';
import { CoreRoutedItemsManagerSourcesTracker } from './routed-items-manager-sources-tracker';
import { CoreSwipeNavigationItemsManager } from './swipe-navigation-items-manager';
import {
    CoreSwipeSlidesDynamicItemsManagerSource,
    type SwipeSlidesDynamicItem,
} from './swipe-slides-dynamic-items-manager-source';

/**
 * A paged source that answers from its own arrays. Tests swap the pages or set a failure between
 * calls to play a site whose content changes or breaks.
 */
class Letters extends CoreRoutedItemsManagerSource<string> {
    pages = [['a', 'b'], ['c', 'd'], ['e']];
    requests: number[] = [];
    failure?: Error;

    constructor(readonly alphabet: string) {
        super();
    }

    /**
     * Gives way to other pending promises until that many requests were made in total. If the
     * request never comes, this loops without letting timers run, so not even a test timeout could
     * end it.
     */
    async waitForRequest(count: number): Promise<void> {
        while (this.requests.length < count) {
            await Promise.resolve();
        }
    }

    override getItemPath(item: string): string {
        return item;
    }

    override getItemQueryParams(): Params {
        return {};
    }

    protected override async loadPageItems(page: number): Promise<LoadedItemsPage<string>> {
        this.requests.push(page);
        // The answer is put together before the wait below. Pages swapped after the request
        // therefore don't alter it, and it arrives outdated, as the tests of overlapping loads
        // need.
        const answer = { items: this.pages[page], hasMoreItems: page < this.pages.length - 1 };
        await (this.failure ? Promise.reject(this.failure) : Promise.resolve());

        return answer;
    }
}

/** Gives other records of the same items with every answer. */
class Records extends Letters {
    protected override async loadPageItems(page: number): Promise<LoadedItemsPage<string>> {
        const { items, hasMoreItems } = await super.loadPageItems(page);

        return { items: items.map(path => ({ path }) as never), hasMoreItems };
    }

    override getItemPath(item: unknown): string {
        return (item as { path: string }).path;
    }
}

/**
 * Uses a plain object with a path as the route, so that an item can be shown without a router.
 */
class Shown extends CoreSwipeNavigationItemsManager<string> {
    show(path: string): void {
        this.updateSelectedItem({ path } as never);
    }

    protected override getSelectedItemPathFromRoute(route: unknown): string {
        return (route as { path: string }).path;
    }
}

interface Day extends SwipeSlidesDynamicItem {
    day: number;
    events?: string;
}

/**
 * Makes endless days by counting up and down. Only full loads are recorded and can fail; a preload
 * returns the bare day.
 */
class Days extends CoreSwipeSlidesDynamicItemsManagerSource<Day> {
    fetched: number[] = [];
    failure?: Error;
    isOffline = false;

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
            // Recorded before the possible failure, so failed attempts count too.
            this.fetched.push(day);
            await (this.failure ? Promise.reject(this.failure) : undefined);
        }

        // Offline, the item has its data and is still marked as failed.
        return preload ? { day } : { day, events: `events of ${day}`, failed: this.isOffline };
    }
}

describe('Lists that load in pages', () => {
    useApp();

    it('append pages, and begin again when they are dirty or reloaded', async () => {
        const source = new Letters('latin');

        // Two loads at once share one request: otherwise the second page would be here already.
        await Promise.all([source.load(), source.load()]);
        expect(source.getItems()).toEqual(['a', 'b']);

        await source.load();
        expect([source.getItems(), source.isCompleted()]).toEqual([['a', 'b', 'c', 'd'], false]);

        // A page that is on its way doesn't end up behind the new first page.
        const next = source.load();
        // The third request is the one for page 2. Waiting for it makes sure that the reload
        // starts while that page is on its way.
        await source.waitForRequest(3);
        await Promise.all([next, source.reload()]);
        expect(source.getItems()).toEqual(['a', 'b']);

        source.setDirty(true);
        await source.load();
        expect(source.getItems()).toEqual(['a', 'b']);
        // The double load asks for page 0, the next two loads for 1 and 2, and the reload and the
        // dirty load for 0 again.
        expect(source.requests).toEqual([0, 1, 2, 0, 0]);
    });

    it('keep the pages that somebody has scrolled through when they are renewed', async () => {
        const source = new Letters('latin');
        await source.renew();
        await source.load();

        source.pages = [
            ['new', 'a'],
            ['b', 'c'],
            ['d', 'e'],
        ];
        source.failure = new Error('No');
        // A renewal that fails must leave the old items in place.
        await expect(source.renew()).rejects.toThrow('No');
        source.failure = undefined;
        expect(source.getItems()).toEqual(['a', 'b', 'c', 'd']);

        await source.renew();
        // Two pages were loaded, so two are fetched again, and the load after it goes on with the
        // third.
        expect(source.getItems()).toEqual(['new', 'a', 'b', 'c']);
        await source.load();
        expect([source.getItems(), source.isCompleted()]).toEqual([['new', 'a', 'b', 'c', 'd', 'e'], true]);

        // Now the first page is also the last, so renewing stops there although three pages were
        // loaded before.
        source.pages = [['a']];
        await source.renew();
        expect([source.getItems(), source.isCompleted()]).toEqual([['a'], true]);
    });

    it('show the answer to the newest question', async () => {
        const source = new Letters('latin');
        const seen: (string[] | undefined)[] = [];
        source.addListener({ onItemsUpdated: items => seen.push(items) });

        // Both ways of discarding must beat a reload that is already under way with the old page.
        for (const change of [() => source.setDirty(true), () => source.reset()]) {
            source.pages = [['old']];
            const count = source.requests.length;
            const loads = [source.reload()];
            await source.waitForRequest(count + 1);
            source.pages = [['new']];
            change();
            loads.push(source.load());
            await Promise.all(loads);
            expect(source.getItems()).toEqual(['new']);
        }
        // One update for each round: the old answers never reach the listener, and the reset isn't
        // reported as an update.
        expect(seen).toEqual([['new'], ['new']]);
    });

    it('begin anew after a failure, if they were to', async () => {
        const source = new Letters('latin');
        await source.load();
        await source.load();
        source.setDirty(true);
        source.failure = new Error('No');
        await expect(source.load()).rejects.toThrow('No');
        source.failure = undefined;

        // The failed load must leave the source dirty. Otherwise this one would append the third
        // page to the four old items.
        await source.load();
        expect(source.getItems()).toEqual(['a', 'b']);
    });

    it('know the shown item again when it comes anew, or with a later page', async () => {
        const source = new Records('latin');
        const manager = new Shown(source);
        const getNeighbours = (): boolean[] => [manager.hasNeighbour(-1), manager.hasNeighbour(1)];
        await manager.load();
        manager.show('a');

        await manager.reload();
        // Reloading made new objects for the same paths, so the selection has to move to the new
        // record, not keep the old one.
        expect(manager.getSelectedItem()).toBe(source.getItems()?.[0]);
        expect(getNeighbours()).toEqual([false, true]);

        // This item is on the second page, which isn't loaded yet. The path is remembered, and the
        // next load finds the item between b and d.
        manager.show('c');
        expect(manager.getSelectedItem()).toBeNull();
        await manager.load();
        expect(getNeighbours()).toEqual([true, true]);
        manager.destroy();
    });

    it('know in which of its places an item was opened', async () => {
        const source = new Records('latin');
        source.pages = [['a', 'b', 'c', 'b', 'b']];
        await source.load();
        const items = source.getItems()!;
        const shown = new Shown(source);

        // The path b occurs at positions 1, 3 and 4, so the path alone would be ambiguous.
        // Selecting position 3 decides it. The neighbour before is c, while the one after is b
        // again and doesn't count.
        await new CoreListItemsManager(source, class {}).select(items[3]);
        shown.show('b');
        expect(items.indexOf(shown.getSelectedItem()!)).toBe(3);
        // What follows is the same once more.
        expect([shown.hasNeighbour(-1), shown.hasNeighbour(1)]).toEqual([true, false]);
    });

    it('share what is loaded between screens until the last one closes', async () => {
        const list = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(Letters, ['latin']);
        CoreRoutedItemsManagerSourcesTracker.addReference(list, 'list');
        await list.load();

        const item = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(Letters, ['latin']);
        CoreRoutedItemsManagerSourcesTracker.addReference(item, 'item');
        expect(item).toBe(list);
        // Other arguments mean another source, and getSource only looks one up without creating
        // it.
        expect(CoreRoutedItemsManagerSourcesTracker.getSource(Letters, ['greek'])).toBeUndefined();

        // The source stays as long as one of the two names still refers to it.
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
        // Loading day 5 also puts its neighbours in the list, but only as preloaded items.
        expect(source.getItems()?.map(({ day, loaded }) => [day, !!loaded])).toEqual([
            [4, false],
            [5, true],
            [6, false],
        ]);

        // Fetching day 6 adds day 7 as its neighbour. Day 5 is loaded already, so asking for it
        // again fetches nothing.
        await source.loadItem({ day: 6 });
        await source.loadItem({ day: 5 });
        expect(source.getItems()?.map(({ day }) => day)).toEqual([4, 5, 6, 7]);
        expect(source.fetched).toEqual([5, 6]);

        source.markAllItemsDirty();
        await source.load({ day: 5 });
        // Day 20 doesn't adjoin the days 4 to 7, so the list starts over around it instead of
        // leaving a gap.
        await source.loadItem({ day: 20 });
        expect(source.getItems()?.map(({ day }) => day)).toEqual([19, 20, 21]);
        expect([source.fetched, source.getItem(20)?.events]).toEqual([[5, 6, 5, 20], 'events of 20']);
    });

    it('tell of an item that could not be fetched, until it can', async () => {
        const source = new Days({ day: 5 });
        source.failure = new Error('No');
        await expect(source.load()).rejects.toThrow('No');
        expect(source.getItem(5)).toMatchObject({ failed: true });

        source.failure = undefined;
        source.isOffline = true;
        await source.load();
        // Data that came with a failure mark is kept, yet the next load must still fetch the item
        // again.
        expect(source.getItem(5)).toMatchObject({ failed: true, events: 'events of 5' });

        source.isOffline = false;
        await source.load();
        expect(source.getItem(5)).toMatchObject({ failed: false, loaded: true });
    });

    it('fetch an item again that has changed on its way', async () => {
        const source = new Days({ day: 5 });
        const load = source.load();
        while (!source.fetched.length) {
            await Promise.resolve();
        }
        // The first fetch is under way here, so its answer is outdated on arrival. Day 5 is
        // fetched a second time, and only that answer clears the dirty mark.
        source.markAllItemsDirty();
        await Promise.all([load, source.load({ day: 5 })]);

        expect(source.fetched).toEqual([5, 5]);
        expect(source.getItem(5)).toMatchObject({ loaded: true, dirty: false });
    });
});
