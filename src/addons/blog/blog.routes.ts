import type { Injector } from '@angular/core';
import type { Routes } from '@angular/router';
import { buildTabMainRoutes } from '@core/utils/routes';
import { AddonBlogEntriesPage } from './pages/entries/entries';
import { AddonBlogMainMenuHandlerService } from './services/handlers/mainmenu';

/** The site's blog, and a page for chosen entries, which can be opened on top of it. */
export function buildRoutes(injector: Injector): Routes {
    return [
        { path: 'entries', component: AddonBlogEntriesPage },
        ...buildTabMainRoutes(injector, {
            component: AddonBlogEntriesPage,
            data: { mainMenuTabRoot: AddonBlogMainMenuHandlerService.PAGE_NAME },
        }),
    ];
}
