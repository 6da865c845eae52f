/*
 * Makes one declared activity type known to the delegates for modules, downloads and links. The
 * module handler comes first, because its own answer helps decide whether links are handled.
 * Downloads and links are optional, and each has its own condition. The same unique name goes into
 * all the handlers and is what the caller gets back.
 */
import { CoreContentLinksModuleIndexHandler } from '@core/features/contentlinks/classes/module-index-handler';
import { CoreContentLinksModuleListHandler } from '@core/features/contentlinks/classes/module-list-handler';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import { isTrueOrOne } from '@core/utils/values';
import { removeFirst } from '../../classes/handlers/kind-name';
import { CoreSitePluginsModuleHandler } from '../../classes/handlers/module-handler';
import { CoreSitePluginsModulePrefetchHandler } from '../../classes/handlers/module-prefetch-handler';
import { CoreSitePlugins } from '../siteplugins';
import { type Declaration, hasDisplayData } from './entries';

/** Registers a type of activities, with its downloads, and with the links to it. */
export function registerModuleHandler([plugin, handlerName, handlerSchema, initResult]: Declaration):
    string | undefined {
    // This check comes before any registration, so a refused declaration leaves nothing behind in
    // the delegates. hasDisplayData() has already logged the warning.
    if (!hasDisplayData(plugin, handlerSchema)) {
        return undefined;
    }

    const uniqueName = CoreSitePlugins.getHandlerUniqueName(plugin, handlerName);
    const modName = removeFirst(plugin, handlerSchema, 'mod_');
    const handler = new CoreSitePluginsModuleHandler(uniqueName, modName, plugin, handlerSchema, initResult);

    CoreCourseModuleDelegate.registerHandler(handler);
    CoreSitePlugins.setModuleHandlerInstance(modName, handler);

    // Missing offlinefunctions and an empty object both count 0 keys and give no prefetch handler;
    // a single key is enough for one.
    if (Object.keys(handlerSchema.offlinefunctions ?? {}).length) {
        CoreCourseModulePrefetchDelegate.registerHandler(
            new CoreSitePluginsModulePrefetchHandler(plugin.component, uniqueName, modName, handlerSchema),
        );
    }

    // All three must hold. A schema with a method but with nolinkhandlers set to 1, for instance,
    // gets no link handlers.
    if (
        !isTrueOrOne(handler.supportsNoViewLink()) &&
        handlerSchema.method &&
        !isTrueOrOne(handlerSchema.nolinkhandlers)
    ) {
        // Both go to the same delegate, so the names set below must differ: 'x' becomes
        // 'x_indexlink' and 'x_listlink'.
        const index = new CoreContentLinksModuleIndexHandler(uniqueName, modName);
        const list = new CoreContentLinksModuleListHandler(uniqueName, modName);

        // The app's own handlers for the same links come first.
        CoreContentLinksDelegate.registerHandler(
            Object.assign(index, { name: `${uniqueName}_indexlink`, priority: -1 }),
        );
        CoreContentLinksDelegate.registerHandler(Object.assign(list, { name: `${uniqueName}_listlink`, priority: -1 }));
    }

    return uniqueName;
}
