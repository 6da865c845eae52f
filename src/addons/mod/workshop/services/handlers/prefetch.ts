/*
 * Decides whether a workshop can be downloaded, and downloads it. `prefetchWorkshop` reads in
 * stages, since each needs ids or rights from the one before: the workshop, then access and
 * submissions, then reviews, grades and reports, then forms and single works, and last the files
 * and people found in all of these. Many results are not used here; the requests are made so that
 * the screens find their answers on the device. The phase and the right to see all submissions
 * decide which requests are made. The other workshop services are imported only when a method
 * needs them.
 */
import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { ActivityWsOptions, CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGroups } from '@core/services/groups';
import { AddonModWorkshopPhase } from '@core/site-protocol/workshop';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { WORKSHOP_COMPONENT } from '../../component';
import type { WorkshopAssessment, WorkshopAssessmentForm, WorkshopReportGrade, WorkshopSubmission } from '../types';
import type { AddonModWorkshopProvider } from '../workshop';

/**
 * The code below compares phases with > and >=, which relies on their numbers rising in the order
 * in which a workshop passes through them.
 */
const { PHASE_ASSESSMENT, PHASE_CLOSED, PHASE_EVALUATION, PHASE_SETUP } = AddonModWorkshopPhase;

/** Makes workshops available without a connection: the own work, that to assess with its forms, and the report. */
@Injectable({ providedIn: 'root' })
export class AddonModWorkshopPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModWorkshop';
    override modName = 'workshop';
    override component = WORKSHOP_COMPONENT;
    /**
     * A change in one of these areas makes a download outdated. Alternatives without a closing $
     * match by their beginning, so 'completion' covers longer names too, and `^.*files$` takes
     * whatever ends in "files", such as "introfiles".
     */
    override updatesNames =
        /^configuration$|^.*files$|^completion|^gradeitems$|^outcomes$|^submissions$|^assessments$|^assessmentgrades$|^usersubmissions$|^userassessments$|^userassessmentgrades/;

    /** Before the first phase ends there is nothing in it for participants. */
    async isDownloadable(module: CourseModuleRecord, courseId: number): Promise<boolean> {
        const service = await this.loadService();
        const { id, phase } = await service.getWorkshop(courseId, module.id, {
            readingStrategy: ReadingStrategy.PREFER_CACHE,
        });

        // After the setup phase the first condition is enough, and access isn't asked for. During
        // setup, only those who can switch the phase have something to download.
        return (
            phase > PHASE_SETUP || (await service.getWorkshopAccessInformation(id, { cmId: module.id })).canswitchphase
        );
    }

    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        // A failure gives an empty list, which a caller can't tell from a workshop without files.
        try {
            const service = await this.loadService();
            const workshop = await service.getWorkshop(courseId, module.id);
            const submissions = await service.getSubmissions(workshop.id, { cmId: module.id });

            // These are fewer than the download fetches in the end: files of forms and feedback
            // are found only in `prefetchWorkshop`.
            return [...this.getIntroFilesFromInstance(module, workshop), ...submissions.flatMap(getSubmissionFiles)];
        } catch {
            return [];
        }
    }

    /**
     * The site id comes from `prefetchPackage` and is passed on to the requests, so that they stay
     * with one site even if the user switches meanwhile.
     */
    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, siteId => this.prefetchWorkshop(module, courseId, siteId));
    }

    /**
     * The offline rows are kept by workshop id, which is the instance of the module and not its
     * own id.
     */
    async sync({ instance = 0 }: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModWorkshopSync } = await import('../workshop-sync');

        return AddonModWorkshopSync.syncItem(instance, siteId);
    }

    /**
     * The import of the provider at the top is for its type only and loads nothing, so the code of
     * the service is fetched here at the first call.
     */
    protected override async loadService(): Promise<AddonModWorkshopProvider> {
        return (await import('../workshop')).AddonModWorkshop;
    }

    /** The same as the screens read. */
    private async prefetchWorkshop(module: CourseModuleRecord, courseId: number, siteId: string): Promise<void> {
        const service = await this.loadService();
        const [{ CoreUser }, { AddonModWorkshopHelper }] = await Promise.all([
            import('@core/features/user/services/user'),
            import('../workshop-helper'),
        ]);
        // A cached answer could be older than the download that it becomes part of.
        const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const workshop = await service.getWorkshop(courseId, module.id, options);
        const { id, phase } = workshop;
        // The results of the last two requests are dropped on purpose. They are there for the
        // screens that show the plan and edit the submission.
        const [access, submissions] = await Promise.all([
            service.getWorkshopAccessInformation(id, options),
            service.getSubmissions(id, options),
            service.getSubmissions(id, { ...options, asWritten: true }),
            service.getUserPlanPhases(id, options),
        ]);
        // Stands for the teacher's view in the conditions below.
        const seesAll = access.canviewallsubmissions;
        // Each request that doesn't apply is replaced by an empty list or nothing, so that the
        // code below needs no conditions of its own. The grades are for participants of a closed
        // workshop, and their result isn't used here, hence the gap in the list of names.
        const [reviews, , report] = await Promise.all([
            phase >= PHASE_ASSESSMENT ? AddonModWorkshopHelper.getReviews(id, options) : [],
            phase === PHASE_CLOSED && (access.cansubmit || !seesAll) ? service.getGrades(id, options) : undefined,
            seesAll && phase > PHASE_SETUP ? this.prefetchReport(id, options) : [],
        ]);
        // Of the own work, others may still be writing.
        const received = await Promise.all(
            seesAll || phase === PHASE_CLOSED
                ? submissions.map(submission =>
                      ignoreErrors(service.getSubmissionAssessments(id, submission.id, options), []),
                  )
                : [],
        );
        // A submission whose assessments couldn't be read adds an empty list here, and doesn't
        // stop the download.
        const others = received.flat();
        const assessments = [...reviews, ...others];
        const known = [...submissions, ...reviews.map(({ submission }) => submission)];
        // Repeated authors are dropped, and so are ids that are 0 or missing: 5, 5, 0, 7 becomes
        // 5, 7.
        const authorIds = [...new Set(known.map(({ authorid }) => authorid))].filter(Boolean);

        // The forms must stay the first entry, because only this position is read; their
        // descriptions may hold files. Requests without `ignoreErrors` make the whole download
        // fail, so what a screen can do without has to be wrapped.
        const [forms] = await Promise.all([
            Promise.all(assessments.map(assessment => service.getAssessmentForm(id, assessment.id, options))),
            // For reading, the lists are enough.
            ...(seesAll && phase === PHASE_EVALUATION ? submissions : []).map(submission =>
                service.getSubmission(id, submission.id, { ...options, asWritten: true }),
            ),
            ...assessments.flatMap(assessment => [
                service.getAssessment(id, assessment.id, options),
                service.getAssessment(id, assessment.id, { ...options, asWritten: true }),
            ]),
            ...reviews.map(review => service.getAssessmentForm(id, review.id, { ...options, asWritten: true })),
            // A teacher sees beside each submission what its author gets for assessing others.
            ...(seesAll && phase >= PHASE_EVALUATION ? authorIds : []).map(userId =>
                ignoreErrors(service.getReviewerAssessments(id, { ...options, userId })),
            ),
        ]);

        // Files that can't be queued make the download fail, whereas missing profiles or names
        // don't.
        await Promise.all([
            CoreFilepool.addFilesToQueue(
                siteId,
                [
                    ...this.getIntroFilesFromInstance(module, workshop),
                    ...[workshop.instructauthors, workshop.instructreviewers, workshop.conclusion].flatMap(findFiles),
                    ...known.flatMap(getSubmissionFiles),
                    ...forms.flatMap(getFormFiles),
                    ...assessments.flatMap(getFeedbackFiles),
                ],
                this.component,
                module.id,
            ),
            ignoreErrors(
                CoreUser.prefetchProfiles(
                    [...authorIds, ...others.map(({ reviewerid }) => reviewerid)],
                    courseId,
                    siteId,
                ),
            ),
            // The report also lists those who have handed in nothing. Their names are enough.
            ignoreErrors(
                CoreUser.meet(
                    [...report.map(({ userid }) => userid), ...known.map(({ gradeoverby }) => gradeoverby ?? 0)],
                    courseId,
                    siteId,
                ),
            ),
        ]);
    }

    /**
     * Reads the full report for each group and joins the results. Somebody who is in two groups
     * may be listed twice.
     */
    private async prefetchReport(workshopId: number, options: ActivityWsOptions): Promise<WorkshopReportGrade[]> {
        const service = await this.loadService();
        // `cmId` has to be set in the options, as `prefetchWorkshop` does; the type alone doesn't
        // demand it.
        const { groups } = await CoreGroups.getActivityGroupInfo(
            options.cmId!,
            undefined,
            undefined,
            options.siteId,
            true,
        );

        // Without groups, one request with group 0 takes their place. With groups 3 and 8, there
        // are two requests and none for 0.
        const reports = await Promise.all(
            (groups.length ? groups : [{ id: 0 }]).map(({ id }) =>
                service.fetchAllGradeReports(workshopId, id, options),
            ),
        );

        return reports.flat();
    }
}

export const AddonModWorkshopPrefetchHandler = makeSingleton(AddonModWorkshopPrefetchHandlerService);

/**
 * The feedback comes without a list of its files, so they are searched for in its markup. This and
 * the functions below are constants set after the class, which works because they are used only
 * once its methods run.
 */
const getSubmissionFiles = ({
    attachmentfiles = [],
    contentfiles = [],
    feedbackauthor,
}: WorkshopSubmission): RemoteFileInfo[] => [...attachmentfiles, ...contentfiles, ...findFiles(feedbackauthor)];

/**
 * The assessment has feedback in two directions, and either text may be missing.
 */
const getFeedbackFiles = ({
    feedbackattachmentfiles = [],
    feedbackauthor,
    feedbackcontentfiles = [],
    feedbackreviewer,
}: WorkshopAssessment): RemoteFileInfo[] => [
    ...feedbackattachmentfiles,
    ...feedbackcontentfiles,
    ...[feedbackauthor, feedbackreviewer].flatMap(findFiles),
];

/**
 * A field's levels may hold pictures as well as its description, so both are searched.
 */
const getFormFiles = ({ descriptionfiles = [], fields }: WorkshopAssessmentForm): RemoteFileInfo[] => [
    ...descriptionfiles,
    // Older sites list none.
    ...fields
        .flatMap(field => [field.description, ...(field.fields ?? []).map(({ definition }) => definition)])
        .flatMap(findFiles),
];

/**
 * Takes one argument only. `flatMap` also passes an index and the list, which would reach the
 * filepool as further arguments if its method were used directly.
 */
const findFiles = (html?: string | null): RemoteFileInfo[] =>
    CoreFilepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(html ?? '');
