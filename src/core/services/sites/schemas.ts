import { InjectionToken } from '@angular/core';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { CoreDatabaseCachingStrategy } from '@core/classes/database/database-table-proxy';
import { updateTables } from '@core/classes/database/update-tables';
import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import type { SQLiteDB, TableSchema } from '@core/classes/sqlitedb';
import {
    SCHEMA_VERSIONS_TABLE_NAME,
    SCHEMA_VERSIONS_TABLE_SCHEMA,
    type SchemaVersionRow,
} from '@core/services/database/sites';
import type { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { type AsyncInstance, asyncInstance } from '@core/utils/async-instance';
import { allPromises } from '@core/utils/promises';
import type { SiteTables } from './tables';

/** Tables that a feature keeps in the database of every account. */
export interface SiteSchema {
    /** Unique: the installed version is kept under it. Features use the name of their service. */
    name: string;
    /** 1 or more. Raised whenever the tables change. */
    version: number;
    tables?: TableSchema[];
    /** Tables whose rows may go when the user frees storage. */
    canBeCleared?: string[];
    /** The only account that the schema is for. Schemas of site plug-ins have one. */
    siteId?: string;
    /** Runs when an account gets the schema for the first time. */
    install?(database: SQLiteDB, siteId: string): Promise<void> | void;
    /**
     * Runs when an account has an older version. New columns are there already, except keys and those that need a value in
     * each row. All other changes of existing tables are the work of this.
     */
    migrate?(database: SQLiteDB, oldVersion: number, siteId: string): Promise<void> | void;
}

/** Where features add their schemas: `{ provide: CORE_SITE_SCHEMAS, useValue: [MY_SCHEMA], multi: true }`. */
export const CORE_SITE_SCHEMAS = new InjectionToken<SiteSchema[][]>('CORE_SITE_SCHEMAS');

type SchemasByName = Record<string, SiteSchema>;

/** Brings the accounts' databases up to date with the tables that features ask for. */
export class SiteSchemas {
    private schemas: SchemasByName = {};
    private readonly pluginSchemas: SchemasByName = {};
    private readonly migrations = new Map<string, Promise<void>>();

    constructor(
        private readonly loadSchemas: () => Promise<SiteSchema[]>,
        private readonly tables: SiteTables,
        private readonly logger: CoreLogger,
    ) {}

    /** Those who ask while the account is being brought up to date wait for that. */
    migrate(site: CoreSite): Promise<void> {
        const siteId = site.getId();

        if (!siteId) {
            return Promise.resolve();
        }

        let migration = this.migrations.get(siteId);

        if (!migration) {
            this.logger.debug(`Migrating all schemas of ${siteId}`);
            migration = this.createVersionsTableAndApply(site).finally(() => this.migrations.delete(siteId));
            this.migrations.set(siteId, migration);
        }

        return migration;
    }

    async apply(
        site: CoreSite,
        schemas: SchemasByName,
        applyOne: SiteSchemas['applyOrLock'] = (...args) => this.applyOne(...args),
    ): Promise<void> {
        const siteId = site.getId();
        const rows = await this.getVersionsTable(site).getMany();
        const installed = new Map(rows.map(({ name, version }) => [name, version]));

        await allPromises(
            Object.values(schemas).map(schema => {
                const oldVersion = installed.get(schema.name) ?? 0;

                if (oldVersion >= schema.version || !isForSite(schema, site)) {
                    return;
                }

                this.logger.debug(`Schema ${schema.name} of ${siteId} goes from ${oldVersion} to ${schema.version}`);

                return applyOne(site, schema, oldVersion);
            }),
        );
    }

    /** The version is recorded last: after a failure the schema is applied again next time. */
    async applyOne(
        site: CoreSite,
        schema: SiteSchema,
        oldVersion: number,
        database: SQLiteDB = site.getDb(),
    ): Promise<void> {
        const siteId = site.getId();

        if (!siteId) {
            return;
        }

        await updateTables(database, schema, oldVersion, siteId);
        await this.getVersionsTable(site).insert({ name: schema.name, version: schema.version });
    }

    async register(schema: SiteSchema, site: CoreSite): Promise<void> {
        schema.siteId = site.getId();

        try {
            await this.apply(site, { [schema.name]: schema });
        } finally {
            this.pluginSchemas[schema.name] = schema;
        }
    }

    getVersionsTable(site: CoreSite): AsyncInstance<CoreDatabaseTable<SchemaVersionRow>> {
        return asyncInstance(() =>
            this.tables.get<SchemaVersionRow>(site.getId(), SCHEMA_VERSIONS_TABLE_NAME, {
                database: site.getDb(),
                config: { cachingStrategy: CoreDatabaseCachingStrategy.Eager },
                primaryKeyColumns: ['name'],
            }),
        );
    }

    getTablesToClear(site: CoreSite): string[] {
        return [...Object.values(this.schemas), ...Object.values(this.pluginSchemas)]
            .filter(schema => isForSite(schema, site))
            .flatMap(schema => schema.canBeCleared ?? []);
    }

    private async createVersionsTableAndApply(site: CoreSite): Promise<void> {
        this.schemas = toSchemasByName(await this.loadSchemas());
        await site.getDb().createTableFromSchema(SCHEMA_VERSIONS_TABLE_SCHEMA);
        await this.apply(site, this.schemas, (...args) => this.applyOrLock(...args));
    }

    /** After a failure the account works without the feature, which tries again whenever it needs its tables. */
    private async applyOrLock(site: CoreSite, schema: SiteSchema, oldVersion: number): Promise<void> {
        const logFailure = (error: unknown): void =>
            this.logger.error(`Schema ${schema.name} of ${site.getId()} can't be applied`, error);

        try {
            await this.applyOne(site, schema, oldVersion);
        } catch (error) {
            logFailure(error);
            const tables = schema.tables?.map(({ name }) => name) ?? [];

            site.getDb().lockTables(tables, async database => {
                try {
                    await this.applyOne(site, schema, oldVersion, database);
                } catch (error) {
                    logFailure(error);

                    throw new CoreError(Translate.instant('core.errorupdatetables'));
                }
            });
        }
    }
}

/** Of two schemas with the same name the later one holds. */
function toSchemasByName(schemas: SiteSchema[]): SchemasByName {
    return Object.fromEntries(schemas.map(schema => [schema.name, schema]));
}

function isForSite(schema: SiteSchema, site: CoreSite): boolean {
    return !schema.siteId || schema.siteId === site.getId();
}
