import { Component, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreCollapsibleHeaderDirective } from '@core/directives/collapsible-header';
import { CoreContentDirective } from '@core/directives/content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { getModuleOfRoute, leaveUnreadablePage } from '../../classes/route-records';
import { CoreCourseModuleInfoComponent } from '../../components/module-info/module-info';
import { CoreCourseModuleNavigationComponent } from '../../components/module-navigation/module-navigation';
import { CoreCourseUnsupportedModuleComponent } from '../../components/unsupported-module/unsupported-module';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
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
        CoreLoadingComponent,
        PAGE_PARTS,
    ],
    templateUrl: './module-preview.html',
})
export class CoreCourseModulePreviewPage implements OnInit {
    protected module?: CourseModuleRecord;
    protected section?: CourseSectionRecord;
    protected courseId!: number;
    protected loaded = false;

    /** The user may see it, but the app can't show it. */
    protected isUnsupported = false;
    private readonly route = inject(ActivatedRoute);

    async ngOnInit(): Promise<void> {
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.section = CoreNavigator.getRouteParam<CourseSectionRecord>('section');
            this.module = await getModuleOfRoute(this.courseId);
        } catch (error) {
            leaveUnreadablePage(this.route, error);

            return;
        }

        this.update(this.module);
        this.loaded = true;
    }

    /** It may have opened since. */
    async refresh(refresher?: HTMLIonRefresherElement | null): Promise<void> {
        const { module, courseId } = this;
        if (module) {
            await ignoreErrors(CoreCourse.invalidateModule(module.id));

            try {
                this.module = await CoreCourse.getModule(module.id, courseId, this.section?.id);
                this.update(this.module);
                if (CoreCourseHelper.canUserViewModule(this.module, this.section) && !this.isUnsupported) {
                    await CoreCourseModuleDelegate.openActivityPage(module.modname, this.module, courseId, {
                        replace: true,
                    });
                }
            } catch (error) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
            }
        }

        await refresher?.complete();
    }

    private update(module: CourseModuleRecord): void {
        this.isUnsupported =
            !CoreCourseModuleDelegate.hasHandler(module.modname, true) &&
            CoreCourseHelper.canUserViewModule(module, this.section);
    }
}
