/*
 * Answers reads by primary key, and some existence checks, from the records in memory, and asks
 * the database for the rest. Answers to single reads fill the memory, unless a write came in
 * between. A timer empties it regularly, so old entries don't stay.
 */
import { NgZone } from '@core/singletons/angular';
import { existing, type TableCachingConfig, type TableConditions, type TableQueryOptions } from './database-table';
import { CoreInMemoryDatabaseTable } from './inmemory-database-table';

/** Remembers single records, and which are missing, for large tables that are read record by record. */
export class CoreLazyDatabaseTable<Row extends object> extends CoreInMemoryDatabaseTable<Row> {
    static readonly DEFAULT_CACHE_LIFETIME = 60000;

    private timer?: ReturnType<typeof setInterval>;

    /**
     * The timer drops all records together, so the lifetime is an upper limit: with 60000, a
     * record remembered 50000 ms into a round goes after 10000.
     */
    override async initialize(): Promise<void> {
        await super.initialize();
        // Inside the zone each tick would redraw the app.
        this.timer = NgZone.runOutsideAngular(() => setInterval(() => this.records.clear(), getLifetime(this.config)));
    }

    override async destroy(): Promise<void> {
        await super.destroy();
        clearInterval(this.timer);
    }

    /**
     * Compares the lifetimes in effect: a configuration without one matches another that says
     * 60000.
     */
    override matchesConfig(config: TableCachingConfig): boolean {
        return super.matchesConfig(config) && getLifetime(config) === getLifetime(this.config);
    }

    override async getOne(conditions?: TableConditions<Row>, options?: TableQueryOptions<Row>): Promise<Row> {
        // Read before the wait, to notice writes that begin during it.
        const { writes } = this;
        const record = await super.getOne(conditions, options);
        this.remember(this.serializePrimaryKey(record), record, writes);

        return record;
    }

    override async getOneByPrimaryKey(primaryKey: TableConditions<Row>): Promise<Row> {
        const key = this.serializePrimaryKey(primaryKey);

        if (this.isCurrent() && this.records.has(key)) {
            // A copy, so that callers can't change the remembered record.
            return { ...existing(this.records.get(key)) };
        }

        const { writes } = this;

        try {
            const record = await super.getOneByPrimaryKey(primaryKey);
            this.remember(key, record, writes);

            return record;
        } catch (error) {
            this.remember(key, null, writes);

            throw error;
        }
    }

    override async hasAny(conditions?: TableConditions<Row>): Promise<boolean> {
        // A match in memory proves a yes. No match proves nothing, as the memory holds just a
        // part.
        const isRemembered = this.isCurrent() && this.getRecords(this.getMatcher(conditions)).length > 0;

        return isRemembered || super.hasAny(conditions);
    }

    protected override forget(key: string): void {
        this.records.set(key, null);
    }

    /** Leaves out what a write may have changed since the question was asked. */
    private remember(key: string, record: Row | null, writesBefore: number): void {
        // If `writes` goes from 3 to 4 during a read, the answer may be outdated even when that
        // write is already applied.
        if (this.isCurrent() && this.writes === writesBefore) {
            this.records.set(key, record && { ...record });
        }
    }
}

function getLifetime({ lazyCacheLifetime }: TableCachingConfig): number {
    return lazyCacheLifetime ?? CoreLazyDatabaseTable.DEFAULT_CACHE_LIFETIME;
}
