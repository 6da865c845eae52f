/*
 * Reads the access rights, attempts, results and player state of an H5P activity under cache keys
 * of their own, and finds the package to play. A failed read of one person's attempts, or of one
 * attempt, goes through orStored, which picks the answer out of a wider list on the device.
 * checkAnswer makes errors of warnings, so that a refusal isn't taken for an empty answer. The
 * cache keys are built from a kind and the activity's id, which is what lets attempts, pages and
 * results be invalidated together.
 */
import { Injectable } from '@angular/core';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import type { H5PDisplayOptions } from '@core/features/h5p/classes/types';
import { CoreH5P } from '@core/features/h5p/services/h5p';
import { CoreXAPI, type XAPIStateKey } from '@core/features/xapi/services/xapi';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { H5P_STATE_ID, H5P_TRACK_COMPONENT } from '@core/site-protocol/h5p';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { isTrueOrOne } from '@core/utils/values';
import { H5PACTIVITY_COMPONENT } from '../component';
import type {
    H5PActivityAccessInfo,
    H5PActivityAttemptResults,
    H5PActivityRecord,
    H5PActivityUserAttempts,
} from './types';

interface Answer {
    warnings?: { warningcode: string; message: string }[];
}

interface ResultsAnswer extends Answer {
    attempts: H5PActivityAttemptResults[];
}

export interface H5PActivityUsersPage {
    users: H5PActivityUserAttempts[];
    canLoadMore: boolean;
}

export interface H5PActivityUsersOptions extends ActivityWsOptions {
    /** If a page can't be read, those before it are enough. */
    dontFailOnError?: boolean;
}

interface DeployedFileOptions {
    /** Unless given, those of the activity. */
    displayOptions?: H5PDisplayOptions;
    ignoreCache?: boolean;
    siteId?: string;
}

/**
 * Serves both as the size asked for and as the measure of a full page. If the two differed, a full
 * page could pass for the last one and the people after it would be missing.
 */
const USERS_PER_PAGE = 20;

/** Stands between H5P activities and the site. */
@Injectable({ providedIn: 'root' })
export class AddonModH5PActivityProvider extends CoreCourseActivityServiceBase<H5PActivityRecord> {
    constructor() {
        super({ modName: 'h5pactivity', component: H5PACTIVITY_COMPONENT, listName: 'h5pactivities' });
    }

    getAccessInformation(id: number, options?: ActivityWsOptions): Promise<H5PActivityAccessInfo> {
        return this.read<H5PActivityAccessInfo>(
            'mod_h5pactivity_get_h5pactivity_access_information',
            { h5pactivityid: id },
            { cacheKey: this.getCacheKey('access', id), updateFrequency: CoreSite.FREQUENCY_OFTEN },
            options,
        );
    }

    /** What one person has done; by default the account's own user. */
    async getUserAttempts(
        id: number,
        userId?: number,
        options: ActivityWsOptions = {},
    ): Promise<H5PActivityUserAttempts> {
        const site = await CoreSites.getSite(options.siteId);
        // A 0 counts like undefined here: both mean the user of the account that belongs to the
        // given site.
        const ownId = userId || site.getUserId();
        // An answer without an entry for this person becomes an empty list of attempts, so callers
        // needn't check for one. A warning is thrown inside the promise and therefore reaches
        // orStored as a failed read.
        const reading = this.read<Answer & { usersattempts: H5PActivityUserAttempts[] }>(
            'mod_h5pactivity_get_attempts',
            { h5pactivityid: id, userids: [ownId] },
            { cacheKey: this.getCacheKey('attempts', id, ownId), updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
            options,
        ).then(answer => checkAnswer(answer).usersattempts[0] ?? { userid: ownId, attempts: [] });

        // Teachers have pages of the list of all on the device.
        return orStored(reading, options, async stored => {
            // Reading stops quietly at the first page that isn't stored. With two full pages on
            // the device 40 people can be found; for anybody else the result is undefined, and
            // orStored throws the error of the first read.
            const users = await this.getAllUsersAttempts(id, { ...stored, dontFailOnError: true });

            return users.find(({ userid }) => userid === ownId);
        });
    }

    canGetUsersAttemptsInSite(site: CoreSite): boolean {
        return site.wsAvailable('mod_h5pactivity_get_user_attempts');
    }

    /** A page of all participants with what they have done. Pages begin at 0. */
    async getUsersAttempts(id: number, page: number, options?: ActivityWsOptions): Promise<H5PActivityUsersPage> {
        const answer = await this.read<Answer & { usersattempts: H5PActivityUserAttempts[] }>(
            'mod_h5pactivity_get_user_attempts',
            { h5pactivityid: id, page, perpage: USERS_PER_PAGE },
            { cacheKey: this.getCacheKey('users', id, page), updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
            options,
        );
        const { usersattempts } = checkAnswer(answer);

        // The site counts its pages by their size: whoever asks for one more misses that one.
        return { users: usersattempts, canLoadMore: usersattempts.length >= USERS_PER_PAGE };
    }

    /**
     * Asks for one page after another, because only the length of a page tells whether another may
     * follow. With exactly 40 people the second page is still full, so a third is read, comes back
     * empty and ends the loop.
     */
    async getAllUsersAttempts(
        id: number,
        { dontFailOnError, ...options }: H5PActivityUsersOptions = {},
    ): Promise<H5PActivityUserAttempts[]> {
        const all: H5PActivityUserAttempts[] = [];

        try {
            for (let page = 0; ; page++) {
                const { users, canLoadMore } = await this.getUsersAttempts(id, page, options);
                all.push(...users);
                if (!canLoadMore) {
                    return all;
                }
            }
        } catch (error) {
            // Keeps the pages before the failing one, in their order. If page 0 already fails this
            // is an empty array, so with this option an empty result doesn't prove that there are
            // no participants.
            if (dontFailOnError) {
                return all;
            }
            throw error;
        }
    }

    async getAttemptResults(
        id: number,
        attemptId: number,
        options: ActivityWsOptions = {},
    ): Promise<H5PActivityAttemptResults> {
        const reading = this.read<ResultsAnswer>(
            'mod_h5pactivity_get_results',
            { h5pactivityid: id, attemptids: [attemptId] },
            { cacheKey: this.getCacheKey('results', id, attemptId), updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
            options,
        ).then(answer => checkAnswer(answer).attempts[0]);

        // The wider list holds the attempts of the account's own user only. Somebody else's
        // attempt isn't found in it, and then the error of the first read is thrown.
        return orStored(reading, options, async stored =>
            (await this.getAllAttemptsResults(id, stored)).find(attempt => attempt.id === attemptId),
        );
    }

    /** All that the user has done, for downloads: the site is asked once. */
    async getAllAttemptsResults(id: number, options: ActivityWsOptions): Promise<H5PActivityAttemptResults[]> {
        // The ids for the second request come from this one, so both get the same options: with
        // ONLY_CACHE both answers must be on the device. Without attempts there is nothing to ask
        // for, and the second request is left out.
        const { attempts } = await this.getUserAttempts(id, undefined, options);
        if (!attempts.length) {
            return [];
        }

        // The ids in the request grow with each new attempt, say from [1, 2] to [1, 2, 3], while
        // the key ends in 'all' whatever they are. So the answer stored at the download can still
        // be found after the list has changed.
        const answer = await this.read<ResultsAnswer>(
            'mod_h5pactivity_get_results',
            { h5pactivityid: id, attemptids: attempts.map(attempt => attempt.id) },
            {
                cacheKey: this.getCacheKey('results', id, 'all'),
                // There are more of them each time.
                getCacheUsingCacheKey: true,
                uniqueCacheKey: true,
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            },
            options,
        );

        return answer.attempts;
    }

    /** The package that can be played: the copy that the site has checked. */
    async getDeployedFile(
        { deployedfile, displayoptions, package: packages = [] }: H5PActivityRecord,
        {
            displayOptions = CoreH5P.decodeDisplayOptions(displayoptions),
            ignoreCache,
            siteId,
        }: DeployedFileOptions = {},
    ): Promise<RemoteFileInfo> {
        // A deployed file named in the record wins. Otherwise the address of the first package
        // file goes to getTrustedH5PFile, and only on that way do the display options, ignoreCache
        // and siteId have an effect.
        if (deployedfile) {
            return deployedfile;
        }
        if (!packages[0]?.fileurl) {
            throw new CoreInternalError('No H5P package found.');
        }

        return CoreH5P.getTrustedH5PFile(packages[0].fileurl, displayOptions, ignoreCache, siteId);
    }

    /** Whether somebody who stops half-way goes on there. */
    isSaveStateEnabled(
        { enabletracking, enablesavestate = true, savestatefreq }: H5PActivityRecord,
        { cansubmit }: H5PActivityAccessInfo,
    ): boolean {
        // All four conditions must hold. A record that lacks enablesavestate counts as enabled,
        // but one that lacks savestatefreq doesn't: tracking on, cansubmit true and a frequency of
        // 60 give true, a frequency of 0 gives false.
        return isTrueOrOne(enabletracking) && isTrueOrOne(enablesavestate) && !!cansubmit && !!savestatefreq;
    }

    /**
     * The item is the activity's context, not its id. Reading, downloading and invalidating the
     * state must all use this key, or they would miss each other's entry.
     */
    getStateKey({ context }: H5PActivityRecord): XAPIStateKey {
        return { component: H5P_TRACK_COMPONENT, itemId: context, stateId: H5P_STATE_ID };
    }

    /** Where the user has stopped, in the player's own words: it wraps them, because they needn't be JSON. */
    async getContentState(activity: H5PActivityRecord, siteId: string): Promise<string | undefined> {
        const key = this.getStateKey(activity);
        // Perhaps on another device. What is stored serves when the site says nothing.
        await CoreXAPI.invalidateState(key, siteId);
        const state = await CoreXAPI.getState(
            key,
            { appComponent: this.component, appComponentId: activity.coursemodule },
            siteId,
        );

        // An absent or empty state is returned as it is. From {"h5p":"abc"} comes abc; text that
        // can't be parsed, or that has no h5p in it, gives undefined.
        return state && (CoreTextUtils.parseJSON<{ h5p?: string } | null>(state, null)?.h5p ?? undefined);
    }

    /** Tells the site that somebody looks at results. */
    async logViewReport(id: number, userId?: number, attemptId?: number): Promise<void> {
        const site = CoreSites.getRequiredCurrentSite();
        // A site without this function gets no entry, and the caller gets no error.
        if (site.wsAvailable('mod_h5pactivity_log_report_viewed')) {
            const data = { h5pactivityid: id, userid: userId, attemptid: attemptId };
            await CoreCourseLogHelper.log('mod_h5pactivity_log_report_viewed', data, this.component, id, site.getId());
        }
    }

    async invalidateAttempts(id: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // There are many keys of each kind: by person, by page and by attempt. The colon closes
        // the id, so that clearing activity 7 doesn't also clear activity 70.
        await allPromises(
            ['attempts', 'users', 'results'].map(kind =>
                site.invalidateWsCacheForKeyStartingWith(`${this.getCacheKey(kind, id)}:`),
            ),
        );
    }

    /**
     * The global settings are spread last and win over fields of the same name in the record. If
     * the answer has none, spreading undefined adds nothing.
     */
    protected override complete(activity: H5PActivityRecord, answer: object): H5PActivityRecord {
        const { h5pglobalsettings } = answer as { h5pglobalsettings?: object };

        return { ...activity, ...h5pglobalsettings };
    }

    protected override invalidateDetails(activity: H5PActivityRecord, siteId: string): Promise<unknown> {
        return allPromises([
            this.invalidate(this.getCacheKey('access', activity.id), siteId),
            this.invalidateAttempts(activity.id, siteId),
            CoreXAPI.invalidateState(this.getStateKey(activity), siteId),
        ]);
    }
}

export const AddonModH5PActivity = makeSingleton(AddonModH5PActivityProvider);

/** When the site can't be asked, a part of what was downloaded serves. */
async function orStored<Value>(
    reading: Promise<Value>,
    options: ActivityWsOptions,
    find: (options: ActivityWsOptions) => Promise<Value | undefined>,
): Promise<Value> {
    try {
        return await reading;
    } catch (error) {
        // A refusal must reach the caller instead of being hidden behind older data. Whoever
        // insists on the network, as the download does, must not get a stored answer that looks
        // like a new one.
        if (isRefusedBySite(error) || options.readingStrategy === ReadingStrategy.ONLY_NETWORK) {
            throw error;
        }

        // ONLY_CACHE keeps the search from asking the site again. A search that fails counts as
        // one that finds nothing, so the caller sees why the real read failed and not why the
        // search did.
        const stored = await find({ ...options, readingStrategy: ReadingStrategy.ONLY_CACHE }).catch(() => undefined);
        if (!stored) {
            throw error;
        }

        return stored;
    }
}

/** Here a refusal comes as a warning. */
function checkAnswer<Value extends Answer>(answer: Value): Value {
    // One warning is enough to reject the answer, even if there is data beside it, and only the
    // first is reported. A missing or empty list of warnings passes.
    const [warning] = answer.warnings ?? [];
    if (warning) {
        throw new CoreWSError(warning);
    }

    return answer;
}
