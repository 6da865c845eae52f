import { CorePromisedValue } from '@core/utils/promised-value';
import type {
    PluginContentResult,
    PluginHandlerDeclaration,
    PluginRestriction,
    SitePluginDescriptor,
} from '../../services/types';
import { CoreSitePluginsEntryHandler } from './entry-handler';

/** Base of what only some people or courses have. Who may have it can change while the app runs. */
export class CoreSitePluginsRestrictedHandler extends CoreSitePluginsEntryHandler {
    private newInit?: CorePromisedValue<void>;

    constructor(
        name: string,
        title: string,
        plugin: SitePluginDescriptor,
        handlerSchema: PluginHandlerDeclaration,
        protected override initResult: PluginContentResult | null,
    ) {
        super(name, title, plugin, handlerSchema, initResult);
    }

    updatingInit(): void {
        this.newInit ??= new CorePromisedValue();
    }

    setInitResult(initResult: PluginContentResult | null): void {
        this.initResult = initResult;
        this.endUpdate();
    }

    /** What was known before goes on. */
    endUpdate(): void {
        this.newInit?.resolve();
        this.newInit = undefined;
    }

    protected async getRestriction(): Promise<PluginRestriction | undefined> {
        await this.newInit;

        return this.initResult?.restrict;
    }
}
