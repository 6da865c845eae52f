import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { sortOut } from '@core/classes/outbox/rows';
import { CoreFile } from '@core/services/file';
import { CoreRefusedWork } from '@core/services/refused-work';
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
import type {
    AssignGradeStart,
    AssignGrading,
    AssignOfflineGradeRow,
    AssignOfflineSubmissionRow,
    AssignPluginData,
} from './types';

/** What a form begins with: work that waits, or that the site has refused. */
export type WorkInForm<Row> = Row & {
    /** Why the site has refused it. HTML. */
    refusal?: string;
};

/** Work of one kind: of each assignment and user, one row; of grades, one for each attempt. Without a user, or with 0, the account's own is meant. */
class WaitingWork<Row extends object, Stored extends object> {
    constructor(
        private readonly table: string,
        private readonly read: (row: Stored) => Row,
    ) {}

    /** What waits to be sent. Rejects when there is none. */
    async get(assignId: number, userId?: number, siteId?: string): Promise<Row> {
        const [row] = await this.getAll(assignId, await getUserId(userId, siteId), siteId);
        if (!row) {
            throw new CoreError('No records found.');
        }

        return row;
    }

    /** What waits to be sent. @param userId Without it, the work of all users. */
    async getAll(assignId: number, userId?: number, siteId?: string): Promise<Row[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const conditions = { assignid: assignId, ...(userId && { userid: userId }) };
        const { waiting } = await sortOut(db, this.table, await db.getRecords<Stored>(this.table, conditions));

        return waiting.map(this.read);
    }

    async findForForm(assignId: number, userId?: number, siteId?: string): Promise<WorkInForm<Row>[]> {
        const site = await CoreSites.getSite(siteId);
        const owner = await getUserId(userId, siteId);
        const rows = await site.getDb().getRecords<Stored>(this.table, { assignid: assignId, userid: owner });

        return Promise.all(
            rows.map(async row => ({
                ...this.read(row),
                refusal: await CoreRefusedWork.getReason(this.table, row, site.getId()),
            })),
        );
    }

    /** Takes the place of what the same user has there. */
    async store(row: Stored, siteId?: string): Promise<Stored> {
        await (await CoreSites.getSiteDb(siteId)).insertRecord(this.table, row);

        return row;
    }

    async delete(assignId: number, userId?: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(this.table, { assignid: assignId, userid: await getUserId(userId, siteId) });
    }
}

const submissions = new WaitingWork(SUBMISSIONS_TABLE, readSubmission);
const grades = new WaitingWork(SUBMISSIONS_GRADES_TABLE, readGrade);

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
        const stored = await ignoreErrors(this.findSubmissionForForm(assignId, userId, siteId));
        const now = CoreTimeUtils.timestamp();

        return submissions.store(
            {
                assignid: assignId,
                userid: await getUserId(userId, siteId),
                courseid: courseId,
                plugindata: JSON.stringify({ ...stored?.plugindata, ...pluginData }),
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
        const own = await this.findSubmissionForForm(assignId, userId, siteId);
        const now = CoreTimeUtils.timestamp();

        return submissions.store(
            {
                assignid: assignId,
                userid: await getUserId(userId, siteId),
                courseid: courseId,
                onlinetimemodified: own?.onlinetimemodified ?? timemodified,
                timecreated: own?.timecreated ?? now,
                timemodified: own?.timemodified ?? now,
                plugindata: JSON.stringify(own?.plugindata ?? {}),
                submitted: Number(submitted),
                submissionstatement: Number(acceptStatement),
            },
            siteId,
        );
    }

    /** What waits to be sent. Rejects when there is none. */
    getSubmission(assignId: number, userId?: number, siteId?: string): Promise<AssignOfflineSubmissionRow> {
        return submissions.get(assignId, userId, siteId);
    }

    async findSubmissionForForm(
        assignId: number,
        userId?: number,
        siteId?: string,
    ): Promise<WorkInForm<AssignOfflineSubmissionRow> | undefined> {
        return (await submissions.findForForm(assignId, userId, siteId)).at(0);
    }

    getAssignSubmissions(assignId: number, siteId?: string): Promise<AssignOfflineSubmissionRow[]> {
        return submissions.getAll(assignId, undefined, siteId);
    }

    deleteSubmission(assignId: number, userId?: number, siteId?: string): Promise<void> {
        return submissions.delete(assignId, userId, siteId);
    }

    // Grades.

    /** Takes the place of the student's grade for the same attempt that still waits, or was refused. */
    async submitGradingForm(grading: AssignGrading, siteId?: string): Promise<StoredGrade> {
        const { assignid, userid, isblind, attemptnumber } = grading;
        const db = await CoreSites.getSiteDb(siteId);
        const row: StoredGrade = {
            ...grading,
            outcomes: JSON.stringify(grading.outcomes),
            plugindata: JSON.stringify(grading.plugindata),
            began: grading.began ? JSON.stringify(grading.began) : null,
            timemodified: CoreTimeUtils.timestamp(),
        };
        const { sql, params } = db.getSqlInsertQuery(SUBMISSIONS_GRADES_TABLE, row);

        await db.executeBatch([
            // It may have been given before the first attempt, or by an app that didn't note whether the student is hidden.
            [
                `DELETE FROM ${SUBMISSIONS_GRADES_TABLE}
                WHERE assignid = ? AND userid = ? AND ifnull(isblind, ?) = ? AND max(attemptnumber, 0) = ?`,
                [assignid, userid, isblind ?? 0, isblind ?? 0, Math.max(attemptnumber, 0)],
            ],
            [sql, params],
        ]);

        return row;
    }

    /** What waits to be sent. Rejects when there is none. */
    getSubmissionGrade(assignId: number, userId?: number, siteId?: string): Promise<AssignOfflineGradeRow> {
        return grades.get(assignId, userId, siteId);
    }

    /** One for each attempt. */
    findGradesForForm(
        assignId: number,
        userId?: number,
        siteId?: string,
    ): Promise<WorkInForm<AssignOfflineGradeRow>[]> {
        return grades.findForForm(assignId, userId, siteId);
    }

    getAssignSubmissionsGrade(assignId: number, siteId?: string): Promise<AssignOfflineGradeRow[]> {
        return grades.getAll(assignId, undefined, siteId);
    }

    deleteSubmissionGrade(assignId: number, userId?: number, siteId?: string): Promise<void> {
        return grades.delete(assignId, userId, siteId);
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
            getFilesFolder(assignId, await getUserId(userId, siteId)),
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
}

export const AddonModAssignOffline = makeSingleton(AddonModAssignOfflineProvider);

/** Below the folder of what waits. */
export function getFilesFolder(assignId: number, userId: number): string {
    return `offlineassign/${assignId}/${userId}`;
}

export function readSubmission(row: StoredSubmission): AssignOfflineSubmissionRow {
    return { ...row, plugindata: CoreTextUtils.parseJSON<AssignPluginData>(row.plugindata, {}) };
}

export function readGrade(row: StoredGrade): AssignOfflineGradeRow {
    return {
        ...row,
        outcomes: CoreTextUtils.parseJSON<Record<number, number>>(row.outcomes, {}),
        plugindata: CoreTextUtils.parseJSON<AssignPluginData>(row.plugindata, {}),
        began: row.began ? CoreTextUtils.parseJSON<AssignGradeStart>(row.began) : undefined,
    };
}

/** Teams have the user id 0: what is stored for them is the user's own. */
async function getUserId(userId?: number, siteId?: string): Promise<number> {
    return userId || (await CoreSites.getSite(siteId)).getUserId();
}
