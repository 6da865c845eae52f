/*
 * Shows a module's information in place of its activity, and moves on to the activity once a later
 * read finds that it can be opened. Each read goes through readModule, which returns a function
 * that sets the fields, works out isUnsupported and then decides about moving on. The summary
 * panel works on the same module and triggers another read when it reports an action.
 */
import { Component, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreCollapsibleHeaderDirective } from '@core/directives/collapsible-header';
import { CoreContentDirective } from '@core/directives/content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getModuleOfRoute, readForPage } from '../../classes/route-records';
import { CoreCourseModuleInfoComponent } from '../../components/module-info/module-info';
import { CoreCourseModuleNavigationComponent } from '../../components/module-navigation/module-navigation';
import { CoreCourseUnsupportedModuleComponent } from '../../components/unsupported-module/unsupported-module';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '../../services/module-prefetch-delegate';
import type { CourseModuleRecord, CourseSectionRecord } from '../../services/types';

/** Stands in for an activity that doesn't open here: not yet, for this user, or not in the app. */
@Component({
    selector: 'page-core-course-module-preview',
    imports: [
        CoreCollapsibleHeaderDirective,
        CoreContentDirective,
        CoreCourseModuleInfoComponent,
        CoreCourseModuleNavigationComponent,
        CoreCourseUnsupportedModuleComponent,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadedComponent,
        PAGE_PARTS,
    ],
    templateUrl: './module-preview.html',
})
export class CoreCourseModulePreviewPage implements OnInit {
    /**
     * Unset until the first read has been applied; readModule tells a first read from a later one
     * by this.
     */
    protected module?: CourseModuleRecord;
    protected section?: CourseSectionRecord;
    protected courseId!: number;
    /**
     * The type is written out because the initializer refers to the loader itself, from which it
     * could not be inferred.
     */
    protected readonly loader: CoreLoader = new CoreLoader({
        read: () => readForPage(this.loader, this.route, () => this.readModule()),
        // Before the first read there is no module, and so nothing to invalidate.
        forget: async () => this.module && CoreCourse.invalidateModule(this.module.id),
        errorText: 'core.course.errorgetmodule',
    });

    /** The user may see it, but the app can't show it. */
    protected isUnsupported = false;
    private readonly route = inject(ActivatedRoute);

    ngOnInit(): void {
        this.loader.followTime();
    }

    protected async openSummary(): Promise<void> {
        // Held in constants, so that the panel gets a module and course that belong together even
        // if a read replaces the fields during the import.
        const { courseId, module } = this;
        if (!module) {
            return;
        }

        const { CoreCourseModuleSummaryComponent } = await import('../../components/module-summary/module-summary');
        const result = await CoreDomUtils.openSideModal<{ action?: string }>({
            component: CoreCourseModuleSummaryComponent,
            componentProps: {
                moduleId: module.id,
                module,
                component: CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(module.modname)?.component,
                courseId,
                displayOptions: { displayDescription: false },
            },
        });

        // Closing the panel without an action leaves the page as it is.
        if (result?.action) {
            await this.loader.refresh();
        }
    }

    private async readModule(): Promise<ShowContent> {
        // Has to be noted before the returned function sets the module, or every read would look
        // like a later one.
        const isFirst = !this.module;
        const courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
        // Taken from the route once and then kept, so later reads don't renew the section.
        const section = this.section ?? CoreNavigator.getRouteObjectParam<CourseSectionRecord>('section');
        // The first read takes the module the route stands for; later ones ask for it again by id,
        // to notice a change in its visibility.
        const module = this.module
            ? await CoreCourse.getModule(this.module.id, courseId, section?.id)
            : await getModuleOfRoute(courseId);

        // The order matters: update looks at this.section, and the condition below needs the
        // isUnsupported that update has just set. A first read never moves on, so a module that
        // can be viewed from the start still gets its preview. Later, one that has become visible
        // and has a handler is opened, provided the user is staying on this page.
        return () => {
            this.courseId = courseId;
            this.section = section;
            this.module = module;
            this.update(module);
            // It may have opened since.
            if (
                !isFirst &&
                CoreCourseHelper.canUserViewModule(module, section) &&
                !this.isUnsupported &&
                CoreNavigator.isStaying(this.route)
            ) {
                void CoreCourseModuleDelegate.openActivityPage(module.modname, module, courseId, { replace: true });
            }
        };
    }

    private update(module: CourseModuleRecord): void {
        // Both parts are needed. Without a handler, a module the user may view is unsupported, but
        // a hidden one is not: there the reason is the missing access, and the page can tell the
        // two apart.
        this.isUnsupported =
            !CoreCourseModuleDelegate.hasHandler(module.modname, true) &&
            CoreCourseHelper.canUserViewModule(module, this.section);
    }
}
