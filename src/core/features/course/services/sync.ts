import { Injectable } from '@angular/core';
import { CoreSyncBaseProvider } from '@core/classes/base-sync';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { CoreCourse } from './course';
import { CoreCourseLogHelper } from './log-helper';
import { sendManualCompletions } from './sync/completion';
import { CoreCourseOffline } from './course-offline';

declare module '@core/singletons/events' {
    interface CoreEventsData {
        core_course_autom_synced: { siteId: string; courseId: number; warnings: CourseSyncWarning[] };
    }
}

/** Tells the user about work that could not be sent and is gone. */
export interface CourseSyncWarning {
    message: string;
}

export interface CourseSyncResult {
    /** Whether the course has to be read again. */
    updated: boolean;
    warnings: CourseSyncWarning[];
}

/** Sends what the user ticked off and looked at without a connection. */
@Injectable({ providedIn: 'root' })
export class CoreCourseSyncProvider extends CoreSyncBaseProvider<CourseSyncResult> {
    /** A synchronisation in the background has changed a course. */
    static readonly AUTO_SYNCED = 'core_course_autom_synced';

    protected override componentTranslatableString = 'core.course';

    constructor() {
        super('CoreCourseSyncProvider');
    }

    /** Without a site id, for all accounts that are signed in. */
    syncAllCourses(siteId?: string, force?: boolean): Promise<void> {
        return this.syncOnSites('courses', id => this.syncAllCoursesFunc(!!force, id), siteId);
    }

    /** There is no shortest time between two synchronisations of a course. */
    syncCourseIfNeeded(courseId: number, courseName?: string, siteId?: string): Promise<CourseSyncResult> {
        return this.syncCourse(courseId, courseName, siteId);
    }

    async syncCourse(
        courseId: number,
        courseName?: string,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<CourseSyncResult> {
        const ongoing = this.getOngoingSync(courseId, siteId);
        if (ongoing) {
            return ongoing;
        }

        this.logger.debug(`Try to sync course '${courseId}'`);

        return this.addOngoingSync(courseId, this.syncCourseCompletion(courseId, courseName, siteId), siteId);
    }

    protected async syncAllCoursesFunc(force: boolean, siteId: string): Promise<void> {
        await allPromises([CoreCourseLogHelper.syncSite(siteId), this.syncCoursesCompletion(siteId, force)]);
    }

    protected async syncCoursesCompletion(siteId: string, force = false): Promise<void> {
        const changes = await CoreCourseOffline.getAllManualCompletions(siteId);
        const courseIds = [...new Set(changes.map(({ courseid }) => courseid))];

        await allPromises(
            courseIds.map(async courseId => {
                const course = await ignoreErrors(CoreCourses.getUserCourse(courseId, true, siteId));
                const name = course?.displayname || course?.fullname;
                const { updated, warnings } = force
                    ? await this.syncCourse(courseId, name, siteId)
                    : await this.syncCourseIfNeeded(courseId, name, siteId);

                if (updated) {
                    CoreEvents.trigger(CoreCourseSyncProvider.AUTO_SYNCED, { courseId, warnings }, siteId);
                }
            }),
        );
    }

    protected async syncCourseCompletion(
        courseId: number,
        courseName: string | undefined,
        siteId: string,
    ): Promise<CourseSyncResult> {
        const { settled, dropped, failures } = await sendManualCompletions(courseId, siteId);

        if (settled) {
            await ignoreErrors(CoreCourse.invalidateCompletion(courseId, siteId));
        } else if (failures.length) {
            throw failures[0];
        }

        const warnings: string[] = [];
        for (const { change, reason } of dropped) {
            this.addOfflineDataDeletedWarning(warnings, courseName || change.coursename || String(courseId), reason);
        }

        return { updated: settled > 0, warnings: warnings.map(message => ({ message })) };
    }
}

export const CoreCourseSync = makeSingleton(CoreCourseSyncProvider);
