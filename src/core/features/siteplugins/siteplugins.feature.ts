import { makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { provideTemplateParts } from '@core/features/compile/template-parts';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { followSitePlugins } from './loading';

const contentRoutes: Routes = [
    {
        path: 'siteplugins/content/:component/:method/:hash',
        loadComponent: async () => (await import('./pages/content/content')).CoreSitePluginsContentPage,
        canDeactivate: [CanLeaveGuard],
    },
];

export const CoreSitePluginsModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, contentRoutes),
    provideTemplateParts(
        'core-site-plugins-',
        async () => (await import('./directives/directives.module')).CoreSitePluginsDirectivesModule,
    ),
    onAppStart(followSitePlugins),
]);
