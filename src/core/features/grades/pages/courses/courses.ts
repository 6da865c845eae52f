/*
 * Lists the reader's courses with a total for each; one manager holds the list, and the loader
 * works on that same manager.
 */
import { Component } from '@angular/core';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreLoader } from '@core/classes/loader/loader';
import { ITEM_LIST_PARTS } from '@core/components/item-list/item-list';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreGradesCoursesManager } from '../../classes/courses-manager';
import { CoreGradesCoursesSource } from '../../classes/courses-source';
import { CoreGrades } from '../../services/grades';

/** The user's courses with their totals. */
@Component({
    selector: 'page-core-grades-courses',
    imports: [CoreFormatTextDirective, ITEM_LIST_PARTS, LIST_PARTS, PAGE_PARTS],
    templateUrl: './courses.html',
    styleUrl: './courses.scss',
})
export class CoreGradesCoursesPage {
    /**
     * Has to be declared before the loader, whose options read it while the page is being built.
     * The course page asks for its source with the same class and an empty list of parameters, so
     * swiping there goes through this list.
     */
    readonly courses = new CoreGradesCoursesManager(
        CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(CoreGradesCoursesSource, []),
        CoreGradesCoursesPage,
    );

    protected readonly loader = new CoreLoader({
        list: this.courses,
        forget: () => CoreGrades.invalidateCoursesGradesData(),
        errorText: 'core.courses.errorloadcourses',
    });
}
