import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';

/** Opens a course that the user may have got into, or lost, a moment ago: its summary for those who are not in it. */
export async function openCourseAfterChange(courseId: number, siteId?: string): Promise<void> {
    const modal = await CoreDomUtils.showModalLoading();

    try {
        const [{ CoreCourseHelper }, { CoreCourses }] = await Promise.all([
            import('@core/features/course/services/course-helper'),
            import('../courses'),
        ]);
        await ignoreErrors(CoreCourses.invalidateUserCourses(siteId));
        const { enrolled, course } = await CoreCourseHelper.getCourse(courseId, siteId);

        await CoreNavigator.navigateToSitePath(`course/${courseId}${enrolled ? '' : '/summary'}`, {
            params: { course },
            siteId,
        });
    } catch (error) {
        void CoreDomUtils.showErrorModalDefault(error, 'Error getting course.');
    } finally {
        void modal.dismiss();
    }
}
