/*
 * Finds and downloads what somebody needs to work with an assignment offline. `getFiles` only
 * lists files, while `prefetch` reads everything from the site and queues the files. Both first
 * ask `getRows` whether the user may see the work of others: a list leads to one pass for each
 * row, `undefined` to a single pass for the user's own work. In each pass `readWork` reads a
 * status, and `getSubmissionFiles` asks the plug-ins for the files in it.
 */
import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { ActivityWsOptions, CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGroups } from '@core/services/groups';
import { ASSIGN_NO_PERMISSION } from '@core/site-protocol/assign';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { ignoreRefusal } from '@core/utils/site-refusals';
import { ASSIGN_COMPONENT } from '../../component';
import type { AddonModAssignProvider } from '../assign';
import type {
    AssignParticipantSubmission,
    AssignPluginRecord,
    AssignRecord,
    AssignStatusOptions,
    AssignSubmissionRecord,
} from '../types';

/**
 * What `readWork` takes from one status. After a refusal there is no submission and the lists are
 * empty, so callers need no case of their own for it.
 */
interface Work {
    submission?: AssignSubmissionRecord;

    /** What the student has got for it. */
    feedback: AssignPluginRecord[];

    /** The same for earlier attempts. */
    earlierFeedback: AssignPluginRecord[];

    /** What students get to work with. */
    attachments: RemoteFileInfo[];
}

/** Makes assignments available without a connection: to students their own work, to graders that of everybody. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModAssign';
    override modName = 'assign';
    override component = ASSIGN_COMPONENT;
    /**
     * Names must match as a whole, except that anything may stand before `files`: `introfiles`
     * matches, `submission` doesn't.
     */
    override updatesNames = /^configuration$|^.*files$|^submissions$|^grades$|^gradeitems$|^outcomes$|^comments$/;

    /** The site tells graders nothing of what others have handed in. */
    async canUseCheckUpdates({ id }: CourseModuleRecord, courseId: number): Promise<boolean> {
        const service = await this.loadService();
        // True only for somebody who can't see the submissions of others and whose own status can
        // be read.
        const canUse = async (): Promise<boolean> => {
            const assign = await service.getAssignment(courseId, id);
            const { canviewsubmissions } = await service.getSubmissions(assign.id, { cmId: id });

            return !canviewsubmissions && (await promiseWorks(service.getSubmissionStatus(assign.id, { cmId: id })));
        };

        // When the assignment or its submissions can't be read, the answer is no instead of an
        // error.
        return ignoreErrors(canUse(), false);
    }

    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        try {
            const service = await this.loadService();
            const options = { cmId: module.id };
            const assign = await service.getAssignment(courseId, module.id);
            const rows = await this.getRows(assign, await this.getGroupIds(assign), options);
            // The single empty owner names no user, which stands for the one who is signed in. An
            // empty list of rows is another case: a grader without students gets the files of the
            // assignment alone.
            const owners = rows ? rows.map(getOwner) : [{}];
            const files = await Promise.all(
                owners.map(async owner =>
                    this.getSubmissionFiles(assign, await this.readWork(assign, { ...options, ...owner }), !!rows),
                ),
            );

            return [...this.getAssignFiles(module, assign), ...files.flat()];
        } catch {
            // A single failed status that isn't a refusal ends here too, so an empty list doesn't
            // prove that the assignment has no files.
            return [];
        }
    }

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, siteId => this.prefetchAssign(module, courseId, siteId));
    }

    /**
     * `instance` is the id of the assignment itself, while the other methods here find it by the
     * id of the course module.
     */
    async sync({ instance = 0 }: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModAssignSync } = await import('../assign-sync');

        return AddonModAssignSync.syncAssign(instance, siteId);
    }

    /**
     * A module is loaded once and then shared, so each method can call this instead of keeping the
     * service in a field.
     */
    protected override async loadService(): Promise<AddonModAssignProvider> {
        return (await import('../assign')).AddonModAssign;
    }

    /**
     * The first three reads follow one another because each needs the result of the one before.
     * Only then is it known which of the two ways to go, and the rest can run side by side.
     */
    private async prefetchAssign(module: CourseModuleRecord, courseId: number, siteId: string): Promise<void> {
        const service = await this.loadService();
        const { CoreCourses } = await import('@core/features/courses/services/courses');
        // These options are handed down to the reads of submissions and statuses, so that a
        // download replaces what the device has instead of repeating it.
        const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const assign = await service.getAssignment(courseId, module.id, options);
        const groupIds = await this.getGroupIds(assign, siteId);
        const rows = await this.getRows(assign, groupIds, options);

        // A part that fails without `ignoreErrors` or `ignoreRefusal` around it makes the whole
        // download fail.
        await Promise.all([
            this.addToQueue(this.getAssignFiles(module, assign), module, siteId),
            // How large files may be depends on it.
            ignoreErrors(CoreCourses.getCourseByField('id', courseId, siteId)),
            rows
                ? this.prefetchForGrader(assign, module, groupIds, rows, options)
                : this.prefetchOwnWork(assign, module, options),
        ]);
    }

    private async prefetchOwnWork(
        assign: AssignRecord,
        module: CourseModuleRecord,
        options: ActivityWsOptions,
    ): Promise<void> {
        const service = await this.loadService();

        // `false` keeps the attachments for students among the files. It also leaves out the
        // unfiltered read in there, which follows below whether or not there is any feedback.
        await this.prefetchSubmission(assign, module, options, false);
        // The texts as they were written, to go on with them. Who may not see their own work has none.
        await ignoreErrors(service.getSubmissionStatus(assign.id, { ...options, filter: false }));
    }

    private async prefetchForGrader(
        assign: AssignRecord,
        module: CourseModuleRecord,
        groupIds: number[],
        rows: AssignParticipantSubmission[],
        options: ActivityWsOptions,
    ): Promise<void> {
        const service = await this.loadService();
        const { CoreUser } = await import('@core/features/user/services/user');

        // The requests grow with groups and students: groups 3 and 5 with 20 rows take two
        // summaries and at least 20 statuses, and another status for each row with a comment. Only
        // the summaries may fail without consequences, since they are merely numbers beside the
        // work itself.
        await Promise.all([
            service.getAssignmentGrades(assign.id, options),
            // The summaries of the groups.
            ...groupIds.map(groupId => ignoreErrors(service.getSubmissionStatus(assign.id, { ...options, groupId }))),
            ...rows.map(row => this.prefetchSubmission(assign, module, { ...options, ...getOwner(row) }, true)),
            this.prefetchOutcomes(assign, module, rows, options),
            CoreUser.prefetchUserAvatars(rows, 'userprofileimageurl', options.siteId),
        ]);
    }

    /** Only with them, the form for grading reads what each student got. */
    private async prefetchOutcomes(
        { course }: AssignRecord,
        { id }: CourseModuleRecord,
        rows: AssignParticipantSubmission[],
        { siteId }: ActivityWsOptions,
    ): Promise<void> {
        const { CoreCourse } = await import('@core/features/course/services/course');
        const info = await CoreCourse.getModuleBasicGradeInfo(id, siteId);
        // This also ends the method when the site gives no grade information at all.
        if (!info?.outcomes?.length) {
            return;
        }

        const { CoreGradesHelper } = await import('@core/features/grades/services/grades-helper');
        // Rows with a `blindid` are left out, as grades are asked for by user. With users 4 and 5,
        // of whom 5 has a `blindid`, the requests are for `undefined` and 4.
        const studentIds = rows.filter(({ blindid }) => !blindid).map(({ userid }) => userid);
        // The grader's own, for students whose grades are hidden.
        await Promise.all(
            [undefined, ...studentIds].map(userId =>
                ignoreErrors(CoreGradesHelper.getGradeModuleItems(course, id, userId, 0, siteId)),
            ),
        );
    }

    private addToQueue(files: RemoteFileInfo[], { id }: CourseModuleRecord, siteId = ''): Promise<unknown> {
        // The files are kept under the id of the course module, not that of the assignment.
        return CoreFilepool.addFilesToQueue(siteId, files, this.component, id);
    }

    private getAssignFiles(module: CourseModuleRecord, assign: AssignRecord): RemoteFileInfo[] {
        return [
            ...(assign.introattachments ?? []),
            ...this.getIntroFilesFromInstance(module, assign),
            ...(assign.activityattachments ?? []),
        ];
    }

    /** With 0 for all participants. */
    private async getGroupIds({ cmid }: AssignRecord, siteId?: string): Promise<number[]> {
        const { groups } = await CoreGroups.getActivityGroupInfo(cmid, false, undefined, siteId);

        // This list is never empty, because `getRows` asks once for each id: with none, a grader
        // would get no students at all.
        return groups.length ? groups.map(({ id }) => id) : [0];
    }

    /** What everybody in some groups has handed in. Nothing for those who may not see it. */
    private async getRows(
        assign: AssignRecord,
        groupIds: number[],
        options: ActivityWsOptions,
    ): Promise<AssignParticipantSubmission[] | undefined> {
        const service = await this.loadService();
        const { AddonModAssignHelper } = await import('../assign-helper');
        const { canviewsubmissions, submissions } = await service.getSubmissions(assign.id, options);
        // `undefined` and an empty list mean different things to the callers: the first sends them
        // to the user's own work, the second is a grader's view without students.
        if (!canviewsubmissions) {
            return undefined;
        }

        const lists = await Promise.all(
            groupIds.map(id => AddonModAssignHelper.getSubmissionsUserData(assign, submissions, id, options)),
        );

        // Somebody in two groups is in two lists, and would be downloaded twice. Lists with the
        // ids 4, 5 and 5, 6 become 4, 5, 6; of equal ids the last row counts.
        return [...new Map(lists.flat().map(row => [row.submitid, row])).values()];
    }

    /** Downloads what somebody has handed in and got for it, and what the plug-ins need beside their files. */
    private async prefetchSubmission(
        assign: AssignRecord,
        module: CourseModuleRecord,
        options: AssignStatusOptions,
        isGrader: boolean,
    ): Promise<void> {
        const { AddonModAssignFeedbackDelegate } = await import('../feedback-delegate');
        const { AddonModAssignSubmissionDelegate } = await import('../submission-delegate');
        const service = await this.loadService();
        // This has to come first, since the plug-ins to ask are part of the status.
        const work = await this.readWork(assign, options);
        const hasComment = work.feedback.some(plugin => service.getSubmissionPluginText(plugin));

        // Where a condition fails, `false` stands in the list, which `Promise.all` accepts as
        // done. Feedback plug-ins are only asked when there is a submission to hand them. Those of
        // earlier attempts add their files, but get no `prefetch` of their own.
        await Promise.all([
            // Graders edit the unfiltered comment, which has all its languages.
            isGrader &&
                hasComment &&
                ignoreRefusal(service.getSubmissionStatus(assign.id, { ...options, filter: false })),
            this.getSubmissionFiles(assign, work, isGrader, options.siteId).then(files =>
                this.addToQueue(files, module, options.siteId),
            ),
            ...(work.submission?.plugins ?? []).map(plugin =>
                AddonModAssignSubmissionDelegate.prefetch(assign, work.submission!, plugin, options.siteId),
            ),
            ...(work.submission ? work.feedback : []).map(plugin =>
                AddonModAssignFeedbackDelegate.prefetch(assign, work.submission!, plugin, options.siteId),
            ),
        ]);
    }

    /** What somebody has handed in and got for it. Nothing when the user may not see that. */
    private async readWork(assign: AssignRecord, options: AssignStatusOptions): Promise<Work> {
        const service = await this.loadService();

        try {
            const status = await service.getSubmissionStatusWithRetry(assign, options);
            const { intro = [], activity = [] } = status.assignmentdata?.attachments ?? {};

            return {
                submission: service.getSubmissionObjectFromAttempt(assign, status.lastattempt),
                feedback: status.feedback?.plugins ?? [],
                earlierFeedback: (status.previousattempts ?? []).flatMap(({ feedbackplugins = [] }) => feedbackplugins),
                attachments: [...intro, ...activity],
            };
        } catch (error) {
            // Only the refusal counts as no work. Any other error, such as a lost connection, goes
            // on to the caller; otherwise a student would look as if they had handed in nothing.
            if ((error as { errorcode?: string } | undefined)?.errorcode !== ASSIGN_NO_PERMISSION) {
                throw error;
            }

            return { feedback: [], earlierFeedback: [], attachments: [] };
        }
    }

    private async getSubmissionFiles(
        assign: AssignRecord,
        { submission, feedback, earlierFeedback, attachments }: Work,
        isGrader: boolean,
        siteId?: string,
    ): Promise<RemoteFileInfo[]> {
        const { AddonModAssignSubmissionDelegate } = await import('../submission-delegate');
        const { AddonModAssignFeedbackDelegate } = await import('../feedback-delegate');
        // The delegates need a submission for each plug-in, so without one there are no files,
        // even if there is feedback.
        const getFiles = (
            plugins: AssignPluginRecord[] = [],
            delegate: typeof AddonModAssignSubmissionDelegate | typeof AddonModAssignFeedbackDelegate,
        ): Promise<RemoteFileInfo[]>[] =>
            submission ? plugins.map(plugin => delegate.getPluginFiles(assign, submission, plugin, siteId)) : [];
        // The results keep this order whichever request ends first: submission, present feedback,
        // earlier feedback.
        const files = await Promise.all([
            ...getFiles(submission?.plugins, AddonModAssignSubmissionDelegate),
            ...getFiles([...feedback, ...earlierFeedback], AddonModAssignFeedbackDelegate),
        ]);

        // A grader's pass runs once for each student and would list the same attachments every
        // time.
        return [...(isGrader ? [] : attachments), ...files.flat()];
    }
}

export const AddonModAssignPrefetchHandler = makeSingleton(AddonModAssignPrefetchHandlerService);

/**
 * Takes `submitid`, the same id by which `getRows` tells rows apart. A row with `submitid` 31 and
 * `blindid` 31 gives user 31 with `isBlind` true; a missing or zero `blindid` gives false.
 */
function getOwner({ submitid, blindid }: AssignParticipantSubmission): AssignStatusOptions {
    return { userId: submitid, isBlind: !!blindid };
}
