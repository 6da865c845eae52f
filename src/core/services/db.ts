/*
 * Keeps one SQLiteDB object for each database name and collects in memory the query log entries
 * that reach it. Each object gets the provider itself as its log, so entries arrive through
 * logQuery and pile up until clearLogs. The two print methods only read that list: one prints it
 * entry by entry, the other first groups it into counts, durations and errors. The grouping
 * depends on recognising a statement by its opening words, so an entry that fits no known form is
 * left out with a warning.
 */
import { Injectable } from '@angular/core';
import type { QueryLog, QueryLogEntry } from '@core/classes/database/query-log';
import { SQLiteDB } from '@core/classes/sqlitedb';
import { NativeDatabase } from '@core/native/database';
import { CoreBrowser } from '@core/singletons/browser';
import { makeSingleton } from '@core/singletons/singletons';

/** A text must equal the value, a pattern must match somewhere in it. */
type LogFilter = string | RegExp;

/**
 * An entry counts only when both filters accept it, and a filter left out accepts everything. An
 * empty string is still a filter and equals only an empty name.
 */
interface QueryLogFilters {
    dbName?: LogFilter;
    tableName?: LogFilter;
}

/** Figures by database, table and the first word of the statement. */
type StatementsSummary = Record<
    string,
    Record<string, Record<string, { count: number; duration: number; errors: number }>>
>;

/**
 * Each form has its own capture group, so a match fills just one of seven. Matching is
 * case-sensitive and starts at the first character.
 */
const TABLE_NAME = new RegExp(
    [
        '^SELECT.*FROM ([^ ]+)',
        '^INSERT.*INTO ([^ ]+)',
        '^UPDATE ([^ ]+)',
        '^DELETE FROM ([^ ]+)',
        '^CREATE TABLE IF NOT EXISTS ([^ ]+)',
        '^ALTER TABLE ([^ ]+)',
        '^DROP TABLE IF EXISTS ([^ ]+)',
    ].join('|'),
);

/**
 * Hands out the app's databases.
 *
 * Developers see what the databases do with the setting "DBLoggingEnabled" of the global `browser`: from the next start
 * on, the global `dbProvider` prints it with `printHistory()` and `printTablesSummary()`.
 */
@Injectable({ providedIn: 'root' })
export class CoreDbProvider implements QueryLog {
    private readonly dbInstances = new Map<string, SQLiteDB>();
    private queryLogs: QueryLogEntry[] = [];

    /** The one object for the database. With `forceNew`, a new one takes its place. */
    getDB(name: string, forceNew = false): SQLiteDB {
        let db = this.dbInstances.get(name);

        if (!db || forceNew) {
            db = new SQLiteDB(name, this);
            this.dbInstances.set(name, db);
        }

        return db;
    }

    /**
     * Closing comes first, so when it fails the object stays in the map and nothing is deleted.
     * Once the entry is gone, the next getDB builds a new object. A name without an object goes
     * straight to the native side.
     */
    async deleteDB(name: string): Promise<void> {
        const db = this.dbInstances.get(name);

        await db?.close();
        this.dbInstances.delete(name);
        await (db ? db.delete() : NativeDatabase.delete(name));
    }

    loggingEnabled(): boolean {
        return CoreBrowser.hasDevelopmentSetting('DBLoggingEnabled');
    }

    logQuery(entry: QueryLogEntry): void {
        this.queryLogs.push(entry);
    }

    clearLogs(): void {
        this.queryLogs = [];
    }

    /** Prints the statements that ran, in order. */
    printHistory(format = ':dbname | :sql | Duration: :duration | Result: :result'): void {
        // Parameters fill the question marks from left to right: "a = ? AND b = ?" with [1, 2]
        // prints "a = 1 AND b = 2". A duration of 12.4 prints as "0012ms".
        print(
            this.queryLogs.map(({ dbName, sql, params = [], duration, error }) =>
                fill(format, {
                    ':dbname': dbName,
                    ':sql': params.reduce<string>((text, value) => text.replace('?', () => String(value)), sql),
                    ':duration': `${String(Math.round(duration)).padStart(4, '0')}ms`,
                    ':result': (error as Error | undefined)?.message || 'Success',
                }),
            ),
        );
    }

    /** Prints how often each kind of statement ran on each table, how long it took in all, and how often it failed. */
    printTablesSummary(
        filters?: QueryLogFilters,
        format = ':dbname, :table, :statement, :count, :duration, :errors',
    ): void {
        print(
            sortedEntries(this.buildStatementsSummary(filters)).flatMap(([dbName, tables]) =>
                sortedEntries(tables).flatMap(([table, statements]) =>
                    sortedEntries(statements).map(([statement, { count, duration, errors }]) =>
                        fill(format, {
                            ':dbname': dbName,
                            ':table': table,
                            ':statement': statement,
                            ':count': String(count),
                            ':duration': `${duration.toFixed(2)}ms`,
                            ':errors': String(errors),
                        }),
                    ),
                ),
            ),
        );
    }

    /**
     * Two SELECTs on the same table that took 2 and 3 ms, the second failing, give { count: 2,
     * duration: 5, errors: 1 }.
     */
    buildStatementsSummary(filters: QueryLogFilters = {}): StatementsSummary {
        const summary: StatementsSummary = {};

        for (const { sql, dbName, duration, error } of this.queryLogs) {
            if (!this.valueMatchesFilter(dbName, filters.dbName)) {
                continue;
            }

            // Without a space indexOf gives -1, which becomes an empty slice, so a bare "COMMIT"
            // is skipped with a warning.
            const statement = sql.slice(0, Math.max(0, sql.indexOf(' ')));
            if (!statement) {
                // eslint-disable-next-line no-console
                console.warn(`Statement not found from sql: ${sql}`);
                continue;
            }

            const table = this.getTableNameFromSql(sql);
            if (!table) {
                // eslint-disable-next-line no-console
                console.warn(`Table name not found from sql: ${sql}`);
                continue;
            }

            if (this.valueMatchesFilter(table, filters.tableName)) {
                // Levels are created only after both filters have passed, so the summary holds no
                // empty databases or tables.
                const statements = ((summary[dbName] ??= {})[table] ??= {});
                const figures = (statements[statement] ??= { count: 0, duration: 0, errors: 0 });
                figures.count++;
                figures.duration += duration;
                figures.errors += error ? 1 : 0;
            }
        }

        return summary;
    }

    /**
     * The first element is the whole match and is dropped; the one filled group is the table.
     * "DELETE FROM notes WHERE id = ?" gives "notes".
     */
    getTableNameFromSql(sql: string): string | undefined {
        return TABLE_NAME.exec(sql)?.slice(1).find(Boolean);
    }

    /**
     * Unlike test(), search() ignores a pattern's lastIndex, so a global pattern answers the same
     * for every entry.
     */
    valueMatchesFilter(value: string, filter?: LogFilter): boolean {
        return typeof filter === 'string' ? value === filter : !filter || value.search(filter) >= 0;
    }
}

export const CoreDB = makeSingleton(CoreDbProvider);

/**
 * The replacement is a function so that "$&" and the like in a value stay as they are. Only the
 * first occurrence of each placeholder is filled.
 */
function fill(format: string, values: Record<string, string>): string {
    return Object.entries(values).reduce((text, [name, value]) => text.replace(name, () => value), format);
}

function sortedEntries<T>(record: Record<string, T>): [string, T][] {
    return Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1));
}

function print(lines: string[]): void {
    // eslint-disable-next-line no-console
    console.log(lines.join('\n'));
}
