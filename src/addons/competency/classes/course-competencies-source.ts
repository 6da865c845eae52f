/*
 * Loads the competencies of one course for a list whose items have pages of their own. The two ids
 * given at construction decide what is fetched, what is invalidated and which query parameters an
 * item's page gets. Loading also fills the public fields with the whole reply and the user, for
 * pages that need more than the items.
 */
import type { Params } from '@angular/router';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import type { UserSummary } from '@core/features/user/services/types';
import { AddonCompetency } from '../services/competency';
import { AddonCompetencyHelper } from '../services/competency-helper';
import type { CourseCompetenciesReply, CourseCompetencyItem } from '../services/types';

/** The competencies of a course, with somebody's ratings. */
export class AddonCompetencyCourseCompetenciesSource extends CoreRoutedItemsManagerSource<CourseCompetencyItem> {
    /** With all that the site tells of them, once loaded. */
    courseCompetencies?: CourseCompetenciesReply;

    /** Whose ratings they are, unless they are the reader's own. */
    user?: UserSummary;

    constructor(
        readonly COURSE_ID: number,
        readonly USER_ID?: number,
    ) {
        super();
    }

    override getItemPath({ competency }: CourseCompetencyItem): string {
        return String(competency.id);
    }

    /**
     * Keeps the user when an item is opened. Without an id, or with 0, no parameter is added.
     */
    override getItemQueryParams(): Params {
        return this.USER_ID ? { userId: this.USER_ID } : {};
    }

    async invalidateCache(): Promise<void> {
        await AddonCompetency.invalidateCourseCompetencies(this.COURSE_ID, this.USER_ID);
    }

    protected override async loadPageItems(): Promise<LoadedItemsPage<CourseCompetencyItem>> {
        // Neither request needs the other's result, so they run together. If one rejects, the
        // fields below keep their earlier values.
        const [courseCompetencies, user] = await Promise.all([
            AddonCompetency.getCourseCompetencies(this.COURSE_ID, this.USER_ID),
            AddonCompetencyHelper.getOtherUser(this.USER_ID, this.COURSE_ID),
        ]);

        this.courseCompetencies = courseCompetencies;
        this.user = user;

        // The whole list is handed over as one page.
        return { items: courseCompetencies.competencies };
    }
}
