/*
 * Reads the course id and module that an activity page needs from its route, and passes the page's
 * life on to the screen it holds. Starting the loader on init leads to `readActivity`, which sets
 * no field itself but returns a function that sets them together. The view hooks and `canLeave`
 * forward to `activityComponent` as long as there is one.
 */
import { Directive, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreNavigator } from '@core/services/navigator';
import type { CanLeave } from '@core/guards/can-leave';
import type { CourseModuleRecord } from '../services/types';
import type { CoreCourseModuleMainResourceComponent } from './main-resource-component';
import { getModuleOfRoute, readForPage } from './route-records';

/** Base of the pages that hold the screen of an activity. */
@Directive()
export class CoreCourseModuleMainActivityPage<
    Screen extends CoreCourseModuleMainResourceComponent = CoreCourseModuleMainResourceComponent,
>
    implements CanLeave, OnInit
{
    activityComponent?: Screen;
    module!: CourseModuleRecord;
    courseId!: number;
    title = '';
    protected readonly route = inject(ActivatedRoute);

    /** Reads the records that a link doesn't bring along. */
    protected readonly loader: CoreLoader = new CoreLoader({
        // `this.loader` is looked up when the arrow is called; outside of it, the field would
        // still be unset here.
        read: () => readForPage(this.loader, this.route, () => this.readActivity()),
        errorText: 'core.course.errorgetmodule',
    });

    async ngOnInit(): Promise<void> {
        await this.loader.begin();
    }

    /**
     * An empty or absent name keeps the title: after 'Forum', `{ name: '' }` leaves 'Forum'.
     */
    updateData({ name }: { name?: string }): void {
        this.title = name || this.title;
    }

    protected async readActivity(): Promise<ShowContent> {
        const { route } = this;
        // On tablets the address may be that of something inside.
        const courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
        const module = await getModuleOfRoute(courseId, { route });

        return () => {
            this.courseId = courseId;
            this.module = module;
            this.title = module.name;
        };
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

    /**
     * Without a screen the page may be left. `??` doesn't touch a screen's own `false`, which
     * comes inside a promise.
     */
    async canLeave(): Promise<boolean> {
        return this.activityComponent?.canLeave() ?? true;
    }
}
