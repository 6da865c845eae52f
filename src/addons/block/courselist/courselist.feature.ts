/*
 * Registers the course list block as a title that opens the user's own courses, asking the
 * navigation not to prefer the current tab.
 */
import { provideTitleBlock } from '@core/features/block/block-type';

export const AddonBlockCourseListModule = provideTitleBlock({
    name: 'AddonBlockCourseList',
    blockName: 'course_list',
    title: 'core.courses.mycourses',
    class: 'addon-block-course-list',
    getLink: () => ({
        link: 'courses/list',
        linkParams: { mode: 'my' },
        navOptions: { preferCurrentTab: false },
    }),
});
