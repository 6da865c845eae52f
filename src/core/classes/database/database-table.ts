import type { ConfiguredTableCaching } from '@core/constants';
import type { SqlValue } from '@core/native/database';
import { CoreError } from '../errors/error';
import type { SQLiteDB } from '../sqlitedb';
import { normalizedSorting, type OrderedColumn, type TableSorting } from './sorting';

export type TableCachingConfig = ConfiguredTableCaching;

/** Columns and the values that they must hold. Null and undefined stand for an empty column. */
export type TableConditions<Row> = { [Column in keyof Row]?: Row[Column] | null };

/** A condition in two forms, for tables that ask the database and for those that look into memory. Both must agree. */
export interface TableQueryConditions<Row> {
    /** With "?" for each value. For `reduce` it begins with "WHERE". */
    sql: string;
    sqlParams?: SqlValue[];
    js(record: Row): boolean;
}

export interface TableQueryOptions<Row> {
    sorting?: TableSorting<Row>;
    /** Records to leave out at the beginning. */
    offset?: number;
    /** Zero means no limit. */
    limit?: number;
}

/** Makes one value of many records, in two forms that must agree. */
export interface TableReducer<Row, Value> {
    /** Such as "SUM(length(data))". */
    sql: string;
    js(value: Value, record: Row): Value;
    jsInitialValue: Value;
}

export interface TableListener {
    onDestroy?(): void;
}

/**
 * One table of a database, as its owner works with it. This class asks the database each time; others keep records in
 * memory, and answer the same. Owners make a `CoreDatabaseTableProxy`, which picks the class.
 *
 * Records come in no particular order, unless a sorting, an offset or a limit is given.
 */
export class CoreDatabaseTable<Row extends object> {
    private readonly listeners: TableListener[] = [];

    constructor(
        protected readonly config: TableCachingConfig,
        protected readonly database: SQLiteDB,
        protected readonly tableName: string,
        protected readonly primaryKeyColumns: string[] = ['id'],
    ) {}

    /** Must have resolved before any other use. */
    async initialize(): Promise<void> {
        // Nothing to prepare: the database answers.
    }

    async destroy(): Promise<void> {
        this.listeners.forEach(listener => listener.onDestroy?.());
    }

    addListener(listener: TableListener): void {
        this.listeners.push(listener);
    }

    /** Whether the table would be the same with this configuration. */
    matchesConfig(_config: TableCachingConfig): boolean {
        return true;
    }

    async getMany(conditions?: TableConditions<Row>, options?: TableQueryOptions<Row>): Promise<Row[]> {
        if (!conditions && !options) {
            return this.database.getAllRecords(this.tableName);
        }

        const order = this.getOrder(options).map(([column, direction]) => `${column} ${direction}`);

        return this.database.getRecords(
            this.tableName,
            conditions,
            order.join(', '),
            '*',
            options?.offset,
            options?.limit,
        );
    }

    async getManyWhere({ sql, sqlParams }: TableQueryConditions<Row>): Promise<Row[]> {
        return this.database.getRecordsSelect(this.tableName, sql, sqlParams);
    }

    /** Rejects when there is none. */
    async getOne(conditions?: TableConditions<Row>, options?: TableQueryOptions<Row>): Promise<Row> {
        const [record] = await this.getMany(conditions, { ...options, limit: 1 });

        return existing(record);
    }

    /** Rejects when there is none. */
    async getOneByPrimaryKey(primaryKey: TableConditions<Row>): Promise<Row> {
        return this.database.getRecord(this.tableName, primaryKey);
    }

    async reduce<Value>(reducer: TableReducer<Row, Value>, conditions?: TableQueryConditions<Row>): Promise<Value> {
        return this.database.getFieldSql(
            `SELECT ${reducer.sql} FROM ${this.tableName} ${conditions?.sql ?? ''}`,
            conditions?.sqlParams,
        );
    }

    /** False when the database fails, too. */
    async hasAny(conditions?: TableConditions<Row>): Promise<boolean> {
        return succeeds(this.getOne(conditions));
    }

    /** False when the database fails, too. */
    async hasAnyByPrimaryKey(primaryKey: TableConditions<Row>): Promise<boolean> {
        return succeeds(this.getOneByPrimaryKey(primaryKey));
    }

    async count(conditions?: TableConditions<Row>): Promise<number> {
        return this.database.countRecords(this.tableName, conditions);
    }

    /** Replaces a record with the same key. */
    async insert(record: Row): Promise<void> {
        await this.database.insertRecord(this.tableName, record);
    }

    /** Inserts all records, or none when one fails. Much faster than one by one. */
    async insertMany(records: Row[]): Promise<void> {
        await this.database.insertRecords(this.tableName, records);
    }

    /** Without conditions it changes every record. */
    async update(updates: Partial<Row>, conditions?: TableConditions<Row>): Promise<void> {
        await this.database.updateRecords(this.tableName, updates, conditions);
    }

    async updateWhere(updates: Partial<Row>, { sql, sqlParams }: TableQueryConditions<Row>): Promise<void> {
        await this.database.updateRecordsWhere(this.tableName, updates, sql, sqlParams);
    }

    /** Without conditions it deletes every record. */
    async delete(conditions?: TableConditions<Row>): Promise<void> {
        await this.database.deleteRecords(this.tableName, conditions);
    }

    async deleteWhere({ sql, sqlParams }: TableQueryConditions<Row>): Promise<void> {
        await this.database.deleteRecordsSelect(this.tableName, sql, sqlParams);
    }

    async deleteByPrimaryKey(primaryKey: TableConditions<Row>): Promise<void> {
        await this.database.deleteRecords(this.tableName, primaryKey);
    }

    /** The primary key comes last, so that a limit cuts at the same record every time and in every class. */
    protected getOrder(options: TableQueryOptions<Row> = {}): OrderedColumn[] {
        const { sorting = [], offset, limit } = options;
        const order = normalizedSorting(sorting);

        if (order.length || offset || limit) {
            order.push(...this.primaryKeyColumns.map<OrderedColumn>(column => [column, 'asc']));
        }

        return order;
    }
}

export function existing<Row>(record?: Row | null): Row {
    if (!record) {
        throw new CoreError('No records found.');
    }

    return record;
}

function succeeds(promise: Promise<unknown>): Promise<boolean> {
    return promise.then(
        () => true,
        () => false,
    );
}
