/*
 * Fills the device with what a plug-in needs without a connection, and works out parameters for
 * functions of the site. Each name in `offlinefunctions` goes one of two ways: if the site offers
 * a function of that name, it is called through `callWS`; otherwise it is taken for a method of
 * the plug-in and goes through `getContent`, and the files of its answer are downloaded too. The
 * names are all started together, so none can count on the answer of another.
 */
import type { CoreSite } from '@core/classes/site/site';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { allPromises } from '@core/utils/promises';
import type { ContentArguments, PluginHandlerDeclaration } from '../types';
import { callWS, getCallWSCacheKey, getContent } from './content';

/** Fetches what a declaration names as `offlinefunctions`: functions of the site, and methods of the plug-in with their files. */
export async function prefetchFunctions(
    component: string,
    args: ContentArguments,
    { offlinefunctions = {} }: PluginHandlerDeclaration,
    courseId?: number,
    module?: CourseModuleRecord,
    prefetch = false,
    dirPath?: string,
    site: CoreSite | undefined = CoreSites.getCurrentSite(),
): Promise<void> {
    if (!site) {
        return;
    }

    const siteId = site.getId();
    const fetchContent = async (method: string): Promise<void> => {
        // Each method needs an object of its own: `getContent` writes the cache key into it, and
        // reads it again if the first request fails.
        const preSets = { component, componentId: module?.id };
        const { files } = await getContent(site, component, method, args, preSets);

        if (files?.length) {
            await CoreFilepool.downloadOrPrefetchFiles(siteId, files, prefetch, false, component, module?.id, dirPath);
        }
    };
    const callFunction = async (name: string, paramNames: string[]): Promise<void> => {
        const given = paramNames.map(param => [
            param,
            args[param] ?? getDownloadParam(component, param, courseId, module),
        ]);
        // An empty list sends all arguments. With `['courseids', 'x']`, course 5 and neither name
        // among the arguments, `x` stays undefined and is left out, so `{ courseids: [5] }` is
        // sent.
        const params = paramNames.length ? Object.fromEntries(given.filter(([, value]) => value !== undefined)) : args;

        // Refreshing the activity forgets it by the same key.
        await callWS(site, name, params, { cacheKey: getCallWSCacheKey(name, args) });
    };

    await allPromises(
        Object.entries(offlinefunctions).map(([name, paramNames]) =>
            site.wsAvailable(name) ? callFunction(name, paramNames) : fetchContent(name),
        ),
    );
}

/** A value that a function of the site needs, as far as its parameter's name tells. */
export function getDownloadParam(
    component: string,
    paramName: string,
    courseId?: number,
    module?: CourseModuleRecord,
): unknown {
    switch (paramName) {
        case 'courseids':
            return [courseId || 0];
        case `${component}id`:
            return module?.instance;
        default:
            return undefined;
    }
}
