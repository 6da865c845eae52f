/*
 * Waits for the site's plug-ins, looks up the handler that the route names, and gives its method
 * and initResult to the content component together with the course's id. The handler also decides
 * whether pulling down refreshes the tab. When no handler is found, an error with a retry stands
 * in place of the content, and the retry goes through the same steps again.
 */
import { Component, type OnInit, ViewChild } from '@angular/core';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { isFalseOrZero } from '@core/utils/values';
import { CoreSitePluginsPage } from '../../classes/plugin-page';
import { CoreSitePluginsPluginContentComponent } from '../../components/plugin-content/plugin-content';
import { untilSitePluginsLoaded } from '../../loading';
import { CoreSitePlugins } from '../../services/siteplugins';
import type { RegisteredPluginHandler } from '../../services/types';

/** What a plug-in shows in a tab of a course. */
@Component({
    selector: 'core-site-plugins-course-option',
    imports: [CoreLoadErrorComponent, CoreSitePluginsPluginContentComponent, PAGE_PARTS],
    template: `
        <ion-content>
            <ion-refresher
                slot="fixed"
                [disabled]="!ptrEnabled || !content?.dataLoaded"
                (ionRefresh)="refreshData($event.target)"
            >
                <ion-refresher-content [attr.aria-label]="'core.refresh' | translate" />
            </ion-refresher>
            @if (handler?.handlerSchema?.method; as method) {
                <core-site-plugins-plugin-content
                    [component]="handler!.plugin.component"
                    [method]="method"
                    [args]="args"
                    [initResult]="handler!.initResult"
                />
            } @else if (isMissing) {
                <core-load-error [retry]="load" />
            }
        </ion-content>
    `,
})
export class CoreSitePluginsCourseOptionPage extends CoreSitePluginsPage implements OnInit {
    @ViewChild(CoreSitePluginsPluginContentComponent) content?: CoreSitePluginsPluginContentComponent;

    protected readonly courseId = CoreNavigator.getRouteNumberParam('courseId');
    protected readonly handlerUniqueName = CoreNavigator.getRouteParam('handlerUniqueName') ?? '';
    protected readonly args = { courseid: this.courseId };
    protected handler?: RegisteredPluginHandler;
    protected ptrEnabled = true;

    /** The site may have removed the plug-in, or be in trouble. */
    protected isMissing = false;

    async ngOnInit(): Promise<void> {
        await this.load();
    }

    /**
     * An arrow function in a field, because the template passes it on as a bare value for the
     * retry, and `this` must still be the page then.
     */
    protected readonly load = async (): Promise<void> => {
        // Must come before the lookup, which would find nothing for a plug-in still on its way. On
        // a retry it also asks a site that was in trouble again.
        await untilSitePluginsLoaded();
        this.handler = CoreSitePlugins.getSitePluginHandler(this.handlerUniqueName);
        // Decided only after the wait, so no error shows while plug-ins are still loading.
        this.isMissing = !this.handler;
        this.ptrEnabled = !isFalseOrZero(this.handler?.handlerSchema.ptrenabled);
    };
}
