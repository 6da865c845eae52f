import {
    type DatabaseConnection,
    type DatabaseError,
    DatabaseErrorCode,
    NativeDatabase,
    type SqlResult,
    type SqlStatement,
    type SqlValue,
} from '@core/native/database';
import { getInOrEqual, markers, type SqlAndParams, whereClause, whereClauseList } from './database/clauses';
import { getDatabaseSpies, type QueryLog } from './database/query-log';
import {
    buildAddColumnsSql,
    buildCreateTableSql,
    type ColumnSchema,
    type ForeignKeySchema,
    type TableSchema,
} from './database/table-schema';
import { CoreError } from './errors/error';

export type { SqlAndParams } from './database/clauses';
export type { ColumnSchema, ForeignKeySchema, TableSchema } from './database/table-schema';

type SqlRecord = Record<string, SqlValue>;

interface UnreadyTables {
    /** Finds statements that read or write the tables. */
    use: RegExp;
    prepare(): Promise<void>;
}

/**
 * A database: the app's own, or that of an account. Get it from `CoreDB` or from the site.
 *
 * Values are always bound. Names of tables and columns, sort orders and conditions in SQL go into the statement as they
 * are: they must come from the app's own code. In records of conditions, null and undefined stand for an empty column.
 * Reads of one row reject when there is none.
 */
export class SQLiteDB {
    private promise!: Promise<void>;
    private db!: DatabaseConnection;
    private unready: UnreadyTables[] = [];

    constructor(
        readonly name: string,
        private readonly log?: QueryLog,
    ) {
        this.init();
    }

    /** What follows a column in a comparison with one value or a list; `onEmptyItems` stands in for an empty list. */
    static getInOrEqual(items: SqlValue | SqlValue[], equal?: boolean, onEmptyItems?: SqlValue): SqlAndParams {
        return getInOrEqual(items, equal, onEmptyItems);
    }

    init(): void {
        this.promise = this.createDatabase().then(db => {
            this.db = this.log?.loggingEnabled() ? getDatabaseSpies(db, this.name, this.log) : db;
        });
        // Every statement reports the failure.
        this.promise.catch(() => undefined);
    }

    createDatabase(): Promise<DatabaseConnection> {
        return NativeDatabase.open(this.name);
    }

    /** Resolves when the database is open. Statements wait for it by themselves. */
    ready(): Promise<void> {
        return this.promise;
    }

    async open(): Promise<void> {
        await this.executeBatch([]);
    }

    /** The next statement opens it again. */
    async close(): Promise<void> {
        await this.ready();
        await this.db.close();
    }

    /** Deletes the database for good: a late statement would make a new one, so none gets through any more. */
    async delete(): Promise<void> {
        const { db } = this;
        const refuse = () => Promise.reject(new CoreError('The database was deleted.'));
        this.db = { execute: refuse, executeBatch: refuse, close: async () => undefined };

        try {
            await NativeDatabase.delete(this.name);
        } catch (error) {
            this.db = db;

            throw error;
        }
    }

    async execute(sql: string, params?: SqlValue[]): Promise<SqlResult> {
        await this.ready();
        await this.prepareTables([sql]);

        return this.db.execute(sql, params);
    }

    /** Runs all statements, or none when one fails. */
    async executeBatch(statements: SqlStatement[]): Promise<SqlResult[]> {
        await this.ready();
        await this.prepareTables(statements);

        return this.db.executeBatch(statements);
    }

    /**
     * Lets statements that read or write these tables wait for `prepare`, and fail with it, until it has succeeded once.
     *
     * @param prepare Gets the database without this lock.
     */
    lockTables(tables: string[], prepare: (database: SQLiteDB) => Promise<void>): void {
        if (!tables.length) {
            return;
        }

        const unlocked: SQLiteDB = Object.create(this, { unready: { value: [] } });
        let preparation: Promise<void> | undefined;

        const lock: UnreadyTables = {
            use: new RegExp(`\\b(FROM|INTO|JOIN|UPDATE) "?(${tables.join('|')})\\b`, 'i'),
            prepare: () =>
                (preparation ??= prepare(unlocked)
                    .then(() => {
                        this.unready = this.unready.filter(item => item !== lock);
                    })
                    .finally(() => (preparation = undefined))),
        };
        this.unready.push(lock);
    }

    private async prepareTables(statements: SqlStatement[]): Promise<void> {
        for (const { use, prepare } of this.unready) {
            if (statements.some(statement => use.test(typeof statement === 'string' ? statement : statement[0]))) {
                await prepare();
            }
        }
    }

    // Tables

    buildCreateTableSql(
        name: string,
        columns: ColumnSchema[],
        primaryKeys?: string[],
        uniqueKeys?: string[][],
        foreignKeys?: ForeignKeySchema[],
        tableCheck?: string,
    ): string {
        return buildCreateTableSql({ name, columns, primaryKeys, uniqueKeys, foreignKeys, tableCheck });
    }

    /** An existing table stays as it is. */
    async createTable(...declaration: Parameters<SQLiteDB['buildCreateTableSql']>): Promise<void> {
        await this.execute(this.buildCreateTableSql(...declaration));
    }

    async createTableFromSchema(table: TableSchema): Promise<void> {
        await this.createTablesFromSchema([table]);
    }

    /** Adds the columns that an existing table lacks. It stays as it is otherwise. */
    async createTablesFromSchema(tables: TableSchema[]): Promise<void> {
        const names = tables.map(({ name }) => name);
        const [{ rows }] = await this.executeBatch([
            [
                'SELECT t.name AS "table", group_concat(c.name) AS columns ' +
                    `FROM sqlite_master t JOIN pragma_table_info(t.name) c WHERE t.name IN (${markers(names)}) GROUP BY 1`,
                names,
            ],
            ...tables.map(buildCreateTableSql),
        ]);
        const additions: string[] = [];

        for (let index = 0; index < rows.length; index++) {
            const { table, columns } = rows.item(index);
            const declaration = tables.find(({ name }) => name === table);
            additions.push(...buildAddColumnsSql(declaration!, String(columns).split(',')));
        }

        if (additions.length) {
            await this.executeBatch(additions);
        }
    }

    /** A column that exists already counts as added. */
    async addColumn(table: string, column: string, type: string, constraints = ''): Promise<void> {
        try {
            await this.execute(`ALTER TABLE ${table} ADD COLUMN ${column} ${type} ${constraints}`);
        } catch (error) {
            const { code, message } = error as DatabaseError;

            if (code !== DatabaseErrorCode.STATEMENT || !message.includes('duplicate column name')) {
                throw error;
            }
        }
    }

    /** Rejects when the table doesn't exist. */
    async tableExists(table: string): Promise<void> {
        await this.recordExists('sqlite_master', { type: 'table', name: table });
    }

    async dropTable(table: string): Promise<void> {
        await this.execute(`DROP TABLE IF EXISTS ${table}`);
    }

    /** Drops every table that the app has created. */
    async emptyDatabase(): Promise<void> {
        const tables = await this.getRecordsSelect<{ name: string }>(
            'sqlite_master',
            "type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' AND name NOT LIKE '\\_%' ESCAPE '\\'",
        );

        await this.executeBatch(tables.map(({ name }) => `DROP TABLE IF EXISTS "${name}"`));
    }

    /** Copies all rows of another table. */
    async insertRecordsFrom(table: string, source: string): Promise<void> {
        await this.insertRecords(table, await this.getAllRecords(source));
    }

    /** Moves all rows of an old table to a new one, and drops the old one. A missing old table counts as moved. */
    async migrateTable<Old extends object = SqlRecord>(
        oldTable: string,
        newTable: string,
        mapCallback: (record: Old) => object = record => record,
    ): Promise<void> {
        try {
            await this.tableExists(oldTable);
        } catch {
            return;
        }

        const records = await this.getAllRecords<Old>(oldTable);
        await this.replaceTable(oldTable, newTable, records.map(mapCallback));
    }

    /**
     * Inserts what was made of an old table's rows, and drops that table: both or neither. If the app ended in between, the
     * next start would insert them again.
     */
    async replaceTable(oldTable: string, newTable: string, dataObjects: object[]): Promise<void> {
        await this.executeBatch([...this.getInsertions(newTable, dataObjects), `DROP TABLE ${oldTable}`]);
    }

    // Reading

    async countRecords(table: string, conditions?: object): Promise<number> {
        const { sql, params } = this.whereClause(conditions);

        return this.countRecordsSelect(table, sql, params);
    }

    async countRecordsSelect(
        table: string,
        select = '',
        params?: SqlValue[],
        countItem = "COUNT('x')",
    ): Promise<number> {
        return this.countRecordsSql(`SELECT ${countItem} FROM ${table} ${where(select)}`, params);
    }

    async countRecordsSql(sql: string, params?: SqlValue[]): Promise<number> {
        const count = await this.getFieldSql(sql, params);

        return typeof count === 'number' && count > 0 ? count : 0;
    }

    async getField<Value = SqlValue>(table: string, field: string, conditions?: object): Promise<Value> {
        const { sql, params } = this.whereClause(conditions);

        return this.getFieldSelect(table, field, sql, params);
    }

    async getFieldSelect<Value = SqlValue>(
        table: string,
        field: string,
        select = '',
        params?: SqlValue[],
    ): Promise<Value> {
        return this.getFieldSql(`SELECT ${field} FROM ${table} ${where(select)}`, params);
    }

    /** The first column of the first row. */
    async getFieldSql<Value = SqlValue>(sql: string, params?: SqlValue[]): Promise<Value> {
        const record = await this.getRecordSql<Record<string, Value>>(sql, params);

        return Object.values(record)[0];
    }

    async getRecord<Row extends object = SqlRecord>(table: string, conditions?: object): Promise<Row> {
        const { sql, params } = this.whereClause(conditions);

        return this.getRecordSelect(table, sql, params);
    }

    async getRecordSelect<Row extends object = SqlRecord>(
        table: string,
        select = '',
        params?: SqlValue[],
    ): Promise<Row> {
        return this.getRecordSql(`SELECT * FROM ${table} ${where(select)}`, params);
    }

    async getRecordSql<Row extends object = SqlRecord>(sql: string, params?: SqlValue[]): Promise<Row> {
        const [record] = await this.getRecordsSql<Row>(sql, params, 0, 1);

        if (!record) {
            throw new CoreError('No records found.');
        }

        return record;
    }

    async getAllRecords<Row extends object = SqlRecord>(table: string): Promise<Row[]> {
        return this.getRecordsSelect(table);
    }

    async getRecords<Row extends object = SqlRecord>(
        table: string,
        conditions?: object,
        sort?: string,
        fields?: string,
        limitFrom?: number,
        limitNum?: number,
    ): Promise<Row[]> {
        const { sql, params } = this.whereClause(conditions);

        return this.getRecordsSelect(table, sql, params, sort, fields, limitFrom, limitNum);
    }

    async getRecordsSelect<Row extends object = SqlRecord>(
        table: string,
        select = '',
        params: SqlValue[] = [],
        sort = '',
        fields = '*',
        limitFrom = 0,
        limitNum = 0,
    ): Promise<Row[]> {
        const order = sort && ` ORDER BY ${sort}`;

        return this.getRecordsSql(
            `SELECT ${fields} FROM ${table} ${where(select, ' ')} ${order}`,
            params,
            limitFrom,
            limitNum,
        );
    }

    async getRecordsSql<Row extends object = SqlRecord>(
        sql: string,
        params?: SqlValue[],
        limitFrom?: number,
        limitNum?: number,
    ): Promise<Row[]> {
        const [from, count] = this.normaliseLimitFromNum(limitFrom, limitNum);
        // SQLite has no offset without a limit: -1 stands for all rows.
        const limit = from || count ? ` LIMIT ${from}, ${count || -1}` : '';
        const { rows } = await this.execute(sql + limit, params);

        return Array.from({ length: rows.length }, (_, index) => rows.item(index) as Row);
    }

    /** Rejects when no row matches. */
    async recordExists(table: string, conditions?: object): Promise<void> {
        await this.getRecord(table, conditions);
    }

    async recordExistsSelect(table: string, select?: string, params: SqlValue[] = []): Promise<void> {
        await this.getRecordSelect(table, select, params);
    }

    async recordExistsSql(sql: string, params?: SqlValue[]): Promise<void> {
        await this.getRecordSql(sql, params);
    }

    // Writing. Inserts replace a row with the same key; updates and deletions resolve with the number of rows.

    /** Resolves with the row's id. */
    async insertRecord(table: string, data: object): Promise<number> {
        const { sql, params } = this.getSqlInsertQuery(table, data);
        const { insertId } = await this.execute(sql, params);

        return insertId as number;
    }

    /** Inserts all records, or none when one fails. Resolves with the rows' ids. */
    async insertRecords(table: string, dataObjects: object[]): Promise<number[]> {
        if (!Array.isArray(dataObjects)) {
            throw new CoreError('Invalid parameter supplied to insertRecords, it should be an array.');
        }

        const results = await this.executeBatch(this.getInsertions(table, dataObjects));

        return results.map(({ insertId }) => insertId as number);
    }

    async updateRecords(table: string, data: object, conditions?: object): Promise<number> {
        const { sql, params } = this.whereClause(conditions);

        return this.updateRecordsWhere(table, data, sql, params);
    }

    async updateRecordsWhere(table: string, data: object, select = '', whereParams: SqlValue[] = []): Promise<number> {
        this.formatDataToInsert(data);
        const columns = Object.keys(data ?? {});

        if (!columns.length) {
            return 0;
        }

        const changes = columns.map(column => `${column} = ?`).join(', ');
        const params = [...Object.values(data), ...(select ? whereParams : [])];
        const { rowsAffected } = await this.execute(`UPDATE ${table} SET ${changes}${where(select, ' ')}`, params);

        return rowsAffected;
    }

    async deleteRecords(table: string, conditions?: object): Promise<number> {
        if (!conditions) {
            const { rowsAffected } = await this.execute(`DELETE FROM ${table}`);

            return rowsAffected;
        }

        const { sql, params } = this.whereClause(conditions);

        return this.deleteRecordsSelect(table, sql, params);
    }

    /** Deletes the rows whose field holds one of the values. */
    async deleteRecordsList(table: string, field: string, values: SqlValue[]): Promise<number> {
        const { sql, params } = this.whereClauseList(field, values);

        return this.deleteRecordsSelect(table, sql, params);
    }

    async deleteRecordsSelect(table: string, select = '', params?: SqlValue[]): Promise<number> {
        const { rowsAffected } = await this.execute(`DELETE FROM ${table} ${where(select)}`, params);

        return rowsAffected;
    }

    // Building statements

    whereClause(conditions?: object | null): SqlAndParams {
        return whereClause(conditions);
    }

    whereClauseList(field: string, values?: SqlValue[]): SqlAndParams {
        return whereClauseList(field, values);
    }

    normaliseLimitFromNum(limitFrom?: number, limitNum?: number): [from: number, count: number] {
        return [Math.max(0, Number(limitFrom ?? 0)), Math.max(0, Number(limitNum ?? 0))];
    }

    getSqlInsertQuery(table: string, data: object): SqlAndParams {
        this.formatDataToInsert(data);
        const params = Object.values(data) as SqlValue[];

        return { sql: `INSERT OR REPLACE INTO ${table} (${Object.keys(data)}) VALUES (${markers(params)})`, params };
    }

    private getInsertions(table: string, dataObjects: object[]): SqlStatement[] {
        return dataObjects.map(data => {
            const { sql, params } = this.getSqlInsertQuery(table, data);

            return [sql, params];
        });
    }

    /** Drops what isn't given, and stores truth as 1 and 0. The record itself changes. */
    formatDataToInsert(data: object): void {
        for (const [column, value] of Object.entries(data ?? {})) {
            if (value === undefined) {
                Reflect.deleteProperty(data, column);
            } else if (typeof value === 'boolean') {
                Reflect.set(data, column, Number(value));
            }
        }
    }
}

function where(select: string, blank = ''): string {
    return select && `${blank}WHERE ${select}`;
}
