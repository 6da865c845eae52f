/*
 * Combines a notification's own id with a small number for its site and another for its component
 * into a single number. These codes live in two database tables: a name gets one on first use and
 * keeps it afterwards. Lookups are remembered as promises, so callers that ask for the same name
 * at once share one request.
 */
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { CoreError } from '@core/classes/errors/error';
import { COMPONENTS_TABLE_NAME, SITES_TABLE_NAME, type CodeRow } from '@core/services/database/local-notifications';
import { CoreQueueRunner } from '@core/utils/queue-runner';

/**
 * Results are remainders of this, so for ids from 0 upwards they stay below it.
 */
const MAX_ID = 2_147_483_647;

type CodeTable = typeof SITES_TABLE_NAME | typeof COMPONENTS_TABLE_NAME;

/** Makes ids that are unique over the whole app, from a short code for each site and component. */
export class NotificationCodes {
    private readonly codes = new Map<string, Promise<number>>();

    /** One at a time, so that two new sites never get the same code. */
    private readonly requests = new CoreQueueRunner(1);

    constructor(private readonly appDB: PromiseLike<SQLiteDB>) {}

    async getUniqueId(notificationId: number, component: string, siteId: string): Promise<number> {
        if (!siteId || !component) {
            throw new CoreError('Site ID or component not supplied.');
        }

        const siteCode = await this.requestCode(SITES_TABLE_NAME, siteId);
        const componentCode = await this.requestCode(COMPONENTS_TABLE_NAME, component);

        // Site code 2, component code 3 and id 45 give 200,000,000 + 30,000,000 + 45 =
        // 230,000,045.
        return (siteCode * 100_000_000 + componentCode * 10_000_000 + notificationId) % MAX_ID;
    }

    /** The new name takes over the old one's code. */
    async renameComponent(oldName: string, newName: string): Promise<void> {
        const db = await this.appDB;

        await db.updateRecords(COMPONENTS_TABLE_NAME, { id: newName }, { id: oldName });
        // Both names are forgotten after the update, so the next request for either reads the
        // table again.
        this.codes.delete(getKey(COMPONENTS_TABLE_NAME, oldName));
        this.codes.delete(getKey(COMPONENTS_TABLE_NAME, newName));
    }

    private requestCode(table: CodeTable, id: string): Promise<number> {
        const key = getKey(table, id);
        let code = this.codes.get(key);

        if (!code) {
            code = this.requests.run(key, () => this.getCode(table, id));
            // Forgetting a failure lets the next call try again. Callers still get the error,
            // since the promise returned is the original one.
            code.catch(() => this.codes.delete(key));
            this.codes.set(key, code);
        }

        return code;
    }

    private async getCode(table: CodeTable, id: string): Promise<number> {
        const db = await this.appDB;
        const [stored] = await db.getRecords<CodeRow>(table, { id });

        if (stored) {
            return stored.code;
        }

        const [highest] = await db.getRecords<CodeRow>(table, undefined, 'code DESC');
        // The first code is 0. With 0, 1 and 4 stored, the next is 5.
        const code = highest ? highest.code + 1 : 0;
        await db.insertRecord(table, { id, code });

        return code;
    }
}

function getKey(table: CodeTable, id: string): string {
    return `${table}#${id}`;
}
