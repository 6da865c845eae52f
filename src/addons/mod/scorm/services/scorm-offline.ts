/*
 * Stores attempts in three tables of the site's database: the attempts, their tracks, and a marker
 * for those that wait to be sent. Saving writes tracks as unsynced together with the marker.
 * Sending then reads both, calls beginSending before the request and markAsSynced after the
 * answer. The attempt's row carries two records for comparing with the site: `snapshot`, what the
 * site is known to have, and `sent`, what may have arrived without a receipt. Changes that touch
 * several rows go through one executeBatch, so that the tables keep agreeing with each other.
 */
import { Injectable } from '@angular/core';
import type { SqlStatement } from '@core/native/database';
import type { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import {
    ATTEMPTS_TABLE_NAME,
    type ScormAttemptKey,
    type ScormAttemptRow,
    type ScormTrackRow,
    type SentTrack,
    TRACKS_TABLE_NAME,
    UNSENT_TABLE_NAME,
    type UnsentScormRow,
} from './database/offline';
import type { ScormAttemptUserData, ScormRecord, ScormSco, ScormTrack, ScormValues } from './types';

/** They follow from the others. */
export const CALCULATED_ELEMENTS = ['score_raw', 'status', 'total_time', 'session_time'];

/**
 * The three share the columns of the attempt's key, so that one condition fits them all.
 * Renumbering and deleting run over this list: a table left out of it would keep rows under an old
 * number.
 */
const TABLES = [ATTEMPTS_TABLE_NAME, TRACKS_TABLE_NAME, UNSENT_TABLE_NAME];
const IS_ATTEMPT = 'scormid = ? AND userid = ? AND attempt = ?';

/** The site keeps what packages call by such a name. The others only help the app. */
const IS_SITES = "element LIKE '%.%'";

/**
 * Shared by all saves of this run, whatever the attempt. It grows by at least one each time, even
 * within one millisecond or after the clock was set back: if it is 1000 and the clock still says
 * 1000, the next save gets 1001.
 */
let lastChange = 0;

/** Keeps attempts at learning packages on the device until the site has them. All of it belongs to the account's own user. */
@Injectable({ providedIn: 'root' })
export class AddonModScormOfflineProvider {
    /**
     * Brings an attempt onto the device.
     *
     * @param userData What is known of it.
     * @param isOnSite Whether the site told that of this very attempt.
     */
    async createNewAttempt(
        scorm: Pick<ScormRecord, 'id' | 'course'>,
        attempt: number,
        userData: ScormAttemptUserData,
        isOnSite: boolean,
        siteId?: string,
    ): Promise<ScormAttemptRow> {
        const site = await CoreSites.getSite(siteId);
        const db = site.getDb();
        const others = await this.getAttempts(scorm.id, site.getId());
        const now = getTime(site);
        const key = getKey(site, scorm.id, attempt);
        // The creation time also serves as identity, since the number can change: keepTracks finds
        // the attempt by it. It must therefore differ from those of the user's other attempts at
        // this package. With the clock at 1000 and others from 1000 and 1003, the new one gets
        // 1004.
        const row: ScormAttemptRow = {
            ...key,
            courseid: scorm.course,
            timecreated: Math.max(now, ...others.map(({ timecreated }) => timecreated + 1)),
            timemodified: now,
            snapshot: isOnSite ? JSON.stringify(withoutDefaults(userData)) : null,
            sent: null,
        };
        // They start as synced, so that opening an attempt gives nothing to send. Calculated
        // elements are left out, as formatInteractions derives them again whenever the attempt is
        // read.
        const tracks = Object.values(userData).flatMap(({ scoid, userdata }) =>
            Object.entries(userdata)
                .filter(([element]) => !CALCULATED_ELEMENTS.includes(element))
                .map(([element, value]) => insertTrack(key, scoid, element, value, now, true)),
        );

        // What was stored under the same number goes first, its marker included. No new marker is
        // written: the attempt counts as waiting only after saveTracks.
        await db.executeBatch([
            ...removeFromTables(key),
            insert(ATTEMPTS_TABLE_NAME, row as unknown as Record<string, string | number | null>),
            ...tracks,
        ]);

        return row;
    }

    /** Gives attempts other numbers, all at once. For the site they are new ones. */
    async changeAttemptNumbers(scormId: number, numbers: ReadonlyMap<number, number>, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const change = (from: number, to: number): SqlStatement[] =>
            TABLES.map(table => [
                `UPDATE ${table} SET attempt = ? WHERE ${IS_ATTEMPT}`,
                [to, ...toValues(getKey(site, scormId, from))],
            ]);

        // With 1→2 and 2→3, the rows go to -2 and -3 first and to 2 and 3 afterwards. Done
        // directly, the old 1 would meet the old 2. The new numbers must not belong to an attempt
        // outside the map. Tracks become unsynced and both records are emptied, because the site
        // has nothing of this under the new number. Markers move along, but none is added.
        await site.getDb().executeBatch([
            // None may stand in the way of another.
            ...[...numbers].flatMap(([from, to]) => change(from, -to)),
            ...[...numbers.values()].flatMap(number => [
                ...change(-number, number),
                [
                    `UPDATE ${TRACKS_TABLE_NAME} SET synced = 0 WHERE ${IS_ATTEMPT} AND ${IS_SITES}`,
                    toValues(getKey(site, scormId, number)),
                ] satisfies SqlStatement,
                [
                    `UPDATE ${ATTEMPTS_TABLE_NAME} SET snapshot = NULL, sent = NULL WHERE ${IS_ATTEMPT}`,
                    toValues(getKey(site, scormId, number)),
                ] satisfies SqlStatement,
            ]),
        ]);
    }

    /**
     * Unsent changes go too, as the marker and the tracks are deleted with the attempt.
     */
    async deleteAttempt(scormId: number, attempt: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.getDb().executeBatch(removeFromTables(getKey(site, scormId, attempt)));
    }

    /** In the order of their numbers. */
    async getAttempts(scormId: number, siteId?: string): Promise<ScormAttemptRow[]> {
        const site = await CoreSites.getSite(siteId);
        const own = { scormid: scormId, userid: site.getUserId() };

        return site.getDb().getRecords<ScormAttemptRow>(ATTEMPTS_TABLE_NAME, own, 'attempt');
    }

    /** The numbers of the attempts of which the site lacks something. */
    async getUnsentAttempts(scormId: number, siteId?: string): Promise<UnsentScormRow[]> {
        const site = await CoreSites.getSite(siteId);
        const own = { scormid: scormId, userid: site.getUserId() };

        // The markers alone decide, not the `synced` flags of the tracks. markAsSynced leaves the
        // marker where it is, so an attempt stays listed until its rows are deleted.
        return site.getDb().getRecords<UnsentScormRow>(UNSENT_TABLE_NAME, own, 'attempt');
    }

    /** What packages have saved in an attempt. @param isUnsent Only what the site wants and lacks. */
    async getScormStoredData(
        scormId: number,
        attempt: number,
        isUnsent = false,
        siteId?: string,
    ): Promise<ScormTrackRow[]> {
        const site = await CoreSites.getSite(siteId);
        // The added conditions bring no placeholders, so the three values of the key still
        // suffice. Values come back as the stored JSON text, which is also the form that
        // markAsSynced compares.
        const select = IS_ATTEMPT + (isUnsent ? ` AND synced = 0 AND ${IS_SITES}` : '');

        return site
            .getDb()
            .getRecordsSelect<ScormTrackRow>(TRACKS_TABLE_NAME, select, toValues(getKey(site, scormId, attempt)));
    }

    /** An attempt on the device, in the form in which the site describes one. */
    async getScormUserData(
        scormId: number,
        attempt: number,
        scos: ScormSco[],
        siteId?: string,
    ): Promise<ScormAttemptUserData> {
        // Each known part gets an entry, also when nothing was saved in it, and then shows the
        // defaults of formatInteractions. Parts that have tracks but aren't in `scos` are added in
        // the loop.
        const values: Record<number, ScormValues> = Object.fromEntries(scos.map(({ id }) => [id, {}]));
        for (const { scoid, element, value } of await this.getScormStoredData(scormId, attempt, false, siteId)) {
            (values[scoid] ??= {})[element] = parse(value);
        }

        return Object.fromEntries(
            Object.entries(values).map(([id, userdata]) => [
                id,
                { scoid: Number(id), userdata: formatInteractions(userdata), defaultdata: {} },
            ]),
        );
    }

    /** Keeps what a part of a package has saved. All of it is there afterwards, or nothing. */
    async saveTracks(
        { scormid, attempt, courseid }: Pick<ScormAttemptRow, 'scormid' | 'attempt' | 'courseid'>,
        scoId: number,
        tracks: ScormTrack[],
        isForcedComplete: boolean,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const key = getKey(site, scormid, attempt);
        const now = getTime(site);
        // Reads what is stored before the batch writes, so two saves for the same part must not
        // overlap. keepTracks sees to that by running its saves one after the other.
        const saved = isForcedComplete ? await this.forceComplete(key, scoId, tracks, site.getId()) : tracks;
        lastChange = Math.max(lastChange + 1, Date.now());

        // The marker belongs in the same batch: tracks without it would be unsynced, yet missing
        // from getUnsentAttempts. A later save only raises `changed` in the marker that is there.
        await site.getDb().executeBatch([
            ...saved.map(({ element, value }) => insertTrack(key, scoId, element, value, now, false)),
            [
                `INSERT INTO ${UNSENT_TABLE_NAME} (scormid, userid, attempt, courseid, changed) VALUES (?, ?, ?, ?, ?)
                ON CONFLICT (scormid, userid, attempt) DO UPDATE SET changed = excluded.changed`,
                [...toValues(key), courseid, lastChange],
            ],
        ]);
    }

    /** Remembers what is about to be sent: its receipt may get lost. */
    async beginSending(row: UnsentScormRow, tracks: ScormTrackRow[], siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        const key = { scormid: row.scormid, userid: row.userid, attempt: row.attempt };
        const [attempt] = await db.getRecords<ScormAttemptRow>(ATTEMPTS_TABLE_NAME, key);
        // Earlier entries stay, since any of them may be what the site has. If "incomplete" was
        // sent without a receipt and "completed" follows, both are listed. Comparing the JSON
        // texts finds duplicates because toSentTrack gives its fields in a fixed order.
        const sent = [...readSent(attempt), ...tracks.map(toSentTrack)].map(track => JSON.stringify(track));

        await db.updateRecords(ATTEMPTS_TABLE_NAME, { sent: `[${[...new Set(sent)].join()}]` }, key);
    }

    /** The site has these tracks. What has changed since is still to be sent. */
    async markAsSynced(row: UnsentScormRow, tracks: ScormTrackRow[], siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        const key = { scormid: row.scormid, userid: row.userid, attempt: row.attempt };
        const [attempt] = await db.getRecords<ScormAttemptRow>(ATTEMPTS_TABLE_NAME, key);
        const snapshot = readSnapshot(attempt);
        // An entry such as "72 cmi.suspend_data" names an element of one part, as the same element
        // can occur in several.
        const arrived = new Set(tracks.map(({ scoid, element }) => `${scoid} ${element}`));
        for (const { scoid, element, value } of tracks) {
            (snapshot[scoid] ??= { scoid, userdata: {}, defaultdata: {} }).userdata[element] = parse(value);
        }
        // For elements that arrived, the snapshot now holds the answer, so older values that might
        // have been on the site no longer matter. Entries for other elements remain.
        const sent = readSent(attempt).filter(({ scoid, element }) => !arrived.has(`${scoid} ${element}`));

        // Only a row that still holds the sent value becomes synced. If the package saved "page 3"
        // while "page 2" was on its way, the row stays unsynced. `IS` also matches NULL, which `=`
        // doesn't.
        await db.executeBatch([
            ...tracks.map(({ scoid, element, value }): SqlStatement => [
                `UPDATE ${TRACKS_TABLE_NAME} SET synced = 1
                WHERE ${IS_ATTEMPT} AND scoid = ? AND element = ? AND value IS ?`,
                [...toValues(key), scoid, element, value],
            ]),
            [
                `UPDATE ${ATTEMPTS_TABLE_NAME} SET snapshot = ?, sent = ? WHERE ${IS_ATTEMPT}`,
                [JSON.stringify(withoutDefaults(snapshot)), JSON.stringify(sent), ...toValues(key)],
            ],
        ]);
    }

    /**
     * Has all of an attempt sent once more: it replaces what somebody has done elsewhere since.
     *
     * @param onSite What the site has of it now.
     */
    async sendAllAgain(scormId: number, attempt: number, onSite: ScormAttemptUserData, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const key = toValues(getKey(site, scormId, attempt));

        // With the site's present state as the snapshot, what was done elsewhere no longer counts
        // as a surprise. No marker is written here; the one from saveTracks has to be there for
        // the attempt to be listed as unsent.
        await site.getDb().executeBatch([
            [`UPDATE ${TRACKS_TABLE_NAME} SET synced = 0 WHERE ${IS_ATTEMPT} AND ${IS_SITES}`, key],
            [
                `UPDATE ${ATTEMPTS_TABLE_NAME} SET snapshot = ?, sent = NULL WHERE ${IS_ATTEMPT}`,
                [JSON.stringify(withoutDefaults(onSite)), ...key],
            ],
        ]);
    }

    /** Some sites take a part for complete as soon as it has a score. */
    private async forceComplete(
        { scormid, attempt }: ScormAttemptKey,
        scoId: number,
        tracks: ScormTrack[],
        siteId: string,
    ): Promise<ScormTrack[]> {
        const stored = await this.getScormStoredData(scormid, attempt, false, siteId);
        // New tracks come last and so win over stored ones. The score and the status may thus stem
        // from different saves.
        const values = new Map([
            ...stored
                .filter(({ scoid }) => scoid === scoId)
                .map(({ element, value }) => [element, parse(value)] as const),
            ...tracks.map(({ element, value }) => [element, value] as const),
        ]);
        // A missing or empty score counts as none, while the text "0" counts as one. Statuses
        // other than "incomplete", such as "failed", stay as the package set them.
        if (!values.get('cmi.core.score.raw') || values.get('cmi.core.lesson_status') !== 'incomplete') {
            return tracks;
        }

        // If "incomplete" was stored earlier and only a score of 60 comes now, the score and
        // "completed" are saved together.
        return [
            ...tracks.filter(({ element }) => element !== 'cmi.core.lesson_status'),
            { element: 'cmi.core.lesson_status', value: 'completed' },
        ];
    }
}

export const AddonModScormOffline = makeSingleton(AddonModScormOfflineProvider);

/** Adds what follows from the values of a part. */
export function formatInteractions(userData: ScormValues): ScormValues {
    const formatted: ScormValues = {
        score_raw: '',
        status: '',
        total_time: '00:00:00',
        session_time: '00:00:00',
    };

    for (const [element, value] of Object.entries(userData)) {
        // Values that the site calculated are dropped in favour of those derived below, which
        // would otherwise depend on the order of the elements.
        if (CALCULATED_ELEMENTS.includes(element)) {
            continue;
        }

        formatted[element] = value;
        // The paired names are those of SCORM 1.2, with "core", and of SCORM 2004.
        switch (element) {
            case 'cmi.core.lesson_status':
            case 'cmi.completion_status':
                formatted.status = value === 'not attempted' ? 'notattempted' : value;
                break;
            case 'cmi.core.score.raw':
            case 'cmi.score.raw':
                // An empty score must stay empty, because Number('') is 0 and would look like a
                // result. "66.666" becomes 66.67.
                formatted.score_raw = value === '' ? '' : CoreTextUtils.roundToDecimals(Number(value), 2);
                break;
            case 'cmi.core.session_time':
            case 'cmi.session_time':
                formatted.session_time = value;
                break;
            case 'cmi.core.total_time':
            case 'cmi.total_time':
                formatted.total_time = value;
        }
    }

    return formatted;
}

/**
 * A missing row, NULL and an attempt that the site never described all read as an empty object.
 * Entries that were stored come back without `defaultdata`, which withoutDefaults took away.
 */
export const readSnapshot = ({ snapshot }: Partial<ScormAttemptRow> = {}): ScormAttemptUserData =>
    CoreTextUtils.parseJSON<ScormAttemptUserData>(snapshot || '{}', {});

export const readSent = ({ sent }: Partial<ScormAttemptRow> = {}): SentTrack[] =>
    CoreTextUtils.parseJSON<SentTrack[]>(sent || '[]', []);

/**
 * Brings values to text, so that the number 60 and the text "60" count as the same, and NULL as an
 * empty text.
 */
export const toSentTrack = ({ scoid, element, value }: ScormTrackRow): SentTrack => ({
    scoid,
    element,
    value: String(parse(value) ?? ''),
});

/**
 * Undoes the JSON of insertTrack: the stored text "60" with its quotes gives a text, without them
 * a number. What isn't JSON is returned as it stands.
 */
const parse = (value: string | null): string | number | null =>
    value === null ? null : CoreTextUtils.parseJSON<string | number>(value, value);

/**
 * Whole seconds by the site's clock. `lastChange` counts the device's milliseconds, so the two
 * can't be compared.
 */
const getTime = (site: CoreSite): number => Math.floor(site.clock.now() / 1000);

const getKey = (site: CoreSite, scormid: number, attempt: number): ScormAttemptKey => ({
    scormid,
    userid: site.getUserId(),
    attempt,
});

/**
 * The order has to match the placeholders in IS_ATTEMPT.
 */
const toValues = ({ scormid, userid, attempt }: ScormAttemptKey): number[] => [scormid, userid, attempt];

const removeFromTables = (key: ScormAttemptKey): SqlStatement[] =>
    TABLES.map(table => [`DELETE FROM ${table} WHERE ${IS_ATTEMPT}`, toValues(key)]);

function withoutDefaults(userData: ScormAttemptUserData): object {
    return Object.fromEntries(Object.entries(userData).map(([id, { scoid, userdata }]) => [id, { scoid, userdata }]));
}

function insertTrack(
    key: ScormAttemptKey,
    scoid: number,
    element: string,
    value: string | number | null | undefined,
    timemodified: number,
    isSynced: boolean,
): SqlStatement {
    return insert(TRACKS_TABLE_NAME, {
        ...key,
        scoid,
        element,
        value: value === undefined || value === null ? null : JSON.stringify(value),
        timemodified,
        synced: Number(isSynced),
    });
}

function insert(table: string, row: Record<string, string | number | null>): SqlStatement {
    // Keys and values of one object come in the same order, so columns and placeholders match. The
    // names become part of the statement and must be real columns, while the values are bound.
    const columns = Object.keys(row);

    return [
        `INSERT OR REPLACE INTO ${table} (${columns.join()}) VALUES (${columns.map(() => '?').join()})`,
        Object.values(row),
    ];
}
