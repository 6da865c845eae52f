/*
 * Shows the page of one assignment in one of two views: whoever may see all submissions gets the
 * summary of a group, others their own submission. A load reads everything first and returns a
 * function that sets the fields in one synchronous step, so a load that fails leaves the shown
 * content as it was. The chosen group is kept in `loader.choice`, which loading, invalidating and
 * opening the list share. Events about handing in, starting and grading cause further loads, and
 * the child component for the own submission is told separately, since it has a loader of its own.
 */
import { Component, type OnDestroy, ViewChild } from '@angular/core';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import type { ShowContent } from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { ASSIGN_NO_PERMISSION } from '@core/site-protocol/assign';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { AddonModAssignListFilterName } from '../../classes/submissions-source';
import { AddonModAssign, AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignSync, type AddonModAssignSyncResult } from '../../services/assign-sync';
import type { AssignGradingSummary, AssignRecord } from '../../services/types';
import { AddonModAssignSubmissionComponent } from '../submission/submission';
import { AddonModAssignTaskComponent } from '../task/task';

/**
 * Looked up with `String(value)`, so that a boolean and a text can share one table: true finds the
 * entry 'true'. A value without an entry, such as false, ends up as an empty text.
 */
const GROUP_WARNINGS: Record<string, string> = {
    true: 'ungroupedusers',
    [AddonModAssignProvider.WARN_GROUPS_REQUIRED]: 'ungroupedusers',
    [AddonModAssignProvider.WARN_GROUPS_OPTIONAL]: 'ungroupedusersoptional',
};

/** An assignment: for learners their own submission, for teachers how many are there and what is left to grade. */
@Component({
    selector: 'addon-mod-assign-index',
    imports: [
        AddonModAssignSubmissionComponent,
        AddonModAssignTaskComponent,
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreGroupSelectorComponent,
        CoreLoadingComponent,
        LIST_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModAssignIndexComponent
    extends CoreCourseModuleMainActivityComponent<AddonModAssignSyncResult>
    implements OnDestroy
{
    /**
     * Undefined while the child isn't drawn, so every use has to allow for that.
     */
    @ViewChild(AddonModAssignSubmissionComponent) submissionComponent?: AddonModAssignSubmissionComponent;

    protected override readonly service = AddonModAssign;
    protected override readonly sender = AddonModAssignSync;

    /**
     * Undefined until the first load is shown. Events that come earlier match no assignment and
     * are ignored.
     */
    assign?: AssignRecord;
    canViewAllSubmissions = false;
    canViewOwnSubmission = false;
    timeRemaining?: string;
    lateSubmissions?: string;
    /**
     * Also what `readGroups` falls back to when the groups can't be read: at first this empty
     * value, later the groups last shown.
     */
    groupInfo: ActivityGroupInfo = {
        groups: [],
        separateGroups: false,
        visibleGroups: false,
        defaultGroupId: 0,
        canAccessAllGroups: false,
    };
    summary?: AssignGradingSummary;
    needsGradingAvailable = false;

    /** What students get to work with. */
    protected files: RemoteFileInfo[] = [];
    protected readonly filters = AddonModAssignListFilterName;
    protected readonly currentUserId = CoreSites.getCurrentSiteUserId();
    private listeners: ListenerHandle[] = [];

    protected override prepare(): void {
        super.prepare();
        this.loader.followTime();
        this.listen();
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        // Otherwise the handlers would go on loading for a page that is gone.
        this.listeners.forEach(listener => listener.off());
    }

    /**
     * The child is no page of its own, so it learns only from here that it is open. Its grade
     * editor depends on that.
     */
    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        this.submissionComponent?.ionViewDidEnter();
    }

    override ionViewDidLeave(): void {
        super.ionViewDidLeave();
        this.submissionComponent?.ionViewDidLeave();
    }

    /** Opens the list of submissions: all of them, or those of a status if there are any. */
    protected async goToSubmissionList(status?: string, hasSubmissions = false): Promise<void> {
        // Without a status the whole list opens, even if it is empty. With one, nothing happens
        // unless the caller says that there are submissions.
        if (status !== undefined && !hasSubmissions) {
            return;
        }

        await this.openPage('submission', { groupId: this.loader.choice.groupId, moduleName: this.moduleName, status });
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const { id: cmId } = this.module;
        const assign = await AddonModAssign.getAssignment(this.courseId, cmId);
        // Decides which of the two views is read and shown.
        const canviewsubmissions = await this.readWhetherAllAreVisible(assign);
        let showOwn: ShowContent = () => undefined;

        if (canviewsubmissions) {
            const { groupInfo, groupId } = await this.readGroups(assign);
            // A failure isn't ignored here, unlike while finding out who may see all: it makes the
            // load fail.
            const summary = await this.readSummary(assign, groupId);

            // The group is written back only now, so a load that fails doesn't change the choice.
            showOwn = () => {
                this.showTimes(assign);
                this.groupInfo = groupInfo;
                this.loader.choice.groupId = groupId;
                this.showSummary(summary);
            };
        } else {
            const canViewOwnSubmission = await this.readWhetherOwnIsVisible(assign.id, cmId);
            showOwn = () => (this.canViewOwnSubmission = canViewOwnSubmission);
        }

        // Nothing in here waits. The event comes last, so whoever handles it finds the fields
        // already set.
        return () => {
            this.assign = assign;
            this.description = assign.intro;
            this.files = [...(assign.introattachments ?? []), ...(assign.activityattachments ?? [])];
            this.canViewAllSubmissions = canviewsubmissions;
            showOwn();
            this.dataRetrieved.emit(assign);
        };
    }

    protected override async invalidateContent(): Promise<void> {
        const { assign, courseId } = this;

        // Before the first load there is no assignment, and the entries that need its id come out
        // as undefined, which `Promise.all` accepts. The summary is dropped for the chosen group,
        // the one that the next load starts from.
        await Promise.all([
            AddonModAssign.invalidateAssignmentData(courseId),
            this.submissionComponent?.invalidateAndRefresh(),
            assign && AddonModAssign.invalidateAllSubmissionData(assign.id),
            assign &&
                this.canViewAllSubmissions &&
                AddonModAssign.invalidateSubmissionStatusData(assign.id, undefined, this.loader.choice.groupId),
        ]);
    }

    protected override hasSyncSucceed({ updated }: AddonModAssignSyncResult): boolean {
        if (updated) {
            // Not awaited: the child reads its part anew while the result goes back to the caller.
            void this.submissionComponent?.invalidateAndRefresh();
        }

        return updated;
    }

    protected override async logActivity(): Promise<void> {
        const { assign } = this;
        if (!assign) {
            return;
        }

        // A view that can't be logged must not keep the following ones from being logged.
        await ignoreErrors(AddonModAssign.logView(assign.id));
        this.analyticsLogEvent('mod_assign_view_assign');

        // Whoever may see neither all submissions nor their own is logged with the general view
        // alone.
        if (this.canViewAllSubmissions) {
            await ignoreErrors(AddonModAssign.logGradingView(assign.id));
            this.analyticsLogEvent('mod_assign_view_grading_table', { sendUrl: false });
        } else if (this.canViewOwnSubmission) {
            await ignoreErrors(AddonModAssign.logSubmissionView(assign.id));
            this.analyticsLogEvent('mod_assign_view_submission_status', { sendUrl: false });
        }
    }

    private listen(): void {
        const { GRADED_EVENT, STARTED_EVENT, SUBMISSION_SAVED_EVENT, SUBMITTED_FOR_GRADING_EVENT } =
            AddonModAssignProvider;
        // The user in the event is the one who acted. After grading that is the teacher, so this
        // also matches on the page of a teacher whose counts have changed.
        const isOwn = (event: { assignmentId: number; userId: number }): boolean =>
            event.assignmentId === this.assign?.id && event.userId === this.currentUserId;

        this.listeners = [
            CoreEvents.on(SUBMISSION_SAVED_EVENT, event => isOwn(event) && void this.showOwnWork(), this.siteId),
            CoreEvents.on(
                SUBMITTED_FOR_GRADING_EVENT,
                event => {
                    if (isOwn(event)) {
                        // Saving a draft doesn't get here; only submitting for grading has the
                        // completion checked.
                        this.checkCompletion();
                        void this.showOwnWork();
                    }
                },
                this.siteId,
            ),
            CoreEvents.on(GRADED_EVENT, event => isOwn(event) && void this.showLoadingAndRefresh(true), this.siteId),
            CoreEvents.on(
                STARTED_EVENT,
                ({ assignmentId }) => assignmentId === this.assign?.id && void this.showLoadingAndRefresh(false),
                this.siteId,
            ),
        ];
    }

    /** What somebody has just handed in comes first: on a slow site, the rest of the page takes long. */
    private async showOwnWork(): Promise<void> {
        // Has to come before the refresh of the page, which waits for the assignment, the list and
        // more.
        await this.submissionComponent?.showSaved();
        await this.refreshContent(true);
    }

    private async readGroups({ cmid }: AssignRecord): Promise<{ groupInfo: ActivityGroupInfo; groupId: number }> {
        const groupInfo = await ignoreErrors(CoreGroups.getActivityGroupInfo(cmid, false), this.groupInfo);

        // The group chosen so far may not be among those allowed, so it is checked against them
        // before anything is read with it.
        return { groupInfo, groupId: CoreGroups.validateGroupId(this.loader.choice.groupId, groupInfo) };
    }

    private async readSummary(assign: AssignRecord, groupId: number): Promise<AssignGradingSummary | undefined> {
        const { gradingsummary } = await AddonModAssign.getSubmissionStatus(assign.id, { groupId, cmId: assign.cmid });

        return gradingsummary;
    }

    private showSummary(summary?: AssignGradingSummary): void {
        // Makes a copy, so that the record from the service keeps its original warning value and
        // can be translated again by a later load.
        this.summary = summary && {
            ...summary,
            warnofungroupedusers: GROUP_WARNINGS[String(summary.warnofungroupedusers)] ?? '',
        };
        // False without a summary as well as with a count of 0.
        this.needsGradingAvailable = !!summary && summary.submissionsneedgradingcount > 0;
    }

    private async readWhetherAllAreVisible(assign: AssignRecord): Promise<boolean> {
        // It can take the site long to list them.
        const reading = AddonModAssign.getSubmissions(assign.id, { cmId: assign.cmid });
        const submissions = await ignoreErrors(waitBriefly(reading, CoreSites.getCurrentSite()));
        // A list that has arrived settles it, even when it says no. Only without one is the
        // summary asked.
        if (submissions) {
            return submissions.canviewsubmissions;
        }

        // Only graders get a summary. Those of single groups get none of all participants.
        const { groupId } = await this.readGroups(assign);

        // An error counts as no here. If the site can't be reached at all, reading the own status
        // fails next, and that error does reach the user.
        return !!(await ignoreErrors(this.readSummary(assign, groupId)));
    }

    /** A site can keep people from seeing what they have handed in. */
    private async readWhetherOwnIsVisible(assignId: number, cmId: number): Promise<boolean> {
        try {
            // Only whether the call succeeds matters; the answer itself isn't used here.
            await AddonModAssign.getSubmissionStatus(assignId, { cmId });

            return true;
        } catch (error) {
            if ((error as { errorcode?: string } | undefined)?.errorcode === ASSIGN_NO_PERMISSION) {
                return false;
            }

            // Any other error, such as a lost connection, says nothing about permission. Passing
            // it on makes the load fail instead of hiding the submission.
            throw error;
        }
    }

    /**
     * All times are in seconds, and 0 means that no date is set.
     */
    private showTimes({ duedate = 0, cutoffdate = 0 }: AssignRecord): void {
        const now = CoreTimeUtils.timestamp();

        // Clears the texts of an earlier load, because the date may have been removed since.
        this.timeRemaining = '';
        this.lateSubmissions = '';
        if (!duedate) {
            return;
        }

        // With a due date of 1000 and a time of 400, the text names the remaining 600 seconds. At
        // exactly 1000 it already says that the assignment is due.
        this.timeRemaining =
            duedate > now
                ? Translate.instant('addon.mod_assign.timeleft', { $a: CoreTime.formatTime(duedate - now) })
                : Translate.instant('addon.mod_assign.assignmentisdue');
        // With a due date of 1000 and a cut-off of 3000, late work is accepted at 2000 and no
        // longer at 3000. Without a cut-off date the text stays empty. `userDate` gets
        // milliseconds, hence the factor.
        if (duedate < now && cutoffdate) {
            this.lateSubmissions =
                cutoffdate > now
                    ? Translate.instant('addon.mod_assign.latesubmissionsaccepted', {
                          $a: CoreTimeUtils.userDate(cutoffdate * 1000),
                      })
                    : Translate.instant('addon.mod_assign.nomoresubmissionsaccepted');
        }
    }
}
