/*
 * Shows one workshop submission with its grade, its author and the assessments around it, and
 * offers to assess, evaluate, edit or delete it as phase and rights allow. The loader reads the
 * main data through fetchSubmission, and fetchReviews then works from the fields which that has
 * set. The two embedded forms, for assessing and for evaluating, are handled as a pair when the
 * page is shown, left or reloaded. Changes and syncs of the same workshop mark the page as
 * outdated and reload these forms. Deletion goes through the site's submission if there is one and
 * otherwise through the row on the device, and ends by leaving the page.
 */
import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLocalFileComponent } from '@core/components/local-file/local-file';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreUserAvatarComponent, type UserWithAvatar } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreUser } from '@core/features/user/services/user';
import type { CanLeave } from '@core/guards/can-leave';
import type { FileEntry } from '@core/native/file-system';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import type { FileItem } from '@core/services/file-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { AddonModWorkshopPhase } from '@core/site-protocol/workshop';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { ignoreRefusal } from '@core/utils/site-refusals';
import { valueIsFileEntry } from '@core/utils/values';
import { waitBriefly } from '@core/utils/wait-briefly';
import { AddonModWorkshopAssessmentStrategyComponent } from '../../components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from '../../components/evaluation/evaluation';
import { WORKSHOP_COMPONENT } from '../../component';
import { SUBMISSIONS_TABLE, type WorkshopSubmissionRow } from '../../services/database/workshop';
import { WORKSHOP_CHANGED } from '../../services/events';
import { deleteSubmission } from '../../services/hand-over';
import { describeGrade, describePart } from '../../services/rules';
import type {
    ShownWorkshopSubmission,
    WorkshopAccessInfo,
    WorkshopAssessment,
    WorkshopRecord,
} from '../../services/types';
import { getSubmissionVersion } from '../../services/versions';
import { AddonModWorkshop } from '../../services/workshop';
import { AddonModWorkshopHelper } from '../../services/workshop-helper';
import { AddonModWorkshopOffline } from '../../services/workshop-offline';
import { AddonModWorkshopSync, WORKSHOP_AUTO_SYNCED } from '../../services/workshop-sync';

const { PHASE_ASSESSMENT, PHASE_CLOSED, PHASE_EVALUATION } = AddonModWorkshopPhase;

/** An assessment in a list. */
interface ShownReview extends WorkshopAssessment {
    /** Who has assessed, or what. Nothing when nobody may know. */
    name?: string;
    /**
     * Ready to show as text. Received assessments are measured by the workshop's grade, given ones
     * by its gradinggrade.
     */
    shownGrade?: string;
}

/**
 * One titled group of assessments. The title is a translation key, and the group may be empty.
 */
interface ReviewList {
    title: string;
    items: ShownReview[];

    /** Whether they couldn't be read. */
    isMissing?: boolean;
}

/** A submission with all that belongs to it: to read, to assess, and to evaluate. */
@Component({
    selector: 'page-addon-mod-workshop-submission',
    imports: [
        AddonModWorkshopAssessmentStrategyComponent,
        AddonModWorkshopEvaluationComponent,
        CoreFileComponent,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadedComponent,
        CoreLocalFileComponent,
        CoreNoticeComponent,
        CoreUnsentWorkComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './submission.html',
    styleUrl: './submission.scss',
})
export class AddonModWorkshopSubmissionPage implements CanLeave, OnDestroy, OnInit {
    /**
     * Undefined as long as the template doesn't render the form, which depends on the phase and
     * the rights. The same goes for evaluation, so both are reached with ?. throughout.
     */
    @ViewChild(AddonModWorkshopAssessmentStrategyComponent)
    protected assessmentForm?: AddonModWorkshopAssessmentStrategyComponent;
    @ViewChild(AddonModWorkshopEvaluationComponent) protected evaluation?: AddonModWorkshopEvaluationComponent;

    readonly keepsDraft = true;

    courseId!: number;
    cmId!: number;
    workshop?: WorkshopRecord;
    access?: WorkshopAccessInfo;
    submission?: ShownWorkshopSubmission;

    /** Nobody where nobody may know who it is. */
    author?: UserWithAvatar;

    /** Who has set the grade. */
    grader?: UserWithAvatar;

    /** What the user has done to the own submission last, and the site doesn't have yet. */
    rows: WorkshopSubmissionRow[] = [];

    /** That of the user, who is to say something of the submission. */
    ownAssessment?: WorkshopAssessment;

    /** What others say of the submission, and for teachers what its author says of others. */
    reviews: ReviewList[] = [];
    /**
     * These four are set together by fetchSubmission and stay false until the first load is done.
     */
    isOwn = false;
    canAssess = false;
    canEdit = false;
    canEvaluate = false;

    protected readonly component = WORKSHOP_COMPONENT;
    protected readonly sync = AddonModWorkshopSync.instance;
    protected readonly loader = new CoreLoader({
        read: () => this.fetchSubmission(),
        // Before the first load there is no workshop id, and so nothing to invalidate.
        forget: async () => this.workshop && AddonModWorkshop.invalidateContentById(this.workshop.id, this.courseId),
        errorText: 'addon.mod_workshop.errorloadingsubmission',
        logView: () => this.logView(),
    });
    /**
     * A part of its own, because it needs access, submission and workshop in place, which
     * fetchSubmission provides.
     */
    protected readonly reviewsLoader = this.loader.addPart({ read: () => this.fetchReviews() });

    /** 0 for the user's own, which the site may not have yet. */
    private submissionId = 0;

    /** What the user has seen of it. */
    private siteVersion = '';
    /**
     * Set by leave. It silences the question in canLeave and makes the page ignore events about
     * changes that it may have caused itself.
     */
    private forceLeave = false;
    private observers: ListenerHandle[] = [];
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack();
    private readonly siteId = CoreSites.getCurrentSiteId();

    /**
     * Looked up at each use and not stored, as either form can come or go between two loads.
     * Entries may be undefined.
     */
    private get forms() {
        return [this.assessmentForm, this.evaluation];
    }

    /**
     * A grade set by hand goes before the calculated one. With ?? an overriding 0 counts too:
     * gradeover 0 and grade 70 give 0, while gradeover null and grade 70 give 70. Undefined until
     * the workshop is loaded.
     */
    protected get grade(): string | undefined {
        const { submission, workshop } = this;

        return (
            workshop &&
            describeGrade(submission?.gradeover ?? submission?.grade, workshop.grade, workshop.gradedecimals)
        );
    }

    /** What the user gets for the own assessment. */
    protected get gradingGrade(): string | undefined {
        const { ownAssessment, workshop } = this;

        return workshop && describeGradingGrade(ownAssessment, workshop);
    }

    ngOnInit(): void {
        const { route, siteId } = this;

        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
            this.submissionId = CoreNavigator.getRequiredRouteNumberParam('submissionId', { route });
        } catch (error) {
            // Ends here, so that a page which is about to close doesn't start listening to events.
            this.loader.leave(error);

            return;
        }

        // Serves both events below. Until the first load this.workshop is undefined, so no event
        // matches.
        const follow = ({ workshopId }: { workshopId: number }): void => {
            if (workshopId === this.workshop?.id && !this.forceLeave) {
                void this.loader.setOutdated();
                // Also those that nobody sees: who comes back may save them at once.
                this.forms.forEach(form => void form?.reload());
            }
        };
        this.observers = [
            CoreEvents.on(WORKSHOP_CHANGED, follow, siteId),
            CoreEvents.on(WORKSHOP_AUTO_SYNCED, data => follow(data as { workshopId: number }), siteId),
        ];
    }

    ngOnDestroy(): void {
        // Without this the events would go on calling a page that no longer exists.
        this.observers.forEach(observer => observer.off());
    }

    /**
     * Ionic keeps the page alive while another lies on top of it, so the forms have to be told
     * when they come into view and when they go.
     */
    ionViewWillEnter(): void {
        this.forms.forEach(form => form?.setShown(true));
    }

    ionViewDidLeave(): void {
        this.forms.forEach(form => form?.setShown(false));
    }

    /**
     * One question covers both forms. Its answer isn't read, so a refusal has to come as a
     * rejection, which ends the method before any form gives up its changes. After a confirmation
     * both give up, also the one without changes.
     */
    async canLeave(): Promise<boolean> {
        const { forms } = this;

        if (!this.forceLeave && forms.some(form => form?.hasDataChanged())) {
            await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            forms.forEach(form => form?.giveUp());
        }

        return true;
    }

    /** Back to the workshop: what was to be done here is done. */
    protected async leave(): Promise<void> {
        // Before goBack, because canLeave would otherwise ask about changes in the forms.
        this.forceLeave = true;
        await this.goBack();
    }

    protected async edit(): Promise<void> {
        await CoreNavigator.navigate('./edit');
    }

    /**
     * The submission id comes from the review and not from the page: in the list of what the
     * author says of others, each review belongs to another submission. With course 5, module 12,
     * submission 34 and assessment 7 the path is mod_workshop/5/12/34/assessment/7.
     */
    protected async openReview({ id, submissionid }: ShownReview): Promise<void> {
        const path = ['mod_workshop', this.courseId, this.cmId, submissionid];

        await CoreNavigator.navigateToSitePath(`${path.join('/')}/assessment/${id}`);
    }

    protected async delete(): Promise<void> {
        const { courseId, siteId, submission, workshop } = this;
        if (!submission || !workshop) {
            return;
        }

        // Nothing is deleted unless this resolves, as no answer is checked afterwards.
        await CoreDomUtils.showDeleteConfirm('addon.mod_workshop.submissiondeleteconfirm');

        await CoreDomUtils.whileLoading(async () => {
            // With an id the site has the submission, and the deletion is handed over with the
            // version from the last load, which is the one the user decided about. Without an id
            // it existed only on the device when the page was loaded.
            if (submission.id) {
                await deleteSubmission(
                    {
                        workshopid: workshop.id,
                        courseid: courseId,
                        submissionid: submission.id,
                        version: this.siteVersion,
                    },
                    siteId,
                );
            } else {
                await this.deleteUnsent(workshop.id);
            }
        }, 'core.deleting');

        // Reached only when the deletion went through. After a failure the page stays open.
        await this.leave();
    }

    /**
     * Takes back a deletion that still waits, by discarding its row. There must be a row: the
     * first is used without a check.
     */
    protected async undoDelete(): Promise<void> {
        await AddonModWorkshopSync.discard(SUBMISSIONS_TABLE, this.rows[0], this.siteId);
        // A change may have waited for the decision.
        CoreOutboxJob.sendSoon();
    }

    /**
     * Lets the template tell files on the device from those of the site, and narrows the type at
     * the same time.
     */
    protected isLocal(file: FileItem): file is FileEntry {
        return valueIsFileEntry(file);
    }

    private async deleteUnsent(workshopId: number): Promise<void> {
        const { courseId, siteId } = this;

        // A sync under way may be sending the very row that is to go. The rows are therefore read
        // only after this wait.
        await waitBriefly(AddonModWorkshopSync.waitForSync(workshopId, siteId), CoreSites.getCurrentSite());
        const [row] = await AddonModWorkshopOffline.getSubmissions(workshopId, siteId);
        if (row) {
            await AddonModWorkshopSync.discard(SUBMISSIONS_TABLE, row, siteId);

            return;
        }

        // It was sent while the user was asked.
        const sent = await AddonModWorkshopHelper.getUserSubmission(workshopId, {
            readingStrategy: ReadingStrategy.ONLY_NETWORK,
            siteId,
        });
        // The id and version are the ones just read from the network, since the page was loaded
        // before the submission reached the site and knows neither. If the site has none either,
        // nothing is left to delete.
        if (sent) {
            const { id: submissionid } = sent;
            await deleteSubmission(
                { workshopid: workshopId, courseid: courseId, submissionid, version: getSubmissionVersion(sent) },
                siteId,
            );
        }
    }

    /**
     * Reads everything first and sets the fields together in the returned function, so the
     * template doesn't get a mix of old and new, and a failed read changes nothing.
     */
    private async fetchSubmission(): Promise<ShowContent> {
        const { cmId, courseId, submissionId } = this;
        const userId = CoreSites.getCurrentSiteUserId();
        const options = { cmId };
        const workshop = await AddonModWorkshop.getWorkshop(courseId, cmId);
        const { id, phase } = workshop;
        // Phases are numbers that rise as the workshop goes on, so earlier ones skip the request.
        // It is started here and awaited further down, to run alongside the other reads.
        const reading = phase >= PHASE_ASSESSMENT ? AddonModWorkshop.getReviewerAssessments(id, options) : [];
        // The same request, with a failure turned into an empty list. Attaching this now also
        // means that a rejection is handled even if another read fails first and reading is never
        // awaited.
        const anyAssessments = ignoreErrors(Promise.resolve(reading), []);
        const [access, onSite, stored] = await Promise.all([
            AddonModWorkshop.getWorkshopAccessInformation(id, options),
            submissionId
                ? AddonModWorkshopHelper.getSubmissionById(id, submissionId, options)
                : AddonModWorkshopHelper.getUserSubmission(id, options),
            AddonModWorkshopOffline.getSubmissions(id),
        ]);
        // Where the site has no submission, the page is showing the user's own, which may exist
        // only on the device.
        const isOwn = !onSite || onSite.authorid === userId;
        // Who is here to assess has nothing to do without the form.
        const isTask = phase === PHASE_ASSESSMENT && !isOwn && !access.canviewallsubmissions;
        // For someone who came to assess, a failed read has to fail the page. For the author, or a
        // teacher who sees all submissions, the assessments are an extra, and the page opens with
        // an empty list.
        const assessments = await (isTask ? reading : anyAssessments);
        // Rows on the device are the user's own work and must not be laid over the submission of
        // somebody else.
        const rows = isOwn ? stored : [];
        const submission = await AddonModWorkshopHelper.applyOfflineData(onSite, rows);
        const ownAssessment = assessments.find(({ submissionid }) => submissionid === onSite?.id);
        const [author, grader] = await Promise.all([
            getPerson(submission?.authorid, courseId),
            getPerson(submission?.gradeoverby, courseId),
        ]);

        return () => {
            this.access = access;
            this.author = author;
            this.isOwn = isOwn;
            this.ownAssessment = ownAssessment;
            this.submission = submission;
            this.workshop = workshop;
            // Keeps the rows that fit the state shown: with deleted true only those whose action
            // is delete, with deleted false only the others. Without a submission the right side
            // is undefined, which equals neither, so no row is kept.
            this.rows = rows.filter(({ action }) => (action === 'delete') === submission?.deleted);
            this.grader = grader;
            // Taken from what the site has and not from the submission with offline changes
            // applied, because delete passes it on for the site's submission.
            this.siteVersion = getSubmissionVersion(onSite);
            // Changing and beginning are separate rights, and what the site has decides which of
            // them counts. A submission that exists only on the device goes by the right to
            // create.
            this.canEdit = isOwn && (onSite ? access.modifyingsubmissionallowed : access.creatingsubmissionallowed);
            // Whoever is writing when the phase ends keeps the form.
            this.canAssess = phase === PHASE_ASSESSMENT || !!this.assessmentForm?.hasDataChanged();
            // Needs a submission on the site and the right to override grades. The phase alone is
            // eased, as for canAssess: unsaved input keeps the form after the evaluation phase is
            // over.
            this.canEvaluate =
                !!onSite &&
                access.canoverridegrades &&
                (phase === PHASE_EVALUATION || !!this.evaluation?.hasDataChanged());
            // Reaches only forms that are already on the page. One that the new flags bring up
            // isn't rendered yet at this point, so it is still undefined here.
            void this.assessmentForm?.reload();
            void this.evaluation?.reload();
        };
    }

    /**
     * Works from the fields and not from its own reads, so it has to run after fetchSubmission has
     * set them. A submission without an id is unknown to the site and gets an empty list, which
     * also clears what an earlier load has shown.
     */
    private async fetchReviews(): Promise<ShowContent> {
        const { access, submission, workshop } = this;
        const reviews =
            workshop && access && submission?.id ? await this.readReviews(workshop, access, submission) : [];

        return () => (this.reviews = reviews);
    }

    /** What others say of the submission, and what its author says of others, as far as the user may see it. */
    private async readReviews(
        workshop: WorkshopRecord,
        { canallocate, canviewallsubmissions: seesAll }: WorkshopAccessInfo,
        { authorid, id }: ShownWorkshopSubmission,
    ): Promise<ReviewList[]> {
        const { cmId, courseId, ownAssessment } = this;
        const { grade, gradedecimals, phase } = workshop;
        // Where the author may not be known, authorid is missing and the submission doesn't count
        // as the user's own.
        const isOwn = authorid === CoreSites.getCurrentSiteUserId();
        // Authors see what was said of their work only once the workshop is closed. In the
        // evaluation phase an author without seesAll gets false here, and no request is made.
        const seesReceived = seesAll || (isOwn && phase === PHASE_CLOSED);
        // What the author says of others needs three things: the right to see all submissions, a
        // known author, and the evaluation phase or a later one.
        const seesGiven = seesAll && !!authorid && phase >= PHASE_EVALUATION;
        let isMissing = false;
        // The defaults turn an undefined result into an empty list. The two requests fail
        // differently: an error that ignoreRefusal lets through for the received assessments fails
        // this whole part, while one for the given assessments only sets isMissing, so that the
        // received ones can still be shown.
        const [received = [], given = []] = await Promise.all([
            seesReceived ? ignoreRefusal(AddonModWorkshop.getSubmissionAssessments(workshop.id, id, { cmId })) : [],
            seesGiven
                ? ignoreRefusal(AddonModWorkshopHelper.getReviews(workshop.id, { cmId, userId: authorid })).catch(
                      () => {
                          isMissing = true;

                          return [];
                      },
                  )
                : [],
        ]);

        // Both groups are returned even when empty. The user's own assessment is left out of the
        // received ones, since the page holds it in ownAssessment, unless the user may allocate. A
        // reviewer who isn't known gets an empty name. In the second group the name is the title
        // of the submission assessed, because the reviewer is the author throughout.
        return [
            {
                title: 'addon.mod_workshop.receivedassessments',
                items: await Promise.all(
                    received
                        // The page of an assessment has its weight.
                        .filter(review => canallocate || review.id !== ownAssessment?.id)
                        .map(async review => ({
                            ...review,
                            name: (await getPerson(review.reviewerid, courseId))?.fullname ?? '',
                            shownGrade: describePart(review.grade, grade, gradedecimals),
                        })),
                ),
            },
            {
                title: 'addon.mod_workshop.gradinggrade',
                isMissing,
                items: await Promise.all(
                    given.map(async review => ({
                        ...review,
                        name: await getPlainName(review.submission.title),
                        shownGrade: describeGradingGrade(review, workshop),
                    })),
                ),
            },
        ];
    }

    private async logView(): Promise<void> {
        const { cmId, submission, workshop } = this;
        const id = submission?.id;
        // A submission that the site doesn't have yet can't be logged there.
        if (!workshop || !id) {
            return;
        }

        // Failing to log on the site doesn't keep the analytics event from being sent.
        await ignoreErrors(AddonModWorkshop.logViewSubmission(id, workshop.id));
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_workshop_view_submission',
            name: workshop.name,
            data: { id: workshop.id, submissionid: id, category: 'workshop' },
            url: `/mod/workshop/submission.php?cmid=${cmId}&id=${id}`,
        });
    }
}

/**
 * A missing id, or 0, gives undefined without a request. If the profile can't be read, a name
 * built from the id takes its place, so one unreadable person doesn't fail the Promise.all that
 * waits for several.
 */
const getPerson = async (id: number | null | undefined, courseId: number): Promise<UserWithAvatar | undefined> =>
    id
        ? CoreUser.getProfile(id, courseId, true).catch(() => ({
              id,
              fullname: Translate.instant('core.user.userwithid', { id }),
          }))
        : undefined;

/**
 * Used for the user's own assessment and for the list of given ones. The overriding value goes
 * first, and an overriding 0 counts. With gradinggradeover null, gradinggrade 16 and a workshop
 * whose gradinggrade is 20, describePart gets 16 and 20. Without an assessment it gets undefined
 * as the value.
 */
function describeGradingGrade(
    assessment: WorkshopAssessment | undefined,
    { gradedecimals, gradinggrade }: WorkshopRecord,
): string | undefined {
    return describePart(assessment?.gradinggradeover ?? assessment?.gradinggrade, gradinggrade, gradedecimals);
}
