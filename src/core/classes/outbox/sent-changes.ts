import type { FileItem } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { ignoreErrors } from '@core/utils/promises';
import { isGoneFromSite, isRefusedBySite } from '@core/utils/site-refusals';
import { deleteSendAttempt, getAttemptedRows, recordSendAttempt } from './rows';
import { getContentKey, getFilesKey } from './same-text';

/** For each field of a form, a text that is equal for equal values. Absent if the size of a file is unknown. */
type Keys = Record<string, string | undefined>;

/**
 * For a form without an outbox that changes a record of the site: remembers what was sent until the site acknowledges it. If the
 * acknowledgement is lost, the user isn't asked about their own version when they save again, even after a restart.
 */
export class SentChanges<Fields extends object> {
    /** @param record Identifies the record that is changed, such as "forum post 12". */
    constructor(
        private readonly record: string,
        private readonly siteId: string,
    ) {}

    /**
     * Returns what the form began with, and the site's version of those fields that the site has as they were sent: the user
     * continues with them.
     */
    async updateBeginning(began: Fields, readOnSite: () => Promise<Fields | undefined>): Promise<Fields> {
        const sent = await getAttemptedRows<Keys>(await CoreSites.getSiteDb(this.siteId), { table: this.record });
        const onSite = sent.length ? await readOnSite() : undefined;
        if (!onSite) {
            return began;
        }

        const keys = await getKeys(onSite);
        const own = Object.entries(onSite).filter(
            ([field]) => keys[field] !== undefined && sent.some(version => version[field] === keys[field]),
        );

        return { ...began, ...Object.fromEntries(own) };
    }

    /** Makes the request that sends the fields. */
    async send(fields: Fields, request: () => Promise<unknown>): Promise<void> {
        const outbox = { table: this.record };
        const site = await CoreSites.getSite(this.siteId);
        const db = site.getDb();
        const keys = await getKeys(fields);
        await ignoreErrors(recordSendAttempt(db, outbox, keys, site.clock));

        try {
            await request();
        } catch (error) {
            if (isRefusedBySite(error) || isGoneFromSite(error)) {
                await ignoreErrors(deleteSendAttempt(db, outbox, keys));
            }

            throw error;
        }

        const sent = await ignoreErrors(getAttemptedRows(db, outbox), []);
        await ignoreErrors(Promise.all(sent.map(version => deleteSendAttempt(db, outbox, version))));
    }
}

async function getKeys(fields: object): Promise<Keys> {
    const keys = Object.entries(fields).map(async ([field, value]) => [field, await getKey(value)] as const);

    return Object.fromEntries(await Promise.all(keys));
}

async function getKey(value: unknown): Promise<string | undefined> {
    if (typeof value === 'string') {
        return getContentKey(value);
    }

    return Array.isArray(value) && typeof value[0] === 'object'
        ? ignoreErrors(getFilesKey(value as FileItem[]))
        : String(JSON.stringify(value));
}
