import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { objectToArrayOfObjects, sortAndStringify } from '@core/utils/objects';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import type { ContentArguments, PluginContentResult } from '../types';
import { addDefaultArgs, getOwnArgs } from './arguments';

interface ContentAnswer extends Omit<PluginContentResult, 'otherdata'> {
    otherdata?: { name: string; value: unknown }[];
}

/** Has a method of a plug-in answer. Its key and how long the answer stays fresh are written into `preSets`. */
export async function getContent(
    site: CoreSite,
    component: string,
    method: string,
    args: ContentArguments,
    preSets: WSPreSets,
): Promise<PluginContentResult> {
    const data = {
        component,
        method,
        args: objectToArrayOfObjects(await addDefaultArgs(args, site), 'name', 'value', true),
    };
    preSets.cacheKey = getContentCacheKey(component, method, getOwnArgs(args, site));
    preSets.updateFrequency ??= CoreSite.FREQUENCY_OFTEN;

    const { otherdata = [], ...content } = await readContent(site, data, preSets);

    return {
        ...content,
        otherdata: Object.fromEntries(otherdata.map(({ name, value }) => [name, parseValue(value)])),
    };
}

export async function invalidateContent(
    site: CoreSite,
    component: string,
    method: string,
    args: ContentArguments,
): Promise<void> {
    await site.invalidateWsCacheForKey(getContentCacheKey(component, method, getOwnArgs(args, site)));
}

export function getContentCacheKey(component: string, method: string, args: ContentArguments): string {
    return `CoreSitePlugins:content:${component}:${method}:${sortAndStringify(args)}`;
}

/** Calls any function of the site. The key of the answer is written into `preSets`. */
export function callWS<T>(site: CoreSite, method: string, data: object, preSets: WSPreSets): Promise<T> {
    preSets.cacheKey ||= getCallWSCacheKey(method, data);

    return site.read<T>(method, data, { mayBeEmpty: true, ...readPreSets(preSets) });
}

export function getCallWSCacheKey(method: string, data: object): string {
    return getCallWSCommonCacheKey(method) + sortAndStringify(data);
}

export function getCallWSCommonCacheKey(method: string): string {
    return `CoreSitePlugins:callWS:${method}:`;
}

/**
 * The arguments tell the language and the width of the screen. Without a connection an answer in another language is better
 * than none.
 */
async function readContent(site: CoreSite, data: object, preSets: WSPreSets): Promise<ContentAnswer> {
    // Nobody knows what a plug-in does on the site.
    const read = (options: WSPreSets): Promise<ContentAnswer> =>
        site.read('tool_mobile_get_content', data, { ...readPreSets(options), isSlow: true, typeExpected: 'record' });

    try {
        return await read(preSets);
    } catch (error) {
        const stored = isRefusedBySite(error)
            ? undefined
            : await ignoreErrors(
                  read({ ...preSets, getFromCache: true, getCacheUsingCacheKey: true, forceOffline: true }),
              );
        if (!stored) {
            throw error;
        }

        return stored;
    }
}

/** Templates write 0 for false, and these two are only off when they are false. */
function readPreSets(preSets: WSPreSets): WSPreSets {
    const { emergencyCache = true, responseExpected = true } = preSets;

    return { ...preSets, emergencyCache: !!emergencyCache, responseExpected: !!responseExpected };
}

/** Lists and records arrive as JSON. Texts can begin like them: "[Draft] Essay". */
function parseValue(value: unknown): unknown {
    if (typeof value !== 'string' || !/^[[{]/.test(value)) {
        return value;
    }

    try {
        return JSON.parse(value);
    } catch {
        return value;
    }
}
