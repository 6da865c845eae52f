import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import {
    FINISHED_TABLE,
    type LessonFinishedRow,
    type LessonPlaceRow,
    type LessonReviewRow,
    type LessonStepRow,
    PLACES_TABLE,
    REVIEWS_TABLE,
    STEPS_TABLE,
    WRITTEN_PLACES,
} from './database/offline';

/** Keeps what the user does in lessons on the device until the site has it, and where they are. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonOfflineProvider {
    /** Keeps a page that was left. */
    async processPage(step: Omit<LessonStepRow, 'timecreated'>, siteId?: string): Promise<LessonStepRow> {
        const site = await CoreSites.getSite(siteId);
        const last = (await this.getLessonAttempts(step.lessonid, siteId)).at(-1)?.timecreated ?? 0;
        // Their order decides, also when the clock was put right in between.
        const row = { ...step, timecreated: Math.max(site.clock.now(), last + 1) };
        await site.getDb().insertRecord(STEPS_TABLE, row);

        return row;
    }

    /** Keeps that the attempt has come to its end. */
    async finishRetake(finished: Omit<LessonFinishedRow, 'timecreated'>, siteId?: string): Promise<LessonFinishedRow> {
        const site = await CoreSites.getSite(siteId);
        const row = { ...finished, timecreated: site.clock.now() };
        await site.getDb().insertRecord(FINISHED_TABLE, row);

        return row;
    }

    /** Pages that wait to be sent, in their order. Not those that the site has refused. */
    async getLessonAttempts(lessonId: number, siteId?: string): Promise<LessonStepRow[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const rows = await db.getRecords<LessonStepRow>(STEPS_TABLE, { lessonid: lessonId }, 'timecreated');

        return (await sortOut(db, STEPS_TABLE, rows)).waiting;
    }

    async getRetakeAttempts(lessonId: number, retake: number, siteId?: string): Promise<LessonStepRow[]> {
        return (await this.getLessonAttempts(lessonId, siteId)).filter(row => row.retake === retake);
    }

    /** The pages of an attempt that the site has refused, in their order. */
    async getRefusedSteps(lessonId: number, retake: number, siteId?: string): Promise<LessonStepRow[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const rows = await db.getRecords<LessonStepRow>(STEPS_TABLE, { lessonid: lessonId, retake }, 'timecreated');

        return (await sortOut(db, STEPS_TABLE, rows)).refused;
    }

    /** The end of an attempt, if the site has refused it. */
    async getRefusedEnd(lessonId: number, retake: number, siteId?: string): Promise<LessonFinishedRow | undefined> {
        const db = await CoreSites.getSiteDb(siteId);
        const rows = await db.getRecords<LessonFinishedRow>(FINISHED_TABLE, { lessonid: lessonId, retake });

        return (await sortOut(db, FINISHED_TABLE, rows)).refused[0];
    }

    /** Whether the device has pages of an attempt, also those that the site has refused. */
    async hasSteps(lessonId: number, retake: number, siteId?: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.countRecords(STEPS_TABLE, { lessonid: lessonId, retake })) > 0;
    }

    /** Resolves with the attempt whose end waits to be sent, if there is one. */
    async getFinishedRetake(lessonId: number, siteId?: string): Promise<LessonFinishedRow | undefined> {
        const db = await CoreSites.getSiteDb(siteId);
        const rows = await db.getRecords<LessonFinishedRow>(FINISHED_TABLE, { lessonid: lessonId });

        return (await sortOut(db, FINISHED_TABLE, rows)).waiting[0];
    }

    /** Of the last attempt that was begun on this device. It may have come to its end elsewhere. */
    async getPlace(lessonId: number, siteId?: string): Promise<LessonPlaceRow | undefined> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.getRecords<LessonPlaceRow>(PLACES_TABLE, { lessonid: lessonId }))[0];
    }

    async setPlace(place: LessonPlaceRow, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.insertRecord(PLACES_TABLE, place);
    }

    /** Forgets the stored page, so that the attempt continues where the site says. Drafts and the start time are kept. */
    async resetPlace(lessonId: number, retake: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.updateRecords(PLACES_TABLE, { pageid: null }, { lessonid: lessonId, retake });
    }

    /** Places where something stands half-written. */
    async getWritten(siteId: string): Promise<LessonPlaceRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecordsSelect<LessonPlaceRow>(WRITTEN_PLACES.table, WRITTEN_PLACES.where);
    }

    async deletePlace(lessonId: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.deleteRecords(PLACES_TABLE, { lessonid: lessonId });
    }

    // Attempts to look at again.

    async setRetakeFinishedInSync(review: LessonReviewRow, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.insertRecord(REVIEWS_TABLE, review);
    }

    async getRetakeFinishedInSync(lessonId: number, siteId?: string): Promise<LessonReviewRow | undefined> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.getRecords<LessonReviewRow>(REVIEWS_TABLE, { lessonid: lessonId }))[0];
    }

    async deleteRetakeFinishedInSync(lessonId: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.deleteRecords(REVIEWS_TABLE, { lessonid: lessonId });
    }
}

export const AddonModLessonOffline = makeSingleton(AddonModLessonOfflineProvider);
