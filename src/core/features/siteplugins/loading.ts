import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { canHavePlugins, readPlugins } from './services/siteplugins/plugin-list';

let loading: Promise<unknown> = Promise.resolve();

/** The activity types that plug-ins bring, also those that the app has itself and may leave to them. */
export const pluginActivityTypes = new Map<string, ActivityTypeHandler>();

/**
 * Resolves when the plug-ins of the current site are in the app, and at once when it has none. Pages of plug-ins that are
 * opened by their address wait for it.
 *
 * @param limit Milliseconds, for those who can do without plug-ins on a slow site.
 */
export async function untilSitePluginsLoaded(limit?: number): Promise<void> {
    await (limit === undefined ? loading : Promise.race([loading, wait(limit)]));
}

/** Brings in what each site has for the app, from signing in to signing out. */
export function followSitePlugins(): void {
    CoreEvents.on(CoreEvents.LOGIN, ({ siteId }) => {
        loading = ignoreErrors(load(siteId));
    });
}

/** What a plug-in brings may be on the first page, so this waits for nothing. The code for it comes only if there is one. */
async function load(siteId: string): Promise<void> {
    const site = await CoreSites.getSite(siteId);
    const plugins = canHavePlugins(site) ? await readPlugins(site) : [];

    if (plugins.length && CoreSites.isCurrentSite(siteId)) {
        const { CoreSitePluginsHelper } = await import('./services/siteplugins-helper');

        await CoreSitePluginsHelper.loadSitePluginsOf(siteId, plugins);
    }
}
