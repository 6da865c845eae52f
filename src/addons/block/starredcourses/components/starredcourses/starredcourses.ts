/*
 * Shows the starred courses in the shared courses block and keeps them right as courses change.
 * The base class does the loading and calls in here for the list. When a star changes, a course
 * that is already shown is moved or removed on the spot; a course the block doesn't hold makes it
 * load again. Events about anything but stars and enrolments are ignored.
 */
import { Component } from '@angular/core';
import {
    AddonBlockCoursesBaseComponent,
    COURSES_BLOCK_IMPORTS,
} from '@addons/block/recentlyaccessedcourses/classes/courses-block';
import { CoreCoursesProvider } from '@core/features/courses/services/courses';
import type { ListedCourseRecord, MyCoursesUpdatedData } from '@core/features/courses/services/types';
import { AddonBlockStarredCourses } from '../../services/starredcourses';

/** The courses that the user has starred. */
@Component({
    selector: 'addon-block-starredcourses',
    imports: COURSES_BLOCK_IMPORTS,
    templateUrl: '../../../recentlyaccessedcourses/classes/courses-block.html',
    styleUrl: '../../../../../core/features/block/classes/row-block.scss',
})
export class AddonBlockStarredCoursesComponent extends AddonBlockCoursesBaseComponent {
    protected override readonly blockClass = 'addon-block-starredcourses';
    protected override readonly noCoursesText = 'addon.block_starredcourses.nocourses';

    constructor() {
        super('AddonBlockStarredCoursesComponent');
    }

    protected override async getCourses(hasCategories: boolean): Promise<ListedCourseRecord[]> {
        return this.addDetails(await AddonBlockStarredCourses.getStarredCourses(), hasCategories);
    }

    protected override async refreshCourseList(data: MyCoursesUpdatedData): Promise<void> {
        const { action, courseId, state, value } = data;

        // A new enrolment may change the list in ways that the event doesn't tell, so everything
        // is read again.
        if (action === CoreCoursesProvider.ACTION_ENROL) {
            await this.refreshContent();

            return;
        }
        if (action !== CoreCoursesProvider.ACTION_STATE_CHANGED || state !== CoreCoursesProvider.STATE_FAVOURITE) {
            return;
        }

        // A newly starred course usually isn't in the list yet.
        const course = this.courses.find(({ id }) => id === courseId);
        if (!course) {
            await this.refreshContent();

            return;
        }

        // With courses 1 and 2 shown, removing the star of 1 leaves 2. The filter makes a new
        // array and leaves the old one untouched.
        if (value === false) {
            this.courses = this.courses.filter(other => other !== course);
        } else {
            course.isfavourite = !!value;
            this.moveToFront(course);
        }
        // What is shown is already right, but the cached list is from before the change.
        await this.invalidateCourseList();
    }

    protected override async invalidateCourseList(): Promise<void> {
        await AddonBlockStarredCourses.invalidateStarredCourses();
    }
}
