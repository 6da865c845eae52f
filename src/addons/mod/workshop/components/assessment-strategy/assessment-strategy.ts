/*
 * Shows an assessment of a submission and, with `edit`, lets the user fill it in. Each load reads
 * the assessment, what waits on the device and the component for the questions, and returns a
 * function that puts them into the view. In edit mode a FormDraft holds the values: the answers
 * are changed in place, and each change detection lets the draft look for changes. The files are
 * kept beside it and compared separately. Saving has the strategy turn the answers into fields,
 * hands them over with the version the draft began with, and then empties the draft.
 */
import {
    Component,
    DestroyRef,
    type DoCheck,
    EventEmitter,
    inject,
    Input,
    type OnDestroy,
    type OnInit,
    Output,
    type Type,
} from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreDynamicComponent } from '@core/components/dynamic-component/dynamic-component';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLocalFileComponent } from '@core/components/local-file/local-file';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreAttachmentsComponent } from '@core/features/fileuploader/components/attachments/attachments';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { followFiles } from '@core/features/fileuploader/services/fileuploader/offline-files';
import { endWithPage } from '@core/guards/can-leave';
import type { FileEntry } from '@core/native/file-system';
import type { FileItem } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { AddonModWorkshopOverallFeedbackMode } from '@core/site-protocol/workshop';
import { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { valueIsFileEntry } from '@core/utils/values';
import { FormDraft } from '../../classes/form-draft';
import { WORKSHOP_COMPONENT } from '../../component';
import type { WorkshopAssessmentRow } from '../../services/database/workshop';
import { parseFields } from '../../services/form-fields';
import { saveAssessment } from '../../services/hand-over';
import { getAssessmentBlockId } from '../../services/outboxes';
import { ASSESSMENT_WEIGHTS } from '../../services/rules';
import {
    AddonWorkshopAssessmentStrategyDelegate,
    type WorkshopAssessmentStrategyHandler,
    type WorkshopFieldErrors,
} from '../../services/strategy-delegate';
import type { WorkshopRecord } from '../../services/types';
import { getVersion } from '../../services/versions';
import { AddonModWorkshopHelper, type WorkshopAssessmentWithForm } from '../../services/workshop-helper';
import { AddonModWorkshopOffline, getAssessmentFolder, readAssessment } from '../../services/workshop-offline';
import { AddonModWorkshopSync } from '../../services/workshop-sync';

/**
 * The draft stores and compares this as JSON, so only plain values belong here. Files can't be
 * part of it, which is why the component tracks them itself.
 */
interface Assessed {
    /** Of the workshop's way to assess. Its component changes them. */
    answers: object[];

    /** Markup. */
    feedback: string;

    /** How much the assessment counts. Drafts of earlier app versions have none. */
    weight?: number;
}

const { DISABLED, ENABLED_REQUIRED } = AddonModWorkshopOverallFeedbackMode;

const logger = CoreLogger.getInstance('AddonModWorkshopAssessmentStrategyComponent');

/** An assessment: shows what somebody has said of a submission, or lets the user say it. */
@Component({
    selector: 'addon-mod-workshop-assessment-strategy',
    imports: [
        BASIC_PARTS,
        CoreAttachmentsComponent,
        CoreDynamicComponent,
        CoreEditorRichTextEditorComponent,
        CoreFileComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreLocalFileComponent,
        CoreNoticeComponent,
        CoreUnsentWorkComponent,
        FORM_PARTS,
        FormsModule,
    ],
    templateUrl: './assessment-strategy.html',
    styleUrl: './assessment-strategy.scss',
})
export class AddonModWorkshopAssessmentStrategyComponent implements DoCheck, OnDestroy, OnInit {
    @Input({ required: true }) workshop!: WorkshopRecord;
    @Input({ required: true }) assessmentId!: number;
    /**
     * ngOnInit decides by this whether there is a draft, so it has to be set before then. Setting
     * it later would create none, and save() would do nothing.
     */
    @Input() edit = false;

    /** Whether the reviewer may set how much the assessment counts. */
    @Input() canAllocate = false;

    /** It is on the device, or on the site. */
    @Output() readonly saved = new EventEmitter<void>();

    protected readonly component = WORKSHOP_COMPONENT;
    protected readonly sync = AddonModWorkshopSync.instance;
    protected readonly weights = ASSESSMENT_WEIGHTS;
    protected readonly feedbackControl = new FormControl<string | null>('');
    protected readonly loader = new CoreLoader({ read: () => this.fetchAssessment() });
    protected componentClass?: Type<object>;
    protected assessment?: WorkshopAssessmentWithForm;

    /** What waits to be sent. */
    protected stored?: WorkshopAssessmentRow;

    /** The inputs of the component with the questions. */
    protected data?: Record<string, unknown>;
    protected files: readonly FileItem[] = [];
    protected feedback = '';
    protected feedbackError = '';

    /**
     * Set together with `data` when the form is filled. Until then, or when the workshop's
     * strategy has no handler, save() returns without doing anything.
     */
    private strategy?: WorkshopAssessmentStrategyHandler;
    protected draft?: FormDraft<Assessed>;
    /**
     * What `files` is compared with to tell whether the user has changed them.
     */
    private originalFiles: readonly FileItem[] = [];
    private readonly destroyRef = inject(DestroyRef);
    private readonly siteId = CoreSites.getCurrentSiteId();

    protected get hasFeedback(): boolean {
        return this.workshop.overallfeedbackmode !== DISABLED;
    }

    /**
     * Also decides what save() passes on: without it the files are undefined, which is not the
     * same as an empty list.
     */
    protected get takesFiles(): boolean {
        return this.hasFeedback && this.workshop.overallfeedbackfiles !== 0;
    }

    ngOnInit(): void {
        this.loader.isPart = true;
        if (this.edit) {
            const blockId = getAssessmentBlockId(this.assessmentId);
            // The draft has to exist before the first load, which fills it. It calls the function
            // whenever it is asked whether the form is busy, so changed files hold back the
            // sending just as changed values do.
            this.draft = new FormDraft(this.workshop.coursemodule, blockId, () => this.hasOtherFiles());
        }
        void this.loader.load();
    }

    ngDoCheck(): void {
        // The component with the questions changes the answers in place, without telling anybody,
        // so they are compared here. Without a change that costs one JSON text.
        this.draft?.check();
    }

    ngOnDestroy(): void {
        // Saves what was entered last and ends the hold on sending. Without it the hold would
        // outlive the form.
        this.draft?.close();
    }

    setShown(isShown: boolean): void {
        this.draft?.setShown(isShown);
    }

    /** What the user has changed stays. */
    async reload(): Promise<void> {
        await this.loader.load({ isQuiet: true });
    }

    /**
     * Differing text or weight settles it: a weight that goes from 1 to 2 is a change, whatever
     * the strategy says. Only when both are equal is the strategy asked about the answers, and if
     * it returns undefined, the draft compares everything as JSON. Files count in addition.
     */
    hasDataChanged(): boolean {
        const differ = (original: Assessed, current: Assessed): boolean | undefined =>
            original.feedback !== current.feedback ||
            original.weight !== current.weight ||
            this.askStrategy(original.answers, current.answers);

        return this.edit && (!!this.draft?.hasChanged(differ) || this.hasOtherFiles());
    }

    /** The user leaves the form as it is. It goes on should they come back to it after all. */
    giveUp(): void {
        this.draft?.giveUp();
        // The temporary files aren't cleared right here, since the form still lists them and the
        // user may come back to it. The list is read when the function runs, not now.
        endWithPage(this.destroyRef, () => CoreFileUploader.clearTmpFiles(this.files));
    }

    protected isLocal(file: FileItem): file is FileEntry {
        return valueIsFileEntry(file);
    }

    protected changeFeedback(text: string | null): void {
        this.draft!.values.feedback = text ?? '';
        // Text removes an error that is shown. Emptying the field raises none; that is left to
        // prepare().
        this.feedbackError &&= text ? '' : this.feedbackError;
    }

    protected async save(): Promise<void> {
        const { assessment, draft, siteId, strategy, workshop } = this;
        if (!assessment || !draft || !strategy) {
            return;
        }

        const { feedback, weight } = draft.values;
        const fields = await this.prepare(strategy, assessment);
        if (!fields) {
            return;
        }

        await CoreDomUtils.whileLoading(async () => {
            // The weight goes along only if it differs from that of the assessment as it was read:
            // 1 changed to 2 is passed as 2, 1 left alone as undefined. The file addresses that
            // were put into the feedback for showing are turned back, and an empty feedback stays
            // empty instead of being formatted.
            const isOnSite = await saveAssessment(
                {
                    workshopid: workshop.id,
                    courseid: workshop.course,
                    assessmentid: assessment.id,
                    submissionid: assessment.submissionid,
                    version: draft.version,
                    weight: weight === assessment.weight ? undefined : weight,
                    fields,
                    feedback: CoreTextUtils.restorePluginfileUrls(
                        feedback && CoreTextUtils.formatHtmlLines(feedback),
                        assessment.feedbackcontentfiles,
                    ),
                },
                this.takesFiles ? this.files : undefined,
                siteId,
            );

            // Reached only when saveAssessment() hasn't thrown, so after an error the draft and
            // the files are still in the form. The draft is emptied before `saved` is emitted, so
            // whoever reacts to that finds no changed values in it.
            draft.drop();
            CoreFileUploader.clearTmpFiles(this.files);
            void CoreDomUtils.showSaved(isOnSite);
            this.saved.emit();
        }, 'core.sending');
    }

    /** Asks the strategy whether the answers have changed. An error in a plug-in's script must not lock the user in the form. */
    private askStrategy(original: object[], current: object[]): boolean | undefined {
        try {
            return this.strategy?.hasDataChanged?.(original, current);
        } catch (error) {
            logger.error('Error in hasDataChanged of an assessment strategy', error);

            // Makes the draft fall back on its own comparison.
            return undefined;
        }
    }

    private hasOtherFiles(): boolean {
        return CoreFileUploader.areFileListDifferent(this.files, this.originalFiles);
    }

    /** Nothing when something is missing: the form shows it. */
    private async prepare(
        strategy: WorkshopAssessmentStrategyHandler,
        { form }: WorkshopAssessmentWithForm,
    ): Promise<Record<string, string | number> | undefined> {
        const { answers, feedback } = this.draft!.values;
        let fields: Record<string, string | number> | undefined;
        let errors: WorkshopFieldErrors = {};

        try {
            // `nodims` comes after the strategy's fields and so replaces one of the same name.
            fields = { ...(await strategy.prepareAssessmentData(answers, form)), nodims: form.dimenssionscount };
        } catch (error) {
            // A strategy rejects with a plain object of messages by field when answers are
            // missing. A real Error is a failure and goes on to the caller. In the first case
            // `fields` stays undefined, so nothing is sent even if the feedback is fine.
            if (error instanceof Error) {
                throw error;
            }
            errors = error as WorkshopFieldErrors;
        }

        // Checked even if answers are missing, so that the user sees both kinds of errors at once.
        this.feedbackError =
            this.workshop.overallfeedbackmode === ENABLED_REQUIRED && !feedback
                ? Translate.instant('addon.mod_workshop.commentrequired')
                : '';
        // Set without errors too, which removes those of the last attempt. `data` exists here,
        // because save() goes on only with a strategy, and both are set in the same step.
        this.data!['fieldErrors'] = errors;

        return this.feedbackError ? undefined : fields;
    }

    /**
     * Reads first and changes the component's fields only in the returned function, so that they
     * change together. The draft is the exception: it is filled while reading, because its answer
     * decides whether the form may be replaced. What waits on the device goes before what the site
     * has, and what the user has changed in the form goes before both.
     */
    private async fetchAssessment(): Promise<ShowContent> {
        const { assessmentId, draft, edit, workshop } = this;
        const strategy = await AddonWorkshopAssessmentStrategyDelegate.getStrategy(workshop.strategy);
        if (draft) {
            // What is under way is read here when it is done.
            await AddonModWorkshopSync.waitForSync(workshop.id, this.siteId);
        }

        const [assessment, rows, componentClass] = await Promise.all([
            AddonModWorkshopHelper.getAssessmentWithForm(workshop.id, assessmentId, edit, {
                cmId: workshop.coursemodule,
            }),
            AddonModWorkshopOffline.getAssessments(workshop.id),
            strategy?.getComponent() as Promise<Type<object> | undefined> | undefined,
        ]);
        const stored = rows.find(({ assessmentid }) => assessmentid === assessmentId);
        const waiting = stored && readAssessment(stored);
        // The waiting answers take the place of the site's in `current`, while the questions stay
        // those of the site. Values become text for parseFields(), so a 3 is passed as '3'.
        const form = waiting
            ? {
                  ...assessment.form,
                  current: parseFields(
                      Object.entries(waiting.fields).map(([name, value]) => ({ name, value: String(value) })),
                  ),
              }
            : assessment.form;
        // What the form shows if there is no draft. A waiting feedback counts even when it is
        // empty, and a waiting weight even when it is 0; only a missing weight is taken from the
        // assessment.
        const read: Assessed = {
            answers: (await strategy?.getOriginalValues(form)) ?? [],
            feedback: CoreTextUtils.replacePluginfileUrls(
                waiting ? waiting.feedback : assessment.feedbackauthor,
                assessment.feedbackcontentfiles,
            ),
            weight: waiting?.weight ?? assessment.weight,
        };
        const files = waiting
            ? await AddonModWorkshopOffline.getAssessmentFiles(stored, waiting.files)
            : (assessment.feedbackattachmentfiles ?? []);
        // Other files were chosen for the version that the form shows. Only what the user has saved changes that.
        const hasSaved = stored?.timemodified !== this.stored?.timemodified;
        // Without a draft the form is filled each time. With one, changed files prevent it as long
        // as the waiting row has the same time as at the last load, and then the draft isn't even
        // asked. If the time went from 100 to 120, or the row is gone, draft.load() decides, and
        // it refuses when values were changed.
        const isFilled =
            !draft ||
            ((hasSaved || !this.hasOtherFiles()) &&
                (await draft.load(read, stored?.version ?? getVersion(assessment))));

        // Answers belong together by their position. If two were drafted and the form now has
        // three questions, the third gets the answer just read; surplus ones fall away. This has
        // to come before the array goes into `data`, since the draft must hold the very array that
        // the questions' component changes.
        if (draft && isFilled) {
            // A teacher may have changed the form since it was begun.
            draft.values.answers = read.answers.map((answer, index) => draft.values.answers[index] ?? answer);
        }

        return () => {
            // Also set when the form isn't filled, so that the next load compares with the row
            // seen last.
            this.stored = stored;
            // The lists are replaced if the user has changed no files, or has just saved them and
            // they wait. `files` gets a copy, so that it isn't the same array as the original.
            if (!this.hasOtherFiles() || (isFilled && hasSaved && stored)) {
                this.originalFiles = files;
                this.files = [...files];
            } else {
                // The user's choice stays. Both lists are followed with the same folder and files,
                // so that they can still be compared with each other.
                const folder = getAssessmentFolder(workshop.id, assessmentId);
                this.originalFiles = followFiles(this.originalFiles, folder, files);
                this.files = followFiles(this.files, folder, files);
            }
            // The inputs stay as they are, so nothing the user has entered is lost. `data` holds
            // the same assessment object, which is how the new `current` reaches the questions'
            // component all the same.
            if (!isFilled) {
                if (this.assessment) {
                    // With the ids that the site has given to the answers when it got them.
                    this.assessment.form.current = form.current;
                }

                return;
            }

            // In edit mode these are the draft's own objects, not copies. A copy in
            // `selectedValues` would take the answers where check() doesn't see them.
            const values = draft?.values ?? read;
            this.strategy = strategy;
            this.componentClass = componentClass;
            this.assessment = { ...assessment, form };
            this.feedback = values.feedback;
            this.feedbackControl.setValue(values.feedback);
            this.data = {
                workshopId: workshop.id,
                assessment: this.assessment,
                edit,
                selectedValues: values.answers,
                fieldErrors: {},
                strategy: workshop.strategy,
                moduleId: workshop.coursemodule,
                courseId: workshop.course,
            };
        };
    }
}
