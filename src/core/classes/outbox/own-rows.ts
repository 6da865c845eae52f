import { CoreSites } from '@core/services/sites';

interface OwnRow {
    userid: number;

    /** In milliseconds. */
    timecreated: number;
}

/** Work that waits in a table, as far as it is that of the account's user. */
export class CoreOwnRows<Row extends OwnRow> {
    constructor(private readonly table: string) {}

    /** Takes the place of a row with the same key. */
    async store(work: Omit<Row, keyof OwnRow>, siteId?: string): Promise<Row> {
        const site = await CoreSites.getSite(siteId);
        const row = { ...work, userid: site.getUserId() ?? 0, timecreated: Date.now() } as Row;
        await site.getDb().insertRecord(this.table, row);

        return row;
    }

    async find(conditions: Partial<Row>, siteId?: string): Promise<Row | undefined> {
        const site = await CoreSites.getSite(siteId);
        const own = { ...conditions, userid: site.getUserId() ?? 0 };
        const [row] = await site.getDb().getRecords<Row>(this.table, own);

        return row;
    }
}
