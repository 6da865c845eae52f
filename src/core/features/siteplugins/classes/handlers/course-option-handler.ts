/*
 * Adds a plug-in's page to courses, as a tab or as a menu entry. The declaration decides which,
 * and isEnabledForCourse decides for each course. Tabs are described without a course, while menu
 * entries and downloads pass the course's id to the plug-in as courseid.
 */
import { CoreCourseProvider } from '@core/features/course/services/course';
import type {
    CourseAccess,
    CourseMenuDisplayData,
    CourseTabDisplayData,
    CourseTabHandler,
} from '@core/features/course/services/course-options-delegate';
import type { CourseAnyRecord } from '@core/features/course/services/types';
import { isTrueOrOne } from '@core/utils/values';
import { CoreSitePlugins } from '../../services/siteplugins';
import { CoreSitePluginsRestrictedHandler } from './restricted-handler';

/** A tab of courses, or an entry of their menu. */
export class CoreSitePluginsCourseOptionHandler extends CoreSitePluginsRestrictedHandler implements CourseTabHandler {
    /**
     * Read once, when the handler is made; later changes to the declaration have no effect on it.
     */
    readonly isMenuHandler = isTrueOrOne(this.handlerSchema.ismenuhandler);

    async isEnabledForCourse(courseId: number, { type }: CourseAccess): Promise<boolean> {
        // Guests are refused first, so for them the restriction isn't even waited for.
        return (
            type !== CoreCourseProvider.ACCESS_GUEST &&
            CoreSitePlugins.isHandlerEnabledForCourse(courseId, true, await this.getRestriction())
        );
    }

    getDisplayData(): CourseTabDisplayData {
        return {
            title: this.title,
            class: this.handlerSchema.displaydata?.class,
            icon: this.handlerSchema.displaydata?.icon,
            page: `siteplugins/${this.name}`,
        };
    }

    getMenuDisplayData({ id }: CourseAnyRecord): CourseMenuDisplayData {
        const { class: className, icon } = this.handlerSchema.displaydata ?? {};
        // The same argument as in prefetch, so a download asks the plug-in about the course as
        // this page does.
        const args = { courseid: id };

        // An empty icon is replaced too, because of the `||`; a tab's icon is passed on as
        // declared.
        return {
            title: this.title,
            class: className,
            icon: icon || 'fas-question',
            page: this.getPage(args),
            // "Back" leads to the course, also when the page was loaded anew.
            pageParams: { ...this.getPageParams(args), courseId: id },
        };
    }

    async prefetch({ id }: CourseAnyRecord): Promise<void> {
        const { plugin, handlerSchema } = this;
        const args = { courseid: id };

        // The course's id goes in twice: within the arguments for the plug-in's functions, and on
        // its own as the course being downloaded.
        await CoreSitePlugins.prefetchFunctions(plugin.component, args, handlerSchema, id, undefined, true);
    }
}
