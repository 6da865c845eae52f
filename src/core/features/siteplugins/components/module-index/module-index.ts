/*
 * Shows an activity by handing the method, arguments and data of its plug-in to the plug-in
 * content component. `ngOnInit` looks up the handler once and derives from it what the template
 * binds. Without a handler or a method nothing is drawn and `content` stays undefined, so
 * refreshing and calling functions then do nothing. Each successful load comes back through
 * `contentLoaded`, which looks for a footer and records the view.
 */
import { Component, Input, type OnInit, ViewChild } from '@angular/core';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { isFalseOrZero, isTrueOrOne } from '@core/utils/values';
import { CoreSitePlugins } from '../../services/siteplugins';
import type { PluginHandlerDeclaration, RegisteredPluginHandler } from '../../services/types';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** The screen of an activity whose type a plug-in brings. */
@Component({
    selector: 'core-site-plugins-module-index',
    imports: [CoreSitePluginsPluginContentComponent],
    template: `
        @if (handler?.handlerSchema?.method; as method) {
            <core-site-plugins-plugin-content
                [component]="handler!.plugin.component"
                [method]="method"
                [args]="args"
                [initResult]="handler!.initResult"
                [data]="data"
                [preSets]="preSets"
                [pageTitle]="module.name"
                (onContentLoaded)="contentLoaded($event)"
            />
        }
    `,
})
export class CoreSitePluginsModuleIndexComponent implements OnInit {
    @Input({ required: true }) module!: CourseModuleRecord;
    @Input({ required: true }) courseId!: number;

    @ViewChild(CoreSitePluginsPluginContentComponent) content?: CoreSitePluginsPluginContentComponent;

    ptrEnabled = true;
    /** Whether the bar at the bottom of the page is whole also at the end of the content. */
    footerAppearsOnBottom = true;
    /** Whether the template has a bar of its own there. */
    hasOwnFooter = false;

    protected handler?: RegisteredPluginHandler;
    protected args: Record<string, unknown> = {};
    protected data: Record<string, unknown> = {};
    protected preSets = {};

    /** As it was when the screen opened: the template may take it out of the record. */
    private description?: string;

    ngOnInit(): void {
        const { module, courseId } = this;
        const name = CoreCourseModuleDelegate.getHandlerName(module.modname);

        this.handler = CoreSitePlugins.getSitePluginHandler(name);
        // On unless the plug-in says false or zero, so a handler that leaves the option out keeps
        // pull-to-refresh.
        this.ptrEnabled = !isFalseOrZero(this.handler?.handlerSchema.ptrenabled);
        this.footerAppearsOnBottom = !isFalseOrZero(this.handler?.handlerSchema.isresource);
        this.description = module.description;
        this.args = { courseid: courseId, cmid: module.id };
        // The content component writes the plug-in's answer and its own functions into this same
        // record, so it has more than these two members after loading.
        this.data = { module, courseId };
        this.preSets = { componentId: module.id };
    }

    async doRefresh(refresher?: HTMLIonRefresherElement | null): Promise<void> {
        try {
            // `false` leaves the old content in view while the site is asked, as the refresher
            // already shows that something is going on.
            await this.content?.refreshContent(false);
        } finally {
            // Also after a failure, or the refresher would keep spinning.
            await refresher?.complete();
        }
    }

    async refreshContent(): Promise<void> {
        await this.doRefresh();
    }

    async openModuleSummary(): Promise<void> {
        // Imported on demand, so the summary's code is loaded only when somebody opens it.
        const { CoreCourseModuleSummaryComponent } =
            await import('@core/features/course/components/module-summary/module-summary');
        const result = await CoreDomUtils.openSideModal<{ action?: string }>({
            component: CoreCourseModuleSummaryComponent,
            componentProps: {
                moduleId: this.module.id,
                module: this.module,
                description: this.description,
                component: this.handler?.plugin.component,
                courseId: this.courseId,
                displayOptions: getDisplayOptions(this.handler?.handlerSchema),
            },
        });

        // While `dataLoaded` is false a load is still under way, and no second one is started. No
        // refresher is visible here, hence the spinner.
        if (result?.action === 'refresh' && this.content?.dataLoaded) {
            await this.content.refreshContent(true);
        }
    }

    callComponentFunction(name: string, params?: unknown[], callWhenCreated?: boolean): unknown {
        return this.content?.callComponentFunction(name, params, callWhenCreated);
    }

    protected contentLoaded({ success }: { success: boolean }): void {
        if (success) {
            // Looked up after each successful load, since a refresh can bring another template.
            this.hasOwnFooter = !!this.content?.content?.includes('collapsible-footer');
            const { id, section } = this.module;

            // Not awaited, and errors are dropped: the content is already on the screen, and a
            // view that can't be stored must not disturb it.
            void ignoreErrors(CoreCourse.storeModuleViewed(this.courseId, id, { sectionId: section }));
        }
    }
}

/** What the summary of the activity offers. */
function getDisplayOptions(schema?: PluginHandlerDeclaration): Record<string, boolean> {
    // Most options are on until switched off, but grades need an explicit true or one. `{
    // displaysize: 0 }` gives `displaySize` false, `displayRefresh` true and `displayGrades`
    // false.
    return {
        displayOpenInBrowser: !isFalseOrZero(schema?.displayopeninbrowser),
        displayDescription: !isFalseOrZero(schema?.displaydescription),
        displayRefresh: !isFalseOrZero(schema?.displayrefresh),
        displayPrefetch: !isFalseOrZero(schema?.displayprefetch),
        displaySize: !isFalseOrZero(schema?.displaysize),
        displayGrades: isTrueOrOne(schema?.displaygrades),
        displayBlog: false,
    };
}
