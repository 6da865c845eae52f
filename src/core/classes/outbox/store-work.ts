import type { SqlStatement } from '@core/native/database';
import type { CoreSite } from '../site/site';

/** The draft of a form field, which is saved on the device while the user types. */
export interface StoredDraft {
    /** Stops saving the draft, and resolves with the statement that deletes it. */
    end(): Promise<SqlStatement>;

    /** Saves the field's content as a draft again. */
    resume(): void;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** Triggered before a form is sent. The form's fields add their drafts to `drafts`. */
        form_sending: { siteId: string; form: HTMLElement; drafts: StoredDraft[] };
    }
}

/** The drafts of the form that is being sent, by site id. */
const draftsBeingSent = new Map<string, StoredDraft[]>();

/** Holds the address of a form from the moment when its work is stored until it has been sent. It survives a reload. */
const STORED_FORM = 'stored-form';

/**
 * Sends a form. Its drafts are deleted only when `storeWork` stores the work. If sending fails, all drafts are saved
 * again. Otherwise a user who corrects one field and comes back later would find the other fields empty.
 */
export async function sendWithDrafts<Result>(
    siteId: string,
    drafts: StoredDraft[],
    send: () => Promise<Result>,
): Promise<Result> {
    draftsBeingSent.set(siteId, drafts);
    try {
        return await send();
    } catch (error) {
        drafts.forEach(draft => draft.resume());

        throw error;
    } finally {
        draftsBeingSent.delete(siteId);
        sessionStorage.removeItem(STORED_FORM);
    }
}

/**
 * Whether the app was reloaded while the form at the current address was being sent. The form is empty then, although its work is
 * stored. Forgets the form, so it returns true only once.
 */
export function consumeStoredForm(): boolean {
    const wasStored = sessionStorage.getItem(STORED_FORM) === location.pathname;
    sessionStorage.removeItem(STORED_FORM);

    return wasStored;
}

/**
 * Stores the content of a form as outbox rows, and deletes the form's drafts in the same transaction. So the device has
 * exactly one copy of the text, whenever the app is closed.
 *
 * @param replaced Selects old rows to delete. Needed if their key differs from that of the new rows.
 */
export async function storeWork(site: CoreSite, table: string, rows: object[], replaced?: object): Promise<void> {
    const db = site.getDb();
    const deletions = await Promise.all((draftsBeingSent.get(site.getId()) ?? []).map(draft => draft.end()));
    const old = replaced && db.whereClause(replaced);

    await db.executeBatch([
        ...(old ? [[`DELETE FROM ${table} WHERE ${old.sql}`, old.params] satisfies SqlStatement] : []),
        ...rows.map((row): SqlStatement => {
            const { sql, params } = db.getSqlInsertQuery(table, row);

            return [sql, params];
        }),
        ...deletions,
    ]);
    if (draftsBeingSent.has(site.getId())) {
        sessionStorage.setItem(STORED_FORM, location.pathname);
    }
}
