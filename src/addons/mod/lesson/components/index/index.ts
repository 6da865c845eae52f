/*
 * Backs the entry screen of a lesson and decides whether, and from which page, the user may begin.
 * fetchContent reads the lesson, the access information and what is stored on the device, then
 * hands back a closure that sets the fields together; the other methods work from those fields.
 * start leads through begin, which downloads if needed, counts the attempts again, stores the
 * place and then opens the player. On return, hasPlayed triggers a refresh. A password, typed or
 * learned from an event, leads through showUnlocked to a new fetch. The report is a separate
 * loader part that needs the lesson and access information set first.
 */
import { Component, inject, type OnDestroy, ViewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { filter, skip, type Subscription } from 'rxjs';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import type { ShowContent } from '@core/classes/loader/loader';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreShowPasswordComponent } from '@core/components/show-password/show-password';
import { CoreTabComponent } from '@core/components/tabs/tab';
import { CoreTabsComponent } from '@core/components/tabs/tabs';
import { CoreConstants } from '@core/constants';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import { getClosedReason } from '@core/features/course/services/closing-date';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainLines } from '@core/services/utils/text/html';
import { CoreUtils } from '@core/services/utils/utils';
import { LESSON_ACCESS_REASONS } from '@core/site-protocol/lesson';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { followParams } from '@core/utils/routes';
import type { LessonFinishedRow, LessonReviewRow } from '../../services/database/offline';
import { AddonModLessonPrefetchHandler } from '../../services/handlers/prefetch';
import { findLastPage } from '../../services/last-page';
import { AddonModLesson } from '../../services/lesson';
import { AddonModLessonOffline } from '../../services/lesson-offline';
import { AddonModLessonSync, describeDrafts, type LessonSyncResult } from '../../services/lesson-sync';
import { validatePassword } from '../../services/password';
import type { LessonAccessInfo, LessonAccessReason, LessonRecord, LessonRetakesOverview } from '../../services/types';
import { AddonModLessonOverviewComponent } from '../overview/overview';

/** The door of a lesson: why it is closed, if it is, the way in, and for teachers what people have done. */
@Component({
    selector: 'addon-mod-lesson-index',
    imports: [
        AddonModLessonOverviewComponent,
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreFormatTextDirective,
        CoreGroupSelectorComponent,
        CoreLoadedComponent,
        CoreLoadingComponent,
        CoreNoticeComponent,
        CoreShowPasswordComponent,
        CoreTabComponent,
        CoreTabsComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
    ],
    templateUrl: './index.html',
})
export class AddonModLessonIndexComponent
    extends CoreCourseModuleMainActivityComponent<LessonSyncResult>
    implements OnDestroy
{
    @ViewChild(CoreTabsComponent) protected tabs?: CoreTabsComponent;

    protected override readonly service = AddonModLesson;
    protected override readonly sender = AddonModLessonSync;

    /**
     * Undefined until the closure from fetchContent has run. That closure sets it together with
     * accessInfo and preventReason, so the three belong to the same fetch.
     */
    protected lesson?: LessonRecord;
    protected accessInfo?: LessonAccessInfo;
    protected groupInfo?: ActivityGroupInfo;

    /** Why the user can't begin. */
    protected preventReason?: LessonAccessReason;
    /**
     * Bound to what the user types. showUnlocked empties it once the lesson may be open.
     */
    protected password = '';
    /**
     * Stays empty when the lesson has no limit, and for whoever can manage the lesson.
     */
    protected timeLimit = '';

    /** Where the user can go on. 0 when there is nothing to go on with. */
    protected lastPage = 0;

    /** The site has an unfinished attempt against the clock, which can't go on: the time runs where it was begun. */
    protected wasLeft = false;

    /** An attempt has come to its end here, and the site doesn't know yet. */
    protected finishedOffline?: LessonFinishedRow;

    /** A finished attempt that can be looked at again. */
    protected retakeToReview?: LessonReviewRow;

    /** The lesson is being downloaded, so that it goes on when the connection is lost. */
    protected isDownloading = false;
    /**
     * Index of the tab to open with: 1 for the reports when the route asks for the action
     * "report", otherwise 0.
     */
    protected firstSelectedTab = 0;
    protected overview?: LessonRetakesOverview;

    /**
     * Reads the overview for the chosen group. It takes lesson and accessInfo from the fields, so
     * it yields undefined before they are set or without the right to view reports, and that also
     * clears an overview shown earlier.
     */
    protected readonly reportLoader = this.loader.addPart({
        read: async ({ groupId }) => {
            const { accessInfo, lesson, module } = this;
            const overview =
                lesson && accessInfo?.canviewreports
                    ? await AddonModLesson.getRetakesOverview(lesson.id, { groupId, cmId: module.id })
                    : undefined;

            // The field changes only when the loader runs this function, not as soon as the answer
            // arrives.
            return () => (this.overview = overview);
        },
    });

    /** What was written and never sent, while its pages can't be opened. Markup. */
    protected written = '';

    private readonly route = inject(ActivatedRoute);
    private routeSubscription?: Subscription;
    private passwordListener?: ListenerHandle;

    /** One of the ways in was chosen, and perhaps waits for a download. */
    private isStarting = false;
    /**
     * Set just before the player opens and cleared on the next entry, so that one visit to the
     * player causes one refresh and other entries cause none.
     */
    private hasPlayed = false;

    /**
     * Derived from preventReason rather than stored, so the question for the password goes away as
     * soon as a fetch finds the lesson open or closed for another reason.
     */
    protected get askPassword(): boolean {
        return this.preventReason?.reason === LESSON_ACCESS_REASONS.PASSWORD;
    }

    protected override prepare(): void {
        super.prepare();
        this.loader.followTime();

        const { route } = this;
        this.firstSelectedTab = Number(CoreNavigator.getRouteParam('action', { route }) === 'report');
        // The group from the route is only a wish here. fetchContent checks it against the groups
        // of the activity and puts 0 when there is no group information.
        this.loader.choice.groupId = CoreNavigator.getRouteNumberParam('group', { route }) ?? 0;

        // A download or a link may find the password.
        this.passwordListener = CoreEvents.on(
            'addon_mod_lesson_password_known',
            ({ lessonId }) => lessonId === this.lesson?.id && this.askPassword && void this.showUnlocked(),
            this.siteId,
        );
        // Reacts to a link to the report that arrives while this screen is already open. The first
        // parameters are skipped because the tab and the group were just read from the route. A
        // link without a group gives NaN, which showReports treats as no choice.
        this.routeSubscription = followParams(route)
            .pipe(
                skip(1),
                filter(({ action }) => action === 'report'),
            )
            .subscribe(({ group }) => void this.showReports(Number(group)));
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.routeSubscription?.unsubscribe();
        this.passwordListener?.off();
    }

    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        // The flag is cleared before the refresh starts, so entering again while it still runs
        // doesn't start a second one.
        if (this.hasPlayed) {
            this.hasPlayed = false;
            void this.returnFromPlayer();
        }
    }

    /** @param goOn Whether to go on at the last page. Otherwise the lesson begins again. */
    protected async start(goOn: boolean): Promise<void> {
        // A second tap is ignored while begin still waits, perhaps for a long download. Without
        // this the player could be opened twice.
        if (this.isStarting) {
            return;
        }

        this.isStarting = true;
        try {
            await this.begin(goOn);
        } finally {
            // Also runs when begin fails, otherwise the lesson couldn't be started again from this
            // screen.
            this.isStarting = false;
        }
    }

    protected async review(): Promise<void> {
        const { retakeToReview } = this;
        if (retakeToReview) {
            // Reviewing takes its page and attempt from the parameters and leaves the stored place
            // alone, unlike begin.
            this.hasPlayed = true;
            await this.openPage('player', {
                review: true,
                pageId: retakeToReview.pageid,
                retake: retakeToReview.retake,
            });
        }
    }

    protected async submitPassword(): Promise<void> {
        const { lesson, module, password } = this;
        if (!password) {
            throw new CoreError(Translate.instant('addon.mod_lesson.emptypassword'));
        }

        // A password that is refused rejects here, so showUnlocked isn't reached and the typed
        // text stays. The lesson is certain to be set whenever askPassword is true, as one closure
        // sets both.
        await validatePassword(lesson!.id, password, { cmId: module.id });
        await this.showUnlocked();
    }

    protected async copyWritten(): Promise<void> {
        await CoreUtils.copyToClipboard(getPlainLines(this.written));
    }

    protected logReport(): void {
        this.analyticsLogEvent('mod_lesson_get_attempts_overview', {
            url: `/mod/lesson/report.php?id=${this.module.id}&action=reportoverview`,
        });
    }

    /**
     * An arrow function in a field, so that "this" still points here when the function is handed
     * on as a value.
     */
    protected readonly openUserRetake = (userId: number): Promise<void> => this.openPage(`user-retake/${userId}`);

    protected override sync(): Promise<LessonSyncResult> {
        return AddonModLessonSync.syncLesson(this.module.instance ?? 0, true, this.siteId);
    }

    protected override async invalidateContent(): Promise<void> {
        await Promise.all([
            AddonModLesson.invalidateContent(this.module.id, this.courseId),
            CoreGroups.invalidateActivityGroupInfo(this.module.id),
        ]);
    }

    /**
     * Does all its reading first and touches no field until the returned closure runs, so a failed
     * read leaves the screen's earlier values whole. The password is tried before the rest, since
     * unlock may replace the lesson record with a fuller answer.
     */
    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        const cmId = this.module.id;
        const found = await AddonModLesson.getLesson(this.courseId, cmId);
        const accessInfo = await AddonModLesson.getAccessInformation(found.id, { cmId });
        const { lesson, preventReason } = await this.unlock(found, accessInfo);
        const { attemptscount } = accessInfo;
        // Not waited for, and its errors are dropped: this reading ahead must neither delay the
        // screen nor make it fail.
        if (AddonModLesson.isLessonOffline(lesson) && !preventReason) {
            // It goes on from there when the connection is lost.
            void ignoreErrors(AddonModLesson.readRetake(lesson.id, attemptscount, { cmId }));
        }
        // Attempts count from 0, so attemptscount is also the number of the attempt that is under
        // way or comes next. A failure to read the groups only leaves them out, while a failure of
        // the other reads fails the fetch.
        const [steps, finishedOffline, lastPlace, review, groupInfo] = await Promise.all([
            AddonModLessonOffline.getRetakeAttempts(lesson.id, attemptscount),
            AddonModLessonOffline.getFinishedRetake(lesson.id),
            AddonModLessonOffline.getPlace(lesson.id),
            AddonModLessonOffline.getRetakeFinishedInSync(lesson.id),
            accessInfo.canviewreports ? ignoreErrors(CoreGroups.getActivityGroupInfo(cmId)) : undefined,
        ]);

        // A place counts only for the current attempt. With attemptscount 2, a place stored for
        // retake 1 is passed over and can't lead into the new attempt.
        const place = lastPlace?.retake === attemptscount ? lastPlace : undefined;
        // A missing password doesn't count as locked, because the user can still remove that
        // obstacle and reach the pages.
        const isLocked = !!preventReason && preventReason.reason !== LESSON_ACCESS_REASONS.PASSWORD;
        // Uses lastPlace rather than place, so drafts from an earlier attempt are shown too when
        // the lesson is locked.
        const written = lastPlace && isLocked ? await describeDrafts(lastPlace, this.siteId) : '';

        return () => {
            this.lesson = lesson;
            this.written = written;
            this.accessInfo = accessInfo;
            this.preventReason = preventReason;
            this.finishedOffline = finishedOffline;
            this.groupInfo = groupInfo;
            this.description = lesson.intro;
            this.timeLimit = lesson.timelimit && !accessInfo.canmanage ? CoreTime.formatTime(lesson.timelimit) : '';
            this.lastPage = findLastPage(lesson, accessInfo, steps, place);
            // Must follow the assignment of lastPage. A timed lesson left midway gives true with
            // lastPage 0, but false with lastPage 12, since then there is somewhere to go on.
            this.wasLeft =
                !!lesson.timelimit && accessInfo.leftduringtimedsession && !accessInfo.canmanage && !this.lastPage;
            // Only the attempt right before the current one can be reviewed. With attemptscount 3
            // that is retake 2; a stored retake 1 is dropped, and with attemptscount 0 nothing
            // matches.
            this.retakeToReview = review?.retake === attemptscount - 1 ? review : undefined;
            this.loader.choice.groupId = groupInfo
                ? CoreGroups.validateGroupId(this.loader.choice.groupId, groupInfo)
                : 0;
            this.dataRetrieved.emit(lesson);
            void ignoreErrors(this.setStatusListener(refresh));
        };
    }

    protected override async logActivity(): Promise<void> {
        const { lesson, preventReason } = this;
        // Nothing is logged while something keeps the user out. That is why showUnlocked calls
        // this again after its fetch.
        if (lesson && !preventReason) {
            const password = await AddonModLesson.getStoredPassword(lesson.id);

            // A failure here is swallowed, so the analytics event below is still sent.
            await ignoreErrors(AddonModLesson.logViewLesson(lesson.id, password));
            this.analyticsLogEvent('mod_lesson_view_lesson');
        }
    }

    protected override showStatus(status: string): void {
        // The field has two writers: this one follows the status of the module, and download sets
        // it around its own wait.
        this.isDownloading = status === CoreConstants.DOWNLOADING;
    }

    private async showUnlocked(): Promise<void> {
        this.password = '';
        // The fetch has to finish before logActivity, which reads the preventReason that the fetch
        // renews.
        await this.showLoadingAndFetch();
        await this.logActivity();
    }

    private async showReports(groupId: number): Promise<void> {
        // The tab comes first, then the group. A groupId of 0 or NaN leaves the present choice as
        // it is.
        await this.tabs?.selectTab('reports');
        if (groupId) {
            await this.loader.choose({ groupId });
        }
    }

    private async begin(goOn: boolean): Promise<void> {
        const { lesson, accessInfo, route } = this;
        // The order counts: isStaying is asked after the download has ended, since the user may
        // leave during that wait. A download that resolves with false has already shown its error.
        if (!lesson || !accessInfo || !(await this.download(lesson)) || !CoreNavigator.isStaying(route)) {
            // Whoever has gone on meanwhile isn't taken back.
            return;
        }

        // The download may have found another attempt.
        const { attemptscount } = await AddonModLesson.getAccessInformation(lesson.id, { cmId: this.module.id });
        // Going on holds only for the attempt that was on the screen. If it showed 2 and the count
        // is now 3, the lesson begins at the start of attempt 3, even though the user chose to go
        // on.
        const goesOn = goOn && attemptscount === accessInfo.attemptscount;
        // More may have been written meanwhile in another tab of the menu.
        const lastPlace = await AddonModLessonOffline.getPlace(lesson.id);
        const place = goesOn && lastPlace?.retake === attemptscount ? lastPlace : undefined;
        // Stored before the player opens, which gets no parameters here. The pageid is 0 to begin
        // again, the stored page to go on, and null to go on when no page is stored. The start
        // time survives only within the same attempt, while drafts are kept in either case.
        await AddonModLessonOffline.setPlace({
            lessonid: lesson.id,
            retake: attemptscount,
            timestart: place?.timestart ?? 0,
            // What still waits may be sent first, and lead further.
            pageid: goesOn ? place?.pageid || null : 0,
            // What was written comes back with its page.
            drafts: lastPlace?.drafts ?? null,
        });
        this.hasPlayed = true;
        await this.openPage('player');
    }

    /** Tries the password that is known, and finds out what is in the way. */
    private async unlock(
        lesson: LessonRecord,
        accessInfo: LessonAccessInfo,
    ): Promise<{ lesson: LessonRecord; preventReason?: LessonAccessReason }> {
        // A passed deadline comes before the other reasons, so no password is tried on a lesson
        // that is closed for this user.
        const preventReason = findClosed(lesson, accessInfo) ?? AddonModLesson.getPreventAccessReason(accessInfo);
        const password = await AddonModLesson.getStoredPassword(lesson.id);
        if (preventReason?.reason !== LESSON_ACCESS_REASONS.PASSWORD || password === undefined) {
            return { lesson, preventReason };
        }

        const cmId = this.module.id;
        // A stored password that no longer works, or a failed request, ends as undefined. The
        // lesson then keeps its record and still asks for the password.
        const unlocked = await ignoreErrors(AddonModLesson.getLessonWithPassword(lesson.id, { cmId, password }));

        // With the password settled, the reasons are looked up again, because another one may
        // still stand behind it.
        return unlocked
            ? { lesson: unlocked, preventReason: AddonModLesson.getPreventAccessReason(accessInfo, true) }
            : { lesson, preventReason };
    }

    /** Resolves with whether the lesson can begin. A download that is under way is waited for. */
    private async download(lesson: LessonRecord): Promise<boolean> {
        const { courseId, hasOffline, module } = this;
        if (!AddonModLesson.isLessonOffline(lesson)) {
            return true;
        }

        // Who taps at once is faster than the screen.
        const status = this.currentStatus ?? (await CoreCourseModulePrefetchDelegate.getModuleStatus(module, courseId));
        // Neither status calls for a download. Any other, an outdated copy included, goes on to
        // prefetch below.
        if (status === CoreConstants.DOWNLOADED || status === CoreConstants.NOT_DOWNLOADABLE) {
            return true;
        }

        this.isDownloading = true;
        try {
            await AddonModLessonPrefetchHandler.prefetch(module, courseId, true);
        } catch (error) {
            // Whoever has begun on this device, or has an older copy, can go on with it. Others need the site.
            const isPlayable = hasOffline || status === CoreConstants.OUTDATED || CoreNetwork.isOnline();
            // A cancelled download always stops the start. Other errors stop it only when the
            // device is offline, has no answers of its own and holds no outdated copy; otherwise
            // the error is passed over and the lesson begins.
            if (!isPlayable || error instanceof CoreCanceledError) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.errordownloading', true);

                return false;
            }
        } finally {
            // Runs on success, on a swallowed error and on the early return alike.
            this.isDownloading = false;
        }

        return true;
    }

    private async returnFromPlayer(): Promise<void> {
        const { courseId, module } = this;

        // The refresh comes first, so that the screen shows the new state before completion is
        // checked and the stored copy is brought up to date.
        await this.showLoadingAndRefresh(true);
        this.checkCompletion();
        // Only a lesson that was already downloaded is updated. A failure of that update is
        // ignored, as the screen has been refreshed by then.
        if (await this.isPrefetched()) {
            await ignoreErrors(
                AddonModLessonSync.prefetchAfterUpdate(AddonModLessonPrefetchHandler.instance, module, courseId),
            );
        }
    }
}

/**
 * Gives the closed reason with its message, or undefined when getClosedReason has nothing to say
 * about the deadline. Whoever can manage the lesson is never shut out by it.
 */
function findClosed({ deadline }: LessonRecord, { canmanage }: LessonAccessInfo): LessonAccessReason | undefined {
    const message = canmanage ? undefined : getClosedReason(deadline);

    return message ? { reason: LESSON_ACCESS_REASONS.CLOSED, message } : undefined;
}
