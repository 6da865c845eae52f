import type { CoreDelegate, DelegateHandler } from '@core/classes/delegate';
import { CoreMainMenuDelegate } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CoreLogger } from '@core/singletons/logger';
import type { CoreSitePluginsEntryHandler } from '../../classes/handlers/entry-handler';
import { CoreSitePluginsMainMenuHandler } from '../../classes/handlers/main-menu-handler';
import { CoreSitePlugins } from '../siteplugins';
import type { CoreSitePluginsHelperProvider } from '../siteplugins-helper';
import type { PluginContentResult, PluginHandlerDeclaration, SitePluginDescriptor } from '../types';

// What opens a page of a plug-in: an entry of the menu, of the settings, a tab of the home page.

const logger = CoreLogger.getInstance('CoreSitePluginsHelperProvider');

/** A declaration, and what the app knows of it so far. */
export type Declaration = [
    plugin: SitePluginDescriptor,
    handlerName: string,
    handlerSchema: PluginHandlerDeclaration,
    initResult: PluginContentResult | null,
];

export function registerMainMenuHandler(
    helper: CoreSitePluginsHelperProvider,
    ...declaration: Declaration
): string | undefined {
    return registerEntry(helper, CoreMainMenuDelegate, CoreSitePluginsMainMenuHandler, declaration);
}

function registerEntry<Handler extends DelegateHandler>(
    helper: CoreSitePluginsHelperProvider,
    delegate: CoreDelegate<Handler>,
    handlerClass: new (...args: ConstructorParameters<typeof CoreSitePluginsEntryHandler>) => Handler,
    declaration: Declaration,
): string | undefined {
    const [plugin, handlerName, handlerSchema, initResult] = declaration;
    if (!hasDisplayData(plugin, handlerSchema)) {
        return undefined;
    }

    const uniqueName = CoreSitePlugins.getHandlerUniqueName(plugin, handlerName);
    const title = helper.getPrefixedString(plugin.addon, handlerSchema.displaydata?.title || 'pluginname');
    delegate.registerHandler(new handlerClass(uniqueName, title, plugin, handlerSchema, initResult));

    return uniqueName;
}

/** Without it there is nothing to tap on. */
export function hasDisplayData(plugin: SitePluginDescriptor, handlerSchema: PluginHandlerDeclaration): boolean {
    if (!handlerSchema.displaydata) {
        logger.warn("Ignore site plugin because it doesn't provide displaydata", plugin, handlerSchema);
    }

    return !!handlerSchema.displaydata;
}
