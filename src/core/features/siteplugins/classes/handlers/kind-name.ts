import type { PluginHandlerDeclaration, SitePluginDescriptor } from '../../services/types';

/** What the site calls the new type, without what all components of its kind begin with: "certificate" of "mod_certificate". */
export function removeFirst(
    { component }: SitePluginDescriptor,
    { orvelacomponent }: PluginHandlerDeclaration,
    prefix: string,
): string {
    return (orvelacomponent || component).replace(prefix, '');
}
