/*
 * Turns a plug-in's declaration into a main menu entry. Neither the path nor the parameters get
 * arguments, so `getPage` ends the path in `0`, and a missing or empty icon becomes
 * `fas-question`.
 */
import type { MainMenuHandler, MainMenuHandlerData } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CoreSitePluginsEntryHandler } from './entry-handler';

export class CoreSitePluginsMainMenuHandler extends CoreSitePluginsEntryHandler implements MainMenuHandler {
    getDisplayData(): MainMenuHandlerData {
        return {
            title: this.title,
            icon: this.handlerSchema.displaydata?.icon || 'fas-question',
            class: this.handlerSchema.displaydata?.class,
            page: this.getPage(),
            pageParams: this.getPageParams(),
            onlyInMore: true,
        };
    }
}
