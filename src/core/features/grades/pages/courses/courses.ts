import { type AfterViewInit, Component, type OnDestroy, ViewChild } from '@angular/core';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreActionDirective } from '@core/directives/action';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { CoreGradesCoursesManager } from '../../classes/courses-manager';
import { CoreGradesCoursesSource } from '../../classes/courses-source';
import { CoreGrades } from '../../services/grades';

/** The user's courses with their totals. */
@Component({
    selector: 'page-core-grades-courses',
    imports: [
        CoreActionDirective,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreSplitViewComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './courses.html',
    styleUrl: './courses.scss',
})
export class CoreGradesCoursesPage implements AfterViewInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    readonly courses = new CoreGradesCoursesManager(
        CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(CoreGradesCoursesSource, []),
        CoreGradesCoursesPage,
    );
    protected loaded = false;

    async ngAfterViewInit(): Promise<void> {
        try {
            await this.courses.load();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'Error loading courses');
        }

        this.loaded = true;
        await this.courses.start(this.splitView);
    }

    ngOnDestroy(): void {
        this.courses.destroy();
    }

    async refreshCourses(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(CoreGrades.invalidateCoursesGradesData());
        await ignoreErrors(this.courses.reload());
        void refresher?.complete();
    }
}
