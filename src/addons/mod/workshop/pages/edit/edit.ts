/*
 * Lets a user write or change their submission to a workshop, starting from what the site has or
 * from what the device still holds. The loader runs fetchSubmission, which reads both sources,
 * gives the stored row precedence and returns a function that fills the page's fields in one go.
 * Typed text lives in the draft, while files are held in two lists whose difference tells whether
 * the user has changed them. After a background sync of the same workshop, and after a failed
 * save, the page loads again quietly without throwing away what was typed. Saving checks the form,
 * hands it over with the draft's version and then leaves without a question.
 */
import { Component, DestroyRef, type DoCheck, inject, type OnDestroy, type OnInit } from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreAttachmentsComponent } from '@core/features/fileuploader/components/attachments/attachments';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { followFiles } from '@core/features/fileuploader/services/fileuploader/offline-files';
import { type CanLeave, endWithPage } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import type { FileItem } from '@core/services/file-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { AddonModWorkshopSubmissionType } from '@core/site-protocol/workshop';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { FormDraft } from '../../classes/form-draft';
import { WORKSHOP_COMPONENT } from '../../component';
import type { WorkshopSubmissionRow } from '../../services/database/workshop';
import { saveSubmission } from '../../services/hand-over';
import { getSubmissionBlockId } from '../../services/outboxes';
import type { WorkshopRecord, WorkshopSubmission } from '../../services/types';
import { getSubmissionVersion } from '../../services/versions';
import { AddonModWorkshop } from '../../services/workshop';
import { AddonModWorkshopHelper, getTitle } from '../../services/workshop-helper';
import { AddonModWorkshopOffline, getSubmissionFolder } from '../../services/workshop-offline';
import { AddonModWorkshopSync, WORKSHOP_AUTO_SYNCED } from '../../services/workshop-sync';

/**
 * The part of the form that the draft keeps. Files aren't in it: they are followed apart, in
 * attachments and originalFiles.
 */
interface SubmissionForm {
    title: string;

    /** Markup. */
    content: string;
}

const { SUBMISSION_TYPE_DISABLED, SUBMISSION_TYPE_REQUIRED } = AddonModWorkshopSubmissionType;

/** Where people write their submission, or change it. */
@Component({
    selector: 'page-addon-mod-workshop-edit',
    imports: [
        CoreAttachmentsComponent,
        CoreEditorRichTextEditorComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreNoticeComponent,
        CoreUnsentWorkComponent,
        FORM_PARTS,
        FormsModule,
        PAGE_PARTS,
    ],
    templateUrl: './edit.html',
})
export class AddonModWorkshopEditSubmissionPage implements CanLeave, DoCheck, OnDestroy, OnInit {
    readonly keepsDraft = true;

    courseId!: number;
    cmId!: number;
    workshop?: WorkshopRecord;

    /** The one on the site that is changed. */
    submission?: WorkshopSubmission;

    /** What waits to be sent, and is changed. */
    stored?: WorkshopSubmissionRow;
    /**
     * The files as the user has them now. Differences from originalFiles count as unsaved changes.
     */
    attachments: FileItem[] = [];

    /**
     * Made by the first load, because it needs the id of the workshop. The lifecycle hooks pass
     * over it until then.
     */
    protected draft?: FormDraft<SubmissionForm>;
    protected readonly component = WORKSHOP_COMPONENT;
    protected readonly sync = AddonModWorkshopSync.instance;
    protected readonly contentControl = new FormControl<string | null>('');
    protected readonly loader = new CoreLoader({
        read: () => this.fetchSubmission(),
        errorText: 'addon.mod_workshop.errorloadingsubmission',
        logView: () => this.logView(),
    });

    /**
     * The files as they were last read, to compare attachments with. Both lists start empty.
     */
    private originalFiles: FileItem[] = [];
    /**
     * Set once a save has succeeded. From then on canLeave asks nothing, and a sync event no
     * longer loads the form again.
     */
    private forceLeave = false;
    private observer?: ListenerHandle;
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack();
    private readonly destroyRef = inject(DestroyRef);
    /**
     * Taken once when the page is made, so saving and waiting for a sync keep to this site even if
     * another becomes the current one.
     */
    private readonly siteId = CoreSites.getCurrentSiteId();

    /**
     * Also true while no workshop is loaded, as undefined differs from the disabled type. The same
     * holds for takesFiles.
     */
    protected get takesText(): boolean {
        return this.workshop?.submissiontypetext !== SUBMISSION_TYPE_DISABLED;
    }

    protected get takesFiles(): boolean {
        return this.workshop?.submissiontypefile !== SUBMISSION_TYPE_DISABLED;
    }

    ngOnInit(): void {
        const { route } = this;

        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
        } catch (error) {
            this.loader.leave(error);
        }

        this.observer = CoreEvents.on(
            WORKSHOP_AUTO_SYNCED,
            data => {
                // Before the first load this.workshop is undefined, so no event matches and only
                // the regular load runs.
                const { workshopId } = data as { workshopId: number };
                if (workshopId === this.workshop?.id && !this.forceLeave) {
                    // What was typed stays. Also of a form that nobody sees: who comes back may save it at once.
                    void this.loader.load({ isQuiet: true });
                }
            },
            this.siteId,
        );
    }

    /**
     * Angular calls this at each change detection, which gives the draft its regular occasion to
     * look at the form.
     */
    ngDoCheck(): void {
        this.draft?.check();
    }

    ngOnDestroy(): void {
        this.observer?.off();
        this.draft?.close();
    }

    /**
     * Ionic keeps a page alive beneath the one opened on top of it, so creation and destruction
     * alone don't tell the draft whether the form is on screen.
     */
    ionViewWillEnter(): void {
        this.draft?.setShown(true);
    }

    ionViewDidLeave(): void {
        this.draft?.setShown(false);
    }

    /**
     * The answer to the question isn't read, so a refusal has to arrive as a rejection. That ends
     * the method before the draft is given up or the files are handed over for clearing.
     */
    async canLeave(): Promise<boolean> {
        if (!this.forceLeave && this.hasDataChanged()) {
            await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            this.draft?.giveUp();
        }
        // Reached after a save as well as after a confirmed discard. The callback reads
        // attachments when it runs, not now, so it gets the list as it is by then.
        endWithPage(this.destroyRef, () => CoreFileUploader.clearTmpFiles(this.attachments));

        return true;
    }

    protected async save(): Promise<void> {
        // Held in constants, because a load that ends during one of the waits below may put other
        // objects into these fields.
        const { attachments, draft, siteId, submission, workshop } = this;
        if (!draft || !workshop) {
            return;
        }

        const problem = this.findProblem(workshop, draft.values);
        if (problem) {
            await CoreDomUtils.showErrorModal(problem, true);

            return;
        }

        const { content, title } = draft.values;
        const modal = await CoreDomUtils.showModalLoading('core.sending', true);
        try {
            // The id 0 stands for a submission that the site doesn't have. The version is the
            // draft's and not that of submission: a quiet load may have brought a newer submission
            // while the typed text still rests on the older one. File addresses in the text go
            // back to placeholders, undoing what the load did. Where the workshop takes no files,
            // undefined is passed instead of a list.
            const isOnSite = await saveSubmission(
                {
                    workshopid: workshop.id,
                    courseid: this.courseId,
                    submissionid: submission?.id ?? 0,
                    version: draft.version,
                    title,
                    content: CoreTextUtils.restorePluginfileUrls(
                        content && CoreTextUtils.formatHtmlLines(content),
                        submission?.contentfiles,
                    ),
                },
                this.takesFiles ? attachments : undefined,
                siteId,
            );

            // Has to come before goBack, or canLeave would ask whether to throw away what has just
            // been saved.
            this.forceLeave = true;
            draft.drop();
            void CoreDomUtils.showSaved(isOnSite);
            // False means that the submission waits on the device, so nobody is told yet that the
            // site has received it.
            if (isOnSite) {
                CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'workshop' });
            }
            await this.goBack();
        } catch (error) {
            // It is on the device, with the reason: the form shows both.
            void this.loader.load({ isQuiet: true });

            // Thrown again so that the caller still learns of the failure. The loading modal is
            // closed either way.
            throw error;
        } finally {
            await modal.dismiss();
        }
    }

    /**
     * Gives the key of the first message that applies, or undefined when the form may be saved.
     * The attachments come from the page, as the draft's values don't include them.
     */
    private findProblem(workshop: WorkshopRecord, { content, title }: SubmissionForm): string | undefined {
        // A title of nothing but spaces is trimmed to an empty string and refused.
        if (!title.trim()) {
            return 'addon.mod_workshop.submissionrequiredtitle';
        }
        if (workshop.submissiontypetext === SUBMISSION_TYPE_REQUIRED && !content) {
            return 'addon.mod_workshop.submissionrequiredcontent';
        }
        if (workshop.submissiontypefile === SUBMISSION_TYPE_REQUIRED && !this.attachments.length) {
            return 'addon.mod_workshop.submissionrequiredfile';
        }

        // Even where neither part is required, one of them must be there. With the title "Essay",
        // no text and no files, the checks above pass and this one refuses; a single file is
        // enough to get through.
        return content || this.attachments.length ? undefined : 'addon.mod_workshop.submissionrequiredcontent';
    }

    private hasDataChanged(): boolean {
        return !!this.draft?.hasChanged() || this.hasOtherFiles();
    }

    private hasOtherFiles(): boolean {
        return CoreFileUploader.areFileListDifferent(this.attachments, this.originalFiles);
    }

    /**
     * Fields of the page change only in the function returned at the end, so a read that fails
     * halfway leaves them as they were. The draft is the exception: it is made and filled during
     * the read.
     */
    private async fetchSubmission(): Promise<ShowContent> {
        const { cmId, courseId, siteId } = this;
        const workshop = await AddonModWorkshop.getWorkshop(courseId, cmId);

        // Kept over later loads: a new draft each time would lose what has been typed since the
        // first.
        this.draft ??= new FormDraft(cmId, getSubmissionBlockId(workshop.id), () => this.hasOtherFiles());
        // What is under way is read here when it is done.
        await AddonModWorkshopSync.waitForSync(workshop.id, siteId);

        const [submission, rows] = await Promise.all([
            this.readSubmission(workshop.id),
            AddonModWorkshopOffline.getSubmissions(workshop.id),
        ]);
        // A row that asks for deletion has no text to go on with, so it is passed over and the
        // form starts from the site's submission.
        const stored = rows.find(({ action }) => action !== 'delete');
        const files = stored
            ? await AddonModWorkshopOffline.getSubmissionFiles(stored)
            : (submission?.attachmentfiles ?? []);
        // The stored text has placeholders for its files, because save put them back. They are
        // replaced here just as toForm does for the text of the site.
        const form = stored
            ? {
                  title: stored.title,
                  content: CoreTextUtils.replacePluginfileUrls(stored.content, submission?.contentfiles),
              }
            : toForm(submission);
        // Other files were chosen for the version that the form shows. Only what the user has saved changes that.
        const hasSaved = stored?.timemodified !== this.stored?.timemodified;
        // Here this.stored is still the row of the previous load. If no row existed then or now,
        // hasSaved is false, and with other files chosen draft.load isn't even called: text and
        // version stay. After a failed save the new row has another timemodified, so hasSaved is
        // true and load is called despite those files. Its result tells whether the form took the
        // values.
        const isFilled =
            (hasSaved || !this.hasOtherFiles()) &&
            (await this.draft.load(form, stored?.version ?? getSubmissionVersion(submission)));

        return () => {
            this.stored = stored;
            this.submission = submission;
            this.workshop = workshop;
            // Asked again, because the user may have changed the files while the rest was being
            // read.
            if (!this.hasOtherFiles() || (isFilled && hasSaved && stored)) {
                // What was refused is in the form again, with the files as they are kept.
                this.originalFiles = files;
                // A copy, since with one shared array a file added to attachments would be in
                // originalFiles too and no change would be found.
                this.attachments = [...files];
            } else {
                const folder = getSubmissionFolder(workshop.id);
                // The user's choice of files stays. Both lists go through the same step with the
                // same files, so that they can still be compared with each other.
                this.originalFiles = followFiles(this.originalFiles, folder, files);
                this.attachments = followFiles(this.attachments, folder, files);
            }
            // Without this condition a quiet load would overwrite the editor with the draft's
            // content although nothing new was taken in.
            if (isFilled) {
                this.contentControl.setValue(this.draft!.values.content);
            }
        };
    }

    /** As it was written, in all its languages. Where the device only knows that there is none, one can be begun. */
    private async readSubmission(workshopId: number): Promise<WorkshopSubmission | undefined> {
        const { cmId } = this;

        try {
            return await AddonModWorkshopHelper.getUserSubmission(workshopId, { cmId, asWritten: true });
        } catch (error) {
            // Wrapped in an object to tell two outcomes apart: { submission: undefined } means
            // that the read worked and there is none, while plain undefined means that it failed
            // too.
            const shown = await ignoreErrors(
                AddonModWorkshopHelper.getUserSubmission(workshopId, { cmId }).then(submission => ({ submission })),
            );
            // If there is a submission, an empty form would invite the user to write over it
            // unseen, so the first error is passed on.
            if (!shown || shown.submission) {
                throw error;
            }

            return undefined;
        }
    }

    private logView(): void {
        const { cmId, submission, workshop } = this;
        // Only what the site has counts: for a submission that merely waits on the device the id
        // is 0, and the view is logged as adding one.
        const id = submission?.id ?? 0;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: id ? 'mod_workshop_update_submission' : 'mod_workshop_add_submission',
            name: workshop?.name ?? '',
            data: { id: workshop?.id, submissionid: id, category: 'workshop' },
            url: `/mod/workshop/submission.php?cmid=${cmId}&id=${id}&edit=on`,
        });
    }
}

/**
 * Without a submission both fields are empty strings, which is how a new one begins.
 */
function toForm(submission?: WorkshopSubmission): SubmissionForm {
    return {
        title: submission ? getTitle(submission) : '',
        content: submission ? CoreTextUtils.replacePluginfileUrls(submission.content, submission.contentfiles) : '',
    };
}
