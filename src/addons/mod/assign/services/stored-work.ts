import type { Outbox } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { isGoneFromSite } from '@core/utils/site-refusals';
import { AddonModAssign } from './assign';
import type { StoredGrade, StoredSubmission } from './database/assign';
import { isBlindMarking } from './rules';
import type { AssignRecord, AssignSubmissionStatusRecord } from './types';

/** What a row belongs to. */
export type OfAssignment = Pick<StoredSubmission, 'assignid' | 'courseid' | 'userid'>;

export function getItem(row: OfAssignment): ReturnType<Outbox<StoredSubmission>['getItem']> {
    return {
        syncId: row.assignid,
        instanceId: row.assignid,
        name: async siteId => getPlainName((await getAssign(row, siteId)).name),
        courseId: row.courseid,
        event: { assignId: row.assignid },
    };
}

export async function getAssign({ courseid, assignid }: OfAssignment, siteId: string): Promise<AssignRecord> {
    const read = (readingStrategy: ReadingStrategy): Promise<AssignRecord> =>
        AddonModAssign.getAssignmentById(courseid, assignid, { readingStrategy, siteId });

    try {
        return await read(ReadingStrategy.PREFER_CACHE);
    } catch (error) {
        if (!isGoneFromSite(error)) {
            throw error;
        }

        // It may only have been hidden when the device read the list.
        return read(ReadingStrategy.ONLY_NETWORK);
    }
}

/** Whom a grade is for. By now, the id that has hidden a student may be that of somebody else. */
export async function findStudent(
    { assignid, courseid, isblind, userid }: OfAssignment & Pick<StoredGrade, 'isblind'>,
    siteId: string,
): Promise<{ userId: number; isBlind: boolean }> {
    if (!(isblind ?? isBlindMarking(await getAssign({ assignid, courseid, userid }, siteId)))) {
        return { userId: userid, isBlind: false };
    }

    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const isBlind = isBlindMarking(await AddonModAssign.getAssignmentById(courseid, assignid, options));

    return {
        userId: isBlind ? userid : await AddonModAssign.getRevealedUser(assignid, userid, options),
        isBlind,
    };
}

/** As the site has it now. @param filter False for the texts as they were written. */
export async function getStatusOnSite(
    row: OfAssignment,
    siteId: string,
    filter = true,
    readingStrategy = ReadingStrategy.ONLY_NETWORK,
): Promise<AssignSubmissionStatusRecord> {
    // Nobody is hidden from himself.
    const student = 'onlinegradeddate' in row ? await findStudent(row, siteId) : { userId: row.userid };
    const assign = await getAssign(row, siteId);

    return AddonModAssign.getSubmissionStatus(assign.id, {
        ...student,
        cmId: assign.cmid,
        readingStrategy,
        filter,
        siteId,
    });
}

/**
 * Has the device know what the site has made of the work, so that people can go on with it when the connection ends. Until
 * then the row stays: without it, the next one would begin with an older text, and be taken for a conflict with this one.
 */
export async function readAgain(row: OfAssignment, siteId: string): Promise<AssignSubmissionStatusRecord> {
    const [shown] = await Promise.all([getStatusOnSite(row, siteId), getStatusOnSite(row, siteId, false)]);

    return shown;
}
