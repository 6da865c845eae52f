import { createInvalidResponseError } from '@core/services/ws/errors';
import type { CoreSite } from './site';
import type { WSPreSets } from './types';

/**
 * Some sites in trouble answer with an empty list. It is no record without members: what was asked for may exist. Another try
 * asks the site, and not what is stored.
 */
export async function readRecord<Answer extends object>(
    site: CoreSite,
    method: string,
    data: object,
    preSets: WSPreSets,
): Promise<Answer> {
    const answer = await site.read<Answer>(method, data, preSets);
    if (Array.isArray(answer)) {
        await site.invalidateWsCacheForKey(preSets.cacheKey ?? '');
        throw await createInvalidResponseError(site.getURL(), method);
    }

    return answer;
}
