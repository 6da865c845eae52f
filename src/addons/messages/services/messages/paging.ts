/** One more than a page tells whether there is another. 0 asks for all. */
export const getLimitToAsk = (limit: number): number => (limit > 0 ? limit + 1 : Math.max(limit, 0));

/** Cuts what was asked for with `getLimitToAsk` to the page. */
export function cutPage<Item>(items: Item[], limit: number): { items: Item[]; canLoadMore: boolean } {
    return limit > 0
        ? { items: items.slice(0, limit), canLoadMore: items.length > limit }
        : { items, canLoadMore: false };
}
