import type { SqlValue } from '@core/native/database';

/** Part of a statement, or a whole one, with the values for its "?" markers. */
export interface SqlAndParams {
    sql: string;
    params: SqlValue[];
}

/** Rows whose columns hold the given values. Without conditions, every row. */
export function whereClause(conditions?: object | null): SqlAndParams {
    const columns = Object.entries(conditions ?? {}) as [string, SqlValue | undefined][];

    if (!columns.length) {
        return { sql: '1 = 1', params: [] };
    }

    return {
        sql: columns.map(([column, value]) => (isNothing(value) ? `${column} IS NULL` : `${column} = ?`)).join(' AND '),
        params: columns.map(([, value]) => value).filter(isSomething),
    };
}

/** Rows whose column holds one of the values. */
export function whereClauseList(column: string, values?: (SqlValue | undefined)[] | null): SqlAndParams {
    if (!values?.length) {
        return { sql: '1 = 2', params: [] };
    }

    const params = values.filter(isSomething);
    const alternatives = [];

    if (params.length < values.length) {
        alternatives.push(`${column} IS NULL`);
    }
    if (params.length === 1) {
        alternatives.push(`${column} = ?`);
    } else if (params.length) {
        alternatives.push(` ${column} IN (${markers(params)})`);
    }

    return { sql: alternatives.join(' OR '), params };
}

/** What follows a column in a comparison with one value or with a list of them. */
export function getInOrEqual(items: SqlValue | SqlValue[], equal = true, onEmptyItems?: SqlValue): SqlAndParams {
    if (Array.isArray(items) && !items.length) {
        if (onEmptyItems === undefined) {
            return { sql: '', params: [] };
        }
        if (onEmptyItems === null) {
            return { sql: equal ? ' IS NULL' : ' IS NOT NULL', params: [] };
        }

        return getInOrEqual(onEmptyItems, equal);
    }

    const params = Array.isArray(items) ? items : [items];

    return params.length === 1
        ? { sql: equal ? '= ?' : '<> ?', params }
        : { sql: `${equal ? 'IN' : 'NOT IN'} (${markers(params)})`, params };
}

export function markers(values: unknown[]): string {
    return values.map(() => '?').join(',');
}

function isNothing(value: SqlValue | undefined): value is null | undefined {
    return value === null || value === undefined;
}

function isSomething(value: SqlValue | undefined): value is string | number {
    return !isNothing(value);
}
