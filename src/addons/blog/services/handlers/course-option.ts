/*
 * Offers the blog as a tab of a course. Two checks decide about it: `isEnabled` asks whether the
 * current site has a blog, and `isEnabledForCourse` looks at the user's access and the course's
 * own options. The blog service is imported only when a course is prefetched, which keeps it out
 * of the code needed at startup.
 */
import { Injectable } from '@angular/core';
import type {
    CourseAccess,
    CourseTabDisplayData,
    CourseTabHandler,
} from '@core/features/course/services/course-options-delegate';
import { CoreCourseProvider } from '@core/features/course/services/course';
import type { CourseAnyRecord } from '@core/features/course/services/types';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { isBlogEnabled } from '../../enabled';

/** The entries of a course, a tab beside its contents. */
@Injectable({ providedIn: 'root' })
export class AddonBlogCourseOptionHandlerService implements CourseTabHandler {
    /** Path of the tab, below that of the course. */
    static readonly PAGE_NAME = 'blog';

    readonly name = 'AddonBlog';
    readonly priority = 100;

    isEnabled(): boolean {
        return isBlogEnabled();
    }

    isEnabledForCourse(_courseId: number, { type }: CourseAccess, navOptions?: CourseOptionFlags): boolean {
        // Only an explicit false hides the tab: options that are missing, or don't mention blogs,
        // leave it visible.
        return type !== CoreCourseProvider.ACCESS_GUEST && navOptions?.['blogs'] !== false;
    }

    getDisplayData(): CourseTabDisplayData {
        return {
            title: 'addon.blog.blog',
            class: 'addon-blog-handler',
            page: AddonBlogCourseOptionHandlerService.PAGE_NAME,
        };
    }

    async prefetch({ id }: CourseAnyRecord): Promise<void> {
        const { AddonBlog } = await import('../blog');

        // Stores page 0 alone, at most 10 entries, under the key that the tab uses when `courseId`
        // is its only param.
        await AddonBlog.getEntries({ courseid: id });
    }
}

export const AddonBlogCourseOptionHandler = makeSingleton(AddonBlogCourseOptionHandlerService);
