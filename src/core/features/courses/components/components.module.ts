import { CoreCoursesCourseListItemComponent } from './course-list-item/course-list-item';
import { CoreCoursesCourseOptionsMenuComponent } from './course-options-menu/course-options-menu';
import { CoreCoursesCourseProgressComponent } from './course-progress/course-progress';

/** The components that show courses, for blocks and site plug-ins. */
export const CoreCoursesComponentsModule = [
    CoreCoursesCourseListItemComponent,
    CoreCoursesCourseOptionsMenuComponent,
    CoreCoursesCourseProgressComponent,
];
