import type { PluginContentResult, PluginHandlerDeclaration, SitePluginDescriptor } from '../../services/types';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** Base of the entries that open a page of a plug-in: in the menu, on the home page, in the settings. */
export class CoreSitePluginsEntryHandler extends CoreSitePluginsBaseHandler {
    readonly priority = this.handlerSchema.priority || 0;

    constructor(
        name: string,
        /** Language key. */
        protected readonly title: string,
        protected readonly plugin: SitePluginDescriptor,
        protected readonly handlerSchema: PluginHandlerDeclaration,
        protected readonly initResult: PluginContentResult | null,
    ) {
        super(name);
    }

    /** These pages have no arguments. */
    protected getPage(): string {
        return `siteplugins/content/${this.plugin.component}/${this.handlerSchema.method}/0`;
    }

    protected getPageParams(): Record<string, unknown> {
        return { title: this.title, initResult: this.initResult, ptrEnabled: this.handlerSchema.ptrenabled };
    }
}
