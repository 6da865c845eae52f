import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import type { AssignPluginRecord } from '../services/types';

/** What the plug-ins of submissions and those of feedback have in common: each serves one type. */
export abstract class AddonModAssignPluginDelegate<
    Handler extends DelegateHandler & { getPluginName?(plugin: AssignPluginRecord): string },
> extends CoreDelegate<Handler> {
    protected override readonly handlerNameProperty = 'type';

    /** For the user. Nothing is shown of a plug-in without a name. */
    getPluginName(plugin: AssignPluginRecord): string {
        return this.executeFunctionOnEnabled<string>(plugin.type, 'getPluginName', [plugin]) ?? '';
    }

    /** Whether the app knows this type, and the site has it. */
    isPluginSupported(pluginType: string): boolean {
        return this.hasHandler(pluginType, true);
    }

    protected async ask<Answer>(
        { type }: Pick<AssignPluginRecord, 'type'>,
        functionName: keyof Handler & string,
        args: unknown[],
    ): Promise<Answer | undefined> {
        // Which plug-ins the site has is found out with the first use.
        await this.handlersInitPromise;
        if (!this.hasHandler(type)) {
            await untilSitePluginsLoaded();
        }

        return this.executeFunctionOnEnabled<Answer | Promise<Answer>>(type, functionName, args);
    }
}
