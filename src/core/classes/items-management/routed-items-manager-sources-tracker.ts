/*
 * Keeps one source per class, current site and constructor arguments, so that managers asking for
 * the same list work on the same loaded pages. getOrCreateSource registers a source without
 * referrers; a manager adds itself as one when it is constructed and leaves when it is destroyed.
 * Once the last referrer leaves, the entry goes, and the next request builds a new source that has
 * loaded nothing.
 */
import { CoreSites } from '@core/services/sites';
import type { CoreRoutedItemsManagerSource } from './routed-items-manager-source';

interface SourceClass<Source extends CoreRoutedItemsManagerSource, Args extends unknown[]> {
    new (...args: Args): Source;
    getSourceId(...args: Args): string;
}

interface Entry {
    source: CoreRoutedItemsManagerSource;
    referrers: Set<unknown>;
}

/** Lets a list and the screens of its items share what is loaded, for as long as one of them is open. */
export class CoreRoutedItemsManagerSourcesTracker {
    /**
     * Keyed by the class first, as two classes can be given equal arguments.
     */
    private static readonly sources = new Map<unknown, Map<string, Entry>>();

    static getSource<Source extends CoreRoutedItemsManagerSource, Args extends unknown[]>(
        sourceClass: SourceClass<Source, Args>,
        args: Args,
    ): Source | undefined {
        return this.sources.get(sourceClass)?.get(this.getKey(sourceClass, args))?.source as Source | undefined;
    }

    static getOrCreateSource<Source extends CoreRoutedItemsManagerSource, Args extends unknown[]>(
        sourceClass: SourceClass<Source, Args>,
        args: Args,
    ): Source {
        const existing = this.getSource(sourceClass, args);
        if (existing) {
            return existing;
        }

        const source = new sourceClass(...args);
        const entries = this.sources.get(sourceClass) ?? new Map<string, Entry>();

        entries.set(this.getKey(sourceClass, args), { source, referrers: new Set() });
        this.sources.set(sourceClass, entries);

        return source;
    }

    /** Keeps the source until the referrer gives it up. */
    static addReference(source: CoreRoutedItemsManagerSource, referrer: unknown): void {
        this.find(source)?.entry.referrers.add(referrer);
    }

    static removeReference(source: CoreRoutedItemsManagerSource, referrer: unknown): void {
        const found = this.find(source);

        // A referrer that has already left changes nothing here. With A and B in the set, removing
        // A keeps the entry and removing B drops it.
        if (found?.entry.referrers.delete(referrer) && !found.entry.referrers.size) {
            found.entries.delete(found.key);
        }
    }

    /** Two sites can have a course of the same id. */
    private static getKey<Source extends CoreRoutedItemsManagerSource, Args extends unknown[]>(
        sourceClass: SourceClass<Source, Args>,
        args: Args,
    ): string {
        // With site abc and arguments 7 and true, the default getSourceId makes this abc#[7,true].
        return `${CoreSites.getCurrentSiteId()}#${sourceClass.getSourceId(...args)}`;
    }

    /**
     * Compares the sources themselves instead of building the key, which would differ if the
     * current site has changed since the registration.
     */
    private static find(
        source: CoreRoutedItemsManagerSource,
    ): { entries: Map<string, Entry>; key: string; entry: Entry } | undefined {
        const entries = this.sources.get(source.constructor);

        for (const [key, entry] of entries ?? []) {
            if (entries && entry.source === source) {
                return { entries, key, entry };
            }
        }

        return undefined;
    }
}
