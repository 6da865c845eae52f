import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreGoneError } from '@core/classes/errors/goneerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreInterceptor } from '@core/classes/interceptor';
import { inTurn } from '@core/classes/outbox/turns';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreComments } from '@core/features/comments/services/comments';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreGrades } from '@core/features/grades/services/grades';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import type { WSWarning } from '@core/services/ws/types';
import {
    AddonModAssignGradingStates,
    AddonModAssignSubmissionStatusValues,
    ASSIGN_GROUP_WARNINGS,
    ASSIGN_NO_PERMISSION,
    ASSIGN_WARNINGS,
} from '@core/site-protocol/assign';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { ASSIGN_COMPONENT } from '../component';
import { AddonModAssignOffline } from './assign-offline';
import { AddonModAssignSync } from './assign-sync';
import { GRADES } from './grade-outbox';
import { SUBMISSIONS } from './submission-outbox';
import { getAssignPluginFiles } from './plugin-parts';
import * as rules from './rules';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';
import type {
    AssignAttemptRecord,
    AssignGradeRecord,
    AssignGrading,
    AssignParticipantRecord,
    AssignParticipantSubmission,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignStatusOptions,
    AssignSubmissionRecord,
    AssignSubmissions,
    AssignSubmissionStatusRecord,
} from './types';

interface OfAssignments<Data> {
    assignments: ({ assignmentid: number } & Data)[];
    warnings?: WSWarning[];
}

interface UserMapping {
    /** Hides the user from the graders. */
    id: number;
    userid: number;
}

/** Reads assignments and what is handed in for them, and takes submissions and grades, also without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignProvider extends CoreCourseActivityServiceBase<AssignRecord> {
    static readonly COMPONENT = ASSIGN_COMPONENT;
    static readonly WARN_GROUPS_REQUIRED = ASSIGN_GROUP_WARNINGS.REQUIRED;
    static readonly WARN_GROUPS_OPTIONAL = ASSIGN_GROUP_WARNINGS.OPTIONAL;

    // Screens raise these after what they have done.
    static readonly STARTED_EVENT = 'addon_mod_assign_submission_started';
    static readonly SUBMISSION_SAVED_EVENT = 'addon_mod_assign_submission_saved';
    static readonly SUBMITTED_FOR_GRADING_EVENT = 'addon_mod_assign_submitted_for_grading';
    static readonly GRADED_EVENT = 'addon_mod_assign_graded';

    constructor() {
        super({ modName: 'assign', component: ASSIGN_COMPONENT });
    }

    // Assignments.

    getAssignment(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<AssignRecord> {
        return this.getActivityByField(courseId, 'cmid', cmId, options);
    }

    getAssignmentById(courseId: number, assignId: number, options?: ActivityWsOptions): Promise<AssignRecord> {
        return this.getActivityByField(courseId, 'id', assignId, options);
    }

    override async getActivityByField(
        courseId: number,
        field: string & keyof AssignRecord,
        value: unknown,
        options: ActivityWsOptions = {},
    ): Promise<AssignRecord> {
        const read = (parameters: object): Promise<{ courses: { assignments: AssignRecord[] }[] }> =>
            this.read(
                'mod_assign_get_assignments',
                { courseids: [courseId], ...parameters },
                { cacheKey: this.getCacheKey('assign', courseId), updateFrequency: CoreSite.FREQUENCY_RARELY },
                { ...options, cmId: undefined },
            );
        // Older sites don't know it. Without a connection, their answer is stored under the other question.
        const { courses } = await read({ includenotenrolledcourses: true }).catch(() => read({}));
        // Unlike the records of other activities, these name the course module id "cmid".
        const key = field === 'coursemodule' ? 'cmid' : field;
        const assign = courses.at(0)?.assignments.find(candidate => String(candidate[key]) === String(value));

        if (!assign) {
            throw new CoreGoneError(Translate.instant('core.course.modulenotfound'));
        }

        return { ...assign, coursemodule: assign.cmid };
    }

    override async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await CoreSites.getSite(siteId)).wsAvailable('mod_assign_get_assignments');
    }

    // What was handed in.

    /** With blind marking, the id that hides a user from the graders. */
    async getAssignmentUserMappings(assignId: number, userId = 0, options?: ActivityWsOptions): Promise<number> {
        if (userId <= 0) {
            return -1;
        }

        return (await this.findUserMapping(assignId, ({ userid }) => userid === userId, options)).id;
    }

    /** The opposite: who was hidden by an id. */
    async getRevealedUser(assignId: number, blindId: number, options?: ActivityWsOptions): Promise<number> {
        return (await this.findUserMapping(assignId, ({ id }) => id === blindId, options)).userid;
    }

    private async findUserMapping(
        assignId: number,
        isWanted: (mapping: UserMapping) => boolean,
        options?: ActivityWsOptions,
    ): Promise<UserMapping> {
        const { assignments, warnings } = await this.read<OfAssignments<{ mappings: UserMapping[] }>>(
            'mod_assign_get_user_mappings',
            { assignmentids: [assignId] },
            { cacheKey: this.getCacheKey('usermappings', assignId), updateFrequency: CoreSite.FREQUENCY_OFTEN },
            options,
        );
        const mappings = assignments.find(({ assignmentid }) => assignmentid === assignId)?.mappings;
        const mapping = mappings?.find(isWanted);

        if (!mapping) {
            throw !mappings && warnings?.length
                ? new CoreWSError(warnings[0])
                : new CoreError('Assignment user mappings not found');
        }

        return mapping;
    }

    async getAssignmentGrades(assignId: number, options?: ActivityWsOptions): Promise<AssignGradeRecord[]> {
        const { assignments, warnings } = await this.read<OfAssignments<{ grades: AssignGradeRecord[] }>>(
            'mod_assign_get_grades',
            { assignmentids: [assignId] },
            { cacheKey: this.getCacheKey('grades', assignId) },
            options,
        );
        const found = assignments.find(({ assignmentid }) => assignmentid === assignId);

        if (found) {
            return found.grades;
        }
        if (warnings?.[0]?.warningcode === ASSIGN_WARNINGS.NO_GRADES) {
            return [];
        }

        throw warnings?.length ? new CoreWSError(warnings[0]) : new CoreError('Assignment grades not found.');
    }

    /** All that was handed in, for those who may see it. */
    async getSubmissions(assignId: number, options?: ActivityWsOptions): Promise<AssignSubmissions> {
        const { assignments, warnings } = await this.read<OfAssignments<{ submissions: AssignSubmissionRecord[] }>>(
            'mod_assign_get_submissions',
            { assignmentids: [assignId] },
            { cacheKey: this.getCacheKey('submissions', assignId), updateFrequency: CoreSite.FREQUENCY_OFTEN },
            options,
        );

        if (warnings?.[0]?.warningcode === ASSIGN_WARNINGS.NO_PERMISSION) {
            return { canviewsubmissions: false };
        }
        if (!assignments.length) {
            throw new CoreError('Assignment submissions not found');
        }

        return { canviewsubmissions: true, submissions: assignments[0].submissions };
    }

    /** What somebody has handed in and got for it, and a summary for graders. Rejects with "nopermission" from the site. */
    async getSubmissionStatus(
        assignId: number,
        options: AssignStatusOptions = {},
    ): Promise<AssignSubmissionStatusRecord> {
        const { groupId = 0, filter = true } = options;
        const userid = options.userId || (await CoreSites.getSite(options.siteId)).getUserId();
        const key = this.getStatusKey(assignId, userid, groupId, options.isBlind);

        return this.read<AssignSubmissionStatusRecord>(
            'mod_assign_get_submission_status',
            { assignid: assignId, userid, ...(groupId ? { groupid: groupId } : {}) },
            {
                cacheKey: filter ? key : `${key}:raw`,
                getCacheUsingCacheKey: true,
                filter,
                rewriteurls: filter,
                // Without a connection it is good to know, too.
                cacheErrors: [ASSIGN_NO_PERMISSION],
                typeExpected: 'record',
            },
            options,
        );
    }

    /** Asks the site when the stored answer is from before there was a submission. */
    async getSubmissionStatusWithRetry(
        assign: AssignRecord,
        options: AssignStatusOptions = {},
    ): Promise<AssignSubmissionStatusRecord> {
        const allOptions = { cmId: assign.cmid, ...options };
        const status = await this.getSubmissionStatus(assign.id, allOptions);

        return this.getSubmissionObjectFromAttempt(assign, status.lastattempt)
            ? status
            : ignoreErrors(
                  this.getSubmissionStatus(assign.id, { ...allOptions, readingStrategy: ReadingStrategy.ONLY_NETWORK }),
                  status,
              );
    }

    /** @param groupId Without it, all. */
    listParticipants(assignId: number, groupId = 0, options?: ActivityWsOptions): Promise<AssignParticipantRecord[]> {
        return this.read(
            'mod_assign_list_participants',
            { assignid: assignId, groupid: groupId, filter: '' },
            {
                cacheKey: this.getCacheKey('participants', assignId, groupId),
                updateFrequency: CoreSite.FREQUENCY_OFTEN,
                typeExpected: 'object',
            },
            options,
        );
    }

    /** The submission that counts: with teams, that of the team. */
    getSubmissionObjectFromAttempt(
        assign: AssignRecord,
        attempt?: AssignAttemptRecord,
    ): AssignSubmissionRecord | undefined {
        return rules.getSubmissionObjectFromAttempt(assign, attempt);
    }

    getSubmissionPluginAttachments(plugin: AssignPluginRecord): RemoteFileInfo[] {
        return getAssignPluginFiles(plugin);
    }

    /** @param keepUrls Leaves the placeholders of files as they are stored. */
    getSubmissionPluginText({ editorfields = [], fileareas }: AssignPluginRecord, keepUrls = false): string {
        const text = editorfields.map(field => field.text).join('');

        return keepUrls ? text : CoreTextUtils.replacePluginfileUrls(text, fileareas?.at(0)?.files);
    }

    // What the user may do, and how it is said.

    /** Whether the dates and locks let the user hand something in. */
    isSubmissionOpen(assign?: AssignRecord, status?: AssignSubmissionStatusRecord): boolean {
        return rules.isSubmissionOpen(assign, status);
    }

    /** Whether the user may submit for grading when the site can't be asked. It must not be empty, either. */
    canSubmitOffline(assign: AssignRecord, status: AssignSubmissionStatusRecord): boolean {
        return rules.canSubmitOffline(assign, status);
    }

    /** Whether graders see ids in place of names. */
    isBlindMarking(assign: AssignRecord): boolean {
        return rules.isBlindMarking(assign);
    }

    /** The names of the plug-ins whose part the user has to edit on the site. */
    async getUnsupportedEditPlugins(plugins: AssignPluginRecord[]): Promise<string[]> {
        const answers = await Promise.all(
            plugins.map(({ type }) => AddonModAssignSubmissionDelegate.isPluginSupportedForEdit(type)),
        );

        return plugins.filter((_, index) => !answers[index]).map(({ name }) => name);
    }

    async needsSubmissionToBeGraded(submission: AssignParticipantSubmission, assignId: number): Promise<boolean> {
        const { GRADED, MARKING_WORKFLOW_STATE_RELEASED } = AddonModAssignGradingStates;
        const { status, gradingstatus, submitid, blindid, timemodified } = submission;

        if (status !== AddonModAssignSubmissionStatusValues.SUBMITTED) {
            return false;
        }
        if (gradingstatus !== GRADED && gradingstatus !== MARKING_WORKFLOW_STATE_RELEASED) {
            return true;
        }

        const { feedback } = await this.getSubmissionStatus(assignId, { userId: submitid, isBlind: !!blindid });

        return !feedback?.gradeddate || feedback.gradeddate < timemodified;
    }

    /** Names a colour of Ionic. */
    getSubmissionStatusColor(status: string): string {
        return rules.getSubmissionStatusColor(status);
    }

    /** Names a colour of Ionic. Empty without a state. */
    getSubmissionGradingStatusColor(status?: string): string {
        return rules.getSubmissionGradingStatusColor(status);
    }

    getSubmissionGradingStatusTranslationId(status?: string): string | undefined {
        return rules.getSubmissionGradingStatusTranslationId(status);
    }

    // What the user does. What is kept on the device is sent by `AddonModAssignSync`.

    /** Begins an attempt with a time limit. That needs a connection. */
    async startSubmission(assignId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const { warnings = [] } = await site.write<{ warnings?: WSWarning[] }>(
            'mod_assign_start_submission',
            { assignid: assignId },
            { typeExpected: 'record' },
        );
        const harmless: string[] = [ASSIGN_WARNINGS.NO_TIME_LIMIT, ASSIGN_WARNINGS.ALREADY_STARTED];

        throwWarning(warnings.filter(({ warningcode }) => !harmless.includes(warningcode)));
    }

    /**
     * Stores a submission and tries to send it.
     *
     * @param pluginData As the plug-ins have prepared it for the device. A function for who has files to store.
     * @param timemodified Of the submission that the user has changed, as the site told it.
     * @param allowsDrafts Without drafts, what is saved is submitted.
     * @returns Whether the site has it. If not, it gets it later.
     */
    async saveSubmission(
        assignId: number,
        courseId: number,
        pluginData: AssignPluginData | (() => Promise<AssignPluginData>),
        timemodified: number,
        allowsDrafts = false,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<boolean> {
        const row = await inTurn(siteId, SUBMISSIONS.table, async () =>
            AddonModAssignOffline.saveSubmission(
                assignId,
                courseId,
                typeof pluginData === 'function' ? await pluginData() : pluginData,
                timemodified,
                !allowsDrafts,
                undefined,
                siteId,
            ),
        );

        return AddonModAssignSync.deliver(SUBMISSIONS, row, siteId);
    }

    /** @param pluginData As the plug-ins have prepared it for the site. */
    async saveSubmissionOnline(assignId: number, pluginData: AssignPluginData, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        throwWarning(
            await site.write<WSWarning[]>('mod_assign_save_submission', {
                assignmentid: assignId,
                plugindata: pluginData,
            }),
        );
        await ignoreErrors(this.invalidateAllSubmissionData(assignId, site.getId()));
    }

    /**
     * Submits what was saved, together with what still waits on the device.
     *
     * @param timemodified Of the submission, as the site told it.
     * @returns Whether the site has it. If not, it gets it later.
     */
    async submitForGrading(
        assignId: number,
        courseId: number,
        acceptStatement: boolean,
        timemodified: number,
        siteId?: string,
    ): Promise<boolean> {
        const row = await AddonModAssignOffline.markSubmitted(
            assignId,
            courseId,
            true,
            acceptStatement,
            timemodified,
            undefined,
            siteId,
        );

        return AddonModAssignSync.deliver(SUBMISSIONS, row, siteId);
    }

    async submitForGradingOnline(assignId: number, acceptStatement: boolean, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        throwWarning(
            await site.write<WSWarning[]>('mod_assign_submit_for_grading', {
                assignmentid: assignId,
                acceptsubmissionstatement: acceptStatement,
            }),
        );
        await ignoreErrors(this.invalidateAllSubmissionData(assignId, site.getId()));
    }

    /** Gives a grade with feedback. Returns whether the site has it. If not, it gets it later. */
    async submitGradingForm(grading: AssignGrading, siteId?: string): Promise<boolean> {
        const row = await AddonModAssignOffline.submitGradingForm(grading, siteId);

        return AddonModAssignSync.deliver(GRADES, row, siteId);
    }

    async submitGradingFormOnline(grading: AssignGrading, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const { assignid, grade, attemptnumber, addattempt, workflowstate, applytoall } = grading;
        const userid = grading.userid || site.getUserId();
        const outcomes = Object.entries(grading.outcomes).map(([item, value]) => [`outcome_${item}[${userid}]`, value]);
        const form = {
            ...grading.plugindata,
            grade,
            attemptnumber,
            addattempt,
            workflowstate,
            applytoall,
            ...Object.fromEntries(outcomes),
        };

        throwWarning(
            await site.write<WSWarning[]>('mod_assign_submit_grading_form', {
                assignmentid: assignid,
                userid,
                jsonformdata: JSON.stringify(CoreInterceptor.serialize(form, true)),
            }),
        );
        await ignoreErrors(
            allPromises([
                this.invalidateAllSubmissionData(assignid, site.getId()),
                this.invalidateAssignmentGradesData(assignid, site.getId()),
                CoreGrades.invalidateAllCourseGradesData(grading.courseid, site.getId()),
            ]),
        );
    }

    // What was looked at.

    /** For those who see all submissions, together with `logView`. */
    logGradingView(assignId: number, siteId?: string): Promise<void> {
        return this.log('mod_assign_view_grading_table', assignId, siteId);
    }

    /** For those who see only their own, together with `logView`. */
    logSubmissionView(assignId: number, siteId?: string): Promise<void> {
        return this.log('mod_assign_view_submission_status', assignId, siteId);
    }

    // Forgetting what was read.

    invalidateAssignmentData(courseId: number, siteId?: string): Promise<void> {
        return this.invalidateActivities(courseId, siteId);
    }

    invalidateAssignmentUserMappingsData(assignId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCacheKey('usermappings', assignId), siteId);
    }

    invalidateAssignmentGradesData(assignId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCacheKey('grades', assignId), siteId);
    }

    /** The list of submissions. */
    invalidateSubmissionData(assignId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCacheKey('submissions', assignId), siteId);
    }

    /** The list of submissions, and what is known of each. */
    async invalidateAllSubmissionData(assignId: number, siteId?: string): Promise<void> {
        await allPromises([
            this.invalidateSubmissionData(assignId, siteId),
            this.invalidateAll(this.getCacheKey('submissions', assignId), siteId),
        ]);
    }

    /** Takes what `getSubmissionStatus` was given. */
    async invalidateSubmissionStatusData(
        assignId: number,
        userId?: number,
        groupId = 0,
        isBlind = false,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const key = this.getStatusKey(assignId, userId || site.getUserId(), groupId, isBlind);

        await allPromises([this.invalidate(key, siteId), this.invalidate(`${key}:raw`, siteId)]);
    }

    /** Those of all groups. */
    invalidateListParticipantsData(assignId: number, siteId?: string): Promise<void> {
        return this.invalidateAll(this.getCacheKey('participants', assignId), siteId);
    }

    protected override async invalidateDetails({ id, cmid, course }: AssignRecord, siteId: string): Promise<void> {
        await allPromises([
            this.invalidateAllSubmissionData(id, siteId),
            this.invalidateAssignmentUserMappingsData(id, siteId),
            this.invalidateAssignmentGradesData(id, siteId),
            this.invalidateListParticipantsData(id, siteId),
            CoreComments.invalidateCommentsByInstance('module', cmid, siteId),
            CoreGrades.invalidateAllCourseGradesData(course, siteId),
        ]);
    }

    private log(functionName: string, assignId: number, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(functionName, { assignid: assignId }, ASSIGN_COMPONENT, assignId, siteId);
    }

    /** Begins like the key of the list of submissions. */
    private getStatusKey(assignId: number, userId = 0, groupId = 0, isBlind = false): string {
        return this.getCacheKey('submissions', assignId, userId, groupId, Number(isBlind));
    }

    private async invalidateAll(prefix: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKeyStartingWith(`${prefix}:`);
    }
}

export const AddonModAssign = makeSingleton(AddonModAssignProvider);

function throwWarning(warnings: WSWarning[]): void {
    // Anything else comes from somewhere between the app and the site.
    if (!Array.isArray(warnings)) {
        throw new CoreError(Translate.instant('core.errorunreadableanswer'));
    }
    if (warnings.length) {
        throw new CoreWSError(warnings[0]);
    }
}
