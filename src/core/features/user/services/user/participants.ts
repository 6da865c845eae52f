import { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import type { ParticipantsResult, UserProfileRecord } from '../types';

interface Page {
    courseId: number;
    siteId?: string;
}

export async function getParticipants(
    { courseId, siteId }: Page,
    limitFrom: number,
    limitNumber: number,
    cacheKey: string,
    ignoreCache: boolean,
): Promise<ParticipantsResult> {
    const site = await CoreSites.getSite(siteId);
    const participants = await site.read<UserProfileRecord[]>(
        'core_enrol_get_enrolled_users',
        {
            courseid: courseId,
            options: [
                { name: 'limitfrom', value: String(limitFrom) },
                { name: 'limitnumber', value: String(limitNumber) },
                { name: 'sortby', value: 'siteorder' },
            ],
        },
        {
            cacheKey,
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            ...(ignoreCache ? { getFromCache: false, emergencyCache: false } : undefined),
        },
    );

    return { participants, canLoadMore: participants.length >= limitNumber };
}

export async function searchParticipants(
    { courseId, siteId }: Page,
    search: string,
    searchAnywhere: boolean,
    page: number,
    perPage: number,
): Promise<ParticipantsResult> {
    const site = await CoreSites.getSite(siteId);
    const participants = await site.read<UserProfileRecord[]>(
        'core_enrol_search_users',
        { courseid: courseId, search, searchanywhere: searchAnywhere, page, perpage: perPage },
        { getFromCache: false },
    );

    return { participants, canLoadMore: participants.length >= perPage };
}
