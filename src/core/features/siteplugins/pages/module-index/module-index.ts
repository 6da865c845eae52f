/*
 * Reads an activity and makes sure that a plug-in's handler for its type is in the app before the
 * page shows it. The loader starts the read when the page begins. The read takes the course from
 * the route, then the module, waits for the plug-ins and checks the handler. It changes no field
 * itself but returns a function that does, and it throws when there is no handler, which leaves
 * the error to the loader.
 */
import { Component, inject, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreCollapsibleFooterDirective } from '@core/directives/collapsible-footer';
import { CoreCollapsibleHeaderDirective } from '@core/directives/collapsible-header';
import { CoreContentDirective } from '@core/directives/content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { getModuleOfRoute, readForPage } from '@core/features/course/classes/route-records';
import { CoreCourseModuleNavigationComponent } from '@core/features/course/components/module-navigation/module-navigation';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreNavigator } from '@core/services/navigator';
import { Translate } from '@core/singletons/translate';
import { CoreSitePluginsPage } from '../../classes/plugin-page';
import { CoreSitePluginsModuleIndexComponent } from '../../components/module-index/module-index';
import { untilSitePluginsLoaded } from '../../loading';
import { CoreSitePlugins } from '../../services/siteplugins';

/** The page of an activity whose type a plug-in brings. */
@Component({
    selector: 'page-core-site-plugins-module-index',
    imports: [
        CoreCollapsibleFooterDirective,
        CoreCollapsibleHeaderDirective,
        CoreContentDirective,
        CoreCourseModuleNavigationComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreSitePluginsModuleIndexComponent,
        PAGE_PARTS,
    ],
    templateUrl: './module-index.html',
})
export class CoreSitePluginsModuleIndexPage extends CoreSitePluginsPage implements OnInit {
    @ViewChild(CoreSitePluginsModuleIndexComponent) content?: CoreSitePluginsModuleIndexComponent;

    protected courseId = 0;
    protected module?: CourseModuleRecord;
    private readonly route = inject(ActivatedRoute);

    protected readonly loader: CoreLoader = new CoreLoader({
        // `this.loader` is named inside a function, so it is looked up when the read runs and not
        // while the field is still being set.
        read: () => readForPage(this.loader, this.route, () => this.readActivity()),
        errorText: 'core.course.errorgetmodule',
    });

    async ngOnInit(): Promise<void> {
        await this.loader.begin();
    }

    private async readActivity(): Promise<ShowContent> {
        const courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });
        const module = await getModuleOfRoute(courseId, { route: this.route });
        // The check below needs the handlers that this wait brings in. Without it, a page opened
        // by its address could fail for a plug-in that is still loading.
        await untilSitePluginsLoaded();
        if (!CoreSitePlugins.getSitePluginHandler(CoreCourseModuleDelegate.getHandlerName(module.modname))) {
            // The site has removed the plug-in, or is in trouble.
            throw new CoreError(Translate.instant('core.errorloadingcontent'));
        }

        // Course and module are set together, and only when this function is called. A read that
        // throws on the way leaves both as they were.
        return () => {
            this.courseId = courseId;
            this.module = module;
        };
    }
}
