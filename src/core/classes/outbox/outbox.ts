import type { ReadingStrategy } from '../site/types';
import { CoreError } from '../errors/error';

/** Where work waits to be sent. */
export interface WaitingRows {
    table: string;

    /** A condition in SQL, for a table that holds other rows as well. */
    where?: string;

    /** Columns to send by. Without them it is the order in which the rows were stored. */
    order?: string;

    /** The app has noted it by itself, such as what was looked at: nobody has to know that it waits. */
    isNote?: boolean;
}

/** What a row belongs to. An item is sent as a whole, once at a time, and the user hears of it as a whole. */
export interface OutboxItem {
    /** The item's id in the table of synchronisations, and the one under which screens block it while it is edited. */
    syncId: string | number;

    /** Where screens change single rows of an item: the id under which they block this one. */
    blockId?: string | number;

    /** How the user knows it. Without a name nobody is told when the site refuses it. */
    name?: string | ((siteId: string) => Promise<string>);

    /**
     * Names the action in plain text, worded for a button: "Delete your submission". For rows that do something other than
     * saving the user's own text. The notice of a refusal, its button and the toast show it.
     */
    label?: string | ((siteId: string) => Promise<string>);

    /** What the user has written or chosen, as HTML: to read and copy it when the site refuses the row. */
    text?: string | ((siteId: string) => Promise<string>);

    /** Path of the page that shows the row to the user, who can change it there. Activities add what is below their own page. */
    page?: string;

    /**
     * What several rows make together, such as the answers of an attempt. When the site refuses them, the user hears of one
     * thing, reads it whole, and sends or deletes it whole.
     */
    whole?: string | number;

    /** Where the row's files are, below `CoreFile.getUnsentFolder`. */
    folder?: string;

    /** Of the activity that it belongs to. */
    instanceId?: number;

    /** Whose work it is. Another user's is left alone: the site would take it for that of the account in use. */
    userId?: number;
    courseId?: number;

    /** For those who hear that it was sent. */
    event?: object;
}

/** What the synchronisation of an item tells. */
export interface SyncResult {
    /** Whether the site or the device has something new. */
    updated: boolean;

    /** About work that the site has refused. */
    warnings: string[];

    /** The site's id of what was sent last. What comes later has a higher one. */
    newId?: number;
}

/** What the user compares before a row is sent in spite of newer work on the site. Both are HTML. */
export interface Comparison {
    onSite: string;

    /** What takes its place. Absent when the row only acts on the site's version: deletes, approves, hands in or grades it. */
    own?: string;
}

/** Newer work on the site that holds back a refused row. */
export interface NewerWork extends Partial<Comparison> {
    /** The row in JSON. */
    row: string;

    /** What `findNewer` of its outbox says. */
    reason: string;
}

export interface RenewOptions {
    readingStrategy: ReadingStrategy;
    siteId: string;
}

/**
 * One kind of work that waits in a table, and all that is special about it: what it belongs to, how it is sent, and how to
 * see whether it arrived. `CoreOutboxSyncProvider` does the rest.
 */
export interface Outbox<Row extends object, Result extends SyncResult = SyncResult> extends WaitingRows {
    getItem(row: Row): OutboxItem;

    /**
     * Sends one row, in as many calls as it takes; those that have worked are done again when a later one fails. What it
     * resolves with is added to the item's result. Rejects with the site's error, or with a `CoreOutdatedWorkError`.
     *
     * What the site has taken goes into its stored answers (`editWsCacheForKey`), or is read again before this resolves: when
     * the connection ends in that moment, people go on with it.
     */
    send(row: Row, siteId: string): Promise<Partial<Result> | void>;

    /**
     * Whether the site has it. Asked when its receipt may have got lost, and before the user is told of a refusal. A must for
     * what isn't the same when it is sent twice, such as messages: `findSent` finds its id.
     *
     * @param lastId Only a higher id can be the row's: the others were confirmed. People write the same again and again.
     * @param since When the site can have got it at the earliest, in seconds of the site.
     * @param isGone Whether the user has changed it since, or taken it back: its files are others now, or gone.
     */
    isOnSite?(
        row: Row,
        siteId: string,
        lastId: number,
        since: number,
        isGone: boolean,
    ): Promise<boolean | number | undefined>;

    /**
     * For what is new on the site: whether the user has made the row out of an earlier one. The site may have got that already,
     * which `change` brings up to date then. Otherwise it would have both.
     */
    isVersionOf?(row: Row, earlier: Row): boolean;

    /** Sends a row in place of what the site has of it under an id. */
    change?(row: Row, siteId: string, id: number): Promise<Partial<Result> | void>;

    /** The site's function for that, where older sites lack it: they get the row as another one. */
    changeFunction?: string;

    /** The site has got a row that the user had taken back by then: it goes there as well. */
    takeBack?(row: Row, siteId: string, id: number): Promise<unknown>;

    /** The site's function for that, where older sites lack it: there it stays. */
    takeBackFunction?: string;

    /**
     * Why the row must not replace what the site has by now, as a text for the user. Asked for rows that have waited, and
     * for refused rows that are sent again.
     * A clock of the device that is wrong must not decide alone where the site tells a state to compare with.
     */
    findNewer?(row: Row, siteId: string): Promise<string | undefined>;

    /** Describes what `findNewer` has found, so that the user can decide whether to send the row anyway. */
    compare?(row: Row, siteId: string): Promise<Comparison>;

    /**
     * Has the form that changes the site's record find what was begun in that of the row: `CoreEditorOffline.renameForm`. Comes
     * before the row goes, because the app can end in between.
     */
    passDraftOn?(row: Row, siteId: string, newId: number): Promise<void>;

    /**
     * What follows once the site has a row, also when nobody has heard of it: lists are old now, pages go on with the site's
     * record.
     */
    whenSent?(row: Row, siteId: string, newId?: number): Promise<void>;

    /**
     * Reads again what shows the row, after it was sent while nobody waited: people look for it without a connection, too.
     *
     * @param options Have only that read which the device has already.
     */
    renew?(row: Row, options: RenewOptions, newId?: number): Promise<unknown>;

    /** Nobody misses a row that the site refuses, such as a tick. Others stay until the user sends them again or deletes them. */
    isTrivial?: boolean;

    /** Its form takes the words back when the site refuses them while the user waits, and keeps them: then the row goes. */
    hasDraft?: boolean;

    /** For rows that stay in the table: what changes in them, in SQL, once the site has accepted or refused them. */
    settle?(isAccepted: boolean): string;

    /** Removes the files of a row that is gone. */
    removeFiles?(row: Row, siteId: string): Promise<void>;

    /** Whether each row waits for the one before: so it is with messages. Others are sent at the same time. */
    isOrdered?: boolean;
}

/** The site has something newer than the work that was to be sent. The message tells the user. */
export class CoreOutdatedWorkError extends CoreError {
    override name = 'CoreOutdatedWorkError';
}
