/*
 * Gives plug-ins the calls of the course services in the form they use, by handing replacement
 * functions to adapt. The replacements get the app's service as their first parameter, rearrange
 * the arguments and reshape the answer. Log entries are deleted by finding their stored rows and
 * discarding them through the log service, one at a time.
 */
import { CoreCourseOffline } from '@core/features/course/services/course-offline';
import { ACTIVITY_REPORTS, CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import { CoreCourseSync } from '@core/features/course/services/sync';
import { CoreSites } from '@core/services/sites';
import { sortAndStringify } from '@core/utils/objects';
import { adapt } from './adapt';
import { discardRows, syncAll } from './stored-work';

interface CourseSyncResult {
    updated: boolean;
    warnings: { message: string }[];
}

export const COURSE_SYNC = adapt(CoreCourseSync, {
    syncCourse,
    syncCourseIfNeeded: syncCourse,
    syncCourseCompletion: syncCourse,
    syncCoursesCompletion: syncAll,
});

export const COURSE_OFFLINE = adapt(CoreCourseOffline, {
    async markCompletedManually(
        offline,
        cmId: number,
        completed: boolean,
        courseId: number,
        courseName?: string,
        siteId?: string,
    ) {
        await offline.markCompletedManually(cmId, completed, courseId, courseName, siteId);

        // The same answer for each call that succeeds; when the app's method fails, the await
        // above rejects and this isn't reached.
        return { status: true, offline: true };
    },
});

export const COURSE_LOG = adapt(CoreCourseLogHelper, {
    syncSite: (reports, siteId = CoreSites.getCurrentSiteId()) => reports.syncSite(siteId, true),
    // The data takes part in the match as sorted text, so a plug-in can list its keys in any
    // order.
    deleteWSLogs: (reports, ws: string, data: Record<string, unknown>, siteId?: string) =>
        discardRows(reports, ACTIVITY_REPORTS, { ws, data: sortAndStringify(data) }, siteId),
    deleteWSLogsByComponent: (reports, component: string, componentid: number, ws: string, siteId?: string) =>
        discardRows(reports, ACTIVITY_REPORTS, { component, componentid, ws }, siteId),
});

async function syncCourse(
    sync: typeof CoreCourseSync,
    courseId: number,
    _name?: string,
    siteId?: string,
): Promise<CourseSyncResult> {
    const { updated, warnings } = await sync.syncCourse(courseId, siteId);

    // Plug-ins get objects instead of plain texts: ['a'] becomes [{ message: 'a' }].
    return { updated, warnings: warnings.map(message => ({ message })) };
}
