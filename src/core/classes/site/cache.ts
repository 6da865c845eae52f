import { Md5 } from 'ts-md5';
import type { TableQueryConditions } from '@core/classes/database/database-table';
import { CoreDatabaseCachingStrategy } from '@core/classes/database/database-table-proxy';
import { SQLiteDB } from '@core/classes/sqlitedb';
import type { WsCacheRow } from '@core/services/database/sites';
import { WS_CACHE_TABLE } from '@core/services/database/ws-cache';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { sortAndStringify } from '@core/utils/objects';
import { CorePromisedValue } from '@core/utils/promised-value';
import { ignoreErrors } from '@core/utils/promises';
import type { CoreSite } from './site';
import { createSiteTable, type SiteTable } from './site-table';
import type { WSPreSets } from './types';

/** Milliseconds for which responses are collected before they are written in one batch. */
const WRITE_DELAY = 200;

/** Name of the account's setting that counts how often the whole cache was invalidated. */
const GENERATION = 'ws_cache_generation';

/** Transforms a cached response. Input and output are JSON. */
export type AnswerEdit = (data: string) => string;

/** Identifies a call, whatever the order of its parameters. It is a hash, because parameters may hold a password. */
export function getCacheId(method: string, data: object): string {
    return Md5.hashStr(`${method}:${sortAndStringify(data)}`);
}

/**
 * The cache of the site's responses.
 *
 * A database write takes milliseconds whatever its size, and blocks all reads. So responses are written in batches,
 * shortly after the screen has received them. Until then they are served from memory.
 */
export class SiteCache {
    private readonly logger = CoreLogger.getInstance('CoreSite');
    private readonly table: SiteTable<WsCacheRow>;

    /** Responses that aren't written yet, oldest first. */
    private readonly unwritten = new Map<string, WsCacheRow>();
    /** Cache keys whose older responses are deleted when the new one is written. */
    private readonly keysToReplace = new Set<string>();
    /** Settles when the pending responses are written. */
    private nextWrite?: CorePromisedValue<void>;

    /** The queue of changes. Reads wait for it, so that they see every change made before them. */
    private changes: Promise<unknown> = Promise.resolve();
    private keysToInvalidate = new Set<string>();
    private nextInvalidation?: Promise<void>;

    constructor(private readonly site: CoreSite) {
        this.table = createSiteTable(site, WS_CACHE_TABLE, CoreDatabaseCachingStrategy.None);
    }

    close(): void {
        this.unwritten.clear();
        this.table.resetInstance();
    }

    /** The cached response of a call or, with `getCacheUsingCacheKey`, the newest one with its cache key. */
    async find(cacheId: string, { getCacheUsingCacheKey, cacheKey }: WSPreSets): Promise<WsCacheRow | undefined> {
        if (!this.site.db) {
            return undefined;
        }

        await this.changes;

        const byKey = getCacheUsingCacheKey && cacheKey;
        const unwritten = byKey
            ? [...this.unwritten.values()].findLast(({ key }) => key === cacheKey)
            : this.unwritten.get(cacheId);
        if (unwritten) {
            return unwritten;
        }

        const [row, generation] = await Promise.all([
            ignoreErrors(
                byKey
                    ? this.table.getOne(
                          { key: cacheKey },
                          // Invalidated rows have the time 0, so the row id decides between them.
                          {
                              sorting: [{ generation: 'desc' }, { expirationTime: 'desc' }, { rowid: 'desc' }],
                              limit: 1,
                          },
                      )
                    : this.table.getOneByPrimaryKey({ id: cacheId }),
            ),
            this.getGeneration(),
        ]);

        return row && { ...row, expirationTime: (row.generation ?? 0) < generation ? 0 : row.expirationTime };
    }

    /** Resolves when the response is in the database. */
    async saveToCache(method: string, data: object, answer: string, preSets: WSPreSets, isFresh = true): Promise<void> {
        // Fails without a database.
        this.site.getDb();

        const { cacheKey, component, componentId } = preSets;
        const row: WsCacheRow = {
            id: getCacheId(method, data),
            data: answer,
            expirationTime: isFresh ? Date.now() : 0,
            key: cacheKey || null,
            component: component || null,
            componentId: (component && componentId) || null,
        };

        if (preSets.uniqueCacheKey && cacheKey) {
            this.forget(({ key }) => key === cacheKey);
            this.keysToReplace.add(cacheKey);
        }

        this.unwritten.delete(row.id);
        this.unwritten.set(row.id, row);

        return this.planWrite();
    }

    async deleteFromCache(
        method: string,
        data: object,
        { cacheKey }: WSPreSets = {},
        allCacheKey = false,
    ): Promise<void> {
        if (!allCacheKey) {
            await this.change(() => this.table.deleteByPrimaryKey({ id: getCacheId(method, data) }));
        } else if (cacheKey) {
            await this.change(() => this.table.delete({ key: cacheKey }));
        }
    }

    async deleteComponent(component: string, componentId?: number): Promise<void> {
        if (component) {
            await this.change(() => this.table.delete(componentId ? { component, componentId } : { component }));
        }
    }

    /** Edits the responses with a cache key. Their age doesn't change. */
    async edit(key: string, edit: AnswerEdit): Promise<void> {
        await this.rewrite(() => this.table.getMany({ key }), edit);
    }

    /** Like `edit`, for all cache keys with a prefix. */
    async editPrefix(prefix: string, edit: AnswerEdit): Promise<void> {
        await this.rewrite(() => this.table.getManyWhere(startsWith(prefix)), edit);
    }

    private async rewrite(readRows: () => Promise<WsCacheRow[]>, edit: AnswerEdit): Promise<void> {
        await this.change(async () => {
            for (const { id, data } of await readRows()) {
                const edited = edit(data);
                // Skip unchanged rows: writes are slow, and a list can have a hundred pages.
                if (edited !== data) {
                    await this.table.update({ data: edited }, { id });
                }
            }
        });
    }

    /** Increases the generation instead of updating each row, of which there can be tens of thousands. */
    async invalidateAll(): Promise<void> {
        this.logger.debug(`Invalidate all the cache for site: ${this.site.getId()}`);

        try {
            await this.change(async () => this.site.setLocalSiteConfig(GENERATION, (await this.getGeneration()) + 1));
        } finally {
            CoreEvents.trigger(CoreEvents.WS_CACHE_INVALIDATED, {}, this.site.getId());
        }
    }

    async invalidateKey(key: string): Promise<void> {
        if (!key) {
            return;
        }

        this.logger.debug(`Invalidate cache for key: ${key}`);

        // The queued change that this call joins may have flushed the pending responses already.
        this.unwritten.forEach(row => row.key === key && (row.expirationTime = 0));

        // A refresh invalidates many keys at once. Keys that arrive while another change runs share one statement.
        this.keysToInvalidate.add(key);
        this.nextInvalidation ??= this.change(() => {
            const keys = [...this.keysToInvalidate];
            this.keysToInvalidate.clear();
            this.nextInvalidation = undefined;
            const { sql, params } = SQLiteDB.getInOrEqual(keys);

            return this.invalidateWhere({
                sql: `key ${sql}`,
                sqlParams: params,
                js: row => !!row.key && keys.includes(row.key),
            });
        });

        return this.nextInvalidation;
    }

    async invalidateKeys(keys?: string[]): Promise<void> {
        this.site.getDb();

        if (keys?.length) {
            this.logger.debug('Invalidating multiple cache keys');
            await Promise.all(keys.map(key => this.invalidateKey(key)));
        }
    }

    async invalidatePrefix(prefix: string): Promise<void> {
        if (!prefix) {
            return;
        }

        this.logger.debug(`Invalidate cache for key starting with: ${prefix}`);

        await this.change(() => this.invalidateWhere(startsWith(prefix)));
    }

    async getSize(): Promise<number> {
        return this.measure();
    }

    async getComponentSize(component: string, componentId?: number): Promise<number> {
        const isOfInstance = componentId !== undefined && componentId !== null;

        return this.measure({
            sql: `WHERE component = ?${isOfInstance ? ' AND componentId = ?' : ''}`,
            sqlParams: isOfInstance ? [component, componentId] : [component],
            js: row => row.component === component && (!isOfInstance || row.componentId === componentId),
        });
    }

    private async measure(conditions?: TableQueryConditions<WsCacheRow>): Promise<number> {
        const size = await this.change(() =>
            this.table.reduce<number | null>(
                {
                    sql: 'SUM(length(data))',
                    js: (sum, row) => (sum ?? 0) + row.data.length,
                    jsInitialValue: 0,
                },
                conditions,
            ),
        );

        // The sum of no rows is null.
        return size ?? 0;
    }

    private getGeneration(): Promise<number> {
        return this.site.getLocalSiteConfig(GENERATION, 0);
    }

    /** Skips rows that are invalid already, since updating a row rewrites its whole response. */
    private invalidateWhere({ sql, sqlParams, js }: TableQueryConditions<WsCacheRow>): Promise<void> {
        return this.table.updateWhere(
            { expirationTime: 0 },
            { sql: `${sql} AND expirationTime <> 0`, sqlParams, js: row => js(row) && row.expirationTime !== 0 },
        );
    }

    /** Deletes the responses with a cache key, except the given rows. */
    private deleteOthers(key: string, rows: WsCacheRow[]): Promise<void> {
        const ids = rows.filter(row => row.key === key).map(({ id }) => id);
        const { sql, params } = SQLiteDB.getInOrEqual(ids, false, '');

        return this.table.deleteWhere({
            sql: `key = ? AND id ${sql}`,
            sqlParams: [key, ...params],
            js: row => row.key === key && !ids.includes(row.id),
        });
    }

    private forget(isForgotten: (row: WsCacheRow) => boolean): void {
        this.unwritten.forEach((row, id) => isForgotten(row) && this.unwritten.delete(id));
    }

    private planWrite(): Promise<void> {
        if (!this.nextWrite) {
            this.nextWrite = new CorePromisedValue();
            // The write needs no change detection.
            NgZone.runOutsideAngular(() => setTimeout(() => void this.change(async () => undefined), WRITE_DELAY));
        }

        return this.nextWrite;
    }

    /** Queues an operation on the table. Pending responses are written first. */
    private change<T>(operation: () => Promise<T>): Promise<T> {
        const change = this.changes.then(async () => {
            await this.writeAnswers();

            return operation();
        });
        this.changes = change.catch(() => undefined);

        return change;
    }

    private async writeAnswers(): Promise<void> {
        const rows = [...this.unwritten.values()];
        const keys = [...this.keysToReplace];
        const write = this.nextWrite;

        this.unwritten.clear();
        this.keysToReplace.clear();
        this.nextWrite = undefined;

        try {
            if (rows.length) {
                const generation = await this.getGeneration();
                await this.table.insertMany(rows.map(row => ({ ...row, generation })));
            }
            // Delete only after the insert has succeeded: if the disk is full, the older responses must remain.
            await ignoreErrors(Promise.all(keys.map(key => this.deleteOthers(key, rows))));
            write?.resolve();
        } catch (error) {
            write?.reject(error);
        }
    }
}

const startsWith = (prefix: string): TableQueryConditions<WsCacheRow> => ({
    sql: 'key LIKE ?',
    sqlParams: [`${prefix}%`],
    js: row => !!row.key?.startsWith(prefix),
});

/** Makes an `AnswerEdit` of a function that changes the parsed response in place. */
export const inPlace =
    <T>(edit: (answer: T) => void): AnswerEdit =>
    data => {
        const answer = JSON.parse(data) as T;
        edit(answer);

        return JSON.stringify(answer);
    };
