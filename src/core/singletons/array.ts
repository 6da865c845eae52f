import { CoreLogger } from './logger';

export class CoreArray {
    /** @deprecated Use the list's own `includes`. */
    static contains<T>(arr: T[], item: T): boolean {
        CoreLogger.getInstance('CoreArray').warn('contains is deprecated: use arr.includes(item) instead.');

        return arr.includes(item);
    }

    /** Joins the lists inside a list; elements that are no list are taken as they are. One level only. */
    static flatten<T>(arr: (T | T[])[]): T[] {
        return arr.flat() as T[];
    }

    /** Gives a copy without the first element that is the same value as the item. */
    static withoutItem<T>(arr: T[], item: T): T[] {
        const index = arr.indexOf(item);

        return arr.filter((_, position) => position !== index);
    }
}
