import { CoreSites } from '@core/services/sites';
import { sortOut } from './rows';

interface OwnRow {
    userid: number;

    /** In milliseconds. */
    timecreated: number;
}

/** Stores and reads the rows of an outbox table that belong to the account's user. */
export class CoreOwnRows<Row extends OwnRow> {
    constructor(readonly table: string) {}

    /** Stores a row, replacing any row with the same key. */
    async store(work: Omit<Row, keyof OwnRow>, siteId?: string): Promise<Row> {
        const site = await CoreSites.getSite(siteId);
        const row = { ...work, userid: site.getUserId(), timecreated: site.clock.now() } as Row;
        await site.getDb().insertRecord(this.table, row);

        return row;
    }

    /** Returns the first matching row that is waiting to be sent. */
    async find(conditions: Partial<Row>, siteId?: string): Promise<Row | undefined> {
        return (await this.read(conditions, siteId)).waiting[0];
    }

    /** Returns the first matching row that the site has refused, so that its form can show it again. */
    async findRefused(conditions: Partial<Row>, siteId?: string): Promise<Row | undefined> {
        return (await this.read(conditions, siteId)).refused[0];
    }

    private async read(conditions: Partial<Row>, siteId?: string): ReturnType<typeof sortOut<Row>> {
        const site = await CoreSites.getSite(siteId);
        const db = site.getDb();
        const own = { ...conditions, userid: site.getUserId() };

        return sortOut(db, this.table, await db.getRecords<Row>(this.table, own));
    }
}
