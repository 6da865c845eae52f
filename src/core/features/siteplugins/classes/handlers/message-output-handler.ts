/*
 * Turns a plug-in's declaration into the settings entry of one notification processor. The
 * constructor works out the processor's name once, while `getDisplayData` builds the entry anew on
 * each call from the inherited title, priority and page helpers.
 */
import type {
    MessageOutputDisplayData,
    MessageOutputProcessorHandler,
} from '@addons/messageoutput/services/messageoutput-delegate';
import type { PluginContentResult, PluginHandlerDeclaration, SitePluginDescriptor } from '../../services/types';
import { removeFirst } from './kind-name';
import { CoreSitePluginsEntryHandler } from './entry-handler';

/** The settings of a way to deliver notifications. */
export class CoreSitePluginsMessageOutputHandler
    extends CoreSitePluginsEntryHandler
    implements MessageOutputProcessorHandler
{
    readonly processorName: string;

    constructor(
        name: string,
        title: string,
        plugin: SitePluginDescriptor,
        handlerSchema: PluginHandlerDeclaration,
        initResult: PluginContentResult | null,
    ) {
        super(name, title, plugin, handlerSchema, initResult);
        // The declared `orvelacomponent` wins unless it is missing or empty; then the plug-in's
        // component counts. So `message_popup` gives `popup`, and a name without the prefix stays
        // whole.
        this.processorName = removeFirst(plugin, handlerSchema, 'message_');
    }

    getDisplayData(): MessageOutputDisplayData {
        return {
            priority: this.priority,
            label: this.title,
            icon: this.handlerSchema.displaydata?.icon || 'fas-question',
            page: this.getPage(),
            pageParams: this.getPageParams(),
        };
    }
}
