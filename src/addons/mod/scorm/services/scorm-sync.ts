import { Injectable } from '@angular/core';
import { CoreSyncBlockedError } from '@core/classes/base-sync';
import type { Outbox, OutboxItem, SyncResult } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { CoreNetwork } from '@core/services/network';
import { CoreSync } from '@core/services/sync';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { SCORM_COMPONENT } from '../component';
import { type ScormAttemptRow, type ScormTrackRow, UNSENT_TABLE_NAME, type UnsentScormRow } from './database/offline';
import { AddonModScorm } from './scorm';
import { AddonModScormOffline, toSentTrack } from './scorm-offline';
import { canContinue, findNumbers, isPlaceAlone } from './scorm-sync/places';
import type { ScormAttemptUserData } from './types';

export interface ScormSyncResult extends SyncResult {
    /** Whether an attempt that is over has reached the site. */
    attemptFinished?: boolean;
}

/** Why attempts can't be sent now, by their numbers: for each package of an account, as its last synchronisation has found. */
const obstacles = new Map<string, ReadonlyMap<number, unknown>>();

export const UNSENT_ATTEMPTS: Outbox<UnsentScormRow, ScormSyncResult> = {
    table: UNSENT_TABLE_NAME,
    order: 'attempt',
    isOrdered: true,
    getItem: ({ scormid, userid, courseid, attempt }) => ({
        syncId: scormid,
        instanceId: scormid,
        userId: userid,
        courseId: courseid,
        name: async siteId => {
            const { name } = await AddonModScorm.getActivityByField(courseid, 'id', scormid, { siteId });

            return Translate.instant('addon.mod_scorm.attemptof', { name, number: attempt });
        },
        event: { scormId: scormid },
    }),

    async send(row, siteId) {
        const { scormid, attempt } = row;
        const obstacle = obstacles.get(getKey(scormid, siteId))?.get(attempt);
        if (obstacle) {
            throw obstacle;
        }

        const tracks = await AddonModScormOffline.getScormStoredData(scormid, attempt, true, siteId);
        const parts = [...new Set(tracks.map(({ scoid }) => scoid))];
        let failure: unknown;

        await AddonModScormOffline.beginSending(row, tracks, siteId);
        for (const part of parts) {
            try {
                await sendPart(
                    row,
                    tracks.filter(({ scoid }) => scoid === part),
                    siteId,
                );
            } catch (error) {
                // The others may arrive.
                failure ??= error;
            }
        }
        if (failure) {
            throw failure;
        }

        return {
            attemptFinished: !(await ignoreErrors(
                AddonModScorm.isAttemptIncomplete(scormid, attempt, { offline: true, siteId }),
                true,
            )),
        };
    },

    async removeFiles({ scormid, attempt }, siteId) {
        // What the site has leaves the device once it was read back. This was deleted by the user.
        if ((await AddonModScormOffline.getScormStoredData(scormid, attempt, true, siteId)).length) {
            await AddonModScormOffline.deleteAttempt(scormid, attempt, siteId);
        }
    },
};

/**
 * Sends what learning packages have saved. Before that, attempts whose numbers the site has given to others meanwhile get
 * new ones.
 */
@Injectable({ providedIn: 'root' })
export class AddonModScormSyncProvider extends CoreCourseActivitySyncBaseProvider<ScormSyncResult> {
    static readonly AUTO_SYNCED = 'addon_mod_scorm_autom_synced';

    override readonly syncedEvent = AddonModScormSyncProvider.AUTO_SYNCED;
    protected override readonly blockedComponent = SCORM_COMPONENT;
    protected override readonly outboxes = [UNSENT_ATTEMPTS];
    protected override readonly componentTranslatableString = 'scorm';

    constructor() {
        super('AddonModScormSyncProvider');
    }

    /**
     * Sends what the package that is being played has saved so far. Resolves with whether the site has it, and rejects when
     * it refuses it.
     */
    async sendPlayed(scormId: number, attempt: number, siteId: string): Promise<boolean> {
        const rows = await AddonModScormOffline.getUnsentAttempts(scormId, siteId);
        const row = rows.find(candidate => candidate.attempt === attempt);

        return !row || this.deliver(UNSENT_ATTEMPTS, row, siteId);
    }

    /** What the site has of an attempt that is open here, if somebody has gone on with it elsewhere. */
    async readIfContinued(scormId: number, attempt: number, siteId: string): Promise<ScormAttemptUserData | undefined> {
        const readRow = async (): Promise<ScormAttemptRow | undefined> =>
            (await AddonModScormOffline.getAttempts(scormId, siteId)).find(row => row.attempt === attempt);
        const row = await readRow();
        const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const onSite = await AddonModScorm.getScormUserDataOnline(scormId, attempt, options);
        // Something may have been sent meanwhile.
        const isSame = JSON.stringify(row) === JSON.stringify(await readRow());

        return row && isSame && !canContinue(onSite, row, true) ? onSite : undefined;
    }

    protected override async performSync(syncId: string | number, siteId: string): Promise<ScormSyncResult> {
        const scormId = Number(syncId);

        obstacles.set(
            getKey(scormId, siteId),
            isPlayed(scormId, siteId) ? new Map() : await this.findObstacles(scormId, siteId),
        );
        const result = await super.performSync(syncId, siteId);
        if (CoreNetwork.isOnline() && !isPlayed(scormId, siteId)) {
            await ignoreErrors(this.setSyncTime(syncId, siteId));
        }
        // The package may have been closed meanwhile. Who has heard of the change has perhaps read half of an attempt that was
        // leaving the device, and who sent it for the package tells nobody.
        if (await ignoreErrors(this.forgetSentAttempts(scormId, siteId))) {
            tellNews(scormId, siteId);
        }

        return result;
    }

    protected override async afterSync(item: OutboxItem, siteId: string): Promise<void> {
        const scormId = Number(item.syncId);

        // A package can save every second, and the pages below it need no news before it is closed.
        if (!isPlayed(scormId, siteId)) {
            await ignoreErrors(AddonModScorm.invalidateAllScormData(scormId, siteId));
            await super.afterSync(item, siteId);
        }
    }

    private async findObstacles(scormId: number, siteId: string): Promise<Map<number, unknown>> {
        const unsent = await AddonModScormOffline.getUnsentAttempts(scormId, siteId);
        if (!unsent.length) {
            return new Map();
        }

        try {
            const waiting = await this.findPlaces(scormId, unsent, siteId);
            const reason = new CoreSyncBlockedError(Translate.instant('addon.mod_scorm.warningsynconlineincomplete'));

            return new Map(waiting.map(attempt => [attempt, reason]));
        } catch (error) {
            if (!isRefusedBySite(error)) {
                throw error;
            }

            // A package that is closed tells nothing, and takes nothing either.
            return new Map(unsent.map(({ attempt }) => [attempt, error]));
        }
    }

    /**
     * Gives attempts new numbers where the site has others under theirs. Resolves with those that wait until the last one on the
     * site is finished.
     */
    private async findPlaces(scormId: number, unsent: UnsentScormRow[], siteId: string): Promise<number[]> {
        const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const lastOnSite = await AddonModScorm.getAttemptCountOnline(scormId, options);
        const isIncomplete = (attempt: number, offline: boolean): Promise<boolean> =>
            AddonModScorm.isAttemptIncomplete(scormId, attempt, offline ? { offline, siteId } : options);
        const rows = await AddonModScormOffline.getAttempts(scormId, siteId);
        const continued: number[] = [];
        const others: number[] = [];
        const places: number[] = [];

        for (const { attempt } of unsent) {
            const row = rows.find(candidate => candidate.attempt === attempt)!;
            const onSite =
                attempt <= lastOnSite
                    ? await AddonModScorm.getScormUserDataOnline(scormId, attempt, options)
                    : undefined;
            const tracks = (await AddonModScormOffline.getScormStoredData(scormId, attempt, true, siteId)).map(
                toSentTrack,
            );

            if (onSite && canContinue(onSite, row)) {
                continued.push(attempt);
            } else if (!onSite || !isPlaceAlone(tracks, onSite, await isIncomplete(attempt, true))) {
                others.push(attempt);
            } else if (await isIncomplete(attempt, false)) {
                // Whoever opens the package here is asked where to go on.
                places.push(attempt);
            } else {
                await AddonModScormOffline.deleteAttempt(scormId, attempt, siteId);
                tellNews(scormId, siteId);
            }
        }

        const numbers = findNumbers(
            await Promise.all(
                rows
                    .filter(({ attempt }) => others.includes(attempt))
                    .map(async row => ({ ...row, isIncomplete: await isIncomplete(row.attempt, true) })),
            ),
            lastOnSite,
        );
        if (numbers.size) {
            await AddonModScormOffline.changeAttemptNumbers(scormId, numbers, siteId);
            // Their page shows them, also when they have to wait longer.
            tellNews(scormId, siteId);
        }

        // On the site nobody could go on with the last attempt once there is another.
        const isLastOpen =
            others.length > 0 && lastOnSite > 0 && (await isIncomplete(lastOnSite, continued.includes(lastOnSite)));

        return [...places, ...(isLastOpen ? others.map(number => numbers.get(number) ?? number) : [])];
    }

    /**
     * What the site has all of leaves the device, where the site's own word on it serves from now on. Resolves with whether there
     * was any.
     */
    private async forgetSentAttempts(scormId: number, siteId: string): Promise<boolean> {
        const rows = await AddonModScormOffline.getAttempts(scormId, siteId);
        const unsent = await AddonModScormOffline.getUnsentAttempts(scormId, siteId);
        const sent = rows.filter(({ attempt }) => !unsent.some(row => row.attempt === attempt));
        let hasForgotten = false;

        for (const { attempt, courseid } of isPlayed(scormId, siteId) ? [] : sent) {
            await AddonModScorm.refreshAttempt(scormId, attempt, { siteId });
            // Somebody may have opened the package meanwhile.
            if (!isPlayed(scormId, siteId)) {
                await AddonModScormOffline.deleteAttempt(scormId, attempt, siteId);
                await super.afterSync({ syncId: scormId, instanceId: scormId, courseId: courseid }, siteId);
                hasForgotten = true;
            }
        }

        return hasForgotten;
    }
}

export const AddonModScormSync = makeSingleton(AddonModScormSyncProvider);

function tellNews(scormId: number, siteId: string): void {
    const news = { scormId, syncId: scormId, updated: true, warnings: [] };
    CoreEvents.trigger(AddonModScormSyncProvider.AUTO_SYNCED, news, siteId);
}

const isPlayed = (scormId: number, siteId: string): boolean => CoreSync.isBlocked(SCORM_COMPONENT, scormId, siteId);

const getKey = (scormId: number, siteId: string): string => `${siteId} ${scormId}`;

async function sendPart(row: UnsentScormRow, tracks: ScormTrackRow[], siteId: string): Promise<void> {
    await AddonModScorm.saveTracksOnline(
        tracks[0].scoid,
        row.attempt,
        tracks.map(track => {
            const { element, value } = toSentTrack(track);

            return { element, value };
        }),
        siteId,
    );
    await AddonModScormOffline.markAsSynced(row, tracks, siteId);
}
