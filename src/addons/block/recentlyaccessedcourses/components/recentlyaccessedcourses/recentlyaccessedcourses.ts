/*
 * Shows the courses opened last and keeps their row in step with what the user does. The base
 * class calls getCourses to fill the row and passes course events to refreshCourseList, which
 * changes the shown courses in place where it can and reloads otherwise. Both paths rely on
 * invalidateCourseList, so that a later read does not bring back the old order.
 */
import { Component } from '@angular/core';
import { CoreCourses, CoreCoursesProvider } from '@core/features/courses/services/courses';
import { CoreCoursesHelper } from '@core/features/courses/services/courses-helper';
import type { ListedCourseRecord, MyCoursesUpdatedData } from '@core/features/courses/services/types';
import { CoreSites } from '@core/services/sites';
import { AddonBlockCoursesBaseComponent, COURSES_BLOCK_IMPORTS } from '../../classes/courses-block';

/** The courses that the user opened last, the newest first. */
@Component({
    selector: 'addon-block-recentlyaccessedcourses',
    imports: COURSES_BLOCK_IMPORTS,
    templateUrl: '../../classes/courses-block.html',
    styleUrl: '../../../../../core/features/block/classes/row-block.scss',
})
export class AddonBlockRecentlyAccessedCoursesComponent extends AddonBlockCoursesBaseComponent {
    protected override readonly blockClass = 'addon-block-recentlyaccessedcourses';
    protected override readonly noCoursesText = 'addon.block_recentlyaccessedcourses.nocourses';

    constructor() {
        super('AddonBlockRecentlyAccessedCoursesComponent');
    }

    protected override async getCourses(hasCategories: boolean): Promise<ListedCourseRecord[]> {
        let courses: ListedCourseRecord[];

        // Only the read of the recent list is inside the try: an error from addDetails goes to the
        // caller and does not start the fallback.
        try {
            courses = (await CoreCourses.getRecentCourses()) as ListedCourseRecord[];
        } catch {
            // Sites that don't know it tell when each course was opened.
            return (await CoreCoursesHelper.getUserCoursesWithOptions(
                'lastaccess',
                CoreCoursesProvider.RECENT_PER_PAGE,
                undefined,
                hasCategories,
            )) as ListedCourseRecord[];
        }

        return this.addDetails(courses, hasCategories);
    }

    /**
     * Enrolling reloads the block, since the new course is not in the row yet. Events that match
     * no branch leave the row as it is.
     */
    protected override async refreshCourseList(data: MyCoursesUpdatedData): Promise<void> {
        const { action, courseId, state, value } = data;
        const course = this.courses.find(({ id }) => id === courseId);

        if (action === CoreCoursesProvider.ACTION_ENROL) {
            await this.refreshContent();
        } else if (action === CoreCoursesProvider.ACTION_VIEW && courseId !== CoreSites.getCurrentSiteHomeId()) {
            // A course outside the row has no record here to move, so the list must be read anew.
            if (!course) {
                await this.refreshContent();

                return;
            }
            // With courses 4, 7 and 9 shown, opening 9 gives 9, 4, 7 without a reload.
            this.moveToFront(course);
            await this.invalidateCourseList();
        } else if (
            course &&
            action === CoreCoursesProvider.ACTION_STATE_CHANGED &&
            state === CoreCoursesProvider.STATE_FAVOURITE
        ) {
            course.isfavourite = !!value;
            await this.invalidateCourseList();
        }
    }

    /**
     * Must match what getCourses reads: the recent list from 3.8 on, the user's courses before
     * that.
     */
    protected override async invalidateCourseList(): Promise<void> {
        await (this.site.isVersionGreaterEqualThan('3.8')
            ? CoreCourses.invalidateRecentCourses()
            : CoreCourses.invalidateUserCourses());
    }
}
