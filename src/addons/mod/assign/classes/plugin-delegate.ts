import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import type { AssignPluginRecord } from '../services/types';

/** The default handler answers for it. */
const NO_PLUGIN = '';

/** What the plug-ins of submissions and those of feedback have in common: each serves one type. */
export abstract class AddonModAssignPluginDelegate<
    Handler extends DelegateHandler & { getPluginName?(plugin: AssignPluginRecord): string },
> extends CoreDelegate<Handler> {
    protected override readonly handlerNameProperty = 'type';

    /** For the user. Nothing is shown of a plug-in without a name. */
    getPluginName(plugin: AssignPluginRecord): string {
        return this.tell<string>(plugin, 'getPluginName', [plugin]) ?? '';
    }

    /** Whether the app knows this type, and the site has it. */
    isPluginSupported(pluginType: string): boolean {
        return this.hasHandler(pluginType, true);
    }

    /**
     * Asks for what is only shown. A mistake in the script of a site's plug-in stops nothing else: the app goes on as with one
     * that it doesn't know.
     */
    protected tell<Answer>(
        { type }: Pick<AssignPluginRecord, 'type'>,
        functionName: keyof Handler & string,
        args: unknown[],
    ): Answer | undefined {
        try {
            return this.executeFunctionOnEnabled<Answer>(type, functionName, args);
        } catch (error) {
            this.logger.error(`Error in ${functionName} of '${type}'`, error);

            return this.executeFunctionOnEnabled<Answer>(NO_PLUGIN, functionName, args);
        }
    }

    /** As `tell`, for answers that take time. A plug-in with a mistake has none. */
    protected async tellLater<Answer>(
        plugin: Pick<AssignPluginRecord, 'type'>,
        functionName: keyof Handler & string,
        args: unknown[],
    ): Promise<Answer | undefined> {
        try {
            return await this.ask<Answer>(plugin, functionName, args);
        } catch (error) {
            this.logger.error(`Error in ${functionName} of '${plugin.type}'`, error);

            return undefined;
        }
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
