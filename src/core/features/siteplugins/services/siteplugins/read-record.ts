import type { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { createInvalidResponseError } from '@core/services/ws/errors';

/** Some sites in trouble answer with an empty list. It is no record without members: what was asked for may exist. */
export async function readRecord<Answer extends object>(
    site: CoreSite,
    method: string,
    data: object,
    preSets: WSPreSets,
): Promise<Answer> {
    const answer = await site.read<Answer>(method, data, preSets);
    if (Array.isArray(answer)) {
        throw await createInvalidResponseError(site.getURL(), method);
    }

    return answer;
}
