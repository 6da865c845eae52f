import { Component, Input, type OnInit } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import type { CoursePrefetchInfo } from '@core/features/course/services/course-helper/course-downloads';
import { CoreSites } from '@core/services/sites';
import { PopoverController } from '@core/singletons/ionic';
import { CoreCourses } from '../../services/courses';
import type { ListedCourseRecord } from '../../services/types';
import type { CourseMenuAction } from '../course-card';

/** What can be done with a course in a list. Whoever opens the menu does it. */
@Component({
    selector: 'core-courses-course-options-menu',
    imports: [BASIC_PARTS, LIST_PARTS],
    templateUrl: './course-options-menu.html',
})
export class CoreCoursesCourseOptionsMenuComponent implements OnInit {
    @Input({ required: true }) course!: ListedCourseRecord;

    /** The opener's own record: it changes while the menu is open. */
    @Input({ required: true }) prefetch!: CoursePrefetchInfo;

    @Input() hasDownloadsOnly = false;

    /** Something of the course is on the device, if not all of it. */
    @Input() hasFiles = false;

    downloadCourseEnabled = false;

    /** Single activities can be downloaded even where whole courses can't. */
    protected readonly canChoose = !CoreSites.getCurrentSite()?.isOfflineDisabled();

    protected get canDelete(): boolean {
        const { loading, status } = this.prefetch;

        return !loading && (this.hasFiles || status === CoreConstants.DOWNLOADED || status === CoreConstants.OUTDATED);
    }

    ngOnInit(): void {
        this.downloadCourseEnabled = !CoreCourses.isDownloadCourseDisabledInSite();
    }

    async action(name: CourseMenuAction): Promise<void> {
        await PopoverController.dismiss(name);
    }
}
