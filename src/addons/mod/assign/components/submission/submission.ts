import {
    Component,
    type ElementRef,
    EventEmitter,
    Input,
    type OnDestroy,
    type OnInit,
    Output,
    type QueryList,
    ViewChild,
    ViewChildren,
} from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { FormsModule } from '@angular/forms';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreLoader, type LoadOptions, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreTabComponent } from '@core/components/tabs/tab';
import { CoreTabsComponent } from '@core/components/tabs/tabs';
import { CoreTimerComponent } from '@core/components/timer/timer';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreRefusalComponent } from '@core/components/refused-work/refusal';
import { CoreRefusedWorkComponent } from '@core/components/refused-work/refused-work';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreFileUploaderHelper } from '@core/features/fileuploader/services/fileuploader-helper';
import { CoreGradesHelper } from '@core/features/grades/services/grades-helper';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { AddonModAssignSubmissionStatusValues, ASSIGN_PLUGIN_SUBTYPES } from '@core/site-protocol/assign';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { type DueText, getDueText } from '../../classes/due-text';
import { AssignGradeEditor, type GradedSubmission } from '../../classes/grade-editor';
import type { AssignListedSubmission } from '../../classes/submissions-source';
import { AddonModAssign, AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignHelper } from '../../services/assign-helper';
import { AddonModAssignOffline, type WorkInForm } from '../../services/assign-offline';
import { AddonModAssignSync, AddonModAssignSyncProvider } from '../../services/assign-sync';
import type {
    AssignAttemptRecord,
    AssignFeedbackRecord,
    AssignGivenGrade,
    AssignOfflineSubmissionRow,
    AssignRecord,
    AssignSubmissionRecord,
    AssignSubmissionStatusRecord,
} from '../../services/types';
import { AddonModAssignFeedbackPluginComponent } from '../feedback-plugin/feedback-plugin';
import { AddonModAssignGradingFormComponent } from '../grading-form/grading-form';
import { AddonModAssignStatusComponent } from '../status/status';
import { AddonModAssignSubmissionPluginComponent } from '../submission-plugin/submission-plugin';

const { DRAFT, NEW, NO_ONLINE_SUBMISSIONS, NO_SUBMISSION, REOPENED, SUBMITTED } = AddonModAssignSubmissionStatusValues;

/** What the learner can't do here, or hasn't sent yet. */
interface OwnWork {
    row?: WorkInForm<AssignOfflineSubmissionRow>;
    unsupportedPlugins: string[];
    url?: string;
}

/**
 * What somebody has handed in, and what they got for it. Learners go on from here to edit and submit, and teachers grade.
 * The page around asks `canLeave` before it is left.
 */
@Component({
    selector: 'addon-mod-assign-submission',
    imports: [
        AddonModAssignFeedbackPluginComponent,
        AddonModAssignGradingFormComponent,
        CoreRefusalComponent,
        CoreRefusedWorkComponent,
        AddonModAssignStatusComponent,
        AddonModAssignSubmissionPluginComponent,
        BASIC_PARTS,
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadedComponent,
        CoreTabComponent,
        CoreTabsComponent,
        CoreTimerComponent,
        CoreUserAvatarComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        NgTemplateOutlet,
    ],
    templateUrl: './submission.html',
    styleUrl: './submission.scss',
    host: { '(window:beforeunload)': 'warn($event)' },
})
export class AddonModAssignSubmissionComponent implements GradedSubmission, OnInit, OnDestroy {
    @Input({ required: true }) courseId!: number;
    @Input({ required: true }) moduleId!: number;

    /** Whose submission it is, as the list of submissions names them. */
    @Input({ required: true }) submitId!: number;

    /** The id that hides the student from the graders. */
    @Input() blindId?: number;

    /** Whether a teacher looks at it, to grade it. */
    @Input() isGrading = false;

    /** The student, for graders. Names nobody when they are hidden. */
    @Input() person?: AssignListedSubmission;

    /** Sends the grade, and goes on to the next student. The page does it, because it may close afterwards. */
    @Input() save?: (goesOn?: boolean) => Promise<void>;

    /** Whether there is another student to grade. */
    @Input() hasNext = false;

    /** Emits the assignment each time that it was loaded. */
    @Output() readonly shown = new EventEmitter<AssignRecord>();

    @ViewChild(CoreTabsComponent) protected tabs?: CoreTabsComponent;
    @ViewChild('gradingForm') protected gradingForm?: ElementRef<HTMLFormElement>;
    @ViewChildren(AddonModAssignSubmissionPluginComponent)
    protected submissionComponents?: QueryList<AddonModAssignSubmissionPluginComponent>;

    assign?: AssignRecord;
    userSubmission?: AssignSubmissionRecord;
    previousAttempt?: NonNullable<AssignSubmissionStatusRecord['previousattempts']>[number];
    feedback?: AssignFeedbackRecord;
    lastAttempt?: AssignAttemptRecord;

    protected readonly loader = new CoreLoader({
        read: (_, options) => this.readSubmission(options),
        forget: () => this.invalidate(),
        hasForm: true,
        errorText: 'core.course.errorgetmodule',
    });

    protected readonly gradeEditor = new AssignGradeEditor(this);

    /** The form of the grade. What was handed in can be read without it. */
    protected readonly gradeLoader = this.loader.addPart({ read: () => this.gradeEditor.read() });

    /** What was written waits on the device. */
    hasOffline = false;

    /** It will be submitted for grading as soon as there is a connection. */
    submittedOffline = false;

    /** The site has refused what was written: it is back in its form, and isn't submitted with the rest. */
    protected isRefused = false;
    unsupportedEditPlugins: string[] = [];
    submissionUrl?: string;

    protected readonly component = AddonModAssignProvider.COMPONENT;
    protected due?: DueText;
    protected timeLimitEndTime = 0;
    protected canEdit = false;
    protected canSubmit = false;

    /** Nothing was handed in, and nothing can be any more. */
    protected isOver = false;

    /** Only teams hand in, and the student is in none. */
    protected lacksTeam = false;
    protected isStatementAccepted = false;
    protected isReopened = false;
    protected isEmpty = true;

    private latestStatus?: { json: string; status: AssignSubmissionStatusRecord };
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly currentUserId = CoreSites.getCurrentSiteUserId();
    private syncListener?: ListenerHandle;

    async ngOnInit(): Promise<void> {
        if (this.isGrading) {
            this.syncListener = CoreEvents.on(
                AddonModAssignSyncProvider.AUTO_SYNCED,
                ({ assignId }) => {
                    // What somebody is typing stays as it is.
                    if (assignId === this.assign?.id && !this.gradeEditor.isTouched) {
                        void this.loader.load({ isQuiet: true });
                    }
                },
                this.siteId,
            );
        }

        if (!this.isGrading) {
            this.loader.followTime();
        }
        await this.loader.begin();
    }

    ngOnDestroy(): void {
        this.syncListener?.off();
        this.gradeEditor.destroy();
    }

    /** Called by the page around, as the others are. */
    ionViewDidEnter(): void {
        this.gradeEditor.setOpen(true);
    }

    ionViewDidLeave(): void {
        this.gradeEditor.setOpen(false);
    }

    /** Resolves with true. Rejects when the user wants to go on grading. */
    async canLeave(): Promise<true> {
        if (await this.gradeEditor.hasDataToSave()) {
            await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            CoreForms.triggerFormCancelledEvent(this.gradingForm, this.siteId);
            await this.gradeEditor.discardDrafts();
        }

        return true;
    }

    /** Reads it again from the site. What is shown stays meanwhile. */
    async invalidateAndRefresh(): Promise<void> {
        await this.loader.refresh(undefined, true);
    }

    /** Shows what the learner has just saved. The assignment itself is still the same. */
    async showSaved(): Promise<void> {
        this.loader.isWaiting = true;
        await this.loader.load();
    }

    // What learners do.

    /** Opens the form. @param afterCopyPrevious The attempt has begun with the copy. */
    async goToEdit(afterCopyPrevious = false): Promise<void> {
        const path = ['mod_assign', this.courseId, this.moduleId, 'edit'].join('/');
        const params = { blindId: this.blindId, choice: afterCopyPrevious ? {} : undefined };
        await CoreNavigator.navigateToSitePath(path, { params });
    }

    /** Begins a new attempt with what was handed in last time. */
    async copyPrevious(): Promise<void> {
        const { assign, previousAttempt } = this;

        if (!assign) {
            return;
        }
        if (!CoreNetwork.isOnline()) {
            await CoreDomUtils.showErrorModal('core.networkerrormsg', true);

            return;
        }
        if (!previousAttempt?.submission) {
            await this.goToEdit(true);

            return;
        }

        const { submission } = previousAttempt;
        const sizing = await CoreDomUtils.showModalLoading();
        const size = await ignoreErrors(AddonModAssignHelper.getSubmissionSizeForCopy(assign, submission), -1);
        await sizing.dismiss();
        if (!(await promiseWorks(CoreFileUploaderHelper.confirmUploadFile(size, true)))) {
            return;
        }

        await CoreDomUtils.tryWhileLoading(
            async () => {
                await AddonModAssignHelper.copyPreviousAttempt(assign, submission);
                void this.goToEdit(true);
                if (!assign.submissiondrafts && this.userSubmission) {
                    this.announceSubmission(assign, this.userSubmission.id);
                } else {
                    await this.invalidateAndRefresh();
                }
            },
            'core.error',
            'core.sending',
        );
    }

    async submitForGrading(acceptStatement: boolean): Promise<void> {
        const { assign, userSubmission } = this;

        if (!assign || !userSubmission) {
            return;
        }
        if (assign.requiresubmissionstatement && !acceptStatement) {
            await CoreDomUtils.showErrorModal('addon.mod_assign.acceptsubmissionstatement', true);

            return;
        }
        await CoreDomUtils.showConfirm(Translate.instant('addon.mod_assign.confirmsubmission'));

        await CoreDomUtils.tryWhileLoading(
            async () => {
                const isOnSite = await AddonModAssign.submitForGrading(
                    assign.id,
                    this.courseId,
                    acceptStatement,
                    userSubmission.timemodified,
                    this.siteId,
                );

                // Whoever takes it back and changes it has to accept the statement for the new version.
                this.isStatementAccepted = false;
                void CoreDomUtils.showSaved(isOnSite);
                if (isOnSite) {
                    CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'assign' });
                }
                this.announceSubmission(assign, userSubmission.id);
            },
            'core.error',
            'core.sending',
        );
    }

    // What teachers do.

    /**
     * Sends the grade and the feedback, and resolves with them if there is anything to send. Rejects when they can't be sent as
     * they are; nothing that was typed is lost then.
     */
    async submitGrade(): Promise<AssignGivenGrade | undefined> {
        const { assign, gradeEditor, siteId, submitId } = this;
        const { form } = gradeEditor;

        if (!assign || !form || !(await gradeEditor.hasDataToSave(true))) {
            return undefined;
        }

        const grading = await gradeEditor.prepare(assign, form);
        const modal = await CoreDomUtils.showModalLoading('core.sending', true);
        try {
            const isOnSite = await AddonModAssign.submitGradingForm(grading, siteId);

            void CoreDomUtils.showSaved(isOnSite);
            form.markAsSaved();
            // The editor of the comment forgets its draft.
            CoreForms.triggerFormSubmittedEvent(this.gradingForm, isOnSite, siteId);
            await gradeEditor.discardDrafts();
            // What was refused stays in its form as it is: a new one would not come back when the app closes.
            void this.invalidateAndRefresh();
            void this.tabs?.selectTab(this.getTabId('submission'));

            return { ...grading, isOnSite };
        } catch (error) {
            if (error instanceof CoreCanceledError) {
                // The teacher goes on with what the site has now, perhaps after reading a newer submission.
                void this.invalidateAndRefresh();
            }

            throw error;
        } finally {
            CoreEvents.trigger(
                AddonModAssignProvider.GRADED_EVENT,
                { assignmentId: assign.id, submissionId: submitId, userId: this.currentUserId },
                siteId,
            );
            await modal.dismiss();
        }
    }

    /** Nobody is to leave what they don't see. */
    async showGrade(): Promise<void> {
        await this.tabs?.ready();
        await this.tabs?.selectTab(this.getTabId('grade'));
    }

    /** Shows how a grade came about that is made of several. */
    protected async showAdvancedGrade(): Promise<void> {
        if (this.feedback?.advancedgrade) {
            await CoreTextUtils.viewText(Translate.instant('core.grades.grade'), this.feedback.gradefordisplay, {
                component: this.component,
                componentId: this.moduleId,
            });
        }
    }

    protected warn(event: BeforeUnloadEvent): void {
        if (this.gradeEditor.isTouched) {
            event.preventDefault();
        }
    }

    protected formatDuration(seconds: number): string {
        return CoreTime.formatTime(seconds);
    }

    /** With what waits on the device. */
    protected getShownStatus(): string {
        if (this.submittedOffline) {
            return SUBMITTED;
        }
        if (this.hasOffline) {
            return DRAFT;
        }
        if (this.lastAttempt && !this.lastAttempt.submissionsenabled) {
            return NO_ONLINE_SUBMISSIONS;
        }

        return this.userSubmission?.status ?? NO_SUBMISSION;
    }

    /** Other pages with the same tabs stay in the document for a while. */
    protected getTabId(name: string): string {
        return `${name}-${this.moduleId}-${this.submitId}`;
    }

    /** Where a grade is given that the app can't give. */
    protected get gradingUrl(): string {
        const { blindId, moduleId: id, submitId } = this;
        const student = blindId ? { blindid: blindId } : { userid: submitId };

        return (
            CoreSites.getCurrentSite()?.createSiteUrl('/mod/assign/view.php', { id, action: 'grader', ...student }) ??
            ''
        );
    }

    get isChangedSinceGrading(): boolean {
        const { feedback, userSubmission } = this;

        return (
            userSubmission?.status === SUBMITTED &&
            !!feedback?.gradeddate &&
            feedback.gradeddate < userSubmission.timemodified
        );
    }

    get studentName(): string {
        return this.person?.userfullname || Translate.instant('addon.mod_assign.hiddenuser', { $a: this.submitId });
    }

    private announceSubmission(assign: AssignRecord, submissionId: number): void {
        CoreEvents.trigger(
            AddonModAssignProvider.SUBMITTED_FOR_GRADING_EVENT,
            { assignmentId: assign.id, submissionId, userId: this.currentUserId },
            this.siteId,
        );
    }

    // Loading.

    private async invalidate(): Promise<void> {
        const { assign, courseId, moduleId, submitId } = this;

        await Promise.allSettled([
            AddonModAssign.invalidateAssignmentData(courseId),
            assign &&
                AddonModAssign.invalidateSubmissionStatusData(assign.id, submitId, undefined, this.isHidden(assign)),
            assign && this.isGrading && AddonModAssign.invalidateSubmissionData(assign.id),
            assign && AddonModAssign.invalidateAssignmentUserMappingsData(assign.id),
            assign && AddonModAssign.invalidateListParticipantsData(assign.id),
            assign && AddonModAssign.invalidateAssignmentGradesData(assign.id),
            CoreGradesHelper.invalidateGradeModuleItems(courseId, submitId),
            CoreCourse.invalidateModule(moduleId),
            ...(this.submissionComponents?.map(component => component.invalidate()) ?? []),
        ]);
    }

    private async readSubmission({ isQuiet, isRefresh }: LoadOptions): Promise<ShowContent> {
        const assign = await AddonModAssign.getAssignment(this.courseId, this.moduleId);
        if (isRefresh) {
            await ignoreErrors(
                waitBriefly(AddonModAssignSync.syncAssign(assign.id, this.siteId), CoreSites.getCurrentSite()),
            );
        }

        const options = { userId: this.submitId, isBlind: this.isHidden(assign), cmId: this.moduleId };
        const answer = await AddonModAssign.getSubmissionStatus(assign.id, options);
        const status = this.keepStatus(answer, !!isQuiet && !isRefresh);
        const work = this.isGrading ? undefined : await this.readOwnWork(assign, status);

        return () => {
            this.showStatus(assign, status);
            if (work) {
                this.showOwnWork(work);
                this.showActions(assign, status);
            }
            this.shown.emit(assign);
        };
    }

    /**
     * The parts of a submission are drawn again when their records are replaced. So a load that the user hasn't asked for keeps
     * the records if nothing has changed.
     */
    private keepStatus(status: AssignSubmissionStatusRecord, isKept: boolean): AssignSubmissionStatusRecord {
        const json = JSON.stringify(status);
        if (!isKept || json !== this.latestStatus?.json) {
            this.latestStatus = { json, status };
        }

        return this.latestStatus.status;
    }

    private showStatus(
        assign: AssignRecord,
        { lastattempt, feedback, previousattempts }: AssignSubmissionStatusRecord,
    ) {
        const submission = AddonModAssign.getSubmissionObjectFromAttempt(assign, lastattempt);
        const isOpen = submission?.status === NEW || submission?.status === DRAFT;
        const last = submission?.attemptnumber ?? 0;

        this.assign = assign;
        this.lastAttempt = lastattempt;
        this.userSubmission = submission;
        this.previousAttempt = previousattempts
            ?.filter(({ attemptnumber }) => attemptnumber < last)
            .sort((one, other) => other.attemptnumber - one.attemptnumber)[0];
        this.isReopened = submission?.status === REOPENED;
        this.isEmpty = AddonModAssignHelper.isSubmissionEmpty(assign, submission);
        this.due = getDueText(assign, lastattempt, submission);
        this.timeLimitEndTime =
            assign.timelimit && submission?.timestarted && isOpen
                ? AddonModAssignHelper.calculateEndTime(assign, submission, lastattempt?.extensionduedate)
                : 0;
        // Without feedback so far, there are still its parts to fill in.
        this.feedback =
            feedback ??
            (this.isGrading
                ? {
                      gradefordisplay: '',
                      gradeddate: 0,
                      plugins: AddonModAssignHelper.getPluginsEnabled(assign, ASSIGN_PLUGIN_SUBTYPES.FEEDBACK),
                  }
                : undefined);
    }

    private showActions(assign: AssignRecord, status: AssignSubmissionStatusRecord): void {
        const { lastattempt } = status;
        const isWaitingToBeGraded = this.submittedOffline && !!assign.submissiondrafts;
        // What the site has said may be from before the last date.
        const isOpen = CoreNetwork.isOnline() || AddonModAssign.isSubmissionOpen(assign, status);

        this.canEdit = !!lastattempt?.submissionsenabled && lastattempt.canedit && isOpen;
        this.isOver =
            !this.canEdit &&
            this.isEmpty &&
            !this.hasOffline &&
            (assign.allowsubmissionsfromdate ?? 0) < CoreTimeUtils.timestamp() &&
            !AddonModAssign.isSubmissionOpen(assign, status);
        this.lacksTeam =
            !this.canEdit &&
            !!assign.teamsubmission &&
            !!assign.preventsubmissionnotingroup &&
            !lastattempt?.submissiongroup;
        this.canSubmit =
            !!assign.submissiondrafts &&
            !isWaitingToBeGraded &&
            !this.isRefused &&
            this.userSubmission?.status !== SUBMITTED &&
            isOpen &&
            (!!lastattempt?.cansubmit || (this.hasOffline && AddonModAssign.canSubmitOffline(assign, status)));
    }

    private async readOwnWork(assign: AssignRecord, status: AssignSubmissionStatusRecord): Promise<OwnWork> {
        const submission = AddonModAssign.getSubmissionObjectFromAttempt(assign, status.lastattempt);
        const [row, unsupportedPlugins] = await Promise.all([
            ignoreErrors(AddonModAssignOffline.findSubmissionForForm(assign.id, this.submitId, this.siteId)),
            AddonModAssign.getUnsupportedEditPlugins(submission?.plugins ?? []),
        ]);
        const module = unsupportedPlugins.length
            ? await ignoreErrors(CoreCourse.getModule(this.moduleId, this.courseId, undefined, true))
            : undefined;

        return { row, unsupportedPlugins, url: module?.url && `${module.url}&action=editsubmission` };
    }

    private showOwnWork({ row, unsupportedPlugins, url }: OwnWork): void {
        const hasContent = !!row && Object.keys(row.plugindata).length > 0;
        const isWaiting = !!row && row.refusal === undefined;

        this.hasOffline = hasContent && isWaiting;
        this.isRefused = hasContent && !isWaiting;
        this.submittedOffline = !!row?.submitted && isWaiting;
        this.unsupportedEditPlugins = unsupportedPlugins;
        this.submissionUrl = url;
    }

    /** Whether the student is hidden from the teacher. The address needn't say so. */
    isHidden(assign: AssignRecord): boolean {
        return !!this.blindId || (this.isGrading && AddonModAssign.isBlindMarking(assign));
    }
}
