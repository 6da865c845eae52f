import { CoreConstants } from '@core/constants';
import { CoreWS } from '@core/services/ws';
import type { SiteFinderEntry } from './types';

/** Asks the site finder of the app's configuration; without one nothing is found. */
export async function findSites(search: string): Promise<SiteFinderEntry[]> {
    const url = CoreConstants.CONFIG.sitefindersettings?.url;

    if (!url) {
        return [];
    }

    const { body } = await CoreWS.sendHTTPRequest<SiteFinderEntry[]>(`${url}?search=${encodeURIComponent(search)}`, {
        method: 'get',
    });

    return Array.isArray(body) ? body.filter(entry => entry.url) : [];
}

/** The finder names no picture for sites that have none of their own. */
export function hasDefaultImage(entry: SiteFinderEntry): boolean {
    return !entry.imageurl;
}
