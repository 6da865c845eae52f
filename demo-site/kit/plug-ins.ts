import type {
    ContentArguments,
    PluginContentResult,
    PluginHandlerDeclaration,
    SitePluginDescriptor,
} from '../../src/core/features/siteplugins/services/types';
import type { Call } from './call';

/** What a method of a plug-in answers. */
export type PluginAnswer = Partial<Omit<PluginContentResult, 'otherdata' | 'jsResult' | 'templates'>> & {
    /** The first is the screen. A text alone is the only one. */
    templates?: string | { id: string; html: string }[];
    /** Lists and records leave the site as JSON. */
    otherdata?: Record<string, unknown>;
};

export interface Plugin extends Pick<SitePluginDescriptor, 'component' | 'addon'> {
    handlers: Record<string, PluginHandlerDeclaration>;
    /** English. */
    texts: Record<string, string>;
    /** The same texts in other languages, by the site's code of the language. */
    translations?: Record<string, Record<string, string>>;
    methods: Record<string, (args: ContentArguments, call: Call) => PluginAnswer>;
    /** CSS, which declarations name as `styles`. */
    css?: string;
}

export const plugins: Plugin[] = [];

/** Declares a plug-in that adds something to the app, on sites that have any (`Site.hasPlugins`). */
export function definePlugin(plugin: Plugin): void {
    plugins.push(plugin);
}
