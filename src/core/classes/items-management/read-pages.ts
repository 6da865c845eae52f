import type { LoadedItemsPage } from './routed-items-manager-source';

interface LoadedPages<Item> extends LoadedItemsPage<Item> {
    /** How many pages of the list are loaded with them. */
    pagesLoaded: number;
}

/**
 * Reads pages of a list one after the other, as if they were one.
 *
 * @param first Pages begin at 0.
 * @param count How many are wanted. The list may have got shorter.
 * @param before The items of the pages before them.
 */
export async function readPages<Item>(
    first: number,
    count: number,
    before: Item[],
    read: (page: number, before: Item[]) => Promise<LoadedItemsPage<Item>>,
): Promise<LoadedPages<Item>> {
    const items: Item[] = [];
    let page = first;
    let hasMoreItems: boolean | undefined;

    do {
        const answer = await read(page, [...before, ...items]);
        items.push(...answer.items);
        hasMoreItems = answer.hasMoreItems;
        page++;
    } while (hasMoreItems && page < first + count);

    return { items, hasMoreItems, pagesLoaded: page };
}
