/*
 * Turns what a plug-in declares for a block or a course format into a handler, and registers it
 * with the delegate of that kind. Both functions answer with the unique name they registered
 * under. Neither looks whether displaydata is there, so a declaration without it is registered
 * too.
 */
import { CoreBlockDelegate } from '@core/features/block/services/block-delegate';
import { CoreCourseFormatDelegate } from '@core/features/course/services/format-delegate';
import { CoreSitePluginsBlockHandler } from '../../classes/handlers/block-handler';
import { CoreSitePluginsCourseFormatHandler } from '../../classes/handlers/course-format-handler';
import { removeFirst } from '../../classes/handlers/kind-name';
import { CoreSitePlugins } from '../siteplugins';
import type { CoreSitePluginsHelperProvider } from '../siteplugins-helper';
import type { PluginHandlerDeclaration, SitePluginDescriptor } from '../types';
import type { Declaration } from './entries';

export function registerBlockHandler(
    helper: CoreSitePluginsHelperProvider,
    [plugin, handlerName, handlerSchema, initResult]: Declaration,
): string {
    const uniqueName = CoreSitePlugins.getHandlerUniqueName(plugin, handlerName);
    // `??` puts in 'pluginname' when displaydata or its title is missing. An empty title is kept
    // and passed on, while registerEntry() would replace it.
    const title = helper.getPrefixedString(plugin.addon, handlerSchema.displaydata?.title ?? 'pluginname');

    CoreBlockDelegate.registerHandler(
        new CoreSitePluginsBlockHandler(uniqueName, title, plugin, handlerSchema, initResult),
    );

    return uniqueName;
}

export function registerCourseFormatHandler(
    plugin: SitePluginDescriptor,
    handlerName: string,
    handlerSchema: PluginHandlerDeclaration,
): string {
    const uniqueName = CoreSitePlugins.getHandlerUniqueName(plugin, handlerName);
    // The handler carries two names: the unique one, and this one for the format itself.
    const format = removeFirst(plugin, handlerSchema, 'format_');

    CoreCourseFormatDelegate.registerHandler(new CoreSitePluginsCourseFormatHandler(uniqueName, format, handlerSchema));

    return uniqueName;
}
