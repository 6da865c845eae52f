import type { ReadingStrategy } from '../site/types';
import { CoreError } from '../errors/error';

/** The table rows that hold one kind of waiting work. */
export interface WaitingRows {
    table: string;

    /** A condition in SQL, for a table that holds other rows as well. */
    where?: string;

    /** The columns that decide the order of sending. Defaults to the order in which the rows were stored. */
    order?: string;

    /** The app creates these rows itself, such as view logs, so the user isn't told that they are waiting. */
    isNote?: boolean;
}

/**
 * The item that a row belongs to, such as a quiz or a conversation. One sync sends all rows of an item and reports one
 * result. Only one sync runs for an item at a time.
 */
export interface OutboxItem {
    /** The item's id in the sync table. Screens block the item under this id while the user edits it. */
    syncId: string | number;

    /** The id under which screens block this row alone, if they edit single rows of an item. */
    blockId?: string | number;

    /** The name that the user knows the item by. Without it, a refused row that is deleted leaves no warning. */
    name?: string | ((siteId: string) => Promise<string>);

    /**
     * Names the action in plain text, worded for a button: "Delete your submission". For rows that do something other than
     * saving the user's own text. The notice of a refusal, its button and the toast show it.
     */
    label?: string | ((siteId: string) => Promise<string>);

    /** What the user has written or chosen, as HTML. The user can read and copy it if the site refuses the row. */
    text?: string | ((siteId: string) => Promise<string>);

    /** The path of the page where the user can edit the row. For activities, it is relative to the activity's page. */
    page?: string;

    /**
     * Groups rows that form one piece of work, such as the answers of a quiz attempt. Refused rows with the same value
     * are shown, sent again and deleted together. If the outbox `isOrdered`, each row builds on those before it: when one is
     * refused, so are the later ones.
     */
    whole?: string | number;

    /** The folder of the row's files, relative to `CoreFile.getUnsentFolder`. */
    folder?: string;

    /** The instance id of the activity that the row belongs to. */
    instanceId?: number;

    /** The author. Rows of other users aren't sent, because the site would attribute them to the account's user. */
    userId?: number;
    courseId?: number;

    /** Data to add to the service's `syncedEvent`. */
    event?: object;
}

/** The result of an item's sync. */
export interface SyncResult {
    /** Whether the sync has changed data on the site or on the device. */
    updated: boolean;

    /** Messages for the user about work that the site has refused. */
    warnings: string[];

    /** The site's id of the record that was sent last. Later records have higher ids. */
    newId?: number;
}

/** What the user compares before a row is sent in spite of newer work on the site. Both are HTML. */
export interface Comparison {
    onSite: string;

    /**
     * The user's version, which would replace the site's. Absent when the row only acts on the site's version: deletes,
     * approves, hands in or grades it.
     */
    own?: string;

    /** Whether the row stays on the device if the user declines, although it has no `own` version. Grades and comments do. */
    isKept?: boolean;
}

/** Newer work on the site that holds back a row. */
export interface NewerWork extends Partial<Comparison> {
    /** The row in JSON. */
    row: string;

    /** Why the row wasn't sent, as a text for the user. */
    reason: string;

    /** The id of the site's version. The user's decision holds for this version only. */
    version?: string | number;
}

/** What the site has at present of the work that a row replaces, changes or deletes. */
export interface SiteVersion<Row extends object> {
    /** Changes with each change on the site that the user would want to see: a time, or the content itself. */
    id: string | number;

    /** Tells the user that the site has something newer. */
    reason: string;

    /**
     * Describes this version beside the user's own. Absent for what nobody but the user can set, such as a tick: instead of a
     * question, the row is refused like any other, and the later change on the site holds.
     */
    compare?(): Comparison | Promise<Comparison>;

    /**
     * Whether this version has the contents of a row that was sent from this device. Called with rows of the same item that
     * were sent earlier, some of them without an acknowledgement. Their files may be gone.
     */
    isWrittenBy?(sent: Row): boolean | Promise<boolean>;

    /**
     * For rows without a version, which earlier versions of the app have stored: whether their author can have seen this
     * one, judging by what the row has. Defaults to true.
     */
    isSeenByOldRow?: boolean;

    /** Whether sending the row loses nothing of it, because the site has the same. */
    isHarmless?: boolean;
}

/** How an outbox reads the versions that its rows replace, change or delete. */
export interface SiteVersions<Row extends object> {
    /** The column with the `id` of the version that the row's author has seen: the one that their form began with. */
    column: string;

    /**
     * Reads the present version from the site, never from the cache. Resolves with undefined if sending the row loses nothing:
     * the site has nothing there, or the same.
     */
    read(row: Row, siteId: string): Promise<SiteVersion<Row> | undefined>;

    /**
     * Whether two versions with the same words can differ, such as in their files. Then the version is read again after the site
     * has accepted a row, and no other one is taken for the user's own.
     */
    isReadBack?: boolean;
}

/** A row that was sent, with the id of the version that it has made on the site, if that could be read. */
export type SentRow<Row extends object> = Row & { madeversion?: string | number };

export interface RenewOptions {
    readingStrategy: ReadingStrategy;
    siteId: string;
}

/**
 * Describes one kind of work: which item a row belongs to, how to send it, and how to find it on the site.
 * `CoreOutboxSyncProvider` does the rest.
 */
export interface Outbox<Row extends object, Result extends SyncResult = SyncResult> extends WaitingRows {
    getItem(row: Row): OutboxItem;

    /**
     * Sends one row. If that takes several requests and one fails, the retry repeats all of them. The result is merged
     * into the item's result. Rejects with the site's error, or with a `CoreOutdatedWorkError`.
     *
     * Before resolving, it must add the accepted work to the cached responses (`editWsCacheForKey`) or read them again.
     * Otherwise the user wouldn't see the work if the connection were lost right afterwards.
     *
     * @param compare Compares with the site's version again. Call it after uploading files, which can take minutes.
     */
    send(row: Row, siteId: string, compare: () => Promise<void>): Promise<Partial<Result> | void>;

    /**
     * Whether the site has the row, or the id of the site's record. Called when the acknowledgement may have been lost,
     * and before a refusal is reported. Required for work that must not be sent twice, such as messages. `findSent`
     * helps to find the id.
     *
     * @param lastId Only a record with a higher id can match. Users may send the same text several times.
     * @param since The earliest time at which the site can have received the row, in seconds on the site's clock.
     * @param isGone Whether the user has since edited or deleted the row, so that its files may differ or be missing.
     */
    isOnSite?(
        row: Row,
        siteId: string,
        lastId: number,
        since: number,
        isGone: boolean,
    ): Promise<boolean | number | undefined>;

    /**
     * For rows that create a record: whether `row` is an edited version of `earlier`. If the site already has the
     * earlier version, `change` updates it, so that the site doesn't end up with both.
     */
    isVersionOf?(row: Row, earlier: Row): boolean;

    /** Updates the site's record with the given id to the content of the row. */
    change?(row: Row, siteId: string, id: number): Promise<Partial<Result> | void>;

    /** The site function that `change` needs. Older sites that lack it receive the row as a new record. */
    changeFunction?: string;

    /** Deletes the site's record of a row that the user deleted while it was being sent or unconfirmed. */
    takeBack?(row: Row, siteId: string, id: number): Promise<unknown>;

    /**
     * The site function that `takeBack` needs. On older sites that lack it, the record stays and the user is warned.
     */
    takeBackFunction?: string;

    /**
     * Required for rows that replace, change or delete something on the site. Right before each request, the site's present
     * version is read. If the user has neither seen nor written it, nothing is sent: the user compares both and decides.
     */
    versions?: SiteVersions<Row>;

    /**
     * Moves the draft of the row's form to the form that edits the new record on the site: see
     * `CoreEditorOffline.renameForm`. Called before the row is deleted, because the app can be closed between the two.
     */
    passDraftOn?(row: Row, siteId: string, newId: number): Promise<void>;

    /**
     * Called once the site has the row, even if its acknowledgement was lost. Use it to invalidate cached lists, and to
     * switch open pages to the site's record.
     */
    whenSent?(row: Row, siteId: string, newId?: number): Promise<void>;

    /**
     * Refreshes the cached responses that show the row after it was sent in the background, so that the user also finds
     * the work offline.
     *
     * @param options Reading options that only refresh responses that are already cached.
     */
    renew?(row: Row, options: RenewOptions, newId?: number): Promise<unknown>;

    /**
     * Whether a refused row is simply deleted, such as a completion tick. Other refused rows stay until the user sends
     * them again or deletes them.
     */
    isTrivial?: boolean;

    /**
     * Whether the form keeps the text as a draft. If so, a row that is refused while the user is waiting is deleted.
     */
    hasDraft?: boolean;

    /** For rows that are never deleted: the SQL assignments to apply once the site has accepted or refused a row. */
    settle?(isAccepted: boolean): string;

    /** Deletes the files of a row after the row was deleted. */
    removeFiles?(row: Row, siteId: string): Promise<void>;

    /** Whether rows are sent one at a time and in order, as messages are. Otherwise they are sent in parallel. */
    isOrdered?: boolean;
}

/** The site has newer work than the row that was about to be sent. The message is shown to the user. */
export class CoreOutdatedWorkError extends CoreError {
    override name = 'CoreOutdatedWorkError';
}

/** The same, with what the user needs for a decision. */
export class CoreNewerVersionError extends CoreOutdatedWorkError {
    override name = 'CoreNewerVersionError';

    constructor(readonly newer: NewerWork) {
        super(newer.reason);
    }
}
