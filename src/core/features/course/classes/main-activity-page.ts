import { Directive, type OnInit } from '@angular/core';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import type { CourseModuleRecord } from '../services/types';
import type { CoreCourseModuleMainResourceComponent } from './main-resource-component';
import { getModuleOfRoute } from './route-records';

/** Base of the pages that hold the screen of an activity. */
@Directive()
export class CoreCourseModuleMainActivityPage<
    Screen extends CoreCourseModuleMainResourceComponent = CoreCourseModuleMainResourceComponent,
> implements OnInit {
    activityComponent?: Screen;
    module!: CourseModuleRecord;
    courseId!: number;
    title = '';

    async ngOnInit(): Promise<void> {
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.module = await getModuleOfRoute(this.courseId);
            this.title = this.module.name;
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();
        }
    }

    updateData({ name }: { name?: string }): void {
        this.title = name || this.title;
    }

    ionViewWillEnter(): void {
        this.activityComponent?.ionViewWillEnter();
    }

    ionViewDidEnter(): void {
        this.activityComponent?.ionViewDidEnter();
    }

    ionViewWillLeave(): void {
        this.activityComponent?.ionViewWillLeave();
    }

    ionViewDidLeave(): void {
        this.activityComponent?.ionViewDidLeave();
    }
}
