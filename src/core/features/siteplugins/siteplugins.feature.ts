/*
 * Registers the pages that show content of plug-ins, and has `followSitePlugins` run when the app
 * starts. One content page serves the tabs of the main menu, its home and the preferences, while
 * activities and course tabs have pages of their own. Pages and directives stand behind dynamic
 * imports, but `followSitePlugins` is imported directly and loads together with these routes.
 * Every route here has `CanLeaveGuard`, which is asked before the user leaves the page.
 */
import { makeEnvironmentProviders } from '@angular/core';
import type { Route, Routes } from '@angular/router';
import { provideTemplateParts } from '@core/features/compile/template-parts';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { onAppStart } from '@core/utils/feature';
import {
    COURSE_INDEX_ROUTES,
    MAIN_MENU_HOME_ROUTES,
    MAIN_MENU_TAB_ROUTES,
    provideModuleRoutes,
    SITE_PREFERENCES_ROUTES,
} from '@core/utils/routes';
import { followSitePlugins } from './loading';

/**
 * Shared by the content routes and the one for the home. The import runs when such a route is
 * first opened, and later visits get the same module.
 */
const loadContentPage: Route['loadComponent'] = async () =>
    (await import('./pages/content/content')).CoreSitePluginsContentPage;

/** A page that an entry of a plug-in opens, or another page of it. */
const contentRoutes: Routes = [
    {
        path: 'siteplugins/content/:component/:method/:hash',
        loadComponent: loadContentPage,
        canDeactivate: [CanLeaveGuard],
    },
];

export const CoreSitePluginsModule = makeEnvironmentProviders([
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        ...contentRoutes,
        {
            path: 'siteplugins/module/:courseId/:cmId',
            loadComponent: async () =>
                (await import('./pages/module-index/module-index')).CoreSitePluginsModuleIndexPage,
            canDeactivate: [CanLeaveGuard],
        },
    ]),
    provideModuleRoutes(MAIN_MENU_HOME_ROUTES, {
        children: [
            {
                path: 'siteplugins/homecontent/:component/:method',
                loadComponent: loadContentPage,
                canDeactivate: [CanLeaveGuard],
                data: { isTab: true },
            },
        ],
    }),
    provideModuleRoutes(SITE_PREFERENCES_ROUTES, contentRoutes),
    provideModuleRoutes(COURSE_INDEX_ROUTES, {
        children: [
            {
                path: 'siteplugins/:handlerUniqueName',
                loadComponent: async () =>
                    (await import('./pages/course-option/course-option')).CoreSitePluginsCourseOptionPage,
                canDeactivate: [CanLeaveGuard],
            },
        ],
    }),
    provideTemplateParts(
        'core-site-plugins-',
        async () => (await import('./directives/directives.module')).CoreSitePluginsDirectivesModule,
    ),
    onAppStart(followSitePlugins),
]);
