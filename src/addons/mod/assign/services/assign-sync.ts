import { Injectable } from '@angular/core';
import type { Outbox, OutboxItem, SyncResult } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { CoreSync } from '@core/services/sync';
import { makeSingleton } from '@core/singletons/singletons';
import { ASSIGN_COMPONENT } from '../component';
import { AddonModAssign } from './assign';
import { AddonModAssignOffline } from './assign-offline';
import { GRADES } from './grade-outbox';
import { SUBMISSIONS } from './submission-outbox';

export interface AddonModAssignSyncResult extends SyncResult {
    /** Whose grades wait because somebody is changing them. */
    gradesBlocked: number[];
}

/** Sends submissions and grades. All that waits of an assignment is one item, under the assignment's id. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignSyncProvider extends CoreCourseActivitySyncBaseProvider<AddonModAssignSyncResult> {
    /** Something has reached the site, or was refused. */
    static readonly AUTO_SYNCED = 'addon_mod_assign_autom_synced';

    /** For screens that have asked for it. They raise it themselves. */
    static readonly MANUAL_SYNCED = 'addon_mod_assign_manual_synced';

    override readonly syncedEvent = AddonModAssignSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'assign';
    protected override readonly blockedComponent = ASSIGN_COMPONENT;
    protected override readonly outboxes = [SUBMISSIONS, GRADES] as readonly Outbox<never, AddonModAssignSyncResult>[];

    constructor() {
        super('AddonModAssignSyncProvider');
    }

    /** Screens block this id under `ASSIGN_COMPONENT` while they change somebody's grade. */
    getGradeSyncId(assignId: number, userId: number): string {
        return `assignGrade#${assignId}#${userId}`;
    }

    /** Rejects when something has to wait longer. */
    syncAssign(assignId: number, siteId?: string): Promise<AddonModAssignSyncResult> {
        return this.syncItem(assignId, siteId);
    }

    /** Without a site id, for all accounts that are signed in. */
    syncAllAssignments(siteId?: string, force = false): Promise<void> {
        return this.syncOnSites('all assignments', id => this.syncSite(id, force), siteId);
    }

    /** Courses don't tell when an assignment takes nothing more, nor who has more time. */
    protected override async getEnds(item: OutboxItem, siteId: string): Promise<number[]> {
        const { courseId = 0, instanceId = 0 } = item;
        const options = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
        const [{ cutoffdate = 0 }, { lastattempt }] = await Promise.all([
            AddonModAssign.getAssignmentById(courseId, instanceId, options),
            AddonModAssign.getSubmissionStatus(instanceId, options),
        ]);

        return [cutoffdate, lastattempt?.extensionduedate ?? 0];
    }

    protected override async performSync(assignId: number, siteId: string): Promise<AddonModAssignSyncResult> {
        const result = await super.performSync(assignId, siteId);
        // `afterSync` has added them already, unless there was nothing to send.
        result.gradesBlocked ??= await this.getBlockedGrades(assignId, siteId);

        return result;
    }

    protected override async afterSync(
        item: OutboxItem,
        siteId: string,
        result?: AddonModAssignSyncResult,
    ): Promise<void> {
        await super.afterSync(item, siteId);
        if (result) {
            result.gradesBlocked = await this.getBlockedGrades(Number(item.syncId), siteId);
        }
    }

    private async getBlockedGrades(assignId: number, siteId: string): Promise<number[]> {
        const grades = await AddonModAssignOffline.getAssignSubmissionsGrade(assignId, siteId);

        return grades
            .map(({ userid }) => userid)
            .filter(id => CoreSync.isBlocked(ASSIGN_COMPONENT, this.getGradeSyncId(assignId, id), siteId));
    }
}

export const AddonModAssignSync = makeSingleton(AddonModAssignSyncProvider);
