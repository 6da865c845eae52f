import type { SqlValue } from '@core/native/database';
import { CoreDatabaseTable, type TableConditions, type TableQueryConditions } from './database-table';
import { TableColumns } from './table-columns';

/**
 * A table that keeps records in memory. A write goes to the database, and changes the memory when that has accepted it.
 * Until then the database answers the reads, because it knows in which order the calls take effect.
 */
export abstract class CoreInMemoryDatabaseTable<Row extends object> extends CoreDatabaseTable<Row> {
    /** By serialised primary key. Null stands for a record that the table doesn't have. */
    protected readonly records = new Map<string, Row | null>();

    /** How many writes have begun so far. */
    protected writes = 0;

    /** Writes that the memory doesn't show yet, in the order of the calls. Those that the database has answered can `apply`. */
    private readonly pendingWrites: { apply?: () => void }[] = [];
    private columns!: TableColumns;

    override async initialize(): Promise<void> {
        await super.initialize();
        this.columns = await TableColumns.load(this.database, this.tableName);
    }

    override async insert(record: Row): Promise<void> {
        const stored = this.database.insertRecord(this.tableName, record);

        return this.write(stored, this.getInsertion(record));
    }

    override async insertMany(records: Row[]): Promise<void> {
        const stored = this.database.insertRecords(this.tableName, records);
        const insertions = records.map(record => this.getInsertion(record));

        return this.write(stored, rowIds => insertions.forEach((insert, index) => insert(rowIds[index])));
    }

    override async update(updates: Partial<Row>, conditions?: TableConditions<Row>): Promise<void> {
        return this.write(super.update(updates, conditions), this.getChange(updates, this.getMatcher(conditions)));
    }

    override async updateWhere(updates: Partial<Row>, conditions: TableQueryConditions<Row>): Promise<void> {
        return this.write(super.updateWhere(updates, conditions), this.getChange(updates, conditions.js));
    }

    override async delete(conditions?: TableConditions<Row>): Promise<void> {
        return this.write(super.delete(conditions), this.getDeletion(this.getMatcher(conditions)));
    }

    override async deleteWhere(conditions: TableQueryConditions<Row>): Promise<void> {
        return this.write(super.deleteWhere(conditions), this.getDeletion(conditions.js));
    }

    override async deleteByPrimaryKey(primaryKey: TableConditions<Row>): Promise<void> {
        const key = this.serializePrimaryKey(primaryKey);

        return this.write(super.deleteByPrimaryKey(primaryKey), () => this.forget(key));
    }

    /** The record is gone. */
    protected abstract forget(key: string): void;

    /** Whether the memory shows the effect of all calls so far. */
    protected isCurrent(): boolean {
        return !this.pendingWrites.length;
    }

    /** The records in memory that match. They stay the table's own: hand out copies. */
    protected getRecords(matches: (record: Row) => boolean = () => true): Row[] {
        return [...this.records.values()].filter(record => record !== null).filter(matches);
    }

    /** Tells which records meet the conditions, as the database would. */
    protected getMatcher(conditions: TableConditions<Row> = {}): (record: Row) => boolean {
        const columns = Object.entries(this.columns.getStored(conditions));

        return record => columns.every(([column, value]) => Reflect.get(record, column) === value);
    }

    protected serializePrimaryKey(record: TableConditions<Row>): string {
        const columns = this.primaryKeyColumns.map(column => [column, Reflect.get(record, column)]);

        return JSON.stringify(Object.values(this.columns.getStored(Object.fromEntries(columns))));
    }

    /**
     * Applies writes to the memory in the order of the calls, whenever their answers come. Callers don't wait for each other:
     * what they do after writes that were answered together is done together again.
     */
    private async write<Result>(stored: Promise<Result>, apply: (result: Result) => void): Promise<void> {
        const write: { apply?: () => void } = {};
        this.writes++;
        this.pendingWrites.push(write);

        try {
            const result = await stored;
            write.apply = () => apply(result);
        } finally {
            write.apply ??= () => undefined;
            while (this.pendingWrites[0]?.apply) {
                this.pendingWrites.shift()?.apply?.();
            }
        }
    }

    private getInsertion(record: Row): (rowId: number) => void {
        const inserted = this.columns.getInserted(record);

        return rowId => {
            if (this.columns.numberColumn) {
                inserted[this.columns.numberColumn] = rowId;
            }
            this.records.set(this.serializePrimaryKey(inserted as Row), inserted as Row);
        };
    }

    private getDeletion(matches: (record: Row) => boolean): () => void {
        return () => this.getRecords(matches).forEach(record => this.forget(this.serializePrimaryKey(record)));
    }

    private getChange(updates: Partial<Row>, matches: (record: Row) => boolean): () => void {
        const stored: Record<string, SqlValue> = this.columns.getStored(updates);

        return () => this.getRecords(matches).forEach(record => Object.assign(record, stored));
    }
}
