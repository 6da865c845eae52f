import { Component, DestroyRef, ElementRef, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { isSameContent } from '@core/classes/outbox/same-text';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreTimerComponent } from '@core/components/timer/timer';
import { CoreRefusalComponent } from '@core/components/refused-work/refusal';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import { getFormsWithFiles } from '@core/features/fileuploader/services/fileuploader/form-files';
import { type CanLeave, endWithPage } from '@core/guards/can-leave';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreNavigator } from '@core/services/navigator';
import { getUserChoice } from '@core/services/navigator/choice';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { AddonModAssignSubmissionStatusValues, ASSIGN_PLUGIN_SUBTYPES } from '@core/site-protocol/assign';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreEvents } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { nextTick, wait } from '@core/utils/timing';
import { describeOwnSubmission, describeSubmission } from '../../classes/versions';
import { AddonModAssignSubmissionPluginComponent } from '../../components/submission-plugin/submission-plugin';
import { AddonModAssignTaskComponent } from '../../components/task/task';
import { AddonModAssign, AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignHelper } from '../../services/assign-helper';
import { AddonModAssignOffline, type WorkInForm } from '../../services/assign-offline';
import { AddonModAssignSync, AddonModAssignSyncProvider } from '../../services/assign-sync';
import { AddonModAssignSubmissionDelegate } from '../../services/submission-delegate';
import { SUBMISSION_FIELDS } from '../../services/submission-parts';
import type {
    AssignInputData,
    AssignOfflineSubmissionRow,
    AssignPluginRecord,
    AssignRecord,
    AssignStatusOptions,
    AssignSubmissionRecord,
    AssignSubmissionStatusRecord,
} from '../../services/types';

const { NEW, REOPENED } = AddonModAssignSubmissionStatusValues;

/** The form is shown then, whatever is missing. Milliseconds. */
const LONGEST_DRAWING = 5000;

/** Where learners write their submission and add files. */
@Component({
    selector: 'page-addon-mod-assign-edit',
    imports: [
        CoreRefusalComponent,
        AddonModAssignSubmissionPluginComponent,
        AddonModAssignTaskComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreTimerComponent,
        FORM_PARTS,
        FormsModule,
        PAGE_PARTS,
    ],
    templateUrl: './edit.html',
    styleUrl: './edit.scss',
    host: { '(window:beforeunload)': 'warn($event)' },
})
export class AddonModAssignEditPage implements CanLeave, OnDestroy, OnInit {
    @ViewChild('form') protected formElement?: ElementRef<HTMLFormElement>;

    readonly keepsDraft = true;

    moduleId!: number;
    courseId!: number;
    isBlind = false;
    title = Translate.instant('addon.mod_assign.editsubmission');
    assign?: AssignRecord;
    userSubmission?: AssignSubmissionRecord;
    allowOffline = false;
    submissionStatementAccepted = false;

    /** Seconds since 1970. 0 without a limit. */
    timeLimitEndTime = 0;
    loaded = false;

    /** Why there is no form, although the submission was read: it was handed in, or the site takes no changes. */
    protected lockedBy?: 'user' | 'site';

    /** Why the site has refused what stands in the form. HTML. */
    protected refusal?: string;

    /** Instructions that may show only after the start, and that somebody who writes wants to see. */
    protected task?: { text?: string; files: RemoteFileInfo[] };
    protected readonly component = AddonModAssignProvider.COMPONENT;
    protected timeUpToast?: HTMLIonToastElement;
    private readonly siteId = CoreSites.getCurrentSiteId();
    private isStartChosen = !!getUserChoice();
    private readonly userId = CoreSites.getCurrentSiteUserId();
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack();
    private readonly destroyRef = inject(DestroyRef);
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    /** Why there is no form. */
    protected failure = '';
    private isHolding = false;
    private forceLeave = false;
    private isDestroyed = false;
    private isTouched = false;
    private isShown = true;

    /** What stood in the form at first. It may have waited, and been sent since: that is no version of others. */
    private originalData = '';

    /** Whether the user knows that the submission, which waits to be handed in, becomes a draft again when they save. */
    private isWithdrawn = false;

    /** Whether the submission isn't any more what the form was made of. */
    private isOutdated = false;

    /** Without drafts, saving is submitting. */
    protected get needsStatement(): boolean {
        return !!this.assign?.requiresubmissionstatement && !this.assign.submissiondrafts;
    }

    async ngOnInit(): Promise<void> {
        const { route } = this;

        try {
            this.moduleId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            this.isBlind = !!CoreNavigator.getRouteNumberParam('blindId', { route });
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            this.leaveWithoutCheck();

            return;
        }

        const follow = (assignId?: number): void => {
            this.isOutdated ||= assignId === this.assign?.id;
            if (this.isShown && !this.isTouched) {
                void this.renew();
            }
        };
        const followSaved = ({ assignmentId }: { assignmentId: number }): void => follow(assignmentId);
        const observers = [
            CoreEvents.on(AddonModAssignSyncProvider.AUTO_SYNCED, ({ assignId }) => follow(assignId), this.siteId),
            CoreEvents.on(AddonModAssignProvider.SUBMISSION_SAVED_EVENT, followSaved, this.siteId),
            CoreEvents.on(AddonModAssignProvider.SUBMITTED_FOR_GRADING_EVENT, followSaved, this.siteId),
        ];
        this.destroyRef.onDestroy(() => observers.forEach(observer => observer.off()));
        await this.load();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        void this.timeUpToast?.dismiss();
    }

    ionViewWillEnter(): void {
        this.isShown = true;
        void this.renew();
    }

    /** Whoever goes to another tab of the menu counts on it that what they have saved is handed in. */
    ionViewDidLeave(): void {
        this.isShown = false;
        CoreSync.released.next();
    }

    async canLeave(): Promise<true> {
        if (this.forceLeave || !this.assign) {
            return true;
        }
        if (await this.hasDataChanged()) {
            await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
        }

        const ended = [this.assign, this.userSubmission, this.getInputData()] as const;
        this.isTouched = false;
        endWithPage(this.destroyRef, () => AddonModAssignHelper.clearSubmissionPluginTmpData(...ended));
        CoreForms.triggerFormCancelledEvent(this.formElement, this.siteId);

        return true;
    }

    protected async load(): Promise<void> {
        this.loaded = false;
        this.failure = '';
        this.lockedBy = undefined;
        try {
            const assign = await AddonModAssign.getAssignment(this.courseId, this.moduleId);
            // What waits is read and changed here: it isn't sent meanwhile.
            await AddonModAssignSync.waitForSync(assign.id, this.siteId);
            if (this.isDestroyed) {
                return;
            }
            if (!this.isHolding) {
                this.isHolding = true;
                CoreSync.blockWhileOpen(
                    this.destroyRef,
                    this.component,
                    assign.id,
                    this.siteId,
                    () => !this.loaded || (this.isTouched && this.isShown),
                );
            }
            this.assign = assign;
            this.title = assign.name ?? this.title;

            const options = { userId: this.userId, isBlind: this.isBlind, cmId: this.moduleId };
            const begun = await AddonModAssignHelper.getStatusToEdit(assign, options);
            const isClosed = begun.lastattempt?.canedit === false;
            const status = isClosed ? begun : await this.startSubmissionIfNeeded(begun, options);
            const submission = AddonModAssign.getSubmissionObjectFromAttempt(assign, status.lastattempt);
            const plugins = submission?.plugins ?? [];
            const text = status.assignmentdata?.activity ?? assign.activity;
            const files = status.assignmentdata?.attachments?.activity ?? assign.activityattachments ?? [];

            this.task = text || files.length ? { text, files } : undefined;

            const userSubmission = {
                ...(submission ?? AddonModAssignHelper.createEmptySubmission()),
                // Who hasn't begun still gets the fields.
                plugins: plugins.length
                    ? plugins
                    : AddonModAssignHelper.getPluginsEnabled(assign, ASSIGN_PLUGIN_SUBTYPES.SUBMISSION),
            };
            this.refusal = (await this.findOwn(assign.id))?.refusal;
            const isWaiting = !this.isWithdrawn && (await this.isHandedIn(assign));
            if (
                (isClosed || isWaiting) &&
                this.refusal === undefined &&
                !(await this.hasDraft(assign, userSubmission))
            ) {
                this.lockedBy = isClosed ? 'site' : 'user';

                return;
            }
            this.allowOffline = await AddonModAssignHelper.canEditSubmissionOffline(assign, userSubmission);
            // From here on there is a form, whose parts take what is known at their start.
            this.userSubmission = userSubmission;
            this.timeLimitEndTime = assign.timelimit
                ? AddonModAssignHelper.calculateEndTime(assign, userSubmission, status.lastattempt?.extensionduedate)
                : 0;
            await this.waitForParts();
            await nextTick();
            this.originalData = describeOwnSubmission(this.getInputData());
        } catch (error) {
            if (CoreDomUtils.isCanceledError(error)) {
                this.leaveWithoutCheck();

                return;
            }
            this.failure = CoreDomUtils.getFailureText(error, 'core.errorloadingcontent');
        } finally {
            this.loaded = true;
        }
    }

    /** What was typed before, and not saved, stays in sight. */
    private async hasDraft(
        { cmid }: AssignRecord,
        { attemptnumber: attempt }: AssignSubmissionRecord,
    ): Promise<boolean> {
        const drafts = await Promise.all([
            CoreEditorOffline.getFieldsWithText('module', cmid, { attempt }, this.siteId),
            getFormsWithFiles(this.component, cmid),
        ]);

        return drafts.some(({ length }) => length > 0);
    }

    /** Whether the submission waits on the device to be submitted for grading. Without drafts, each saved version does. */
    private async isHandedIn(assign: AssignRecord): Promise<boolean> {
        const own = await this.findOwn(assign.id);

        return !!assign.submissiondrafts && !!own?.submitted && own.refusal === undefined;
    }

    protected async withdraw(): Promise<void> {
        this.isWithdrawn = true;
        await this.load();
    }

    /** Makes the form anew of what the site has by now. The fields bring back what was typed. */
    private async renew(): Promise<void> {
        if (this.isOutdated && this.loaded && !this.forceLeave) {
            this.isOutdated = false;
            this.userSubmission = undefined;
            await this.load();
        }
    }

    /** All parts come at once: one that came later would push the others down under the finger. */
    private async waitForParts(): Promise<void> {
        await nextTick();
        await Promise.race([
            ignoreErrors(
                CoreDirectivesRegistry.waitDirectivesReady(this.element, 'addon-mod-assign-submission-plugin'),
            ),
            wait(LONGEST_DRAWING),
        ]);
    }

    /** A time limit runs from here on. */
    protected async startSubmissionIfNeeded(
        submissionStatus: AssignSubmissionStatusRecord,
        options: AssignStatusOptions,
    ): Promise<AssignSubmissionStatusRecord> {
        const { assign } = this;
        if (!assign?.timelimit) {
            return submissionStatus;
        }

        const { status, timestarted } =
            AddonModAssign.getSubmissionObjectFromAttempt(assign, submissionStatus.lastattempt) ?? {};
        // Once the time runs, the form opens without a connection, too.
        if (timestarted || (status && status !== NEW && status !== REOPENED)) {
            return submissionStatus;
        }

        if (!this.isStartChosen) {
            // Here, because links lead to this page, too.
            await CoreDomUtils.showConfirm(
                Translate.instant('addon.mod_assign.confirmstart', { $a: CoreTime.formatTime(assign.timelimit) }),
                undefined,
                Translate.instant('addon.mod_assign.beginassignment'),
            );
            this.isStartChosen = true;
        }

        await AddonModAssign.startSubmission(assign.id, this.siteId);
        CoreEvents.trigger(AddonModAssignProvider.STARTED_EVENT, { assignmentId: assign.id }, this.siteId);

        return AddonModAssign.getSubmissionStatus(assign.id, {
            ...options,
            filter: false,
            readingStrategy: ReadingStrategy.ONLY_NETWORK,
        });
    }

    protected async save(): Promise<void> {
        const { assign, userSubmission } = this;
        if (!assign || !userSubmission) {
            return;
        }
        // What was refused can be sent as it is: perhaps the teacher has opened the assignment again.
        if (this.refusal === undefined && !(await this.hasDataChanged())) {
            this.leaveWithoutCheck();

            return;
        }
        if (this.needsStatement && !this.submissionStatementAccepted) {
            await CoreDomUtils.showErrorModal('addon.mod_assign.acceptsubmissionstatement', true);

            return;
        }

        if (!this.isWithdrawn && (await this.isHandedIn(assign))) {
            await CoreDomUtils.showConfirm(Translate.instant('addon.mod_assign.confirmtakeback'));
        }
        const modal = await CoreDomUtils.showModalLoading('core.sending', true);
        try {
            const isOnSite = await AddonModAssignHelper.saveSubmission(
                assign,
                userSubmission,
                this.getInputData(),
                this.siteId,
            );

            // The editors forget their drafts.
            CoreForms.triggerFormSubmittedEvent(this.formElement, isOnSite, this.siteId);
            void CoreDomUtils.showSaved(isOnSite);
            if (isOnSite) {
                CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'assign' });
            }
            this.leaveWithoutCheck();
            CoreEvents.trigger(
                AddonModAssignProvider.SUBMISSION_SAVED_EVENT,
                { assignmentId: assign.id, userId: this.userId },
                this.siteId,
            );
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'Error saving submission.');
            this.refusal = (await this.findOwn(assign.id))?.refusal;
            if (CoreDomUtils.isCanceledError(error)) {
                // The user has compared both versions, and goes on editing.
                await ignoreErrors(this.followOthers(assign, userSubmission));
            }
        } finally {
            await modal.dismiss();
        }
    }

    private findOwn(assignId: number): Promise<WorkInForm<AssignOfflineSubmissionRow> | undefined> {
        return ignoreErrors(AddonModAssignOffline.findSubmissionForForm(assignId, this.userId, this.siteId));
    }

    /** The site takes what comes late, and marks it so. */
    protected async timeUp(): Promise<void> {
        const toast = await CoreDomUtils.showToastWithOptions({
            message: Translate.instant('addon.mod_assign.caneditsubmission'),
            duration: ToastDuration.STICKY,
            buttons: [Translate.instant('core.dismiss')],
            cssClass: 'core-danger-toast',
        });

        if (this.isDestroyed) {
            await toast.dismiss();
        } else {
            this.timeUpToast = toast;
            await toast.onDidDismiss();
            this.timeUpToast = undefined;
        }
    }

    protected touch(event: Event): void {
        this.isTouched ||= event.type === 'input' || !!(event.target as Element).closest('core-attachments');
    }

    protected warn(event: BeforeUnloadEvent): void {
        if (this.isTouched) {
            event.preventDefault();
        }
    }

    private async hasDataChanged(): Promise<boolean> {
        return CoreDomUtils.whileLoading(async () => {
            await ignoreErrors(this.followSent());

            return AddonModAssignHelper.hasSubmissionDataChanged(
                this.assign!,
                this.userSubmission,
                this.getInputData(),
            );
        });
    }

    /** The site may have got what the form began with. Otherwise a file that is taken away since would stay there. */
    private async followSent(): Promise<void> {
        const { assign, originalData, isOutdated, userSubmission } = this;
        if (!assign || !userSubmission || !isOutdated) {
            return;
        }

        const sent = await this.readStored(assign);
        if (sent && isSameContent(describeSubmission(sent), originalData)) {
            // In place: the fields stay as they are.
            userSubmission.timemodified = sent.timemodified;
            userSubmission.plugins?.forEach(plugin =>
                Object.assign(
                    plugin,
                    sent.plugins?.find(({ type }) => type === plugin.type),
                ),
            );
        }
    }

    /** Shows the site's present text or files where the user has left them alone: they will be sent. */
    private async followOthers(assign: AssignRecord, submission: AssignSubmissionRecord): Promise<void> {
        // The comparison has just read it.
        const [onSite, own] = await Promise.all([this.readStored(assign), this.findOwn(assign.id)]);
        const inputData = this.getInputData();
        const follow = async (plugin: AssignPluginRecord): Promise<AssignPluginRecord> => {
            const field = SUBMISSION_FIELDS[plugin.type];
            const newest = onSite?.plugins?.find(({ type }) => type === plugin.type);
            const isOwn =
                !field ||
                field in (own?.plugindata ?? {}) ||
                (await AddonModAssignSubmissionDelegate.hasPluginDataChanged(assign, submission, plugin, inputData));

            return isOwn ? plugin : (newest ?? plugin);
        };

        submission.plugins = await Promise.all(submission.plugins?.map(follow) ?? []);
    }

    /** The submission as the device has read it last from the site, with its texts as they were written. */
    private async readStored(assign: AssignRecord): Promise<AssignSubmissionRecord | undefined> {
        const { moduleId: cmId, siteId, userId } = this;
        const options = { cmId, filter: false, readingStrategy: ReadingStrategy.PREFER_CACHE, siteId, userId };
        const { lastattempt } = await AddonModAssign.getSubmissionStatus(assign.id, options);

        return AddonModAssign.getSubmissionObjectFromAttempt(assign, lastattempt);
    }

    private getInputData(): AssignInputData {
        return this.formElement ? CoreForms.getDataFromForm(this.formElement.nativeElement) : {};
    }

    private leaveWithoutCheck(): void {
        this.forceLeave = true;
        this.isTouched = false;
        void this.goBack();
    }
}
