/*
 * Turns a plug-in's declaration into a settings entry; a missing icon or class becomes an empty
 * string, and the path ends in `0` because no arguments are given.
 */
import type { SettingsHandler, SettingsHandlerData } from '@core/features/settings/services/settings-delegate';
import { CoreSitePluginsEntryHandler } from './entry-handler';

export class CoreSitePluginsSettingsHandler extends CoreSitePluginsEntryHandler implements SettingsHandler {
    getDisplayData(): SettingsHandlerData {
        return {
            title: this.title,
            icon: this.handlerSchema.displaydata?.icon ?? '',
            class: this.handlerSchema.displaydata?.class ?? '',
            page: this.getPage(),
            params: this.getPageParams(),
        };
    }
}
