import { getPlainName } from '@core/services/utils/text/plain-name';
import { ignoreErrors } from '@core/utils/promises';
import type { CoreSite } from '../site/site';
import type { Outbox, OutboxItem, SyncResult } from './outbox';

/** A row together with its outbox and its item, as a sync passes it around. */
export interface WaitingRow<Result extends SyncResult> {
    outbox: Outbox<object, Result>;
    row: object;
    item: OutboxItem;

    /** Set once the site has accepted the row. `newId` is the id of the site's record, if the site returned one. */
    sent?: { newId?: number };
}

/** Whether a row or a delivery belongs to the item with this id. Plug-ins pass ids as texts, and tables return numbers. */
export const belongsTo = ({ syncId }: Pick<OutboxItem, 'syncId'>, id: string | number): boolean =>
    String(syncId) === String(id);

/** Whether the item belongs to the account's user. */
export const isOwn = ({ userId }: OutboxItem, site: CoreSite): boolean =>
    userId === undefined || userId === site.getUserId();

/** Identifies what a row is about, such as one event of a calendar. All versions of a row have the same. */
export const getTarget = ({ syncId, blockId = syncId }: Pick<OutboxItem, 'syncId' | 'blockId'>): string =>
    JSON.stringify([syncId, blockId]);

/** The item's name as plain text in the user's language, because lists and alerts show it unfiltered. */
export async function getName({ name }: OutboxItem, siteId: string): Promise<string> {
    return getPlainName(await getText(name, siteId));
}

export async function getText(text: OutboxItem['text'], siteId: string): Promise<string> {
    return typeof text === 'function' ? ignoreErrors(text(siteId), '') : (text ?? '');
}
