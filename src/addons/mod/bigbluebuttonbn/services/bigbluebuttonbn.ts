import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { ReadingStrategy } from '@core/classes/site/types';
import { type ActivityInstance, CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import type { WSWarning } from '@core/services/ws/types';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import type { MeetingState } from '@core/site-protocol/meeting';
import type { RecordingsTable } from './recordings';
import { BBB_COMPONENT } from '../component';

export type MeetingActivityRecord = ActivityInstance;

export interface MeetingInfoRecord extends MeetingState {
    /** Which parts of the page the teacher shows. Older sites don't tell, and show all. */
    features?: Record<string, boolean>;
}

export interface MeetingInfoOptions extends ActivityWsOptions {
    /** Has the site ask the meeting's server, too. */
    updateCache?: boolean;
}

/** Asks the site about video meetings. They take place elsewhere: the site tells the address. */
@Injectable({ providedIn: 'root' })
export class AddonModBBBService extends CoreCourseActivityServiceBase<MeetingActivityRecord> {
    constructor() {
        super({ modName: 'bigbluebuttonbn', component: BBB_COMPONENT });
    }

    /** Older sites know the activity, but can't tell how a meeting is going. */
    override async isPluginEnabled(siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);

        return site.wsAvailable('mod_bigbluebuttonbn_meeting_info');
    }

    /**
     * How a meeting is going now: people wait for its beginning.
     *
     * @param groupId 0 leaves the choice to the site.
     */
    async getMeetingInfo(
        id: number,
        groupId = 0,
        { updateCache, ...options }: MeetingInfoOptions = {},
    ): Promise<MeetingInfoRecord> {
        const { features, ...info } = await this.read<
            MeetingState & { features?: { name: string; isenabled: boolean }[] }
        >(
            'mod_bigbluebuttonbn_meeting_info',
            { bigbluebuttonbnid: id, groupid: groupId, ...(updateCache && { updatecache: true }) },
            {
                cacheKey: this.getCacheKey('meetingInfo', id, groupId),
                getCacheUsingCacheKey: true,
                uniqueCacheKey: true,
            },
            { readingStrategy: ReadingStrategy.PREFER_NETWORK, ...options },
        );

        return {
            ...info,
            features: features && Object.fromEntries(features.map(({ name, isenabled }) => [name, isenabled])),
        };
    }

    async getRecordings(id: number, groupId = 0, options?: ActivityWsOptions): Promise<RecordingsTable> {
        const { tabledata, warnings } = await this.read<{ tabledata?: RecordingsTable; warnings?: WSWarning[] }>(
            'mod_bigbluebuttonbn_get_recordings',
            { bigbluebuttonbnid: id, groupid: groupId },
            { cacheKey: this.getCacheKey('recordings', id, groupId) },
            options,
        );

        failWithWarning(warnings);
        if (!tabledata) {
            throw new CoreError('Cannot retrieve recordings.');
        }

        return { ...tabledata, parsedData: CoreTextUtils.parseJSON(tabledata.data ?? '[]', []) };
    }

    /** Resolves with an address that leads into the meeting, under the user's name. It is good for once. */
    async getJoinUrl(moduleId: number, groupId = 0, siteId?: string): Promise<string> {
        const site = await CoreSites.getSite(siteId);
        const { join_url: url, warnings } = await site.write<{ join_url?: string; warnings?: WSWarning[] }>(
            'mod_bigbluebuttonbn_get_join_url',
            { cmid: moduleId, groupid: groupId },
        );

        failWithWarning(warnings);
        if (!url) {
            throw new CoreError(Translate.instant('addon.mod_bigbluebuttonbn.view_error_unable_join_student'));
        }

        return url;
    }

    async endMeeting(id: number, groupId = 0, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.write('mod_bigbluebuttonbn_end_meeting', { bigbluebuttonbnid: id, groupid: groupId });
    }

    /** Has the state of the meetings of all groups read anew. */
    async invalidateAllGroupsMeetingInfo(id: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(`${this.getCacheKey('meetingInfo', id)}:`);
    }

    protected override async invalidateDetails({ id }: MeetingActivityRecord, siteId: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await Promise.all([
            this.invalidateAllGroupsMeetingInfo(id, siteId),
            site.invalidateWsCacheForKeyStartingWith(`${this.getCacheKey('recordings', id)}:`),
        ]);
    }
}

export const AddonModBBB = makeSingleton(AddonModBBBService);

function failWithWarning([warning]: WSWarning[] = []): void {
    if (warning) {
        throw new CoreWSError(warning);
    }
}
