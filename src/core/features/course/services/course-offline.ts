/*
 * Stores the user's manual completion ticks in a site's own database, reads them back by course or
 * all together, and deletes them by activity. Every method first resolves the site from `siteId`
 * and then works on that site's table, so reads, writes and deletions must name the same site to
 * meet the same rows.
 */
import { Injectable } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { MANUAL_COMPLETION_TABLE, type OfflineManualCompletion } from './database/course-offline';

/** Keeps what the user ticked off until the site has it. */
@Injectable({ providedIn: 'root' })
export class CoreCourseOfflineProvider {
    /** The newest change of an activity takes the place of an older one. */
    async markCompletedManually(
        cmId: number,
        completed: boolean,
        courseId: number,
        courseName?: string,
        siteId?: string,
    ): Promise<OfflineManualCompletion> {
        const site = await CoreSites.getSite(siteId);
        // An unticked activity is stored as well, with `completed` 0: it is a change to keep, not
        // the absence of one.
        const row: OfflineManualCompletion = {
            cmid: cmId,
            completed: completed ? 1 : 0,
            courseid: courseId,
            coursename: courseName,
            timecompleted: site.clock.now(),
        };
        // The row is handed back once the insertion has finished; if that fails, the caller gets
        // the rejection instead.
        await site.getDb().insertRecord(MANUAL_COMPLETION_TABLE, row);

        return row;
    }

    async getCourseManualCompletions(courseId: number, siteId?: string): Promise<OfflineManualCompletion[]> {
        const site = await CoreSites.getSite(siteId);

        return site.getDb().getRecords(MANUAL_COMPLETION_TABLE, { courseid: courseId });
    }

    async getAllManualCompletions(siteId?: string): Promise<OfflineManualCompletion[]> {
        const site = await CoreSites.getSite(siteId);

        return site.getDb().getRecords(MANUAL_COMPLETION_TABLE);
    }

    /**
     * Matches by activity alone, whatever the course or the stored value.
     */
    async deleteManualCompletion(cmId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.getDb().deleteRecords(MANUAL_COMPLETION_TABLE, { cmid: cmId });
    }
}

export const CoreCourseOffline = makeSingleton(CoreCourseOfflineProvider);
