/*
 * Lets a teacher enter feedback and a grade for a piece of work, and keeps them in a FormDraft
 * until they are handed over. Loading waits for a sync under way and then fills the draft from the
 * row on the device or, without one, from what the site has. Each change detection lets the draft
 * look for changes. Saving passes the values on with the version they began with, empties the
 * draft and emits. Submissions and assessments share one set of values, in which the fields of the
 * other kind have fixed defaults.
 */
import { Component, type DoCheck, EventEmitter, Input, type OnDestroy, type OnInit, Output } from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreGradesHelper } from '@core/features/grades/services/grades-helper';
import type { GradeMenuOption } from '@core/features/grades/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { Translate } from '@core/singletons/translate';
import { FormDraft } from '../../classes/form-draft';
import { WORKSHOP_COMPONENT } from '../../component';
import type {
    WorkshopAssessmentEvaluationRow,
    WorkshopSubmissionEvaluationRow,
} from '../../services/database/workshop';
import { evaluateAssessment, evaluateSubmission } from '../../services/hand-over';
import { getAssessmentEvaluationBlockId, getSubmissionEvaluationBlockId } from '../../services/outboxes';
import { ASSESSMENT_WEIGHTS } from '../../services/rules';
import type { WorkshopAccessInfo, WorkshopRecord } from '../../services/types';
import { getAssessmentEvaluation, getEvaluationVersion, getSubmissionEvaluation } from '../../services/versions';
import { AddonModWorkshop } from '../../services/workshop';
import { AddonModWorkshopOffline } from '../../services/workshop-offline';
import { AddonModWorkshopSync } from '../../services/workshop-sync';

/**
 * The draft stores and compares this as JSON, so only plain values belong here.
 */
interface Evaluation {
    /** Markup. */
    text: string;

    /** In place of the one that the site has calculated. Empty for none. */
    grade: string;

    /** Of a submission: whether all participants may read it in the end. */
    published: boolean;

    /** Of an assessment: how much it counts. */
    weight: number;
}

/** What a teacher says of a submission or, with an `assessmentId`, of an assessment. */
@Component({
    selector: 'addon-mod-workshop-evaluation',
    imports: [
        BASIC_PARTS,
        CoreEditorRichTextEditorComponent,
        CoreLoadedComponent,
        CoreUnsentWorkComponent,
        FORM_PARTS,
        FormsModule,
    ],
    templateUrl: './evaluation.html',
    styleUrl: '../assessment-strategy/assessment-strategy.scss',
})
export class AddonModWorkshopEvaluationComponent implements DoCheck, OnDestroy, OnInit {
    @Input({ required: true }) workshop!: WorkshopRecord;
    @Input({ required: true }) access!: WorkshopAccessInfo;
    @Input({ required: true }) submissionId!: number;
    /**
     * Chooses the kind everywhere: the key of the draft, the rows, the grades and the request. It
     * has to be set before ngOnInit, where the key is made.
     */
    @Input() assessmentId?: number;

    /** `timemodified` of the submission or assessment that the page shows. */
    @Input({ required: true }) workTime!: number;

    /** It is on the device, or on the site. */
    @Output() readonly saved = new EventEmitter<void>();

    protected readonly component = WORKSHOP_COMPONENT;
    protected readonly sync = AddonModWorkshopSync.instance;
    protected readonly weights = ASSESSMENT_WEIGHTS;
    protected readonly textControl = new FormControl<string | null>('');
    protected readonly loader = new CoreLoader({ read: () => this.fetchEvaluation() });
    protected draft!: FormDraft<Evaluation>;
    protected grades: GradeMenuOption[] = [];
    /**
     * The row on the device, also after the site has refused it. As long as there is one, save()
     * sends even without a change.
     */
    protected stored?: WorkshopAssessmentEvaluationRow | WorkshopSubmissionEvaluationRow;

    private readonly siteId = CoreSites.getCurrentSiteId();

    ngOnInit(): void {
        const { assessmentId, submissionId } = this;

        this.loader.isPart = true;
        // Created here and not in the field, because the key needs the inputs. The form has no
        // files, so only its values can make it busy.
        this.draft = new FormDraft(
            this.workshop.coursemodule,
            assessmentId ? getAssessmentEvaluationBlockId(assessmentId) : getSubmissionEvaluationBlockId(submissionId),
        );
        void this.loader.load();
    }

    ngDoCheck(): void {
        this.draft?.check();
    }

    ngOnDestroy(): void {
        // Saves what was entered last and lets waiting work be sent again.
        this.draft.close();
    }

    setShown(isShown: boolean): void {
        this.draft.setShown(isShown);
    }

    /** What the user has changed stays. */
    async reload(): Promise<void> {
        await this.loader.load({ isQuiet: true });
    }

    hasDataChanged(): boolean {
        return this.draft.hasChanged();
    }

    /** The user leaves the form as it is. */
    giveUp(): void {
        this.draft.giveUp();
    }

    protected async save(): Promise<void> {
        const { assessmentId, draft, siteId, stored, submissionId, workshop } = this;
        // What the site has refused can be sent again as it is.
        if (!stored && !draft.hasChanged()) {
            // Having nothing to send counts as saved, so the page gets the same event as after a
            // request.
            this.saved.emit();

            return;
        }

        const { grade, published, text, weight } = draft.values;
        // `version` is the state that the values began with, and `worktime` that of the work on
        // the teacher's screen. Neither is read anew here, or a change on the site in between
        // would go unnoticed: with 100 on the screen and 101 on the site, the teacher is asked
        // first. An empty text stays empty instead of being formatted.
        const row = {
            workshopid: workshop.id,
            courseid: workshop.course,
            submissionid: submissionId,
            version: draft.version,
            worktime: this.workTime,
            feedbacktext: text && CoreTextUtils.formatHtmlLines(text),
        };
        await CoreDomUtils.whileLoading(async () => {
            // The same grade goes under another name for each kind. `published` is passed as 1 or
            // 0 and only for a submission, the weight only for an assessment.
            const isOnSite = await (assessmentId
                ? evaluateAssessment({ ...row, assessmentid: assessmentId, weight, gradinggradeover: grade }, siteId)
                : evaluateSubmission({ ...row, published: Number(published), gradeover: grade }, siteId));

            // Not reached when the site refuses or the teacher cancels, so the form then keeps
            // what was entered. The draft is emptied before the event, so that hasDataChanged() is
            // false for whoever reacts to it.
            draft.drop();
            void CoreDomUtils.showSaved(isOnSite);
            this.saved.emit();
        }, 'core.sending');
    }

    private async fetchEvaluation(): Promise<ShowContent> {
        const { assessmentId, draft, submissionId, workshop } = this;
        // Otherwise a row could be read as waiting while it is being sent, next to values of the
        // site from before.
        await AddonModWorkshopSync.waitForSync(workshop.id, this.siteId);

        // The site's evaluation is read even if a row waits, though the row then goes first. The
        // highest grade depends on the kind: `gradinggrade` for an assessment, `grade` for a
        // submission.
        const [{ values, version }, stored, grades] = await Promise.all([
            this.read(),
            assessmentId
                ? AddonModWorkshopOffline.getAssessmentEvaluations(workshop.id).then(rows =>
                      rows.find(({ assessmentid }) => assessmentid === assessmentId),
                  )
                : AddonModWorkshopOffline.getSubmissionEvaluations(workshop.id).then(rows =>
                      rows.find(({ submissionid }) => submissionid === submissionId),
                  ),
            CoreGradesHelper.makeGradesMenu(
                assessmentId ? workshop.gradinggrade : workshop.grade,
                undefined,
                Translate.instant('addon.mod_workshop.notoverridden'),
                '',
            ),
        ]);
        // Values and version must have the same source. A row from the device with the site's
        // newer version would look as if it had been made of that, and hide the conflict.
        const isFilled = await draft.load(stored ? toValues(stored) : values, stored?.version ?? version);

        return () => {
            this.stored = stored;
            // The draft holds the grade as text, so the menu needs text as well: 80 becomes '80'.
            this.grades = grades.map(({ label, value }) => ({ label, value: String(value) }));
            // If the user has changed something, the draft has refused the new values, and the
            // editor is left alone.
            if (isFilled) {
                this.textControl.setValue(draft.values.text);
            }
        };
    }

    private async read(): Promise<{ values: Evaluation; version: string }> {
        const { assessmentId, submissionId, workshop } = this;
        const options = { cmId: workshop.coursemodule, asWritten: true };
        const work = await (assessmentId
            ? AddonModWorkshop.getAssessment(workshop.id, assessmentId, options)
            : AddonModWorkshop.getSubmission(workshop.id, submissionId, options));
        // Only an assessment names the submission it belongs to, so this field tells the two kinds
        // apart.
        const evaluation =
            'submissionid' in work ? getAssessmentEvaluation(work, workshop) : getSubmissionEvaluation(work);

        // The version is made of the evaluation itself, not of the form's values with their
        // defaults.
        return { values: toValues(evaluation), version: getEvaluationVersion(evaluation) };
    }
}

/**
 * Takes what the site has as well as rows from the device, and tells the kind by `weight`. The
 * field that a kind lacks gets the same value each time, false or 1, so it never looks like a
 * change.
 */
function toValues(
    evaluation: ReturnType<typeof getAssessmentEvaluation> | ReturnType<typeof getSubmissionEvaluation>,
): Evaluation {
    return 'weight' in evaluation
        ? {
              text: evaluation.feedbacktext,
              grade: evaluation.gradinggradeover,
              published: false,
              weight: evaluation.weight,
          }
        : {
              text: evaluation.feedbacktext,
              grade: evaluation.gradeover,
              published: !!evaluation.published,
              weight: 1,
          };
}
