/*
 * Writes submissions, assessments and evaluations into tables of the site's database and reads
 * them back per workshop. Files don't go into the rows: they are stored in a folder below the
 * site's unsent folder, and the row keeps a JSON summary by which they are found again.
 * Submissions and assessments are saved in turns per site and table, the files first and then the
 * row that refers to them. Evaluations have no files and are written directly.
 */
import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import { inTurn } from '@core/classes/outbox/turns';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import {
    ASSESSMENTS_TABLE,
    EVALUATE_ASSESSMENTS_TABLE,
    EVALUATE_SUBMISSIONS_TABLE,
    SUBMISSIONS_TABLE,
    type WorkshopAssessmentEvaluationRow,
    type WorkshopAssessmentRow,
    type WorkshopSubmissionEvaluationRow,
    type WorkshopSubmissionRow,
} from './database/workshop';
import type { WorkshopAssessmentData } from './types';

/** A row before it has its time. */
type New<Row> = Omit<Row, 'timemodified'>;

/**
 * The answers come in parts; saveAssessment packs them into inputdata and adds the summary of the
 * files itself.
 */
export type NewAssessment = New<Omit<WorkshopAssessmentRow, 'inputdata'>> & Omit<WorkshopAssessmentData, 'files'>;

/** Keeps what people do in workshops, with its files, until the site has it. */
@Injectable({ providedIn: 'root' })
export class AddonModWorkshopOfflineProvider {
    /** Rows of a table without those that the site has refused: notices tell of them. */
    async getWaiting<Row extends object>(table: string, workshopid: number): Promise<Row[]> {
        const db = await CoreSites.getSiteDb();

        return (await sortOut(db, table, await this.read<Row>(table, { workshopid }))).waiting;
    }

    // The user's own submission.

    getSubmissions(workshopid: number, siteId?: string): Promise<WorkshopSubmissionRow[]> {
        // Refused rows are among these too; getWaiting leaves them out.
        return this.read<WorkshopSubmissionRow>(SUBMISSIONS_TABLE, { workshopid }, siteId);
    }

    /** @param files Nothing where the workshop takes none. */
    async saveSubmission(
        submission: New<Omit<WorkshopSubmissionRow, 'attachmentsid'>>,
        files?: readonly FileItem[],
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<WorkshopSubmissionRow> {
        const { action, workshopid } = submission;
        // Both steps share one turn, so another save of a submission can't put its files or its
        // row between them.
        const row = await inTurn(siteId, SUBMISSIONS_TABLE, async () => {
            // An empty list still gives a summary; null is kept for a call without files.
            const attachmentsid = files
                ? JSON.stringify(await this.storeFiles(getSubmissionFolder(workshopid), files, siteId))
                : null;

            return this.store<WorkshopSubmissionRow>(SUBMISSIONS_TABLE, { ...submission, attachmentsid }, siteId);
        });

        if (action !== 'delete') {
            // The last word on it counts. A deletion can still be taken back, so what it deletes stays.
            const db = await CoreSites.getSiteDb(siteId);
            // This runs after the new row is stored, so a failed insertion leaves the earlier rows
            // in place. Rows with any other action go, a waiting deletion included.
            await db.deleteRecordsSelect(SUBMISSIONS_TABLE, 'workshopid = ? AND action <> ?', [workshopid, action]);
        }

        return row;
    }

    /** The submission is gone from the site: so is what was changed in it. */
    async deleteAllSubmissionActions(workshopid: number, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        // The row of the deletion itself stays and is left to the caller. The folder goes after
        // the rows, and a failure to remove it is ignored, as when nothing was stored there.
        await db.deleteRecordsSelect(SUBMISSIONS_TABLE, "workshopid = ? AND action <> 'delete'", [workshopid]);
        await ignoreErrors(CoreFile.removeDir(getPath(getSubmissionFolder(workshopid), siteId)));
    }

    getSubmissionFiles({ attachmentsid, workshopid }: WorkshopSubmissionRow, siteId?: string): Promise<FileItem[]> {
        // A null attachmentsid isn't parsed but passed on, and getFiles answers it with an empty
        // list.
        return this.getFiles(getSubmissionFolder(workshopid), attachmentsid && JSON.parse(attachmentsid), siteId);
    }

    // Assessments.

    getAssessments(workshopid: number, siteId?: string): Promise<WorkshopAssessmentRow[]> {
        return this.read<WorkshopAssessmentRow>(ASSESSMENTS_TABLE, { workshopid }, siteId);
    }

    /** @param files Nothing where the workshop takes none. */
    saveAssessment(
        { fields, feedback, weight, ...assessment }: NewAssessment,
        files?: readonly FileItem[],
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<WorkshopAssessmentRow> {
        const folder = getAssessmentFolder(assessment.workshopid, assessment.assessmentid);

        // As with submissions, the files and the row that names them are stored in the same turn.
        return inTurn(siteId, ASSESSMENTS_TABLE, async () => {
            const data: WorkshopAssessmentData = {
                fields,
                feedback,
                weight,
                files: files ? await this.storeFiles(folder, files, siteId) : null,
            };

            return this.store<WorkshopAssessmentRow>(
                ASSESSMENTS_TABLE,
                { ...assessment, inputdata: JSON.stringify(data) },
                siteId,
            );
        });
    }

    /**
     * The summary is a parameter because it lies inside inputdata: callers get it with
     * readAssessment(row).files.
     */
    getAssessmentFiles(
        { assessmentid, workshopid }: Pick<WorkshopAssessmentRow, 'assessmentid' | 'workshopid'>,
        summary: OfflineFilesSummary | null,
        siteId?: string,
    ): Promise<FileItem[]> {
        return this.getFiles(getAssessmentFolder(workshopid, assessmentid), summary, siteId);
    }

    // What teachers say.

    getSubmissionEvaluations(workshopid: number, siteId?: string): Promise<WorkshopSubmissionEvaluationRow[]> {
        return this.read<WorkshopSubmissionEvaluationRow>(EVALUATE_SUBMISSIONS_TABLE, { workshopid }, siteId);
    }

    /**
     * Needs no turn, as there is a single step and no folder to keep in line with the row.
     */
    saveSubmissionEvaluation(
        row: New<WorkshopSubmissionEvaluationRow>,
        siteId?: string,
    ): Promise<WorkshopSubmissionEvaluationRow> {
        return this.store(EVALUATE_SUBMISSIONS_TABLE, row, siteId);
    }

    getAssessmentEvaluations(workshopid: number, siteId?: string): Promise<WorkshopAssessmentEvaluationRow[]> {
        return this.read<WorkshopAssessmentEvaluationRow>(EVALUATE_ASSESSMENTS_TABLE, { workshopid }, siteId);
    }

    saveAssessmentEvaluation(
        row: New<WorkshopAssessmentEvaluationRow>,
        siteId?: string,
    ): Promise<WorkshopAssessmentEvaluationRow> {
        return this.store(EVALUATE_ASSESSMENTS_TABLE, row, siteId);
    }

    private async read<Row extends object>(table: string, conditions: object, siteId?: string): Promise<Row[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecords<Row>(table, conditions);
    }

    /** Takes the place of what waits for the same thing. */
    private async store<Row extends object>(table: string, row: New<Row>, siteId?: string): Promise<Row> {
        // The time is that of the site's clock, cut to whole seconds: 1999 milliseconds give 1.
        // The row is returned with it, so the caller has what was written.
        const site = await CoreSites.getSite(siteId);
        const stored = { ...row, timemodified: Math.floor(site.clock.now() / 1000) } as unknown as Row;
        await site.getDb().insertRecord(table, stored);

        return stored;
    }

    private async storeFiles(
        folder: string,
        files: readonly FileItem[],
        siteId?: string,
    ): Promise<OfflineFilesSummary> {
        return CoreFileUploader.storeFilesToUpload(getPath(folder, siteId), files);
    }

    /**
     * Without a summary no folder is looked at.
     */
    private async getFiles(folder: string, summary: OfflineFilesSummary | null, siteId?: string): Promise<FileItem[]> {
        return summary ? CoreFileUploader.getStoredFilesFromOfflineFilesObject(summary, getPath(folder, siteId)) : [];
    }
}

export const AddonModWorkshopOffline = makeSingleton(AddonModWorkshopOfflineProvider);

/** These are below the folder of what waits. */
export const getSubmissionFolder = (workshopId: number): string => `offlineworkshop/${workshopId}/submission`;
/**
 * Assessments have a folder each, such as offlineworkshop/12/assessment/3, so storing the files of
 * one doesn't touch those of another.
 */
export const getAssessmentFolder = (workshopId: number, assessmentId: number): string =>
    `offlineworkshop/${workshopId}/assessment/${assessmentId}`;

/**
 * The default is worked out at each call, so it follows a change of the current site. Code that
 * works for a fixed site has to pass its id.
 */
const getPath = (folder: string, siteId = CoreSites.getCurrentSiteId()): string =>
    `${CoreFile.getUnsentFolder(siteId)}/${folder}`;

/** What an assessment that waits says. */
export function readAssessment({ inputdata }: WorkshopAssessmentRow): WorkshopAssessmentData {
    // Text that can't be parsed gives an empty assessment, so callers can read fields and files
    // without a check.
    return CoreTextUtils.parseJSON<WorkshopAssessmentData>(inputdata, { fields: {}, feedback: '', files: null });
}
