/*
 * Describes a plug-in's page on the home screen, building its path under `siteplugins/homecontent`
 * itself rather than through `getPage`, so the path ends at the method with no hash segment.
 */
import type { HomeHandler, HomeHandlerData } from '@core/features/mainmenu/services/home-delegate';
import { CoreSitePluginsEntryHandler } from './entry-handler';

export class CoreSitePluginsMainMenuHomeHandler extends CoreSitePluginsEntryHandler implements HomeHandler {
    getDisplayData(): HomeHandlerData {
        return {
            title: this.title,
            class: this.handlerSchema.displaydata?.class,
            page: `siteplugins/homecontent/${this.plugin.component}/${this.handlerSchema.method}`,
            pageParams: this.getPageParams(),
        };
    }
}
