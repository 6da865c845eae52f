/*
 * Shows a workshop in its current phase and loads it again when the site, the browser or another
 * screen may have changed it. `fetchContent` reads everything into constants and returns a
 * function that puts them on the screen together, so a read that fails halfway leaves the fields
 * as they were. The report of grades is read apart from that, page by page, and depends on the
 * `workshop` and `access` that this function has set. After the first load, `followPhase` compares
 * the phase on the site with the one shown, first with a request begun during that load and then
 * at intervals.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import type { Subscription } from 'rxjs';
import type { ShowContent } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CorePolling } from '@core/classes/polling';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreUser } from '@core/features/user/services/user';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { AddonModWorkshopPhase } from '@core/site-protocol/workshop';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import {
    ASSESSMENTS_TABLE,
    EVALUATE_SUBMISSIONS_TABLE,
    SUBMISSIONS_TABLE,
    type WorkshopAssessmentRow,
    type WorkshopSubmissionEvaluationRow,
    type WorkshopSubmissionRow,
} from '../../services/database/workshop';
import { WORKSHOP_CHANGED } from '../../services/events';
import { canAssess, canSubmit, describeGrade, getTasks } from '../../services/rules';
import type {
    ShownWorkshopSubmission,
    WorkshopAccessInfo,
    WorkshopGrades,
    WorkshopPhaseInfo,
    WorkshopPhaseTask,
    WorkshopRecord,
    WorkshopReportGrade,
    WorkshopReportReview,
    WorkshopReview,
    WorkshopSubmission,
} from '../../services/types';
import { AddonModWorkshop, AddonModWorkshopProvider } from '../../services/workshop';
import { AddonModWorkshopHelper } from '../../services/workshop-helper';
import { AddonModWorkshopOffline } from '../../services/workshop-offline';
import { AddonModWorkshopSync } from '../../services/workshop-sync';
import { AddonModWorkshopPhaseComponent } from '../phase-info/phase-info';

/**
 * The code below compares phases with `>` and `>=` as well as for equality. It relies on their
 * values rising from setup through submission and assessment to closed.
 */
const { PHASE_ASSESSMENT, PHASE_CLOSED, PHASE_SETUP, PHASE_SUBMISSION } = AddonModWorkshopPhase;

/** Milliseconds between two looks at the workshop's phase. */
const PHASE_INTERVAL = 30_000;

/**
 * A review as the site has it, with a flag that `readReviews` sets by looking for its id among the
 * rows that wait on the device.
 */
interface ShownReview extends WorkshopReview {
    /** It is on the device only. */
    isWaiting: boolean;
}

/** A person of the report. */
interface ReportRow extends WorkshopReportGrade {
    name: string;

    /** Of those who assess the submission. */
    received: { done: number; all: number };

    /** Of those that the person assesses. */
    given: { done: number; all: number };
    /**
     * Built from the grade a teacher has given instead, if there is one, or else from the
     * submission's own grade. `readReport` settles which of them counts.
     */
    shownGrade?: string;

    /** For assessing others. */
    gradingGrade?: string;

    /** What the user says of it is on the device only. */
    isWaiting: boolean;
}

/** A workshop in its current phase: first what is to be done now. */
@Component({
    selector: 'addon-mod-workshop-index',
    imports: [
        AddonModWorkshopPhaseComponent,
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreFormatTextDirective,
        CoreGroupSelectorComponent,
        CoreLoadErrorComponent,
        CoreLoadedComponent,
        CoreLoadingComponent,
        CoreNoticeComponent,
        LIST_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModWorkshopIndexComponent extends CoreCourseModuleMainActivityComponent implements OnDestroy, OnInit {
    protected override readonly service = AddonModWorkshop;
    protected override readonly sender = AddonModWorkshopSync;

    /**
     * Undefined until the first load has ended. The getters below and the listener for changes
     * allow for that.
     */
    workshop?: WorkshopRecord;
    access?: WorkshopAccessInfo;
    /**
     * Empty when the plan couldn't be read. `phase` is then undefined, while `workshop.phase` is
     * still known.
     */
    phases: WorkshopPhaseInfo[] = [];
    phase?: WorkshopPhaseInfo;
    groupInfo?: ActivityGroupInfo;
    submission?: ShownWorkshopSubmission;
    reviews: ShownReview[] = [];
    /**
     * Filled in the closed phase; in any other it is an empty list, even if submissions were read.
     */
    publishedSubmissions: WorkshopSubmission[] = [];

    /** Names of those whose work the lists show, as far as the user may know them. */
    authors = new Map<number, string>();
    /**
     * Stays an empty object unless the workshop is closed and the user is one of those for whom
     * submissions are read.
     */
    grades: WorkshopGrades = {};

    /** Whether the user may write now: a new submission, or changes of the own. */
    canEdit = false;
    canAssess = false;

    /** Texts of the teacher for this phase. */
    instructions = '';

    /** Whether a part of this is missing, which the site would have to tell. */
    protected isIncomplete = false;

    /**
     * `readReport` looks at `workshop` and `access`, so a page that is asked for before the
     * content has been shown comes back empty and without more to follow.
     */
    protected readonly report = new CorePages<ReportRow, { groupId: number }>(
        (page, { groupId }) => this.readReport(page, groupId),
        ({ userid }) => userid,
    );

    /** The rest of the screen goes on without it. */
    protected readonly reportLoader = this.loader.addPart({ list: this.report });

    /**
     * This and the subscription below are set in `prepare` and must be ended in `ngOnDestroy`, or
     * a screen that is gone would go on refreshing itself.
     */
    private changeObserver?: ListenerHandle;
    private resumes?: Subscription;

    /** Teachers move a workshop on at any time. The site itself does so some minutes after a date. */
    private readonly polling = new CorePolling(() => this.followPhase(), PHASE_INTERVAL);

    /**
     * False while no workshop is loaded, so what depends on it stays away until the phase is
     * known.
     */
    protected get hasBegun(): boolean {
        return !!this.workshop && this.workshop.phase > PHASE_SETUP;
    }

    protected get isAssessing(): boolean {
        return this.workshop?.phase === PHASE_ASSESSMENT;
    }

    /** Those that are done in the app. Others have a page on the site. */
    protected get ownTasks(): string[] {
        // The code `submit` must be the same here, in `runTask` and in the `canRun` of the phase
        // component. That one offers the task in the lists only if it finds the code in this
        // array.
        return this.canEdit ? ['submit'] : [];
    }

    protected override prepare(): void {
        super.prepare();
        this.loader.followTime();

        // A missing `group` parameter counts as 0. The number is taken as it comes and is checked
        // against the activity's groups later, when `fetchContent` has read them.
        this.loader.follow(params => {
            this.loader.choice = { groupId: CoreNavigator.getRouteNumberParam('group', { params }) ?? 0 };
        });
        this.changeObserver = CoreEvents.on(
            WORKSHOP_CHANGED,
            ({ workshopId }) => {
                // Changes of other workshops on the same site arrive here too. Before the first
                // load there is no id to match, so nothing is refreshed then.
                if (workshopId === this.workshop?.id) {
                    void this.refreshContent(false);
                }
            },
            this.siteId,
        );

        // The user may have done something in the browser.
        this.resumes = CorePlatform.resume.subscribe(() => void this.refreshContent(true));
    }

    /**
     * The phase is asked for while the content loads, so the two don't wait for each other. The
     * comparison has to come after the load, because it needs the phase on the screen. `readPhase`
     * turns a failed request into undefined, so its promise can wait here without a rejection that
     * nobody handles.
     */
    override async ngOnInit(): Promise<void> {
        const loading = super.ngOnInit();
        const phase = this.readPhase();
        await loading;
        await this.followPhase(phase);
        // Begins last, so that no look of the polling runs beside the first comparison.
        this.polling.begin();
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        // `?.` covers a screen that is destroyed before `prepare` has set these.
        this.changeObserver?.off();
        this.resumes?.unsubscribe();
    }

    protected async gotoSubmit(): Promise<void> {
        // Someone without a submission gets 0 in place of an id: submission 12 opens `12/edit`,
        // and a new one opens `0/edit`.
        await this.openPage(`${this.submission?.id ?? 0}/edit`);
    }

    protected async openSubmission(id: number): Promise<void> {
        await this.openPage(String(id));
    }

    /**
     * Handles tasks from the modal too. `submit` is the one task that stays in the app; for others
     * the link must be filled, which `canRun` checks before it lets a task be chosen.
     */
    protected async runTask({ code, link }: WorkshopPhaseTask): Promise<void> {
        await (code === 'submit' ? this.gotoSubmit() : CoreUtils.openInBrowser(link));
    }

    protected async viewPhaseInfo(): Promise<void> {
        // Imported when it is asked for, so the modal's code needn't be loaded with this screen.
        const { AddonModWorkshopPhaseInfoComponent } = await import('../phase-info/phase-info-modal');

        const task = await CoreDomUtils.openModal<WorkshopPhaseTask>({
            component: AddonModWorkshopPhaseInfoComponent,
            componentProps: { phases: this.phases, workshopPhase: this.workshop?.phase, own: this.ownTasks },
        });
        // The close button dismisses the modal without a task, and then there is nothing to run.
        if (task) {
            await this.runTask(task);
        }
    }

    protected override async invalidateContent(): Promise<void> {
        // `fetchContent` reads the groups through `CoreGroups` and not through the workshop's
        // service, so both have to forget what they hold before a refresh.
        await Promise.all([
            AddonModWorkshop.invalidateContent(this.module.id, this.courseId),
            CoreGroups.invalidateActivityGroupInfo(this.module.id),
        ]);
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const cmId = this.module.id;
        const options = { cmId };
        // Comes first and alone, since the other requests need the workshop's id and its phase
        // decides which of them are made.
        const workshop = await AddonModWorkshop.getWorkshop(this.courseId, cmId);
        const { id, phase } = workshop;
        let isIncomplete = false;
        // Turns a failed request into a stand-by value and notes that something is missing.
        // Requests that aren't wrapped in it make the whole load fail.
        const readPart = <Part, Instead>(part: Promise<Part>, instead: Instead): Promise<Part | Instead> =>
            part.catch(() => {
                isIncomplete = true;

                return instead;
            });
        // Without the access information or the waiting rows nothing can be shown correctly, so
        // their errors go through. The plan may fail: the phases are then empty and the rules
        // below work without tasks.
        const [access, plan, rows] = await Promise.all([
            AddonModWorkshop.getWorkshopAccessInformation(id, options),
            readPart(AddonModWorkshop.getUserPlanPhases(id, options), undefined),
            AddonModWorkshopOffline.getWaiting<WorkshopSubmissionRow>(SUBMISSIONS_TABLE, id),
        ]);
        const phases = plan ?? [];
        const tasks = getTasks(phases);
        // Who has practised enough stands in the plan. Without it the site decides when it gets the work.
        const rules = plan ? workshop : { ...workshop, useexamples: false };
        // Both the phase and the rules must allow it. Reviews are therefore not even asked for
        // during setup or submission.
        const assesses = phase >= PHASE_ASSESSMENT && canAssess(rules, access, tasks);
        const submits = canSubmit(rules, access, tasks);
        // Those who see all submissions and don't submit themselves have the report instead.
        // Someone who submits, or who may not see all, gets the list from the submission phase on.
        const seesSubmissions = phase > PHASE_SETUP && (submits || !access.canviewallsubmissions);
        // What isn't the work of this phase must not stand in its way.
        const read = <Item>(items: Promise<Item[]>, ofPhase: AddonModWorkshopPhase): Promise<Item[]> =>
            phase === ofPhase ? items : readPart(items, []);
        // The same request can be vital or optional. If the submissions fail in the submission
        // phase, the load fails; if they fail in the assessment phase, the list is empty and
        // `isIncomplete` is set. Missing groups are ignored without being noted.
        const [submissions, reviews, grades, groupInfo] = await Promise.all([
            seesSubmissions ? read(AddonModWorkshop.getSubmissions(id, options), PHASE_SUBMISSION) : [],
            assesses ? read(this.readReviews(id), PHASE_ASSESSMENT) : [],
            phase === PHASE_CLOSED && seesSubmissions ? readPart(AddonModWorkshop.getGrades(id, options), {}) : {},
            access.canviewallsubmissions ? ignoreErrors(CoreGroups.getActivityGroupInfo(cmId)) : undefined,
        ]);
        const userId = CoreSites.getCurrentSiteUserId();
        // The list can hold work of others, so the user's own is picked by author. It is undefined
        // if the site has none, and the waiting rows are applied in that case too.
        const own = submissions.find(({ authorid }) => authorid === userId);
        const submission = await AddonModWorkshopHelper.applyOfflineData(own, rows);

        // Not awaited and its result isn't used here, so it neither delays the screen nor makes
        // the load fail.
        if (submits && phase === PHASE_SUBMISSION) {
            // To go on with it without a connection, as it was written.
            void ignoreErrors(AddonModWorkshop.getSubmissions(id, { ...options, asWritten: true }));
        }
        // The site's own examples have no address.
        tasks.forEach(task => {
            if (task.code === 'examples' || task.code === 'prepareexamples') {
                // `||=` fills a link that is empty or missing and leaves one from the site alone.
                task.link ||= this.module.url ?? '';
            }
        });

        // Runs without a pause between the assignments, so the screen doesn't mix an old phase
        // with new rights. Later lines use fields set by earlier ones, as `readAuthors` does with
        // `publishedSubmissions`.
        return () => {
            this.access = access;
            this.grades = grades;
            this.groupInfo = groupInfo;
            this.phases = phases;
            this.reviews = reviews;
            this.submission = submission;
            this.workshop = workshop;
            this.phase = phases.find(({ code }) => code === phase);
            this.canAssess = assesses;
            // The right is chosen by `own`, which is what the site has. Work that exists on the
            // device alone still counts as new and needs the right to create, not the one to
            // modify.
            this.canEdit = submits && (own ? access.modifyingsubmissionallowed : access.creatingsubmissionallowed);
            this.publishedSubmissions = phase === PHASE_CLOSED ? submissions.filter(({ published }) => published) : [];
            this.instructions = getInstructions(workshop);
            // Before it begins, participants need nothing of what is missing.
            this.isIncomplete = isIncomplete && (phase > PHASE_SETUP || !!access.canswitchphase);
            this.description = workshop.intro;
            // Not awaited: the lists appear first and the names are added as they arrive.
            void this.readAuthors([...this.publishedSubmissions, ...reviews.map(review => review.submission)]);
            // A group from the address or an earlier choice may not be open to the user, so it is
            // validated against the current groups. Without group information it goes back to 0.
            this.loader.choice.groupId = groupInfo
                ? CoreGroups.validateGroupId(this.loader.choice.groupId, groupInfo)
                : 0;
            this.dataRetrieved.emit(workshop);
        };
    }

    /** Asks the site: what is on the device may be of an earlier phase. */
    private async readPhase(): Promise<AddonModWorkshopPhase | undefined> {
        const readingStrategy = ReadingStrategy.ONLY_NETWORK;
        const workshop = await ignoreErrors(
            AddonModWorkshop.getWorkshop(this.courseId, this.module.id, { readingStrategy }),
        );

        // Undefined if the request failed. `followPhase` takes that as no news and leaves the
        // screen alone.
        return workshop?.phase;
    }

    /** Loads again if the workshop is in another phase than the one on the screen. Resolves with whether it is. */
    private async followPhase(reading = this.readPhase()): Promise<boolean> {
        // Takes a request that is already running, as `ngOnInit` passes, or starts its own when
        // the polling calls it.
        const phase = await reading;
        // The newest phase may have come in time, and what the user may do be stored from before.
        const shown = [this.workshop?.phase, this.phases.find(({ active }) => active)?.code];
        // Say the site is in assessment, the stored workshop is too, but the stored plan still
        // marks submission as active: the second value differs, so everything is loaded again.
        // Unknown values are skipped, or a missing plan would cause a reload at every look.
        const isOther = !!phase && shown.some(known => known !== undefined && known !== phase);
        // The request may outlast the screen, and a destroyed one must not load again. The answer
        // still tells that the phase differs.
        if (isOther && !this.isDestroyed) {
            await this.refreshContent(false);
        }

        return isOther;
    }

    /** The lists are of use without them. */
    private async readAuthors(submissions: WorkshopSubmission[]): Promise<void> {
        // Each author is looked up once, however many submissions are listed. Ids that are 0 or
        // missing are dropped, as there is no profile to ask for.
        const ids = [...new Set(submissions.map(({ authorid }) => authorid))].filter(Boolean);

        await ignoreErrors(CoreUser.meet(ids, this.courseId));
        // `allSettled` lets one profile fail without losing the others; that author is just not
        // added to the map. Names from earlier loads stay in it.
        await Promise.allSettled(
            ids.map(async id => this.authors.set(id, (await CoreUser.getProfile(id, this.courseId, true)).fullname)),
        );
    }

    private async readReviews(workshopId: number): Promise<ShownReview[]> {
        const [reviews, rows] = await Promise.all([
            AddonModWorkshopHelper.getReviews(workshopId, { cmId: this.module.id }),
            AddonModWorkshopOffline.getWaiting<WorkshopAssessmentRow>(ASSESSMENTS_TABLE, workshopId),
        ]);

        // An assessment counts as waiting as soon as one row on the device has its id.
        return reviews.map(review => ({
            ...review,
            isWaiting: rows.some(({ assessmentid }) => assessmentid === review.id),
        }));
    }

    private async readReport(page: number, groupId: number): Promise<{ items: ReportRow[]; hasMoreItems: boolean }> {
        // Taken once at the start, so that a reload during the requests below can't mix the grades
        // of one state with the scale of another.
        const { access, courseId, workshop } = this;
        // Also covers the time before the first load, when both fields are undefined.
        if (!workshop || !access?.canviewallsubmissions || workshop.phase === PHASE_SETUP) {
            return { items: [], hasMoreItems: false };
        }

        const [{ grades, totalcount }, evaluations] = await Promise.all([
            AddonModWorkshop.getGradesReport(workshop.id, groupId, page, { cmId: this.module.id }),
            AddonModWorkshopOffline.getWaiting<WorkshopSubmissionEvaluationRow>(
                EVALUATE_SUBMISSIONS_TABLE,
                workshop.id,
            ),
        ]);
        // If this fails, the report still appears, because the names are asked for again one by
        // one with a default.
        await ignoreErrors(
            CoreUser.meet(
                grades.map(({ userid }) => userid),
                courseId,
            ),
        );
        // `Promise.all` keeps the order of the site's rows, whichever name arrives first.
        const items = await Promise.all(
            grades.map(async row => {
                const { gradinggrade, reviewedby, reviewerof, submissionid, userid } = row;
                const waiting = evaluations.find(evaluation => evaluation.submissionid === submissionid);
                // A waiting row replaces the site's override even when it is empty. With a grade
                // of 70 and an override of 80 on the site, a waiting "90" shows 90, and a waiting
                // empty text shows 70.
                const gradeOver = waiting ? toNumber(waiting.gradeover) : row.submissiongradeover;

                return {
                    ...row,
                    name: await CoreUser.getUserFullNameWithDefault(userid, courseId),
                    received: count(reviewedby),
                    given: count(reviewerof),
                    shownGrade: describeGrade(gradeOver ?? row.submissiongrade, workshop.grade, workshop.gradedecimals),
                    gradingGrade: describeGrade(gradinggrade, workshop.gradinggrade, workshop.gradedecimals),
                    isWaiting: !!waiting,
                };
            }),
        );

        // Pages count from 0. With 10 rows a page and 25 in total, page 1 gives 20 < 25, so there
        // is more; page 2 gives 30 < 25, so it is the last.
        return { items, hasMoreItems: (page + 1) * AddonModWorkshopProvider.PER_PAGE < totalcount };
    }
}

/**
 * `Number('')` would be 0, a real grade, so an empty text becomes undefined. The text "0" isn't
 * empty and does give 0.
 */
const toNumber = (text: string): number | undefined => (text ? Number(text) : undefined);

/**
 * A grade of 0 is a finished review, hence the test for null instead of a plain truth test: grades
 * 80, null and 0 give 2 done of 3. A missing list counts as 0 of 0.
 */
const count = (reviews: WorkshopReportReview[] = []): { done: number; all: number } => ({
    done: reviews.filter(({ grade }) => grade != null).length,
    all: reviews.length,
});

/**
 * Phases that aren't in the table, such as setup, give an empty text.
 */
function getInstructions({ conclusion, instructauthors, instructreviewers, phase }: WorkshopRecord): string {
    const texts: Partial<Record<AddonModWorkshopPhase, string>> = {
        [PHASE_SUBMISSION]: instructauthors,
        [PHASE_ASSESSMENT]: instructreviewers,
        [PHASE_CLOSED]: conclusion,
    };

    return texts[phase] ?? '';
}
