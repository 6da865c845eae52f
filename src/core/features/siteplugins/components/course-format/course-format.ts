/*
 * Lets a plug-in lay out a course. When inputs change, `ngOnChanges` copies them into `data` and,
 * until a handler is found, looks one up by the course's format. The handler supplies the
 * component, method and start result that the template needs, so nothing renders before that.
 * Refreshes and page events are passed on to the rendered content.
 */
import { Component, Input, type OnChanges, ViewChild } from '@angular/core';
import { CoreCourseFormatDelegate } from '@core/features/course/services/format-delegate';
import type { CourseAnyRecord, CourseSectionRecord } from '@core/features/course/services/types';
import { CoreSitePlugins } from '../../services/siteplugins';
import type { ContentArguments, PluginContentResult } from '../../services/types';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** A course that a plug-in lays out. Its template has the members of `data`. */
@Component({
    selector: 'core-site-plugins-course-format',
    imports: [CoreSitePluginsPluginContentComponent],
    template: `
        @if (component && method) {
            <core-site-plugins-plugin-content
                [component]="component"
                [method]="method"
                [args]="args"
                [initResult]="initResult"
                [data]="data"
            />
        }
    `,
})
export class CoreSitePluginsCourseFormatComponent implements OnChanges {
    @Input() course?: CourseAnyRecord;
    @Input() sections?: CourseSectionRecord[];
    @Input() section?: CourseSectionRecord;
    @Input() requestedSectionId?: number;
    @Input() requestedSectionNumber?: number;
    @Input() moduleId?: number;
    @Input() isGuest?: boolean;
    /** What shows courses, with its functions. */
    @Input() coreCourseFormatComponent?: object;

    @ViewChild(CoreSitePluginsPluginContentComponent) protected content?: CoreSitePluginsPluginContentComponent;

    component?: string;
    method?: string;
    args?: ContentArguments;
    initResult?: PluginContentResult | null;
    /**
     * Stays one object for the life of the component: the binding keeps its reference, and new
     * values arrive by changing its members.
     */
    readonly data: Record<string, unknown> = {};

    ngOnChanges(): void {
        const { course, sections, section, moduleId, isGuest, coreCourseFormatComponent } = this;
        const { requestedSectionId, requestedSectionNumber } = this;
        // Undefined inputs are copied too, so one that is cleared also clears its older value in
        // `data`.
        Object.assign(this.data, { course, sections, section, requestedSectionId, requestedSectionNumber });
        Object.assign(this.data, { moduleId, isGuest, coreCourseFormatComponent });

        // Once a component is set the lookup isn't repeated, and later changes only update `data`.
        // If no handler is found, `component` stays undefined and the next change tries again.
        if (course && !this.component) {
            const name = CoreCourseFormatDelegate.getHandlerName(course.format ?? '');
            const handler = CoreSitePlugins.getSitePluginHandler(name);

            this.component = handler?.plugin.component;
            this.method = handler?.handlerSchema.method;
            this.initResult = handler?.initResult;
            this.args = { courseid: course.id };
        }
    }

    async doRefresh(): Promise<void> {
        // Waits for the content, so a failed refresh reaches the caller.
        await this.content?.refreshContent(false);
    }

    ionViewDidEnter(): void {
        // Without rendered content the event is dropped, not kept for later.
        this.content?.callComponentFunction('ionViewDidEnter');
    }

    ionViewDidLeave(): void {
        this.content?.callComponentFunction('ionViewDidLeave');
    }
}
