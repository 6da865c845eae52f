/*
 * Lets plug-ins call the assignment services with long rows of positional arguments and turns
 * those into the calls that the services take. The three exports are proxies made by adapt: a
 * function listed here comes first, and other names reach the service itself. Grades go through
 * toGrading on the way in, and stored submissions and grades come out through readRows, so each
 * plug-in call ends in a service or in the rows on the device.
 */
import { AddonModAssign } from '@addons/mod/assign/services/assign';
import { AddonModAssignOffline, readGrade, readSubmission } from '@addons/mod/assign/services/assign-offline';
import { AddonModAssignSync } from '@addons/mod/assign/services/assign-sync';
import { GRADES } from '@addons/mod/assign/services/grade-outbox';
import { SUBMISSIONS } from '@addons/mod/assign/services/submission-outbox';
import type { AssignGrading, AssignPluginData, AssignRecord } from '@addons/mod/assign/services/types';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { uniqueArray } from '@core/utils/lists';
import { isWebServiceError } from '@core/utils/site-refusals';
import { adapt } from './adapt';
import { readRows, syncAll } from './stored-work';

/** A grade, as plug-ins give it. */
type Grade = [
    grade: number,
    attemptNumber: number,
    addAttempt: boolean,
    workflowState: string,
    applyToAll: boolean,
    outcomes?: Record<number, number>,
    pluginData?: AssignPluginData,
    siteId?: string,
];

/**
 * Inside these functions assign is the bare service, not this proxy. So assign.saveSubmission
 * below reaches the service's own function and doesn't call itself.
 */
export const ASSIGN = adapt(AddonModAssign, {
    getAssignmentByField: (
        assign,
        courseId: number,
        field: keyof AssignRecord & string,
        value: unknown,
        options?: ActivityWsOptions,
    ) => assign.getActivityByField(courseId, field, value, options),

    // Resolves to true once the site has the submission and to false when it was stored on the
    // device, except for the user's own work with allowOffline, where the service's answer is
    // passed on.
    async saveSubmission(
        assign,
        assignId: number,
        courseId: number,
        pluginData: AssignPluginData,
        allowOffline: boolean,
        timemodified: number,
        allowsDrafts = false,
        userId?: number,
        siteId?: string,
    ) {
        // The site is needed for its user id: a plug-in may name the current user explicitly, and
        // that must count as own work too.
        const site = await CoreSites.getSite(siteId);
        // Ids in a plug-in's data are texts.
        const isOwn = !userId || Number(userId) === site.getUserId();
        // The service handles own work that may wait offline. What goes on from here is another
        // user's work, or work that must be sent now.
        if (isOwn && allowOffline) {
            return assign.saveSubmission(assignId, courseId, pluginData, timemodified, allowsDrafts, siteId);
        }

        try {
            await assign.saveSubmissionOnline(assignId, pluginData, siteId);
            // What was just sent replaces a submission for this user that still waits on the
            // device. Left there, it could be sent later over the newer one.
            if (!isOwn) {
                await AddonModAssignOffline.deleteSubmission(assignId, userId, siteId);
            }

            return true;
        } catch (error) {
            // A web service error is the site's own refusal, so storing the work to send it again
            // would not help. Without allowOffline the caller gets any error.
            if (!allowOffline || isWebServiceError(error)) {
                throw error;
            }

            // Where the assignment has no drafts, saving is submitting, so the stored work is
            // marked as submitted at once.
            const isSubmitted = !allowsDrafts;
            // Reached just for another user: own work with allowOffline has returned above, and
            // without allowOffline the error was thrown. So userId is set here.
            await AddonModAssignOffline.saveSubmission(
                assignId,
                courseId,
                pluginData,
                timemodified,
                isSubmitted,
                userId,
                siteId,
            );

            return false;
        }
    },

    // False means that the submission waits on the device. With forceOffline the site isn't tried
    // at all.
    async submitForGrading(
        assign,
        assignId: number,
        courseId: number,
        acceptStatement: boolean,
        timemodified: number,
        forceOffline = false,
        siteId?: string,
    ) {
        if (!forceOffline) {
            return assign.submitForGrading(assignId, courseId, acceptStatement, timemodified, siteId);
        }

        // The undefined user keeps siteId in its right place in the call and names no user for the
        // mark.
        const [offline, user] = [AddonModAssignOffline, undefined];
        await offline.markSubmitted(assignId, courseId, true, acceptStatement, timemodified, user, siteId);

        return false;
    },

    // The rest parameter gathers what follows courseId, so grade[7] is the siteId at the end of
    // the Grade tuple. Adding a member before it shifts that index.
    submitGradingForm: (assign, assignId: number, userId: number, courseId: number, ...grade: Grade) =>
        assign.submitGradingForm(toGrading(assignId, userId, courseId, grade), grade[7]),
    // Plug-ins give no course for this call, so the grading carries 0 as its courseid.
    submitGradingFormOnline: (assign, assignId: number, userId: number, ...grade: Grade) =>
        assign.submitGradingFormOnline(toGrading(assignId, userId, 0, grade), grade[7]),
});

/**
 * The functions with an unused first parameter read the tables directly, without the offline
 * service.
 */
export const ASSIGN_OFFLINE = adapt(AddonModAssignOffline, {
    submitGradingForm: (offline, assignId: number, userId: number, courseId: number, ...grade: Grade) =>
        offline.submitGradingForm(toGrading(assignId, userId, courseId, grade), grade[7]),
    getAllSubmissions: (_, siteId?: string) => readSubmissions({}, siteId),
    getAllSubmissionsGrade: (_, siteId?: string) => readGrades({}, siteId),
    getAssignSubmissionsFormatted: (_, conditions?: object, siteId?: string) => readSubmissions(conditions, siteId),
    getAssignSubmissionsGradeFormatted: (_, conditions?: object, siteId?: string) => readGrades(conditions, siteId),
    // An assignment counts if it has a stored submission or a stored grade, and is listed once if
    // it has both: submissions for 5 and 8 with a grade for 5 give 5 and 8.
    async getAllAssigns(_, siteId?: string) {
        const rows = [...(await readSubmissions({}, siteId)), ...(await readGrades({}, siteId))];

        return uniqueArray(rows.map(({ assignid }) => assignid));
    },
});

export const ASSIGN_SYNC = adapt(AddonModAssignSync, {
    syncAssignIfNeeded: (sync, assignId: number, siteId?: string) => sync.syncItemIfNeeded(assignId, siteId),
    syncAllAssignments: syncAll,
    // Scale values count from 1, so 0 means that nothing matches. With the options "Poor, Good,
    // Great", "Good" is at index 1 and gives 2. The options are trimmed before comparing, the
    // selected text isn't.
    getSelectedScaleId: (_, options: string, selected: string) =>
        options.split(',').findIndex(option => option.trim() === selected) + 1,
});

/**
 * A const that ASSIGN_OFFLINE above uses before its definition. That works because it is read when
 * a plug-in calls, after the module has loaded.
 */
const readSubmissions = async (
    conditions: object = {},
    siteId?: string,
): Promise<ReturnType<typeof readSubmission>[]> =>
    (await readRows(SUBMISSIONS, conditions, siteId)).map(row => readSubmission(row));
const readGrades = async (conditions: object = {}, siteId?: string): Promise<ReturnType<typeof readGrade>[]> =>
    (await readRows(GRADES, conditions, siteId)).map(row => readGrade(row));

/**
 * The order of the destructured tuple must match Grade. Outcomes and plug-in data that are left
 * out become empty objects, and the siteId at the end is ignored here, as callers pass it on
 * themselves.
 */
function toGrading(
    assignid: number,
    userid: number,
    courseid: number,
    [grade, attemptnumber, addAttempt, workflowstate, applyToAll, outcomes = {}, plugindata = {}]: Grade,
): AssignGrading {
    // The flags travel as numbers: an addAttempt of true gives an addattempt of 1, false gives 0.
    const others = {
        addattempt: Number(addAttempt),
        applytoall: Number(applyToAll),
        // Whoever grades now has seen the grades until now.
        onlinegradeddate: CoreTimeUtils.timestamp(),
    };

    return { assignid, userid, courseid, grade, attemptnumber, workflowstate, outcomes, plugindata, ...others };
}
