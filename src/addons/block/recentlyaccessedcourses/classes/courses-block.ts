import { Directive, type OnDestroy, type OnInit } from '@angular/core';
import type { ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreBlockBaseComponent } from '@core/features/block/classes/base-block-component';
import { CoreCoursesCourseListItemComponent } from '@core/features/courses/components/course-list-item/course-list-item';
import { CoreCourses, CoreCoursesProvider } from '@core/features/courses/services/courses';
import type { ListedCourseRecord, MyCoursesUpdatedData } from '@core/features/courses/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { getUniqueId } from '@core/utils/values';
import { invalidateListedCourses } from './invalidate-courses';

/** What `courses-block.html` shows the courses with. */
export const COURSES_BLOCK_IMPORTS = [BASIC_PARTS, CoreCoursesCourseListItemComponent, CoreLoadedComponent];

/** Base of the blocks that show some of the user's courses in a row. */
@Directive()
export abstract class AddonBlockCoursesBaseComponent extends CoreBlockBaseComponent implements OnInit, OnDestroy {
    courses: ListedCourseRecord[] = [];
    scrollElementId = '';
    downloadCourseEnabled = false;

    /** Language key. */
    protected abstract readonly noCoursesText: string;

    /** Style sheets and the ids of the page know the block by it. */
    protected abstract readonly blockClass: string;

    protected readonly site = CoreSites.getRequiredCurrentSite();
    private coursesObserver?: ListenerHandle;

    override async ngOnInit(): Promise<void> {
        this.scrollElementId = `${this.blockClass}-scroll-${getUniqueId(`${this.blockClass}-scroll`)}`;
        this.downloadCourseEnabled = !CoreCourses.isDownloadCourseDisabledInSite();
        this.coursesObserver = CoreEvents.on(
            CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
            data => void ignoreErrors(this.refreshCourseList(data)),
            this.site.getId(),
        );
        await super.ngOnInit();
    }

    ngOnDestroy(): void {
        this.coursesObserver?.off();
    }

    override async invalidateContent(): Promise<void> {
        await this.invalidateCourses(this.courses.map(({ id }) => id));
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const hasCategories = String(this.block.configsRecord?.['displaycategories']?.value) === '1';
        const courses = await this.getCourses(hasCategories);

        return () => (this.courses = courses);
    }

    /** Reads the courses with all that their cards show. */
    protected abstract getCourses(hasCategories: boolean): Promise<ListedCourseRecord[]>;

    /** Follows what the user has done with a course, without asking the site for the list where that can be helped. */
    protected abstract refreshCourseList(data: MyCoursesUpdatedData): Promise<void>;

    protected abstract invalidateCourseList(): Promise<void>;

    protected async invalidateCourses(courseIds: number[]): Promise<void> {
        await invalidateListedCourses(courseIds, this.invalidateCourseList());
    }

    /** Adds the courses' own records and what the user may do in them. */
    protected async addDetails(courses: ListedCourseRecord[], hasCategories: boolean): Promise<ListedCourseRecord[]> {
        if (!courses.length) {
            return [];
        }

        const ids = courses.map(({ id }) => id);
        // The site's list says enough to show them without.
        const [details, { navOptions, admOptions }] = await Promise.all([
            ignoreErrors(CoreCourses.getCoursesByField('ids', ids.join(',')), []),
            CoreCourses.getCoursesAdminAndNavOptions(ids),
        ]);
        const detailsById = new Map(details.map(course => [course.id, course]));

        return courses.map(course => {
            const detailed = { ...course, ...detailsById.get(course.id) };

            return {
                ...detailed,
                navOptions: navOptions[course.id],
                admOptions: admOptions[course.id],
                categoryname: hasCategories ? detailed.categoryname : '',
            } as ListedCourseRecord;
        });
    }

    protected moveToFront(course: ListedCourseRecord): void {
        this.courses = [course, ...this.courses.filter(other => other !== course)];
    }
}
