import type { ShowContent } from '@core/classes/loader/loader';
import { ReadingStrategy } from '@core/classes/site/types';
import { askSite, confirmReplacing } from '@core/components/newer-version/newer-version';
import { CoreCourse } from '@core/features/course/services/course';
import type { ActivityWsOptions, ModuleGradeInfo } from '@core/features/course/services/types';
import { EditorDraft } from '@core/features/editor/classes/draft';
import { CoreGradesHelper } from '@core/features/grades/services/grades-helper';
import type { GradeItemDisplay } from '@core/features/grades/services/types';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import {
    AddonModAssignSubmissionStatusValues,
    ASSIGN_LAST_ATTEMPT,
    ASSIGN_REOPEN_METHODS,
    ASSIGN_UNLIMITED_ATTEMPTS,
} from '@core/site-protocol/assign';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { waitBriefly } from '@core/utils/wait-briefly';
import { ASSIGN_COMPONENT } from '../component';
import { AddonModAssign } from '../services/assign';
import { AddonModAssignHelper } from '../services/assign-helper';
import type { WorkInForm } from '../services/assign-offline';
import { AddonModAssignSync } from '../services/assign-sync';
import { findNewerFeedback } from '../services/outboxes';
import { findOtherRefusedGrades, type RefusedGrade } from '../services/refused-grades';
import { findOtherGradesInTeam, type GradeInTeam } from '../services/team-grades';
import type {
    AssignAttemptRecord,
    AssignFeedbackRecord,
    AssignGrading,
    AssignOfflineGradeRow,
    AssignPluginData,
    AssignRecord,
    AssignSubmissionRecord,
} from '../services/types';
import { AssignGradeForm } from './grade-form';
import { describeFeedback, describeGradeDraft, describeOthers, describeOwnFeedback } from './versions';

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

    /** The student has changed it since. */
    showNewSubmission(): Promise<void>;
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
    grade?: string;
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

    /** What others in the team have got apart from the student, as far as the teacher knows. Missing if nobody can tell. */
    private others?: GradeInTeam[];

    /** When the feedback was given that the teacher knows. What stands in the form may be from before the site's own. */
    private knownDate = 0;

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
        const onlinesubmissiondate = await this.confirmUnread(await this.readSubmissionOnSite(assign));
        const plugindata = feedback?.plugins?.length
            ? await AddonModAssignHelper.prepareFeedbackPluginData(assign.id, submitId, feedback, this.siteId)
            : {};
        await this.confirmReplacing(assign, form, plugindata);
        if (form.applyToAll) {
            await this.confirmReplacingOthers(assign, form, plugindata);
        }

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
            onlinesubmissiondate,
            isblind: Number(this.submission.isHidden(assign)),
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

        const [info, waiting, refused, others, grade] = await Promise.all([
            CoreCourse.getModuleBasicGradeInfo(moduleId, this.siteId),
            this.findStored(assign),
            this.findRefusedForOthers(assign),
            assign.teamsubmission
                ? waitBriefly(ignoreErrors(this.findOthers(assign)), CoreSites.getCurrentSite())
                : undefined,
            this.readGrade(assign),
        ]);
        const items = info?.outcomes?.length ? await this.readOutcomes(assign) : undefined;

        return () => this.show(assign, { info, items, waiting, refused, others, grade });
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

    /** A site may leave the feedback out until the student may see it. An empty field would take the grade away. */
    private async readGrade(assign: AssignRecord): Promise<string | undefined> {
        const { feedback, submitId, userSubmission } = this.submission;
        if (feedback?.grade || !assign.markingworkflow || this.submission.isHidden(assign)) {
            return feedback?.grade?.grade;
        }

        const grades = await AddonModAssign.getAssignmentGrades(assign.id, { cmId: assign.cmid, siteId: this.siteId });
        const attempt = userSubmission?.attemptnumber ?? 0;

        return grades.find(({ userid, attemptnumber }) => userid === submitId && attemptnumber === attempt)?.grade;
    }

    private findOthers(assign: AssignRecord, options?: ActivityWsOptions): Promise<GradeInTeam[] | undefined> {
        const { submitId, userSubmission } = this.submission;

        return findOtherGradesInTeam(assign, submitId, userSubmission?.attemptnumber ?? 0, {
            siteId: this.siteId,
            ...options,
        });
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
    private show(assign: AssignRecord, { info, items, waiting, refused, others, grade }: ReadGrade): void {
        const { feedback, lastAttempt, userSubmission } = this.submission;
        const form = new AssignGradeForm(info, items);
        const isFirst = !this.form;
        const typed = this.form?.hasChanged() ? this.form.serialize() : undefined;
        const attempt = userSubmission?.attemptnumber ?? 0;
        const method = info?.advancedgrading?.[0]?.method;

        this.canSave = !!info && (method || SIMPLE_GRADING) === SIMPLE_GRADING;
        form.load({
            grade,
            gradingStatus: assign.markingworkflow ? lastAttempt?.gradingstatus : '',
            // What nobody can tell now is asked when the grade is sent. Where names are hidden, nobody ever tells.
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

        if (!this.isTouched || feedback?.grade?.grader === CoreSites.getCurrentSiteUserId()) {
            this.knownDate = waiting?.onlinegradeddate ?? feedback?.gradeddate ?? 0;
        }
        if (typed) {
            form.restore(typed);
        } else {
            // Whoever has chosen the whole team before may have known nothing of them.
            this.others = waiting ? [] : others;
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
        const restored = this.isDestroyed ? undefined : await draft.restore(text => describeGradeDraft(form, text));
        if (restored && form === this.form && !this.isDestroyed && !form.hasChanged()) {
            form.restore(restored.text);
            this.others = [];
            this.touch();
            await this.submission.showGrade();
        }
    }

    private async readSubmissionOnSite(assign: AssignRecord): Promise<AssignSubmissionRecord | undefined> {
        if (!CoreNetwork.isOnline()) {
            return undefined;
        }

        const status = await askSite(() =>
            AddonModAssign.getSubmissionStatus(assign.id, {
                userId: this.submission.submitId,
                isBlind: this.submission.isHidden(assign),
                cmId: assign.cmid,
                readingStrategy: ReadingStrategy.ONLY_NETWORK,
                siteId: this.siteId,
            }),
        );

        return AddonModAssign.getSubmissionObjectFromAttempt(assign, status?.lastattempt);
    }

    /**
     * Asks before the teacher grades what they haven't read: graded after the change, it would not be read any more. Resolves
     * with when the submission was changed that they know of.
     */
    private async confirmUnread(onSite?: AssignSubmissionRecord): Promise<number> {
        const known = this.submission.userSubmission?.timemodified ?? 0;
        if (onSite?.status !== AddonModAssignSubmissionStatusValues.SUBMITTED || onSite.timemodified <= known) {
            return known;
        }

        try {
            await CoreDomUtils.showConfirm(
                Translate.instant('addon.mod_assign.warningsubmissionmodified'),
                Translate.instant('addon.mod_assign.submission'),
                Translate.instant('core.save'),
                Translate.instant('core.show'),
            );
        } catch (error) {
            void this.submission.showNewSubmission();

            throw error;
        }

        return onSite.timemodified;
    }

    /** Asks before the grade replaces one that somebody has given since the page was opened. */
    private async confirmReplacing(assign: AssignRecord, form: AssignGradeForm, data: AssignPluginData): Promise<void> {
        const { courseId, feedback, submitId, userSubmission } = this.submission;
        let known = this.knownDate;

        await confirmReplacing({
            known: '',
            own: describeOwnFeedback(form, data),
            readOnSite: async () => {
                const newer = await findNewerFeedback(
                    {
                        assignid: assign.id,
                        courseid: courseId,
                        userid: submitId,
                        attemptnumber: userSubmission?.attemptnumber ?? ASSIGN_LAST_ATTEMPT,
                        onlinegradeddate: known,
                        isblind: Number(this.submission.isHidden(assign)),
                    },
                    this.siteId,
                );
                known = newer?.gradeddate ?? Math.max(known, feedback?.gradeddate ?? 0);

                return newer && describeFeedback(newer, form);
            },
        });
        this.knownDate = known;
    }

    /** The same for what others in the team have got since. */
    private async confirmReplacingOthers(
        assign: AssignRecord,
        form: AssignGradeForm,
        data: AssignPluginData,
    ): Promise<void> {
        await confirmReplacing({
            known: describeOthers(form, this.others) ?? '',
            own: describeOwnFeedback(form, data),
            readOnSite: async () =>
                describeOthers(form, await this.findOthers(assign, { readingStrategy: ReadingStrategy.ONLY_NETWORK })),
        });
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
