import { Injectable } from '@angular/core';
import type { SqlStatement, SqlValue } from '@core/native/database';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { XAPI_STATEMENTS, XAPI_STATES } from '../waiting-rows';
import { KNOWN_TABLE_NAME } from './database/xapi';

/** The results of one attempt. */
export interface XAPIStatementsRow {
    id: number;

    /** Of the activity. */
    contextid: number;
    component: string;

    /** A list in JSON, as it is sent. */
    statements: string;

    /** Milliseconds. */
    timecreated: number;
    courseid: number;
    instanceid: number;

    /** The activity's name. */
    extra: string;
}

export interface XAPIStateRow {
    component: string;

    /** The context of the activity. */
    itemid: number;
    stateid: string;

    /** As the content gave it, or `XAPI_STATE_DELETED`. */
    statedata: string;

    /** Milliseconds. */
    timemodified: number;
    courseid: number;
    instanceid: number;
    extra: string;
}

/** Stands in place of a state that is to be deleted on the site. */
export const XAPI_STATE_DELETED = '(deleted)';

/** Milliseconds in which something can come a second time. */
const MEMORY = 90 * 24 * 60 * 60 * 1000;

/** Keeps results and states on the device until the site has them. */
@Injectable({ providedIn: 'root' })
export class CoreXAPIOfflineProvider {
    /** Keeps the results of an attempt, once. @param recordId By it, the same results are known when they come again. */
    saveStatements(
        recordId: string,
        row: Omit<XAPIStatementsRow, 'id' | 'timecreated'>,
        siteId: string,
    ): Promise<boolean> {
        return this.saveOnce(recordId, XAPI_STATEMENTS.table, row, 'timecreated', siteId);
    }

    /** Keeps a state in place of an older one. */
    saveState(recordId: string, row: Omit<XAPIStateRow, 'timemodified'>, siteId: string): Promise<boolean> {
        return this.saveOnce(recordId, XAPI_STATES.table, row, 'timemodified', siteId);
    }

    /** Resolves with nothing when none waits. */
    async getState(
        component: string,
        itemId: number,
        stateId: string,
        siteId: string,
    ): Promise<XAPIStateRow | undefined> {
        const db = await CoreSites.getSiteDb(siteId);
        const key = { component, itemid: itemId, stateid: stateId };

        return (await db.getRecords<XAPIStateRow>(XAPI_STATES.table, key))[0];
    }

    /**
     * Forgets the states of an activity whose content is another now.
     *
     * @param end Keeps those from this time on, in milliseconds.
     */
    async deleteStates(
        component: string,
        itemId: number,
        siteId: string,
        end = Number.MAX_SAFE_INTEGER,
    ): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.deleteRecordsSelect(XAPI_STATES.table, 'component = ? AND itemid = ? AND timemodified < ?', [
            component,
            itemId,
            end,
        ]);
    }

    /** Resolves with whether it is new. */
    private async saveOnce(
        recordId: string,
        table: string,
        values: object,
        timeColumn: string,
        siteId: string,
    ): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);
        const now = site.clock.now();
        const row: Record<string, SqlValue> = { ...values, [timeColumn]: now };
        const columns = Object.keys(row);
        const store: SqlStatement = [
            `INSERT OR REPLACE INTO ${table} (${columns.join()}) SELECT ${columns.map(() => '?').join()}
            WHERE NOT EXISTS (SELECT 1 FROM ${KNOWN_TABLE_NAME} WHERE id = ?)`,
            [...Object.values(row), recordId],
        ];

        const [{ rowsAffected }] = await site
            .getDb()
            .executeBatch([
                store,
                [`INSERT OR IGNORE INTO ${KNOWN_TABLE_NAME} VALUES (?, ?)`, [recordId, now]],
                [`DELETE FROM ${KNOWN_TABLE_NAME} WHERE timecreated < ?`, [now - MEMORY]],
            ]);

        return rowsAffected > 0;
    }
}

export const CoreXAPIOffline = makeSingleton(CoreXAPIOfflineProvider);
