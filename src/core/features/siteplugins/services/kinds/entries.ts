import type { CoreDelegate, DelegateHandler } from '@core/classes/delegate';
import { CoreLogger } from '@core/singletons/logger';
import type { CoreSitePluginsEntryHandler } from '../../classes/handlers/entry-handler';
import { CoreSitePlugins } from '../siteplugins';
import type { CoreSitePluginsHelperProvider } from '../siteplugins-helper';
import type { PluginContentResult, PluginHandlerDeclaration, SitePluginDescriptor } from '../types';

const logger = CoreLogger.getInstance('CoreSitePluginsHelperProvider');

/** What a plug-in declares, and what its start has answered. */
export type Declaration = [
    plugin: SitePluginDescriptor,
    handlerName: string,
    handlerSchema: PluginHandlerDeclaration,
    initResult: PluginContentResult | null,
];

/**
 * Registers what people see by a title and open: an entry of the menu, of the settings, a tab. Answers with its name; with
 * nothing when the declaration doesn't say how it looks.
 */
export function registerEntry<Handler extends DelegateHandler>(
    helper: CoreSitePluginsHelperProvider,
    delegate: CoreDelegate<Handler>,
    handlerClass: new (...args: ConstructorParameters<typeof CoreSitePluginsEntryHandler>) => Handler,
    [plugin, handlerName, handlerSchema, initResult]: Declaration,
): string | undefined {
    if (!hasDisplayData(plugin, handlerSchema)) {
        return undefined;
    }

    logger.debug('Register site plugin:', plugin, handlerSchema, initResult);
    const uniqueName = CoreSitePlugins.getHandlerUniqueName(plugin, handlerName);
    const title = helper.getPrefixedString(plugin.addon, handlerSchema.displaydata?.title || 'pluginname');
    const handler = new handlerClass(uniqueName, title, plugin, handlerSchema, initResult);

    delegate.registerHandler(handler);
    if (initResult?.restrict?.courses && isCourseRestricted(handler)) {
        helper.courseRestrictHandlers[uniqueName] = { plugin, handlerName, handlerSchema, handler };
    }

    return uniqueName;
}

export function hasDisplayData(plugin: SitePluginDescriptor, handlerSchema: PluginHandlerDeclaration): boolean {
    if (!handlerSchema.displaydata) {
        logger.warn("Ignore site plugin because it doesn't provide displaydata", plugin, handlerSchema);
    }

    return !!handlerSchema.displaydata;
}

function isCourseRestricted(handler: object): handler is CourseRestrictHandler {
    return 'setInitResult' in handler;
}

/** A handler that only some courses have. It learns when the user gets into more of them. */
export interface CourseRestrictHandler {
    /** A new answer of the plug-in is on its way. */
    updatingInit?(): void;
    /** None has come. */
    endUpdate?(): void;
    setInitResult(initResult: PluginContentResult | null): void;
}
