import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import type { SqlStatement } from '@core/native/database';
import { REFUSED_WORK_TABLE } from '@core/services/database/refused-work';
import type { RefusedRow } from '@core/services/refused-work';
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

    /** Moves what waits for a later attempt to this one: after a teacher has deleted an attempt, the site counts anew. */
    async moveWaiting(lessonId: number, retake: number, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        const steps = await this.getLessonAttempts(lessonId, siteId);
        const end = await this.getFinishedRetake(lessonId, siteId);
        const move = (table: string, key: object): SqlStatement => {
            const { sql, params } = db.whereClause(key);

            return [`UPDATE ${table} SET retake = ? WHERE retake > ? AND ${sql}`, [retake, retake, ...params]];
        };

        await db.executeBatch([
            ...steps.map(({ timecreated }) => move(STEPS_TABLE, { lessonid: lessonId, timecreated })),
            ...(end ? [move(FINISHED_TABLE, { lessonid: lessonId })] : []),
            move(PLACES_TABLE, { lessonid: lessonId }),
        ]);
    }

    /** Moves refused pages, and the end behind them, to another attempt. They stay refused. Resolves with the new rows. */
    async moveRefused(refused: RefusedRow[], retake: number, siteId: string): Promise<RefusedRow[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const moved = refused.map(({ source, row }) => ({
            source,
            row: JSON.stringify({ ...(JSON.parse(row) as object), retake }),
        }));

        await db.executeBatch(
            refused.flatMap(({ source, row }, index): SqlStatement[] => {
                const { sql, params } = db.whereClause(JSON.parse(row) as object);

                return [
                    [`UPDATE ${source} SET retake = ? WHERE ${sql}`, [retake, ...params]],
                    [
                        `UPDATE ${REFUSED_WORK_TABLE} SET row = ?, whole = ? WHERE source = ? AND row = ?`,
                        [moved[index].row, String(retake), source, row],
                    ],
                ];
            }),
        );

        return moved;
    }

    /**
     * Takes refused pages out of their attempt because the learner has answered its questions anew: both together would make a
     * wrong grade. The old answers can still be read.
     */
    leaveBehind(refused: RefusedRow[], siteId: string): Promise<RefusedRow[]> {
        const { timecreated } = JSON.parse(refused[0].row) as LessonStepRow;

        return this.moveRefused(refused, -timecreated, siteId);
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
