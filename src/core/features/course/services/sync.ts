/*
 * Brings ticks that wait on the device to the site, course by course. TICKS tells the shared
 * outbox code how to group the stored rows, how to send one, and how to see whether the site
 * already has it or knows something newer. The provider adds the entry points and the event, and
 * its base class drives a run and calls back into both. Times need care: a tick's is in
 * milliseconds, the site's in seconds.
 */
import { Injectable } from '@angular/core';
import type { Outbox, OutboxItem, SyncResult } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { getAttemptedRows } from '@core/classes/outbox/rows';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { SITE_TIME_LEAD } from '@core/utils/site-clock';
import { type ActivityCompletionStatus, CoreCourse } from './course';
import { MANUAL_COMPLETION_TABLE, type OfflineManualCompletion } from './database/course-offline';
import { CoreCourseModuleCompletionStatus } from './types';

declare module '@core/singletons/events' {
    interface CoreEventsData {
        core_course_autom_synced: { siteId: string; courseId: number; warnings: string[] };
    }
}

/** What the user has ticked off. */
export const TICKS: Outbox<OfflineManualCompletion> = {
    table: MANUAL_COMPLETION_TABLE,
    isTrivial: true,
    // The course id as syncId makes one item of all ticks in a course, so ticks on five modules of
    // course 7 are synced together.
    getItem: ({ courseid: courseId, coursename }) => ({
        syncId: courseId,
        courseId,
        // A function, so that the course is looked up only when the name is asked for and the tick
        // has none stored.
        name: async siteId => coursename || (await getCourseName(courseId, siteId)),
        event: { courseId },
    }),

    async send(tick, siteId) {
        const { cmid, courseid, completed } = tick;
        // When this throws, the steps below are skipped and the stored completion keeps its old
        // state.
        await CoreCourse.markCompletedManuallyOnline(cmid, !!completed, siteId);
        const state = completed
            ? CoreCourseModuleCompletionStatus.COMPLETION_COMPLETE
            : CoreCourseModuleCompletionStatus.COMPLETION_INCOMPLETE;
        // The site has the tick by now. An error while bringing the local copies up to date must
        // not make it look unsent, so errors are ignored here.
        await ignoreErrors(CoreCourse.keepCompletion(cmid, courseid, { state }, siteId));
        await ignoreErrors(CoreCourse.invalidateModule(cmid, siteId));
    },

    async isOnSite(tick, siteId) {
        // A module without a status counts as not on the site.
        const status = await getStatusOnSite(tick, siteId);

        return !!status && isCompleted(status) === !!tick.completed;
    },

    versions: {
        column: 'timecompleted',

        /** Wherever the user has set or removed the tick, the last time counts. */
        async read(tick, siteId) {
            // The lead is taken off in seconds before the conversion: with 2000 on the site and a
            // tick at 1990000 ms, the site is newer only if the lead is under 10 seconds. An equal
            // state is never newer, whatever its time. The database is asked last, when all else
            // speaks for the site.
            const status = await getStatusOnSite(tick, siteId);
            const isNewer =
                !!status &&
                isCompleted(status) !== !!tick.completed &&
                (status.timecompleted - SITE_TIME_LEAD) * 1000 > tick.timecompleted &&
                !(await hasReplaced(tick, siteId));

            return isNewer
                ? { id: status.timecompleted, reason: Translate.instant('core.warningchangedonsite') }
                : undefined;
        },
    },
};

/** Sends what the user ticks off. */
@Injectable({ providedIn: 'root' })
export class CoreCourseSyncProvider extends CoreOutboxSyncProvider {
    /** Something that was ticked has reached the site, or was refused. */
    static readonly AUTO_SYNCED = 'core_course_autom_synced';

    override readonly syncedEvent = CoreCourseSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'core.course';
    protected override readonly outboxes = [TICKS];

    constructor() {
        super('CoreCourseSyncProvider');
    }

    /** Without a site id, for all accounts that are signed in. */
    syncAllCourses(siteId?: string, force = false): Promise<void> {
        return this.syncOnSites('courses', id => this.syncSite(id, force), siteId);
    }

    syncCourse(courseId: number, siteId?: string): Promise<SyncResult> {
        return this.syncItem(courseId, siteId);
    }

    /** Courses need no pause between two syncs. */
    override syncItemIfNeeded(courseId: string | number, siteId?: string): Promise<SyncResult> {
        return this.syncItem(courseId, siteId);
    }

    /**
     * The course's completion is to be read anew after a sync, since ticks were sent or dropped.
     */
    protected override async afterSync({ courseId }: OutboxItem, siteId: string): Promise<void> {
        if (courseId) {
            await CoreCourse.invalidateCompletion(courseId, siteId);
        }
    }
}

export const CoreCourseSync = makeSingleton(CoreCourseSyncProvider);

async function getCourseName(courseId: number, siteId: string): Promise<string> {
    const { displayname, fullname } = await CoreCourses.getUserCourse(courseId, true, siteId);

    // An empty display name also falls back to the full name, which ?? would not do.
    return displayname || fullname;
}

/** Whether the tick replaces an earlier one that was being sent, and may have reached the site late. */
async function hasReplaced({ cmid, timecompleted }: OfflineManualCompletion, siteId: string): Promise<boolean> {
    const attempted = await getAttemptedRows<OfflineManualCompletion>(await CoreSites.getSiteDb(siteId), TICKS);

    // Another time on the same module means another tick. The site's newer state may then be the
    // user's own earlier tick arriving late, which must not defeat this one.
    return attempted.some(other => other.cmid === cmid && other.timecompleted !== timecompleted);
}

async function getStatusOnSite(
    { cmid, courseid }: OfflineManualCompletion,
    siteId: string,
): Promise<ActivityCompletionStatus | undefined> {
    const statuses = await CoreCourse.getActivitiesCompletionStatus(courseid, siteId, undefined, false, true, false);

    // Undefined for a module that the site lists no status for; both callers handle that.
    return statuses[cmid];
}

function isCompleted({ state }: ActivityCompletionStatus): boolean {
    // Every state but incomplete counts as ticked, however the completion came about.
    return state !== CoreCourseModuleCompletionStatus.COMPLETION_INCOMPLETE;
}
