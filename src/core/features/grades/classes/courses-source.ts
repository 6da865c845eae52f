/*
 * Supplies the list of courses with their grades and the path under which each one opens.
 */
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { CoreGrades } from '../services/grades';
import { CoreGradesHelper } from '../services/grades-helper';
import type { CourseGradeSummary } from '../services/types';

/** The user's courses with their totals. */
export class CoreGradesCoursesSource extends CoreRoutedItemsManagerSource<CourseGradeSummary> {
    /**
     * Fills the `:courseId` segment of the grades' routes.
     */
    override getItemPath({ courseid }: CourseGradeSummary): string {
        return String(courseid);
    }

    /**
     * The totals are read first and then turned into list items by the helper; if either step
     * fails, the load fails with it.
     */
    protected override async loadPageItems(): Promise<LoadedItemsPage<CourseGradeSummary>> {
        return { items: await CoreGradesHelper.getGradesCourseData(await CoreGrades.getCoursesGrades()) };
    }
}
