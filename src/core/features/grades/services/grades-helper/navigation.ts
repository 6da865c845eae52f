/*
 * Opens the grades of a course and decides whether the gradebook is offered there. It looks for a
 * grade item of the given module first; an item found, or another user named, leads to the grades
 * page, and anything else to a tab of the course.
 */
import { CoreCourse, CoreCourseProvider } from '@core/features/course/services/course';
import type { CourseAccess } from '@core/features/course/services/course-options-delegate';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreObject } from '@core/singletons/object';
import { ignoreErrors } from '@core/utils/promises';
import { COURSE_OPTION_NAME, GRADES_PAGE_NAME, PARTICIPANTS_OPTION_NAME } from '../../constants';
import { CoreGrades } from '../grades';

export async function goToGrades(courseId: number, userId?: number, moduleId?: number, siteId?: string): Promise<void> {
    const modal = await CoreDomUtils.showModalLoading();

    try {
        const site = await CoreSites.getSite(siteId);
        const usedSiteId = site.getId();
        // The signed-in user's own id counts as no other user, so it can lead to the course tab as
        // well.
        const otherUserId = userId && userId !== site.getUserId() ? userId : undefined;
        const openTable = (params: { userId?: number; gradeId?: number }): Promise<boolean> =>
            CoreNavigator.navigateToSitePath(`/${GRADES_PAGE_NAME}/${courseId}`, {
                siteId: usedSiteId,
                params: CoreObject.withoutEmpty(params),
            });
        const gradeId = moduleId && (await findGradeId(courseId, moduleId, otherUserId, usedSiteId));

        if (gradeId || otherUserId) {
            // Awaited, so that the loading modal stays until the navigation has ended. A failure
            // is dropped.
            await ignoreErrors(openTable({ userId: otherUserId, gradeId: gradeId || undefined }));

            return;
        }

        try {
            // Without the await a rejection would pass by this catch, and the grades page would
            // not be opened instead.
            await openCourseTab(courseId, usedSiteId);
        } catch {
            await openTable({});
        }
    } finally {
        // Reached after the early return and after errors too, so the modal doesn't stay open.
        void modal.dismiss();
    }
}

export async function showGradebook(
    courseId: number,
    accessData?: CourseAccess,
    navOptions?: CourseOptionFlags,
): Promise<boolean> {
    if (accessData?.type === CoreCourseProvider.ACCESS_GUEST) {
        return false;
    }

    // A flag of false is kept as the answer; only a missing one has the course looked up.
    return navOptions?.['grades'] ?? CoreGrades.isPluginEnabledForCourse(courseId);
}

/** Resolves with nothing when the activity isn't graded, or nobody knows. */
async function findGradeId(
    courseId: number,
    moduleId: number,
    userId: number | undefined,
    siteId: string,
): Promise<number | undefined> {
    // A failed read counts as an empty list, so the caller goes on without a grade item.
    const items = await ignoreErrors(CoreGrades.getGradeItems(courseId, userId, undefined, siteId), []);

    // Both sides are made numbers, so that an id held as a string matches too.
    return items.find(({ cmid }) => Number(cmid) === Number(moduleId))?.id;
}

/**
 * canViewAllGrades asks the current site, so the check is skipped for any other, and
 * COURSE_OPTION_NAME is selected there. The same tab is used when the check fails.
 */
async function openCourseTab(courseId: number, siteId: string): Promise<void> {
    // Graders have the list of those whom they grade in its place.
    const isGrader =
        CoreSites.isCurrentSite(siteId) && (await CoreGrades.canViewAllGrades(courseId).catch(() => false));
    const selectedTab = isGrader ? PARTICIPANTS_OPTION_NAME : COURSE_OPTION_NAME;

    // With the course already in view, switching its tab is enough.
    if (CoreSites.isCurrentSite(siteId) && CoreCourse.currentViewIsCourse(courseId)) {
        CoreCourse.selectCourseTab(selectedTab);

        return;
    }

    const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');

    await CoreCourseHelper.getAndOpenCourse(courseId, { selectedTab }, siteId);
}
