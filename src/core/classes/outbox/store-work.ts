import type { SqlStatement } from '@core/native/database';
import type { CoreSite } from '../site/site';

/** What was typed, on the device. */
export interface StoredDraft {
    /** Stores it no more, and resolves with what deletes it. */
    end(): Promise<SqlStatement>;

    /** Stores what the form still holds. */
    resume(): void;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** Before a form is sent. Its fields add their drafts. */
        form_sending: { siteId: string; form: HTMLElement; drafts: StoredDraft[] };
    }
}

/** Those of the form that is being sent, by the account. */
const leaving = new Map<string, StoredDraft[]>();

/**
 * Sends a form. Its drafts go when the work is stored, and stay when it isn't. When the site refuses it, all are there again:
 * who corrects one field and comes back later would find the others empty.
 */
export async function sendWithDrafts<Result>(
    siteId: string,
    drafts: StoredDraft[],
    send: () => Promise<Result>,
): Promise<Result> {
    leaving.set(siteId, drafts);
    try {
        return await send();
    } catch (error) {
        drafts.forEach(draft => draft.resume());

        throw error;
    } finally {
        leaving.delete(siteId);
    }
}

/**
 * Stores what somebody has written in a form. The form's drafts go in the same step: whenever the app ends, the text is on the
 * device once.
 *
 * @param replaced What the rows take the place of, if that has another key.
 */
export async function storeWork(site: CoreSite, table: string, rows: object[], replaced?: object): Promise<void> {
    const db = site.getDb();
    const deletions = await Promise.all((leaving.get(site.getId()) ?? []).map(draft => draft.end()));
    const old = replaced && db.whereClause(replaced);

    await db.executeBatch([
        ...(old ? [[`DELETE FROM ${table} WHERE ${old.sql}`, old.params] satisfies SqlStatement] : []),
        ...rows.map((row): SqlStatement => {
            const { sql, params } = db.getSqlInsertQuery(table, row);

            return [sql, params];
        }),
        ...deletions,
    ]);
}
