/*
 * Reads a package's entries, access information, attempts and saved values from the site through
 * cached calls, and sends saved values to it. Readings of an attempt come either from the site or,
 * with the offline option, from the device's store, in one shape, so that the check for unfinished
 * parts works on both. Each reading has a cache key that the invalidation has to build in the same
 * way. The attempt count and the user data also have to be refreshed together before the device
 * gives up its own copy of an attempt.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { allPromises } from '@core/utils/promises';
import { SCORM_COMPONENT } from '../component';
import { isIncomplete } from './scorm/toc';
import { AddonModScormOffline } from './scorm-offline';
import type {
    ScormAccessInfo,
    ScormAttemptSummary,
    ScormAttemptUserData,
    ScormRecord,
    ScormSco,
    ScormTrack,
    ScormValues,
} from './types';

export interface ScormOptions extends ActivityWsOptions {
    /** Whether the attempt is on the device. */
    offline?: boolean;
}

interface Pair {
    element: string;
    value: string;
}

/** Reads learning packages and what somebody has done in them, and tells the site what they do. */
@Injectable({ providedIn: 'root' })
export class AddonModScormProvider extends CoreCourseActivityServiceBase<ScormRecord> {
    /** What a package saved is on the device. */
    static readonly TRACKS_KEPT = 'addon_mod_scorm_tracks_kept';

    constructor() {
        super({ modName: 'scorm', component: SCORM_COMPONENT });
    }

    /** An empty record on sites that can't tell. */
    async getAccessInformation(scormId: number, options: ActivityWsOptions = {}): Promise<ScormAccessInfo> {
        const functionName = 'mod_scorm_get_scorm_access_information';
        const site = await CoreSites.getSite(options.siteId);

        // Without the function no request is made, so callers have to cope with a record in which
        // every field is missing.
        return site.wsAvailable(functionName)
            ? this.read(functionName, { scormid: scormId }, { cacheKey: this.getCacheKey('access', scormId) }, options)
            : {};
    }

    /** All entries of the package, in the order of reading. */
    async getScos(scormId: number, options: ActivityWsOptions = {}): Promise<ScormSco[]> {
        const { scoes } = await this.read<{ scoes: ScormSco[] }>(
            'mod_scorm_get_scorm_scoes',
            { scormid: scormId },
            { cacheKey: this.getCacheKey('scos', scormId), updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
            options,
        );

        return scoes;
    }

    /** What is known of an attempt. */
    async getScormUserData(
        scormId: number,
        attempt: number,
        options: ScormOptions = {},
    ): Promise<ScormAttemptUserData> {
        // The device's store is given the package's entries to build its answer, so even an
        // offline reading needs them from the site or its cache.
        return options.offline
            ? AddonModScormOffline.getScormUserData(
                  scormId,
                  attempt,
                  await this.getScos(scormId, options),
                  options.siteId,
              )
            : this.getScormUserDataOnline(scormId, attempt, options);
    }

    async getScormUserDataOnline(
        scormId: number,
        attempt: number,
        options: ActivityWsOptions = {},
    ): Promise<ScormAttemptUserData> {
        // The attempt number ends the key, so each attempt is cached by itself while all of a
        // package's attempts share one prefix.
        const { data } = await this.read<{ data: { scoid: number; userdata: Pair[]; defaultdata: Pair[] }[] }>(
            'mod_scorm_get_scorm_user_data',
            { scormid: scormId, attempt },
            { cacheKey: `${this.getUserDataKey(scormId)}${attempt}` },
            options,
        );

        // Object keys become strings, which is why each entry repeats its numeric scoid. Should
        // the site name a part twice, the later entry wins.
        return Object.fromEntries(
            data.map(({ scoid, userdata, defaultdata }) => [
                scoid,
                { scoid, userdata: toValues(userdata), defaultdata: toValues(defaultdata) },
            ]),
        );
    }

    /** How many attempts the site has of its user. */
    async getAttemptCountOnline(scormId: number, options: ActivityWsOptions = {}): Promise<number> {
        const site = await CoreSites.getSite(options.siteId);
        // The user's id is in the request and in the key alike. Invalidation has to use the same
        // id, or an old count would stay in the cache.
        const { attemptscount } = await this.read<{ attemptscount: number }>(
            'mod_scorm_get_scorm_attempt_count',
            { scormid: scormId, userid: site.getUserId() },
            {
                cacheKey: this.getCacheKey('attempts', scormId, site.getUserId()),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                typeExpected: 'record',
            },
            options,
        );

        return attemptscount;
    }

    /** The attempts of the account's user, on the site and on the device. */
    async getAttemptCount(scormId: number, options: ActivityWsOptions = {}): Promise<ScormAttemptSummary> {
        const [count, rows] = await Promise.all([
            this.getAttemptCountOnline(scormId, options),
            AddonModScormOffline.getAttempts(scormId, options.siteId),
        ]);
        // The site tells only how many attempts there are, and their numbers are taken to run from
        // 1 without gaps: a count of 3 gives 1, 2, 3.
        const online = Array.from({ length: count }, (_, index) => index + 1);
        const offline = rows.map(({ attempt }) => attempt);
        // The leading 0 covers a device without attempts, where Math.max of nothing would be
        // -Infinity.
        const lastOffline = Math.max(0, ...offline);

        // An attempt in both places counts once, and on equal numbers the device's copy is the
        // last one. With 3 on the site and 3 and 4 on the device, the total is 4 and the last is
        // 4, offline. With nothing anywhere, the last is number 0, online.
        return {
            online,
            offline,
            total: new Set([...online, ...offline]).size,
            lastAttempt:
                lastOffline && lastOffline >= count
                    ? { num: lastOffline, offline: true }
                    : { num: count, offline: false },
        };
    }

    /** Whether a part of the package is still to be done. */
    async isAttemptIncomplete(scormId: number, attempt: number, options: ScormOptions = {}): Promise<boolean> {
        // The options go to both readings, so a network-only strategy applies to the entries as
        // well as to the values.
        const [scos, userData] = await Promise.all([
            this.getScos(scormId, options),
            this.getScormUserData(scormId, attempt, options),
        ]);

        return isIncomplete(scos, userData);
    }

    /** Sends what a part has saved. Rejects when the site doesn't have it. */
    async saveTracksOnline(scoId: number, attempt: number, tracks: ScormTrack[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const { trackids } = await site.write<{ trackids?: number[] }>('mod_scorm_insert_scorm_tracks', {
            scoid: scoId,
            attempt,
            tracks,
        });
        // An empty list passes; only an answer without the list is an error. Synchronisation marks
        // tracks as sent right after this method resolves, so resolving here without an answer
        // would take unsent tracks for sent.
        if (!trackids) {
            throw new CoreError(Translate.instant('core.errorunreadableanswer'));
        }
    }

    /** Tells the site that somebody has opened a part. */
    logLaunchSco(scormId: number, scoId: number, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_scorm_launch_sco',
            { scormid: scormId, scoid: scoId },
            SCORM_COMPONENT,
            scormId,
            siteId,
        );
    }

    /** Forgets all that was read of a package, except for its record. */
    async invalidateAllScormData(scormId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // These keys have to match those of the readings above. Attempts are forgotten by their
        // common prefix, since their numbers aren't known here.
        await allPromises([
            this.invalidate(this.getCacheKey('attempts', scormId, site.getUserId()), siteId),
            this.invalidate(this.getCacheKey('scos', scormId), siteId),
            this.invalidate(this.getCacheKey('access', scormId), siteId),
            site.invalidateWsCacheForKeyStartingWith(this.getUserDataKey(scormId)),
        ]);
    }

    /** Reads again from the site what it has of an attempt, for times without a connection. */
    async refreshAttempt(scormId: number, attempt: number, options: ActivityWsOptions): Promise<void> {
        // The strategy comes after the spread so that it replaces one the caller has passed. An
        // answer from the cache could lack what was just sent.
        const fresh = { ...options, readingStrategy: ReadingStrategy.ONLY_NETWORK };

        // Synchronisation deletes the device's copy after this. If either reading fails, the whole
        // rejects and the copy stays. The count matters as much as the values, because the list of
        // online attempts is made from it.
        await Promise.all([
            this.getAttemptCountOnline(scormId, fresh),
            this.getScormUserDataOnline(scormId, attempt, fresh),
        ]);
    }

    protected override invalidateDetails({ id }: ScormRecord, siteId: string): Promise<void> {
        return this.invalidateAllScormData(id, siteId);
    }

    /**
     * Adds to the site's record what came beside it in the answer. Missing warnings or options
     * count as empty lists.
     */
    protected override complete(scorm: ScormRecord, answer: object): ScormRecord {
        const { warnings = [], options = [] } = answer as {
            warnings?: { itemid?: number; message: string }[];
            options?: { name: string; value: string }[];
        };
        const standard = options.find(({ name }) => name === 'scormstandard')?.value;

        // A warning is taken over only when the record has no opening time, and only the one whose
        // itemid is this package's. The option arrives as text: "1" gives true, while "0" and a
        // missing option, which becomes NaN, give false.
        return {
            ...scorm,
            warningMessage:
                scorm.timeopen === undefined ? warnings.find(({ itemid }) => itemid === scorm.id)?.message : undefined,
            isStrict: !!Number(standard),
        };
    }

    /**
     * The colon keeps the package's part of the key apart from the attempt number. Without it,
     * attempt 12 of package 1 and attempt 2 of package 11 could share a key, and forgetting
     * package 1 could reach package 11.
     */
    private getUserDataKey(scormId: number): string {
        return `${this.getCacheKey('userdata', scormId)}:`;
    }
}

export const AddonModScorm = makeSingleton(AddonModScormProvider);

/**
 * Turns the site's list of pairs into an object by element name. If an element occurs twice, its
 * last value stays.
 */
const toValues = (pairs: Pair[]): ScormValues =>
    Object.fromEntries(pairs.map(({ element, value }) => [element, value]));
