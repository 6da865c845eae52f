import { Md5 } from 'ts-md5';
import type {
    ContentArguments,
    PluginContentResult,
    PluginHandlerDeclaration,
    SitePluginDescriptor,
} from '../../services/types';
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

    /** @param args What the page is about. Most have none. */
    protected getPage(args?: ContentArguments): string {
        const hash = args ? Md5.hashStr(JSON.stringify(args)) : '0';

        return `siteplugins/content/${this.plugin.component}/${this.handlerSchema.method}/${hash}`;
    }

    protected getPageParams(args?: ContentArguments): Record<string, unknown> {
        const { title, initResult, handlerSchema } = this;

        return { title, initResult, ptrEnabled: handlerSchema.ptrenabled, ...(args && { args }) };
    }
}
