/*
 * Reads and writes workshop data through the site's web services. Reads end in `ask`, which builds
 * the function name and stores the answer under a cache key of workshop id and kind of data, apart
 * from the workshop records, which come from the base class. Writes end in `tell`, which throws
 * when the site reports a failed status and leaves the cache alone. `keepSubmission` then patches
 * cached submissions, and `invalidateDetails` drops everything of a workshop by key prefix. These
 * three rely on the same shape of key, so it has to change in all of them together.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreWS } from '@core/services/ws';
import { defaultTextFormat } from '@core/site-protocol/text-format';
import { AddonModWorkshopSubmissionType } from '@core/site-protocol/workshop';
import { makeSingleton } from '@core/singletons/singletons';
import { WORKSHOP_COMPONENT } from '../component';
import { parseFields, type SiteField } from './form-fields';
import type {
    WorkshopAccessInfo,
    WorkshopAssessment,
    WorkshopAssessmentForm,
    WorkshopGrades,
    WorkshopGradesReport,
    WorkshopPhaseInfo,
    WorkshopRecord,
    WorkshopReportGrade,
    WorkshopSubmission,
} from './types';

const { SUBMISSION_TYPE_AVAILABLE, SUBMISSION_TYPE_DISABLED, SUBMISSION_TYPE_REQUIRED } =
    AddonModWorkshopSubmissionType;

/** What stays fresh for longer than grades and the work of single people. */
const LASTING = ['assessment_form_definition', 'grades_report', 'submissions', 'user_plan'];

interface ReadOptions extends ActivityWsOptions {
    /** The texts in all their languages, for a form. */
    asWritten?: boolean;
}

export interface ReviewerOptions extends ReadOptions {
    /** Who assesses, if not the user. */
    userId?: number;
}

/**
 * What the answers to writes have in common. `tell` checks the status and hands back the answer
 * with the fields of the particular function added.
 */
interface Answer {
    status: boolean;
    warnings?: { warningcode: string; message: string }[];
}

/** Asks the site about workshops, and tells it what people do in them. */
@Injectable({ providedIn: 'root' })
export class AddonModWorkshopProvider extends CoreCourseActivityServiceBase<WorkshopRecord> {
    /** How many people stand on a page of the report. */
    static readonly PER_PAGE = 10;

    constructor() {
        super({ modName: 'workshop', component: WORKSHOP_COMPONENT });
    }

    getWorkshop(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<WorkshopRecord> {
        return this.getActivity(courseId, cmId, options);
    }

    getWorkshopById(courseId: number, workshopId: number, options?: ActivityWsOptions): Promise<WorkshopRecord> {
        return this.getActivityByField(courseId, 'id', workshopId, options);
    }

    /**
     * The site's function is `mod_workshop_get_workshop_access_information`, which repeats the
     * word that the others leave out. The prefix goes into the function name only; the cache key
     * is still built from `access_information`.
     */
    getWorkshopAccessInformation(workshopId: number, options?: ActivityWsOptions): Promise<WorkshopAccessInfo> {
        return this.ask('access_information', workshopId, { workshopid: workshopId }, options, 'workshop_');
    }

    /** All phases in their order, with what the user has to do in each. */
    async getUserPlanPhases(workshopId: number, options?: ActivityWsOptions): Promise<WorkshopPhaseInfo[]> {
        const { userplan } = await this.ask<{ userplan: { phases: WorkshopPhaseInfo[] } }>(
            ...(['user_plan', workshopId, { workshopid: workshopId }, options] as const),
        );

        // Sorts the answer's own array in place, by ascending code: 30, 10, 20 becomes 10, 20, 30.
        return userplan.phases.sort((a, b) => a.code - b.code);
    }

    /** All submissions that the user may see. */
    async getSubmissions(workshopId: number, options?: ReadOptions): Promise<WorkshopSubmission[]> {
        const parameters = { workshopid: workshopId, userid: 0, groupid: 0 };

        return (await this.ask<{ submissions: WorkshopSubmission[] }>('submissions', workshopId, parameters, options))
            .submissions;
    }

    async getSubmission(workshopId: number, submissionId: number, options?: ReadOptions): Promise<WorkshopSubmission> {
        // The submission id goes into the parameters but not into the cache key that `ask` builds,
        // so single submissions of one workshop share a key. That is why `keepSubmission` compares
        // ids before it changes a cached answer.
        const parameters = { submissionid: submissionId };

        return (await this.ask<{ submission: WorkshopSubmission }>('submission', workshopId, parameters, options))
            .submission;
    }

    getGrades(workshopId: number, options?: ActivityWsOptions): Promise<WorkshopGrades> {
        return this.ask('grades', workshopId, { workshopid: workshopId }, options);
    }

    /** @param page Counts from 0. */
    async getGradesReport(
        workshopId: number,
        groupId: number,
        page: number,
        options?: ActivityWsOptions,
    ): Promise<WorkshopGradesReport> {
        const parameters = {
            workshopid: workshopId,
            groupid: groupId,
            page,
            perpage: AddonModWorkshopProvider.PER_PAGE,
        };

        const { report } = await this.ask<{ report: Partial<WorkshopGradesReport> }>(
            ...(['grades_report', workshopId, parameters, options] as const),
        );

        // The site may leave out either field. The defaults stand first so that whatever it does
        // send replaces them. With both missing, `fetchAllGradeReports` sees an empty page and
        // stops.
        return { grades: [], totalcount: 0, ...report };
    }

    /** All pages of the report, one after the other. */
    async fetchAllGradeReports(
        workshopId: number,
        groupId: number,
        options?: ActivityWsOptions,
    ): Promise<WorkshopReportGrade[]> {
        const all: WorkshopReportGrade[] = [];

        // The loop has no condition of its own, because the total is only known from an answer. If
        // one page fails, the whole call rejects and the pages read so far are not returned.
        for (let page = 0; ; page++) {
            const { grades, totalcount } = await this.getGradesReport(workshopId, groupId, page, options);
            all.push(...grades);

            // With 25 people, pages 0 and 1 give 10 and 20, both below 25, and page 2 gives 30, so
            // three requests are made. With exactly 20 people it stops after page 1 and asks for
            // no empty page. The check for an empty page ends the loop even if the total promises
            // more people than the site delivers.
            if (!grades.length || (page + 1) * AddonModWorkshopProvider.PER_PAGE >= totalcount) {
                return all;
            }
        }
    }

    /** What others say of a submission. */
    getSubmissionAssessments(
        workshopId: number,
        submissionId: number,
        options?: ActivityWsOptions,
    ): Promise<WorkshopAssessment[]> {
        return this.readAssessments('submission', workshopId, { submissionid: submissionId }, options);
    }

    /** What somebody is to assess, or has assessed. */
    getReviewerAssessments(
        workshopId: number,
        { userId, ...options }: ReviewerOptions = {},
    ): Promise<WorkshopAssessment[]> {
        // The user id was taken out of the options above, as it is a parameter of the request and
        // not a setting for reading. When it is missing or 0, no `userid` is sent at all.
        const parameters = { workshopid: workshopId, ...(userId ? { userid: userId } : {}) };

        return this.readAssessments('reviewer', workshopId, parameters, options);
    }

    async getAssessment(workshopId: number, assessmentId: number, options?: ReadOptions): Promise<WorkshopAssessment> {
        const parameters = { assessmentid: assessmentId };

        return (await this.ask<{ assessment: WorkshopAssessment }>('assessment', workshopId, parameters, options))
            .assessment;
    }

    /** The questions of an assessment, and the answers so far. */
    async getAssessmentForm(
        workshopId: number,
        assessmentId: number,
        options?: ReadOptions,
    ): Promise<WorkshopAssessmentForm> {
        // The answer has a field called `options`, like the parameter of this method, so it is
        // renamed to `settings` here. The three lists in the site's format are split off, and
        // `form` keeps the remaining fields as they came.
        const {
            fields,
            current,
            options: settings,
            ...form
        } = await this.ask<
            Omit<WorkshopAssessmentForm, 'current' | 'fields' | 'options'> &
                Record<'current' | 'fields' | 'options', SiteField[]>
        >('assessment_form_definition', workshopId, { assessmentid: assessmentId, mode: 'assessment' }, options);

        // Fields and current answers go through the same parser, so both have the same structure
        // for the caller. The settings turn from a list of pairs into an object: a pair with name
        // `a` and value `1` becomes the property `a` with value `1`. If a name occurs twice, the
        // last value stays.
        return {
            ...form,
            fields: parseFields(fields),
            current: parseFields(current),
            options: Object.fromEntries(settings.map(({ name, value }) => [name, value])),
        };
    }

    // What people do. Screens store it first: see `hand-over.ts`.

    /** @param attachmentsId The draft area with the files. Nothing where the workshop takes none. */
    async addSubmissionOnline(
        workshopId: number,
        title: string,
        content: string,
        attachmentsId?: number,
        siteId?: string,
    ): Promise<number> {
        const { submissionid } = await this.tell<{ submissionid?: number }>(
            'add_submission',
            { workshopid: workshopId, title, content, attachmentsid: attachmentsId },
            siteId,
        );
        // `tell` has already thrown on a failed status, but a good status does not prove that
        // there is an id. The caller is promised a number, so a missing id, or 0, counts as a
        // failure too.
        if (!submissionid) {
            throw new CoreError('Add submission failed, no submission id was returned');
        }

        return submissionid;
    }

    async updateSubmissionOnline(
        submissionId: number,
        title: string,
        content: string,
        attachmentsId = 0,
        siteId?: string,
    ): Promise<void> {
        // Without an id for the attachments this sends 0, while `addSubmissionOnline` passes on
        // that none was given.
        await this.tell(
            'update_submission',
            { submissionid: submissionId, title, content, attachmentsid: attachmentsId },
            siteId,
        );
    }

    async deleteSubmissionOnline(submissionId: number, siteId?: string): Promise<void> {
        await this.tell('delete_submission', { submissionid: submissionId }, siteId);
    }

    /** @param fields By the site's names. */
    async updateAssessmentOnline(
        assessmentId: number,
        fields: Record<string, string | number>,
        siteId?: string,
    ): Promise<void> {
        // The site takes a list of pairs instead of an object, so `{ a: 5 }` is sent as one entry
        // with name `a` and value 5. Names and values are not checked or converted here.
        const data = Object.entries(fields).map(([name, value]) => ({ name, value }));
        await this.tell('update_assessment', { assessmentid: assessmentId, data }, siteId);
    }

    /** @param gradeOver In place of the grade that the assessments give. Empty for none. */
    async evaluateSubmissionOnline(
        submissionId: number,
        feedbackText: string,
        published: boolean,
        gradeOver: string,
        siteId?: string,
    ): Promise<void> {
        // The text and its format travel together: feedback goes out in the default text format,
        // so callers have to pass text that is written in it.
        await this.tell(
            'evaluate_submission',
            {
                submissionid: submissionId,
                feedbacktext: feedbackText,
                feedbackformat: defaultTextFormat,
                published,
                gradeover: gradeOver,
            },
            siteId,
        );
    }

    /** @param gradingGradeOver In place of the grade that the site has calculated for it. Empty for none. */
    async evaluateAssessmentOnline(
        assessmentId: number,
        feedbackText: string,
        weight: number,
        gradingGradeOver: string,
        siteId?: string,
    ): Promise<void> {
        await this.tell(
            'evaluate_assessment',
            {
                assessmentid: assessmentId,
                feedbacktext: feedbackText,
                feedbackformat: defaultTextFormat,
                weight,
                gradinggradeover: gradingGradeOver,
            },
            siteId,
        );
    }

    /**
     * Notes what the site has just taken: when the connection ends now, people go on with that.
     *
     * @param change Nothing for one that was deleted.
     * @param isNew Whether the user has just handed it in. The device may lack others, too.
     */
    async keepSubmission(
        workshopId: number,
        submissionId: number,
        change: ((submission: WorkshopSubmission) => Partial<WorkshopSubmission>) | undefined,
        siteId: string,
        isNew = false,
    ): Promise<void> {
        // Unlike in the methods above, the site id is required, so that the change lands in the
        // cache of the site that took the submission.
        const site = await CoreSites.getSite(siteId);
        // Changes only the submission with the given id and returns all others as they are. The
        // fields from `change` come last and win: for id 7 with title A, a change to title B gives
        // a copy with title B and everything else kept. The function receives the old submission,
        // so a change may build on it.
        const apply = (submission: WorkshopSubmission): WorkshopSubmission =>
            submission.id === submissionId ? { ...submission, ...change?.(submission) } : submission;

        // A submission can be cached twice, in the list of the workshop and as a single answer.
        // Both are edited, or the list and the submission's own page could show different states.
        await Promise.all([
            site.editWsCacheForKey<{ submissions: WorkshopSubmission[] }>(
                this.getCacheKey('data', workshopId, 'submissions'),
                answer => {
                    // Serves two purposes: it is the list after a deletion, and its length tells
                    // whether the submission was in the cached list at all.
                    const others = answer.submissions.filter(({ id }) => id !== submissionId);

                    if (!change) {
                        answer.submissions = others;
                    } else if (isNew && others.length === answer.submissions.length) {
                        // Equal lengths mean that nothing was filtered out, so the submission is
                        // not in the list yet: with 3 and 5 cached and 7 handed in, both lengths
                        // are 2 and 7 is added. The record starts with bare values, and `apply`
                        // puts the change over them. The author is the user of this site, which is
                        // only right for something that user has just handed in. The site's clock
                        // counts milliseconds, so 1500 becomes 1 second.
                        answer.submissions.push(
                            apply({
                                id: submissionId,
                                workshopid: workshopId,
                                authorid: site.getUserId(),
                                timemodified: Math.floor(site.clock.now() / 1000),
                                title: '',
                                content: '',
                            }),
                        );
                    } else {
                        // Also reached when a submission is not new and the list lacks it. Then no
                        // id matches and the list keeps its contents, as nothing here tells who
                        // wrote it.
                        answer.submissions = answer.submissions.map(apply);
                    }
                },
            ),
            site.editWsCacheForKey<{ submission: WorkshopSubmission }>(
                this.getCacheKey('data', workshopId, 'submission'),
                answer => (answer.submission = apply(answer.submission)),
            ),
        ]);
    }

    /**
     * Goes through the log helper and not through `tell`, so no status is checked here. The
     * workshop id, not the submission id, goes along with the component.
     */
    logViewSubmission(submissionId: number, workshopId: number, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_workshop_view_submission',
            { submissionid: submissionId },
            WORKSHOP_COMPONENT,
            workshopId,
            siteId,
        );
    }

    /** Forgets all that is known of a workshop, also in which phase it is. */
    async invalidateContentById(workshopId: number, courseId: number, siteId?: string): Promise<void> {
        // The workshop record, with its phase, is read by course, and everything else lies under
        // the workshop's own keys. Dropping only one of them would leave new details beside an old
        // phase, or the reverse. The two do not depend on each other, so they run at the same
        // time.
        await Promise.all([
            this.invalidateActivities(courseId, siteId),
            this.invalidateDetails({ id: workshopId }, siteId),
        ]);
    }

    protected override async invalidateDetails({ id }: Pick<WorkshopRecord, 'id'>, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // The key is built without a kind, to match the start of the keys that `ask` uses. A new
        // kind of data read through `ask` is therefore covered without a change here.
        await site.invalidateWsCacheForKeyStartingWith(this.getCacheKey('data', id, ''));
    }

    /** Older sites only tell how many files there may be. */
    protected override complete(workshop: WorkshopRecord): WorkshopRecord {
        // Compares with undefined, so that any value the site sends is kept, even a falsy one.
        if (workshop.submissiontypetext !== undefined) {
            return workshop;
        }

        // With 3 files allowed, text and files are both available and neither is required. With 0,
        // or no number at all, files are disabled and text is required, since it is then the only
        // thing left to hand in. The result is a copy; the record passed in stays unchanged.
        const hasFiles = (workshop.nattachments ?? 0) > 0;

        return {
            ...workshop,
            submissiontypetext: hasFiles ? SUBMISSION_TYPE_AVAILABLE : SUBMISSION_TYPE_REQUIRED,
            submissiontypefile: hasFiles ? SUBMISSION_TYPE_AVAILABLE : SUBMISSION_TYPE_DISABLED,
        };
    }

    /**
     * The two directions share the shape of their answer and differ in name and parameters.
     * `reviewer` asks for `reviewer_assessments` and `submission` for `submission_assessments`, so
     * each also has its own cache key.
     */
    private async readAssessments(
        of: 'reviewer' | 'submission',
        workshopId: number,
        parameters: Record<string, unknown>,
        options?: ReadOptions,
    ): Promise<WorkshopAssessment[]> {
        const { assessments } = await this.ask<{ assessments: WorkshopAssessment[] }>(
            ...([`${of}_assessments`, workshopId, parameters, options] as const),
        );

        return assessments;
    }

    private ask<Result>(
        what: string,
        workshopId: number,
        parameters: Record<string, unknown>,
        { asWritten, ...options }: ReadOptions = {},
        prefix = '',
    ): Promise<Result> {
        // For `grades` this calls `mod_workshop_get_grades`. The kind also selects the update
        // frequency, so a new kind counts as one of the less lasting ones until it is added to
        // `LASTING`. `asWritten` is taken out of the options and becomes `filter: false`; without
        // it no filter is set here, which leaves that choice to `read`.
        return this.read<Result>(
            `mod_workshop_get_${prefix}${what}`,
            parameters,
            {
                cacheKey: this.getCacheKey('data', workshopId, what),
                updateFrequency: LASTING.includes(what) ? CoreSite.FREQUENCY_OFTEN : CoreSite.FREQUENCY_USUALLY,
                typeExpected: 'record',
                ...(asWritten ? { filter: false } : {}),
            },
            options,
        );
    }

    /**
     * Writes go to the site at once and store nothing for later. Callers need not look at the
     * status, because a failed one throws before the answer is returned.
     */
    private async tell<Result>(what: string, parameters: object, siteId?: string): Promise<Answer & Result> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.write<Answer & Result>(`mod_workshop_${what}`, { ...parameters });
        CoreWS.throwOnFailedStatus(answer, 'The site could not save it.');

        return answer;
    }
}

export const AddonModWorkshop = makeSingleton(AddonModWorkshopProvider);
