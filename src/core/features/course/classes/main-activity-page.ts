import { Directive, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreNavigator } from '@core/services/navigator';
import type { CourseModuleRecord } from '../services/types';
import type { CoreCourseModuleMainResourceComponent } from './main-resource-component';
import { getModuleOfRoute, leaveUnreadablePage } from './route-records';

/** Base of the pages that hold the screen of an activity. */
@Directive()
export class CoreCourseModuleMainActivityPage<
    Screen extends CoreCourseModuleMainResourceComponent = CoreCourseModuleMainResourceComponent,
> implements OnInit {
    activityComponent?: Screen;
    module!: CourseModuleRecord;
    courseId!: number;
    title = '';
    protected readonly route = inject(ActivatedRoute);

    async ngOnInit(): Promise<void> {
        const { route } = this;

        try {
            // On tablets the address may be that of something inside.
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            this.module = await getModuleOfRoute(this.courseId, { route });
            this.title = this.module.name;
        } catch (error) {
            leaveUnreadablePage(this.route, error);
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
