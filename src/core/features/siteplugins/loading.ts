import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { wait } from '@core/utils/timing';
import { canHavePlugins, readPlugins } from './services/siteplugins/plugin-list';

/** Who needs a plug-in has waited for the first try already. Milliseconds. */
const LATER_TRIES = 5000;

/** After a start of the app, the last account is current a moment before its plug-ins begin to load. */
let firstLogin: Promise<void> | undefined;

/** Missing when nothing is on its way. */
let loading: Promise<void> | undefined;

/** How long callers wait for it unless they say so themselves. */
let patience: number | undefined;

/** The site that was in trouble, so that some of its plug-ins may be missing. */
let incompleteSite: string | undefined;

/** The activity types that plug-ins bring, also those that the app has itself and may leave to them. */
export const pluginActivityTypes = new Map<string, ActivityTypeHandler>();

/**
 * Resolves when the plug-ins of the current site are in the app, and at once when it has none. Pages of plug-ins that are
 * opened by their address wait for it. What the site couldn't give before is asked for again.
 *
 * @param limit Milliseconds, for those who can do without plug-ins on a slow site.
 */
export async function untilSitePluginsLoaded(limit?: number): Promise<void> {
    if (CoreSites.getCurrentSite()?.isLoggedOut() === false) {
        await firstLogin;
    }
    if (incompleteSite) {
        begin(incompleteSite, LATER_TRIES);
    }
    if (loading) {
        limit ??= patience;
        await (limit === undefined ? loading : Promise.race([loading, wait(limit)]));
    }
}

/** Whether the site is slow or in trouble, and some of its plug-ins aren't in the app yet. */
export const areSitePluginsMissing = (): boolean => !!(loading ?? incompleteSite);

/** Brings in what each site has for the app, from signing in to signing out. */
export function followSitePlugins(): void {
    CoreEvents.on(CoreEvents.LOGIN, ({ siteId }) => begin(siteId));
    firstLogin = new Promise(resolve => CoreEvents.once(CoreEvents.LOGIN, () => resolve()));
    CoreEvents.on(CoreEvents.LOGOUT, () => (incompleteSite = undefined));
}

function begin(siteId: string, limit?: number): void {
    incompleteSite = undefined;
    patience = limit;

    const attempt = load(siteId)
        .then(isComplete => !isComplete, isPassingTrouble)
        .then(isIncomplete => {
            if (loading === attempt) {
                loading = undefined;
                incompleteSite = isIncomplete && CoreSites.isCurrentSite(siteId) ? siteId : undefined;
            }
        });
    loading = attempt;
}

/**
 * What a plug-in brings may be on the first page, so this waits for nothing. The code for it comes only if there is one.
 * Resolves with whether the site has given everything.
 */
async function load(siteId: string): Promise<boolean> {
    const site = await CoreSites.getSite(siteId);
    const plugins = canHavePlugins(site) ? await readPlugins(site) : [];
    if (!plugins.length || !CoreSites.isCurrentSite(siteId)) {
        return true;
    }

    const { CoreSitePluginsHelper } = await import('./services/siteplugins-helper');
    // The code can take long to come, too.
    if (!CoreSites.isCurrentSite(siteId)) {
        return true;
    }

    return CoreSitePluginsHelper.loadSitePluginsOf(siteId, plugins);
}
