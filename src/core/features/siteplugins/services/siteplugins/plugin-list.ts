import type { CoreSite } from '@core/classes/site/site';
import { CoreLogger } from '@core/singletons/logger';
import type { SitePluginDescriptor } from '../types';

// Every start of an account loads this file, whatever the site has.

const PLUGINS_FUNCTION = 'tool_mobile_get_plugins_supporting_mobile';

export const PLUGINS_CACHE_KEY = 'CoreSitePlugins:plugins';

/** What the site's plug-ins bring to the app. Without a connection the last answer counts. */
export async function readPlugins(site: CoreSite): Promise<SitePluginDescriptor[]> {
    const { plugins } = await site.read<{ plugins: SitePluginDescriptor[] }>(
        PLUGINS_FUNCTION,
        {},
        { getFromCache: false, cacheKey: PLUGINS_CACHE_KEY, isSlow: true, typeExpected: 'record' },
    );

    return plugins.filter(plugin => isPluginEnabled(plugin, site));
}

/** Old sites know no plug-ins for the app. */
export function canHavePlugins(site: CoreSite): boolean {
    return site.wsAvailable(PLUGINS_FUNCTION);
}

/** Whether the site has it switched on, and it declares something. */
export function isPluginEnabled(plugin: SitePluginDescriptor, site: CoreSite): boolean {
    if (site.isFeatureDisabled(`sitePlugin_${plugin.component}_${plugin.addon}`) || !plugin.handlers) {
        return false;
    }

    plugin.parsedHandlers ??= parse(plugin.handlers, 'handlers');

    return Object.keys(plugin.parsedHandlers ?? {}).length > 0;
}

/** Reads what a plug-in's record holds as a text. */
export function parse<T>(json: string, name: string): T | null {
    try {
        return JSON.parse(json);
    } catch (error) {
        CoreLogger.getInstance('CoreSitePlugins').error(`Error parsing site plugin ${name}`, error);

        return null;
    }
}
