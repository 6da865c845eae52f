import { CoreSites } from '@core/services/sites';
import { sortOut } from './rows';

interface OwnRow {
    userid: number;

    /** In milliseconds. */
    timecreated: number;
}

/** Work that waits in a table, as far as it is that of the account's user. */
export class CoreOwnRows<Row extends OwnRow> {
    constructor(readonly table: string) {}

    /** Takes the place of a row with the same key. */
    async store(work: Omit<Row, keyof OwnRow>, siteId?: string): Promise<Row> {
        const site = await CoreSites.getSite(siteId);
        const row = { ...work, userid: site.getUserId(), timecreated: site.clock.now() } as Row;
        await site.getDb().insertRecord(this.table, row);

        return row;
    }

    /** What waits to be sent. */
    async find(conditions: Partial<Row>, siteId?: string): Promise<Row | undefined> {
        return (await this.read(conditions, siteId)).waiting[0];
    }

    /** What the site has refused: it belongs back into the form. */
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
