import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreFile } from '@core/services/file';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import {
    type StoredGrade,
    type StoredSubmission,
    SUBMISSIONS_GRADES_TABLE,
    SUBMISSIONS_TABLE,
} from './database/assign';
import type { AssignGrading, AssignOfflineGradeRow, AssignOfflineSubmissionRow, AssignPluginData } from './types';

type Conditions<Row> = Partial<Record<keyof Row, number>>;

/** Keeps submissions and grades until the site has them. Without a user, or with 0, the account's own is meant. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignOfflineProvider {
    // Submissions.

    /**
     * What still waits is kept where the new data has nothing else.
     *
     * @param timemodified Of the submission that the user has changed, as the site told it.
     * @param submitted Whether it is submitted for grading.
     */
    async saveSubmission(
        assignId: number,
        courseId: number,
        pluginData: AssignPluginData = {},
        timemodified: number,
        submitted: boolean,
        userId?: number,
        siteId?: string,
    ): Promise<StoredSubmission> {
        const stored = await ignoreErrors(this.getSubmission(assignId, userId, siteId));
        const now = CoreTimeUtils.timestamp();

        return this.storeSubmission(
            {
                assignid: assignId,
                userid: await getUserId(userId, siteId),
                courseid: courseId,
                plugindata: { ...stored?.plugindata, ...pluginData },
                onlinetimemodified: stored?.onlinetimemodified ?? timemodified,
                timecreated: now,
                timemodified: now,
                submitted: Number(submitted),
                submissionstatement: 0,
            },
            siteId,
        );
    }

    /** Says that the submission is to be submitted for grading, also when nothing of it waits. */
    async markSubmitted(
        assignId: number,
        courseId: number,
        submitted: boolean,
        acceptStatement: boolean,
        timemodified: number,
        userId?: number,
        siteId?: string,
    ): Promise<StoredSubmission> {
        const stored = await ignoreErrors(this.getSubmission(assignId, userId, siteId));
        const now = CoreTimeUtils.timestamp();

        return this.storeSubmission(
            {
                assignid: assignId,
                userid: await getUserId(userId, siteId),
                courseid: courseId,
                plugindata: {},
                onlinetimemodified: timemodified,
                timecreated: now,
                timemodified: now,
                ...stored,
                submitted: Number(submitted),
                submissionstatement: Number(acceptStatement),
            },
            siteId,
        );
    }

    /** Rejects when there is none. */
    async getSubmission(assignId: number, userId?: number, siteId?: string): Promise<AssignOfflineSubmissionRow> {
        const conditions = { assignid: assignId, userid: await getUserId(userId, siteId) };

        return getFirst(await this.getAssignSubmissionsFormatted(conditions, siteId));
    }

    getAssignSubmissions(assignId: number, siteId?: string): Promise<AssignOfflineSubmissionRow[]> {
        return this.getAssignSubmissionsFormatted({ assignid: assignId }, siteId);
    }

    async getAssignSubmissionsFormatted(
        conditions?: Conditions<AssignOfflineSubmissionRow>,
        siteId?: string,
    ): Promise<AssignOfflineSubmissionRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.getRecords<StoredSubmission>(SUBMISSIONS_TABLE, conditions)).map(readSubmission);
    }

    async deleteSubmission(assignId: number, userId?: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(SUBMISSIONS_TABLE, { assignid: assignId, userid: await getUserId(userId, siteId) });
    }

    // Grades.

    /** Takes the place of the student's grade that still waits. */
    async submitGradingForm(grading: AssignGrading, siteId?: string): Promise<StoredGrade> {
        const db = await CoreSites.getSiteDb(siteId);
        const row: StoredGrade = {
            ...grading,
            outcomes: JSON.stringify(grading.outcomes),
            plugindata: JSON.stringify(grading.plugindata),
            timemodified: CoreTimeUtils.timestamp(),
        };
        await db.insertRecord(SUBMISSIONS_GRADES_TABLE, row);

        return row;
    }

    /** Rejects when there is none. */
    async getSubmissionGrade(assignId: number, userId?: number, siteId?: string): Promise<AssignOfflineGradeRow> {
        const conditions = { assignid: assignId, userid: await getUserId(userId, siteId) };

        return getFirst(await this.getAssignSubmissionsGradeFormatted(conditions, siteId));
    }

    getAssignSubmissionsGrade(assignId: number, siteId?: string): Promise<AssignOfflineGradeRow[]> {
        return this.getAssignSubmissionsGradeFormatted({ assignid: assignId }, siteId);
    }

    async getAssignSubmissionsGradeFormatted(
        conditions?: Conditions<AssignOfflineGradeRow>,
        siteId?: string,
    ): Promise<AssignOfflineGradeRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.getRecords<StoredGrade>(SUBMISSIONS_GRADES_TABLE, conditions)).map(readGrade);
    }

    async deleteSubmissionGrade(assignId: number, userId?: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(SUBMISSIONS_GRADES_TABLE, {
            assignid: assignId,
            userid: await getUserId(userId, siteId),
        });
    }

    /** Whether anything of the assignment waits, of any user. */
    async hasAssignOfflineData(assignId: number, siteId?: string): Promise<boolean> {
        const lists = await ignoreErrors(
            Promise.all([
                this.getAssignSubmissions(assignId, siteId),
                this.getAssignSubmissionsGrade(assignId, siteId),
            ]),
            [],
        );

        return lists.some(({ length }) => length > 0);
    }

    // Folders of files that wait.

    async getSubmissionFolder(assignId: number, userId?: number, siteId?: string): Promise<string> {
        const site = await CoreSites.getSite(siteId);

        return CorePath.concatenatePaths(
            CoreFile.getUnsentFolder(site.getId()),
            `offlineassign/${assignId}/${await getUserId(userId, siteId)}`,
        );
    }

    /** @param pluginName A name that no other plug-in uses, of submissions or of feedback. */
    async getSubmissionPluginFolder(
        assignId: number,
        pluginName: string,
        userId?: number,
        siteId?: string,
    ): Promise<string> {
        return CorePath.concatenatePaths(await this.getSubmissionFolder(assignId, userId, siteId), pluginName);
    }

    private async storeSubmission(
        { plugindata, ...submission }: AssignOfflineSubmissionRow,
        siteId?: string,
    ): Promise<StoredSubmission> {
        const db = await CoreSites.getSiteDb(siteId);
        const row = { ...submission, plugindata: JSON.stringify(plugindata) };
        await db.insertRecord(SUBMISSIONS_TABLE, row);

        return row;
    }
}

export const AddonModAssignOffline = makeSingleton(AddonModAssignOfflineProvider);

export function readSubmission(row: StoredSubmission): AssignOfflineSubmissionRow {
    return { ...row, plugindata: CoreTextUtils.parseJSON<AssignPluginData>(row.plugindata, {}) };
}

export function readGrade(row: StoredGrade): AssignOfflineGradeRow {
    return {
        ...row,
        outcomes: CoreTextUtils.parseJSON<Record<number, number>>(row.outcomes, {}),
        plugindata: CoreTextUtils.parseJSON<AssignPluginData>(row.plugindata, {}),
    };
}

/** Teams have the user id 0: what is stored for them is the user's own. */
async function getUserId(userId?: number, siteId?: string): Promise<number> {
    return userId || (await CoreSites.getSite(siteId)).getUserId() || 0;
}

function getFirst<Row>(rows: Row[]): Row {
    if (!rows.length) {
        throw new CoreError('No records found.');
    }

    return rows[0];
}
