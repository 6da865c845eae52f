import type { ShowContent } from '@core/classes/loader/loader';
import { CoreCourse } from '@core/features/course/services/course';
import type { ModuleGradeInfo } from '@core/features/course/services/types';
import { EditorDraft } from '@core/features/editor/classes/draft';
import { CoreGradesHelper } from '@core/features/grades/services/grades-helper';
import type { GradeItemDisplay } from '@core/features/grades/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { ASSIGN_LAST_ATTEMPT, ASSIGN_REOPEN_METHODS, ASSIGN_UNLIMITED_ATTEMPTS } from '@core/site-protocol/assign';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { waitBriefly } from '@core/utils/wait-briefly';
import { ASSIGN_COMPONENT } from '../component';
import type { AssignFeedbackOfAttempt } from '../services/arrived';
import { AddonModAssignHelper } from '../services/assign-helper';
import type { WorkInForm } from '../services/assign-offline';
import { AddonModAssignSync } from '../services/assign-sync';
import { getComment } from '../services/grade-fields';
import { addHiddenGrade, findOtherGradesInTeam, type GradeInTeam } from '../services/grades-list';
import { findOtherRefusedGrades, type RefusedGrade } from '../services/refused-grades';
import type {
    AssignAttemptRecord,
    AssignFeedbackRecord,
    AssignGrading,
    AssignOfflineGradeRow,
    AssignRecord,
    AssignSubmissionRecord,
} from '../services/types';
import { AssignGradeForm, isSameGradeForm } from './grade-form';
import { describeGradeDraft } from './versions';

/** Milliseconds until a submission has been drawn. */
const DRAFT_DELAY = 300;

/** A way of grading that the app knows. Others are made of several grades. */
const SIMPLE_GRADING = 'simple';

/** The submission that gets the grade, as far as its page has read it. */
export interface GradedSubmission {
    readonly courseId: number;
    readonly moduleId: number;

    /** Whose submission it is, as the list of submissions names them. */
    readonly submitId: number;
    readonly studentName: string;

    /** Whether a teacher looks at it. There is nothing to grade otherwise. */
    readonly isGrading: boolean;
    readonly assign?: AssignRecord;
    readonly lastAttempt?: AssignAttemptRecord;
    readonly userSubmission?: AssignSubmissionRecord;
    readonly feedback?: AssignFeedbackRecord;

    /** Whether the student has changed it since. Then the same grade can be given once more. */
    readonly isChangedSinceGrading: boolean;

    /** Whether the student is hidden from the teacher. */
    isHidden(assign: AssignRecord): boolean;

    /** A grade that wasn't sent, or was refused, is back in its form. */
    showGrade(): Promise<void>;
}

/** What the form begins with. */
interface ReadGrade {
    info?: ModuleGradeInfo;

    /** What is graded in the activity: its outcomes among it. */
    items?: GradeItemDisplay[];
    waiting?: WorkInForm<AssignOfflineGradeRow>;
    others?: GradeInTeam[];
    refused: RefusedGrade[];

    /** Of the site. */
    feedback?: AssignFeedbackOfAttempt;
}

/** The grade and the feedback while a teacher gives them: what is typed is kept on the device, and isn't sent by itself. */
export class AssignGradeEditor {
    form?: AssignGradeForm;

    /** Whether the way of grading is one that the app knows. */
    canSave = false;
    canAddAttempt = false;

    /** The grade in the form waits to be sent. */
    isWaiting = false;

    /** Why the site has refused the grade that is in the form. HTML. */
    refusal?: string;

    /** What it has refused for other attempts of the student. */
    refusedForOthers: RefusedGrade[] = [];

    /** Whether there is something typed that would get lost. */
    isTouched = false;

    /** When the feedback was given that the teacher knows. What stands in the form may be from before the site's own. */
    private knownDate = 0;

    /** The comment in that feedback, as HTML. */
    private knownComment?: string;

    private isOpen = true;
    private isDestroyed = false;
    private draft?: EditorDraft;
    private release?: () => void;
    private readonly siteId = CoreSites.getCurrentSiteId();

    constructor(private readonly submission: GradedSubmission) {}

    destroy(): void {
        this.setSyncBlocked(false);
        this.isDestroyed = true;
        this.draft?.destroy();
    }

    /** @param isOpen Whether the teacher is busy with the grade: what waits of it isn't sent meanwhile. */
    setOpen(isOpen: boolean): void {
        this.isOpen = isOpen;
        this.setSyncBlocked(isOpen);
    }

    /** Something is being typed. */
    touch(): void {
        this.isTouched = true;
        this.setOpen(true);
        this.draft?.saveSoon();
    }

    /** @param isSubmit To send it, and not only to know whether something would be lost. */
    async hasDataToSave(isSubmit = false): Promise<boolean> {
        const { canSave, form } = this;
        const { assign, feedback, isChangedSinceGrading, submitId, userSubmission } = this.submission;

        if (!canSave || !assign || !form) {
            return false;
        }
        // What the site has just refused can be sent again as it is.
        if (isSubmit && (isChangedSinceGrading || (await this.findStored(assign)))) {
            return true;
        }
        if (form.hasChanged()) {
            return true;
        }

        return (
            !!feedback?.plugins?.length &&
            ignoreErrors(
                AddonModAssignHelper.hasFeedbackDataChanged(
                    assign,
                    // Who hasn't handed anything in can get a comment as well.
                    userSubmission ?? AddonModAssignHelper.createEmptySubmission(),
                    feedback,
                    submitId,
                ),
                false,
            )
        );
    }

    /** What is to be sent. Rejects when it can't be sent as it is, or the teacher doesn't want to. */
    async prepare(assign: AssignRecord, form: AssignGradeForm): Promise<AssignGrading> {
        const { courseId, feedback, studentName, submitId, userSubmission } = this.submission;
        const grade = form.getGrade();

        if (form.takesGradeAway()) {
            const student = CoreTextUtils.escapeHTML(studentName);
            await CoreDomUtils.showConfirm(Translate.instant('addon.mod_assign.confirmnograde', { $a: student }));
        }
        const plugindata = feedback?.plugins?.length
            ? await AddonModAssignHelper.prepareFeedbackPluginData(assign.id, submitId, feedback, this.siteId)
            : {};

        return {
            assignid: assign.id,
            courseid: courseId,
            userid: submitId,
            grade,
            attemptnumber: userSubmission?.attemptnumber ?? ASSIGN_LAST_ATTEMPT,
            addattempt: Number(form.addAttempt),
            workflowstate: form.gradingStatus,
            applytoall: Number(form.applyToAll),
            outcomes: form.getOutcomes(),
            plugindata,
            onlinegradeddate: this.knownDate,
            onlinesubmissiondate: userSubmission?.timemodified ?? 0,
            isblind: Number(this.submission.isHidden(assign)),
            began: form.getStart(),
        };
    }

    /** It was sent, or the teacher has given it up. */
    async discardDrafts(): Promise<void> {
        const { assign, feedback, submitId } = this.submission;

        this.isTouched = false;
        this.setOpen(false);
        await this.draft?.drop();
        if (assign && feedback?.plugins) {
            await AddonModAssignHelper.discardFeedbackPluginData(assign.id, submitId, feedback, this.siteId);
        }
    }

    async read(): Promise<ShowContent | void> {
        const { assign, isGrading, moduleId } = this.submission;
        if (!assign || !isGrading) {
            return;
        }

        const [info, waiting, refused, others, feedback] = await Promise.all([
            CoreCourse.getModuleBasicGradeInfo(moduleId, this.siteId),
            this.findStored(assign),
            this.findRefusedForOthers(assign),
            assign.teamsubmission
                ? waitBriefly(ignoreErrors(this.findOthers(assign)), CoreSites.getCurrentSite())
                : undefined,
            this.readFeedback(assign),
        ]);
        const items = info?.outcomes?.length ? await this.readOutcomes(assign) : undefined;

        return () => this.show(assign, { info, items, waiting, refused, others, feedback });
    }

    /** One of them was sent again, or deleted. */
    async updateRefused(): Promise<void> {
        const { assign } = this.submission;

        this.refusedForOthers = assign ? await this.findRefusedForOthers(assign) : [];
    }

    /** The student's grade that waits, or was refused. */
    private findStored({ id }: AssignRecord): Promise<WorkInForm<AssignOfflineGradeRow> | undefined> {
        return ignoreErrors(AddonModAssignHelper.findGradeForForm(id, this.submission.submitId, this.siteId));
    }

    private findRefusedForOthers(assign: AssignRecord): Promise<RefusedGrade[]> {
        const { submitId, userSubmission } = this.submission;
        const isHidden = this.submission.isHidden(assign);
        const attempt = userSubmission?.attemptnumber ?? 0;

        return ignoreErrors(findOtherRefusedGrades(assign.id, submitId, isHidden, attempt, this.siteId), []);
    }

    /** With a grade that the student may not see yet. An empty field would take it away. */
    private async readFeedback(assign: AssignRecord): Promise<AssignFeedbackOfAttempt | undefined> {
        const { feedback, submitId, userSubmission } = this.submission;
        if (this.submission.isHidden(assign)) {
            return feedback;
        }

        const attempt = userSubmission?.attemptnumber ?? 0;

        return (await addHiddenGrade({ feedback }, assign, submitId, attempt, { siteId: this.siteId })).feedback;
    }

    /** What others in the team have got apart from the student. Nothing if nobody can tell. */
    private findOthers(assign: AssignRecord): Promise<GradeInTeam[] | undefined> {
        const { submitId, userSubmission } = this.submission;

        return findOtherGradesInTeam(assign, submitId, userSubmission?.attemptnumber ?? 0, { siteId: this.siteId });
    }

    /** The teacher's own items tell as well which outcomes there are: the grades of somebody who is hidden can't be read. */
    private async readOutcomes(assign: AssignRecord): Promise<GradeItemDisplay[] | undefined> {
        const { courseId, moduleId, submitId } = this.submission;
        const items = this.submission.isHidden(assign)
            ? undefined
            : await ignoreErrors(CoreGradesHelper.getGradeModuleItems(courseId, moduleId, submitId));
        if (items?.length) {
            return items;
        }

        const own = await ignoreErrors(CoreGradesHelper.getGradeModuleItems(courseId, moduleId));

        return own?.map(item => ({ ...item, grade: undefined }));
    }

    /** What was typed before stays. */
    private show(assign: AssignRecord, { info, items, waiting, refused, others, feedback }: ReadGrade): void {
        const { lastAttempt, userSubmission } = this.submission;
        const form = new AssignGradeForm(info, items);
        const isFirst = !this.form;
        const typed = this.form?.hasChanged() ? this.form : undefined;
        const isSeen = !this.isTouched || feedback?.grade?.grader === CoreSites.getCurrentSiteUserId();
        const attempt = userSubmission?.attemptnumber ?? 0;
        const method = info?.advancedgrading?.[0]?.method;

        if (isSeen) {
            this.knownDate = waiting?.onlinegradeddate ?? feedback?.gradeddate ?? 0;
            this.knownComment = feedback && getComment(feedback);
        }
        this.canSave = !!info && (method || SIMPLE_GRADING) === SIMPLE_GRADING;
        form.load({
            grade: feedback?.grade?.grade,
            comment: this.knownComment,
            gradingStatus: assign.markingworkflow ? lastAttempt?.gradingstatus : '',
            // What nobody can tell now is found when the grade is sent. Where names are hidden, nobody ever tells.
            isForTeam: !!assign.teamsubmission && !this.submission.isHidden(assign) && !others?.length,
            waiting,
        });
        this.form = form;
        this.refusal = waiting?.refusal;
        this.refusedForOthers = refused;
        this.isWaiting = !!waiting && this.refusal === undefined;
        this.setSyncBlocked(this.isOpen);
        this.canAddAttempt =
            assign.attemptreopenmethod === ASSIGN_REOPEN_METHODS.MANUAL &&
            !!userSubmission &&
            (assign.maxattempts === ASSIGN_UNLIMITED_ATTEMPTS || attempt + 1 < (assign.maxattempts ?? 1));

        if (typed) {
            form.follow(typed, isSeen);
        } else {
            void this.restoreDraft(form);
        }
        if (isFirst && (this.refusal !== undefined || refused.length)) {
            void this.submission.showGrade();
        }
    }

    /** What was typed comes back also when the app was closed meanwhile. */
    private async restoreDraft(form: AssignGradeForm): Promise<void> {
        const { assign, moduleId, submitId, userSubmission } = this.submission;
        const attempt = userSubmission?.attemptnumber || undefined;
        // Once names are shown, somebody else may have the number of a student who was hidden.
        const isHidden = (assign && this.submission.isHidden(assign)) || undefined;

        this.draft?.destroy();
        const draft = new EditorDraft(
            ['module', moduleId, `grade_${submitId}`, { attempt, isHidden }],
            this.siteId,
            () => (this.form ?? form).serialize(),
            () => undefined,
        );
        this.draft = draft;

        // It writes, and what is to be read first would wait for that.
        await wait(DRAFT_DELAY);
        const restored = this.isDestroyed
            ? undefined
            : await draft.restore(text => describeGradeDraft(form, text), isSameGradeForm);
        if (restored && form === this.form && !this.isDestroyed && !form.hasChanged()) {
            form.restore(restored.text, restored.original);
            this.touch();
            await this.submission.showGrade();
        }
    }

    private setSyncBlocked(isBlocked: boolean): void {
        const { assign, isGrading, submitId } = this.submission;
        if (this.isDestroyed || !assign || !isGrading) {
            return;
        }

        if (isBlocked) {
            const syncId = AddonModAssignSync.getGradeSyncId(assign.id, submitId);
            this.release ??= CoreSync.hold(ASSIGN_COMPONENT, syncId, this.siteId);
        } else {
            this.release?.();
            this.release = undefined;
        }
    }
}
