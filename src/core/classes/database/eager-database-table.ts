/*
 * Answers reads from a map of all records by serialized primary key, filled when the table is
 * initialized. Each read first asks `isCurrent()`, and goes to the database through `super` while
 * that is false. Records are returned as copies, so callers cannot change the memory.
 */
import {
    existing,
    type TableConditions,
    type TableQueryConditions,
    type TableQueryOptions,
    type TableReducer,
} from './database-table';
import { CoreInMemoryDatabaseTable } from './inmemory-database-table';
import { sortRecords } from './sorting';

/** Keeps the whole table in memory, for small tables that are read often. All writes must go through it. */
export class CoreEagerDatabaseTable<Row extends object> extends CoreInMemoryDatabaseTable<Row> {
    override async initialize(): Promise<void> {
        // This calls the inherited `getMany`, as the own one could answer from the map that is
        // still empty.
        const [records] = await Promise.all([super.getMany(), super.initialize()]);
        records.forEach(record => this.records.set(this.serializePrimaryKey(record), record));
    }

    override async getMany(conditions?: TableConditions<Row>, options?: TableQueryOptions<Row>): Promise<Row[]> {
        if (!this.isCurrent()) {
            return super.getMany(conditions, options);
        }

        const records = sortRecords(this.getRecords(this.getMatcher(conditions)), this.getOrder(options));
        const start = Math.max(0, options?.offset ?? 0);
        // Zero or no limit reads to the end; offset 2 with limit 3 gives slice(2, 5).
        const end = options?.limit && options.limit > 0 ? start + options.limit : undefined;

        return records.slice(start, end).map(copy);
    }

    override async getManyWhere(conditions: TableQueryConditions<Row>): Promise<Row[]> {
        return this.isCurrent() ? this.getRecords(conditions.js).map(copy) : super.getManyWhere(conditions);
    }

    override async getOneByPrimaryKey(primaryKey: TableConditions<Row>): Promise<Row> {
        if (!this.isCurrent()) {
            return super.getOneByPrimaryKey(primaryKey);
        }

        return copy(existing(this.records.get(this.serializePrimaryKey(primaryKey))));
    }

    override async reduce<Value>(
        reducer: TableReducer<Row, Value>,
        conditions?: TableQueryConditions<Row>,
    ): Promise<Value> {
        if (!this.isCurrent()) {
            // An aggregate such as SUM gives null over no records, where the memory would give the
            // initial value.
            return (await super.reduce(reducer, conditions)) ?? reducer.jsInitialValue;
        }

        return this.getRecords(conditions?.js).reduce(reducer.js, reducer.jsInitialValue);
    }

    override async count(conditions?: TableConditions<Row>): Promise<number> {
        return this.isCurrent() ? this.getRecords(this.getMatcher(conditions)).length : super.count(conditions);
    }

    /**
     * The map holds the whole table, so a key that is not in it means that the record does not
     * exist.
     */
    protected override forget(key: string): void {
        this.records.delete(key);
    }
}

function copy<Row extends object>(record: Row): Row {
    return { ...record };
}
