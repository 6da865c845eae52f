import { InjectionToken } from '@angular/core';
import type { SQLiteDB, TableSchema } from '@core/classes/sqlitedb';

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
    /** Runs when an account has an older version. An existing table isn't changed unless this does it. */
    migrate?(database: SQLiteDB, oldVersion: number, siteId: string): Promise<void> | void;
}

/** Where features add their schemas: `{ provide: CORE_SITE_SCHEMAS, useValue: [MY_SCHEMA], multi: true }`. */
export const CORE_SITE_SCHEMAS = new InjectionToken<SiteSchema[][]>('CORE_SITE_SCHEMAS');
