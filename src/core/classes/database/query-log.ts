import type { DatabaseConnection, DatabaseError, SqlStatement, SqlValue } from '@core/native/database';

/** A statement that has run, for the developers' log. */
export interface QueryLogEntry {
    sql: string;
    params?: SqlValue[];
    /** Milliseconds. Statements of a batch finish together: each shows the time of the whole batch. */
    duration: number;
    dbName: string;
    error?: unknown;
}

export interface QueryLog {
    loggingEnabled(): boolean;
    logQuery(entry: QueryLogEntry): void;
}

/** Stands in front of a database and reports each statement that ran, a batch statement by statement. */
export function getDatabaseSpies(db: DatabaseConnection, dbName: string, log: QueryLog): DatabaseConnection {
    const spy = async <T>(statements: SqlStatement[], run: () => Promise<T>): Promise<T> => {
        const start = performance.now();
        const report = (ran: SqlStatement[], error?: unknown) => {
            const duration = performance.now() - start;

            for (const statement of ran) {
                const [sql, params] = typeof statement === 'string' ? [statement] : statement;
                log.logQuery({ sql, params, duration, dbName, ...(error ? { error } : undefined) });
            }
        };

        try {
            const result = await run();
            report(statements);

            return result;
        } catch (error) {
            const failed = (error as DatabaseError).statement ?? 0;
            report(statements.slice(0, failed));
            report(statements.slice(failed, failed + 1), error);

            throw error;
        }
    };

    return {
        execute: (sql, params) => spy([[sql, params]], () => db.execute(sql, params)),
        executeBatch: statements => spy(statements, () => db.executeBatch(statements)),
        close: () => db.close(),
    };
}
