import { BehaviorSubject, type Observable } from 'rxjs';
import { CorePromisedValue } from '@core/utils/promised-value';
import { CoreDelegate, type DelegateHandler } from './delegate';

/** A handler that adds an entry to a list on the screen. */
export interface SortedDelegateHandler<DisplayData> extends DelegateHandler {
    /** The highest comes first. */
    priority?: number;
    /** The entry. The list holds this very record: later changes of it show. */
    getDisplayData(): DisplayData;
}

/** An entry of the list, with the name and the priority of its handler. */
export type SortedDelegateEntry<DisplayData> = DisplayData & { name: string; priority: number };

/** Base of the extension points whose enabled handlers make a list of entries, such as the tabs of the main menu. */
export class CoreSortedDelegate<
    DisplayData extends object,
    Handler extends SortedDelegateHandler<DisplayData> = SortedDelegateHandler<DisplayData>,
> extends CoreDelegate<Handler> {
    private readonly entries = new BehaviorSubject<SortedDelegateEntry<DisplayData>[]>([]);
    private loaded = new CorePromisedValue<void>();

    getHandlers(): SortedDelegateEntry<DisplayData>[] {
        return this.entries.value;
    }

    /** Emits the whole list now, and whenever it is made anew. */
    getHandlersObservable(): Observable<SortedDelegateEntry<DisplayData>[]> {
        return this.entries;
    }

    /** Whether the list is that of the current session. */
    areHandlersLoaded(): boolean {
        return this.loaded.isResolved();
    }

    async getHandlersWhenLoaded(): Promise<SortedDelegateEntry<DisplayData>[]> {
        await this.loaded;

        return this.getHandlers();
    }

    override clearSiteHandlers(): void {
        super.clearSiteHandlers();

        if (this.areHandlersLoaded()) {
            this.loaded = new CorePromisedValue();
        }
        this.entries.next([]);
    }

    protected override onHandlersUpdated(): void {
        const entries = Object.values(this.enabledHandlers).flatMap(handler => this.makeEntry(handler));
        entries.sort((a, b) => b.priority - a.priority);

        this.loaded.resolve();
        this.entries.next(entries);
    }

    /** A list of one entry, or of none when the handler fails. */
    private makeEntry(handler: Handler): SortedDelegateEntry<DisplayData>[] {
        try {
            const data = handler.getDisplayData();

            return [Object.assign(data, { name: handler.name, priority: handler.priority ?? 0 })];
        } catch (error) {
            this.logger.error(`'${handler.name}' has nothing to display`, error);

            return [];
        }
    }
}
