/*
 * Shows what a course is about and leads the user into it, as a member, as a guest or by way of
 * the browser. The loader reads the course, and its part `access` works out which ways in there
 * are; both fill the fields in a function they return. Enrolling goes from `enrolMe` over a
 * confirmation to `selfEnrol` and `enrolled`, which waits until the site lists the course, reads
 * the page again, announces the enrolment and opens the course if the user is still looking. An
 * enrolment in the browser is looked for when the app resumes. As a panel, the page neither logs a
 * view nor opens the course.
 */
import { Component, Input, type OnDestroy, type OnInit } from '@angular/core';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreCourses, CoreCoursesProvider } from '@core/features/courses/services/courses';
import type {
    CourseDetailsRecord,
    EnrolmentMethodRecord,
    MyCoursesUpdatedData,
} from '@core/features/courses/services/types';
import { CoreRemindersDateComponent } from '@core/features/reminders/components/date/date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils, type PasswordPromptResult } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreEvents } from '@core/singletons/events';
import { ActionSheetController, ModalController } from '@core/singletons/ionic';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { ENROL_BROWSER_METHODS } from '@core/site-protocol/enrolment';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { isTrueOrOne } from '@core/utils/values';
import { CoreCourseCoverComponent } from '../../components/course-cover/course-cover';
import { CoreCourseProgressComponent } from '../../components/course-progress/course-progress';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { getCourseProgress } from '../../services/course-helper/progress';
import {
    type CourseMenuDisplayData,
    CoreCourseOptionsDelegate,
    type CourseTabDisplayEntry,
} from '../../services/course-options-delegate';
import type { CourseAnyRecord } from '../../services/types';

/** The enrolled list of a site can be behind by some seconds, in milliseconds. */
const ENROL_CHECK_DELAY = 5000;
/**
 * Looked at after a check that failed, so the last pause can begin just before 60 seconds are
 * over, and the last check comes at about 65.
 */
const ENROL_MAX_WAIT = 60_000;

/**
 * The added fields are optional because the look-up that brings them can fail while the course
 * itself is found.
 */
type SummaryCourse = CourseAnyRecord &
    Partial<Pick<CourseDetailsRecord, 'contacts' | 'customfields' | 'categoryname' | 'enrollmentmethods'>>;

/** Presents a course, and lets the user into it. Opened from the course itself it is a panel at its side. */
@Component({
    selector: 'core-course-summary-page',
    imports: [
        CoreCourseCoverComponent,
        CoreCourseProgressComponent,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadedComponent,
        CoreRemindersDateComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './course-summary.html',
    styleUrl: './course-summary.scss',
})
export class CoreCourseSummaryPage implements OnInit, OnDestroy {
    /** Given to the panel only; the page has it in its address. */
    @Input() courseId = 0;
    /**
     * What the opener knows already, from the input or the route; the loader replaces it with what
     * it reads.
     */
    @Input() course?: SummaryCourse;

    isEnrolled = false;
    /**
     * Assumed until `readAccess` has an answer.
     */
    canAccessCourse = true;
    useGuestAccess = false;
    selfEnrolInstances: EnrolmentMethodRecord[] = [];

    /** Whether there are ways into the course that only the site offers. */
    otherEnrolments = false;
    courseMenuHandlers: CourseTabDisplayEntry<CourseMenuDisplayData>[] = [];
    isModal = false;
    contactsExpanded = false;
    courseUrl = '';

    protected readonly loader = new CoreLoader({
        read: async () => {
            const course = await this.readCourse();

            return () => (this.course = course);
        },
        // The guest information can be invalidated only after an earlier read has found the way in
        // for guests.
        forget: () =>
            Promise.all([
                CoreCourses.invalidateUserCourses(),
                CoreCourses.invalidateCourse(this.courseId),
                CoreCourses.invalidateCourseEnrolmentMethods(this.courseId),
                CoreCourseOptionsDelegate.clearAndInvalidateCoursesOptions(this.courseId),
                CoreCourses.invalidateCoursesByField('id', this.courseId),
                this.guestInstanceId ? CoreCourses.invalidateCourseGuestEnrolmentInfo(this.guestInstanceId) : undefined,
            ]),
        errorText: 'core.course.couldnotloadsectioncontent',
        logView: () => this.logView(),
    });

    /** The ways into the course. */
    protected readonly access = this.loader.addPart({ read: () => this.readAccess() });

    /** Of the way in for guests, if there is one. */
    protected guestInstanceId?: number;
    protected enrolUrl = '';
    protected guestAccessPasswordRequired = false;
    protected waitingForBrowserEnrol = false;
    private isDestroyed = false;

    /** Not so while the user is in another tab of the app, or on a page that came after this one. */
    private isInSight = true;
    private actionSheet?: HTMLIonActionSheetElement;

    /**
     * Coming back to the app is the sign that the user may have enrolled in the browser. While the
     * loader is waiting for something else the flag stays set, so that a later return is used
     * instead. It is cleared before the check, so one visit to the browser leads to one check.
     */
    private readonly resumeSubscription = CorePlatform.resume.subscribe(() => {
        if (this.waitingForBrowserEnrol && !this.loader.isWaiting) {
            this.waitingForBrowserEnrol = false;
            this.loader.isWaiting = true;
            void this.checkEnrolment();
        }
    });

    /** They can add to the course's menu. */
    private readonly pluginChanges = CoreEvents.onMultiple(
        [CoreEvents.SITE_PLUGINS_LOADED, CoreEvents.SITE_PLUGINS_COURSE_RESTRICT_UPDATED],
        () => {
            // Before the first load has ended there is nothing to correct.
            if (this.loader.isLoaded) {
                void this.access.load({ isQuiet: true });
            }
        },
    );

    protected get progress(): number | undefined {
        return getCourseProgress(this.course);
    }

    /** Seconds. */
    protected get dates(): { type: string; time: number; label: string }[] {
        // A missing date becomes NaN and an unset one is 0, and neither is above 0. With a start
        // of 1700000000 and an end of 0, just the start is left.
        return [
            { type: 'startdate', time: Number(this.course?.startdate), label: 'core.course.starts' },
            { type: 'enddate', time: Number(this.course?.enddate), label: 'core.course.ends' },
        ].filter(({ time }) => time > 0);
    }

    /** Where "Back" leads, if not into the course, from a page that was opened by its address. */
    protected get backPath(): string | undefined {
        // Undefined for those who can read the course as it is. Guests, and users who can't get
        // in, go to the main menu tab they are in.
        return this.canAccessCourse && !this.useGuestAccess
            ? undefined
            : `/main/${CoreNavigator.getCurrentMainMenuTab()}`;
    }

    ngOnInit(): void {
        this.loader.followTime();
        // Has to be settled before the id is taken from the route: after that the page and the
        // panel both have one.
        this.isModal = !!this.courseId;

        if (!this.isModal) {
            try {
                this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            } catch (error) {
                // Without an id there is nothing to read, so neither the course nor the addresses
                // below are set.
                this.loader.leave(error);

                return;
            }
            this.course = CoreNavigator.getRouteObjectParam<SummaryCourse>('course');
        }

        const siteUrl = CoreSites.getRequiredCurrentSite().getURL();
        this.enrolUrl = CorePath.concatenatePaths(siteUrl, `enrol/index.php?id=${this.courseId}`);
        this.courseUrl = CorePath.concatenatePaths(siteUrl, `course/view.php?id=${this.courseId}`);
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.resumeSubscription.unsubscribe();
        this.pluginChanges.off();
        // The sheet lies above the pages and doesn't go away together with this one.
        void this.actionSheet?.dismiss();
    }

    ionViewDidEnter(): void {
        this.isInSight = true;
    }

    /**
     * Ionic keeps a page alive under the one that follows it, so `isDestroyed` alone doesn't tell
     * that the user has moved on.
     */
    ionViewDidLeave(): void {
        this.isInSight = false;
    }

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }

    /** Leads the user into the course by the only way there is, or lets him choose. */
    async enrolMe(): Promise<void> {
        // With one way in, the user isn't asked to choose. Two self enrolments and the browser
        // make a sheet of four buttons, "Cancel" included.
        const { selfEnrolInstances: instances, otherEnrolments } = this;

        if (instances.length === 1 && !otherEnrolments) {
            return this.selfEnrolConfirm(instances[0]);
        }
        if (!instances.length && otherEnrolments) {
            return this.browserEnrol();
        }

        this.actionSheet = await ActionSheetController.create({
            header: Translate.instant('core.courses.enrolme'),
            buttons: [
                ...instances.map(instance => ({
                    text: instance.name,
                    // Gives nothing back, so the sheet closes without waiting for the enrolment to
                    // end.
                    handler: () => void this.selfEnrolConfirm(instance),
                })),
                ...(otherEnrolments
                    ? [
                          {
                              text: Translate.instant('core.courses.completeenrolmentbrowser'),
                              handler: () => void this.browserEnrol(),
                          },
                      ]
                    : []),
                { text: Translate.instant('core.cancel'), role: 'cancel' },
            ],
        });
        await this.actionSheet.present();
    }

    /** @param replaceCurrentPage Whether the way back leaves out this page. */
    async openCourse(replaceCurrentPage = false): Promise<void> {
        // The panel was opened from the course, so there is nowhere to go from it.
        if (!this.canAccessCourse || !this.course || this.isModal) {
            return;
        }

        const { guestInstanceId } = this;
        // The password is asked before anything is opened; if the user gives none that fits, he
        // stays on this page.
        if (this.useGuestAccess && this.guestAccessPasswordRequired && guestInstanceId) {
            if (!(await this.checkGuestPassword(guestInstanceId))) {
                return;
            }
        }

        // The contents page of the course reads `isGuest` from its route.
        await CoreCourseHelper.openCourse(this.course, {
            params: { isGuest: this.useGuestAccess },
            replace: replaceCurrentPage,
        });
    }

    async openMenuItem({ data }: CourseTabDisplayEntry<CourseMenuDisplayData>): Promise<void> {
        if (this.isModal) {
            // The panel lies over the page, and would cover the one that opens next.
            await this.closeModal();
        }
        await CoreNavigator.navigateToSitePath(data.page, { params: data.pageParams });
    }

    private async readCourse(): Promise<SummaryCourse> {
        // Waits for both answers, whatever becomes of them, since one is enough to show the
        // course. Who isn't in the course gets it from `getCourse` instead of his own list.
        const [details, course] = await Promise.allSettled([
            CoreCourses.getCourseByField('id', this.courseId),
            CoreCourses.getUserCourse(this.courseId).catch(() => CoreCourses.getCourse(this.courseId)),
        ]);
        if (details.status === 'rejected') {
            if (course.status === 'rejected') {
                // Both have failed. The error of the look-up is the one that is passed on.
                throw details.reason;
            }

            // The category is on the screen already, and only the look-up tells it.
            return { categoryname: this.course?.categoryname, ...course.value };
        }
        if (course.status === 'rejected') {
            return details.value;
        }

        const { contacts, customfields, displayname, categoryname, overviewfiles, enrollmentmethods } = details.value;

        // Writes into the record of the second answer instead of a copy. These six fields are
        // taken from the look-up even where it has no value for them; the rest, such as the user's
        // progress, stays as it was.
        return Object.assign(course.value, {
            contacts,
            customfields,
            displayname,
            categoryname,
            overviewfiles,
            enrollmentmethods,
        });
    }

    /**
     * Finds out how the user can get in, from the best case down: member, allowed to read, guest,
     * or only by enrolling. Each step is asked for only if the ones before leave it open, and the
     * fields change together at the end.
     */
    private async readAccess(): Promise<ShowContent> {
        const { courseId } = this;
        // Turns the outcome into a value: undefined for a member, otherwise the error. It is kept
        // because its kind matters below.
        const trouble: unknown = await CoreCourses.getUserCourse(courseId).then(
            () => undefined,
            error => error,
        );
        const isEnrolled = !trouble;
        const canRead = isEnrolled || (await promiseWorks(CoreCourses.getCourse(courseId)));
        // Nobody is offered to enrol who may be in the course already.
        const isUnknown = isPassingTrouble(trouble);
        // Neither membership nor the right to read is known, so the read fails rather than show
        // the user as an outsider.
        if (isUnknown && !canRead) {
            throw trouble;
        }

        // One way into the course is enough: what the site doesn't tell of the others is no reason to stay outside.
        const methods = isEnrolled || isUnknown ? [] : await readUnless(canRead, this.readMethods(), []);
        // Ways in that are switched off on the site count for nothing from here on.
        const active = methods.filter(({ status }) => isTrueOrOne(status));
        const guestInstanceId = active.find(({ type }) => type === 'guest')?.id;
        const hasOthers = active.some(({ type }) => type !== 'guest');
        // Needed only by somebody who can't read the course otherwise. If guests are the sole way
        // in, a failure here fails the whole read; with a self enrolment beside it, the page shows
        // that one and goes on without the guests.
        const guest =
            !canRead && guestInstanceId
                ? await readUnless(hasOthers, CoreCourses.getCourseGuestEnrolmentInfo(guestInstanceId), undefined)
                : undefined;
        // A password that the app has no means to check rules guest access out, as the user could
        // never get past it.
        const useGuestAccess =
            !!guest?.status && (!guest.passwordrequired || CoreCourses.isValidateGuestAccessPasswordAvailable());
        // The handlers are asked about a course record. Without one, or if they fail, the menu is
        // empty, and the ways into the course are shown all the same.
        const courseMenuHandlers = this.course
            ? await ignoreErrors(
                  CoreCourseOptionsDelegate.getMenuHandlersToDisplay(this.course, false, useGuestAccess),
                  [],
              )
            : [];

        return () => {
            this.isEnrolled = isEnrolled;
            this.canAccessCourse = canRead || useGuestAccess;
            this.useGuestAccess = useGuestAccess;
            this.guestInstanceId = guestInstanceId;
            this.guestAccessPasswordRequired = !!guest?.passwordrequired;
            this.selfEnrolInstances = active.filter(({ type }) => type === 'self');
            // True for active ways that are neither self enrolment nor guest access. The list in
            // the course record also counts, but only when the user is surely not a member, so
            // that nobody is sent to the browser because of a failed request.
            this.otherEnrolments =
                active.some(({ type }) => type !== 'self' && type !== 'guest') ||
                (!isEnrolled && !isUnknown && !!this.course?.enrollmentmethods?.some(isInBrowser));
            this.courseMenuHandlers = courseMenuHandlers;
        };
    }

    /** Their names stand in dialogs, which show no markup. */
    private async readMethods(): Promise<EnrolmentMethodRecord[]> {
        const methods = await CoreCourses.getCourseEnrolmentMethods(this.courseId);

        // Each method is copied with its plain name, so the records that `CoreCourses` gave stay
        // unchanged.
        return Promise.all(methods.map(async method => ({ ...method, name: await getPlainName(method.name) })));
    }

    private logView(): void {
        if (!this.isModal) {
            void CoreAnalytics.logEvent({
                type: CoreAnalyticsEventType.VIEW_ITEM,
                ws: 'core_course_get_courses',
                name: this.course?.fullname ?? '',
                data: { id: this.courseId, category: 'course' },
                url: `/enrol/index.php?id=${this.courseId}`,
            });
        }
    }

    private async selfEnrolConfirm(instance: EnrolmentMethodRecord): Promise<void> {
        // Declining rejects the promise, which `promiseWorks` turns into false: then nothing
        // happens.
        const confirmation = CoreDomUtils.showConfirm(
            Translate.instant('core.courses.confirmselfenrol'),
            instance.name,
        );
        if (await promiseWorks(confirmation)) {
            // The site may have let the user in although its answer got lost.
            await this.selfEnrol(instance.id).catch(() => this.checkEnrolment());
        }
    }

    /** Asks for the course's key only when it has one. */
    private async selfEnrol(instanceId: number): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading('core.loading', true);
        // The first try goes without a key and so finds out whether one is needed. The loading
        // dialog is closed also when the try fails, before any question for the key opens.
        let result = await this.trySelfEnrol('', instanceId).finally(() => modal.dismiss());

        if (!result.validated) {
            // Begins as the failed first try. If the user closes the question without entering a
            // key, the result is still not validated and `enrolled` isn't called.
            let lastTry = Promise.resolve(result);

            try {
                result = await CoreDomUtils.promptPassword({
                    title: 'core.courses.selfenrolment',
                    placeholder: 'core.courses.password',
                    submit: 'core.courses.enrolme',
                    // Remembers the try before it is answered, so that the catch below can wait
                    // for it. If it rejects there, `selfEnrolConfirm` checks whether the user got
                    // in after all.
                    validator: password => (lastTry = this.trySelfEnrol(password, instanceId)),
                });
            } catch {
                // The site may take a key although the user has closed the question meanwhile.
                result = await lastTry;
            }
        }
        if (result.validated) {
            await this.enrolled();
        }
    }

    /** Rejects when the key isn't what is wrong, after telling the user. */
    private async trySelfEnrol(password: string, instanceId: number): Promise<PasswordPromptResult> {
        try {
            return { password, validated: await CoreCourses.selfEnrol(this.courseId, password, instanceId) };
        } catch (error) {
            const { errorcode, message } = error as { errorcode?: string; message?: string };
            // A wrong key is a result and not an error: the message goes back with it, and the
            // user can try again.
            if (errorcode === CoreCoursesProvider.ENROL_INVALID_KEY) {
                return { password, validated: false, error: message };
            }

            void CoreDomUtils.showErrorModalDefault(error, 'core.courses.errorselfenrol', true);
            // Thrown on although the user has been told, because `selfEnrolConfirm` then checks
            // the enrolment.
            throw error;
        }
    }

    private async enrolled(): Promise<void> {
        // Taken before the long wait, since the user may have changed to another site when it
        // ends. The lists and the event belong to this one.
        const siteId = CoreSites.getCurrentSiteId();
        this.isEnrolled = true;
        this.loader.isWaiting = true;

        await this.waitForEnrolled();

        // The user may be somewhere else by now: then the course only appears in his lists.
        const isRefreshed = !this.isDestroyed && (await this.refresh());
        // True if the page was closed or the refresh failed.
        if (!isRefreshed) {
            // The last answer may be from before the site listed the course.
            await ignoreErrors(CoreCourses.invalidateUserCourses(siteId));
        }
        // Comes before the course opens, and happens also when the user has left, so that other
        // pages learn of the new course.
        await this.announceEnrolment(siteId);

        // Asked again, since the steps above have taken time. The summary is replaced, so the way
        // back from the course doesn't lead to it.
        if (isRefreshed && !this.isDestroyed && this.isInSight) {
            await this.openCourse(true);
        }
    }

    private async refresh(): Promise<boolean> {
        const isRead = await this.loader.refresh();
        // `checkEnrolment` looks at `isEnrolled` right after this, so the ways in have to be read
        // by then. The result itself speaks of the course alone.
        await this.access.begin();

        return isRead;
    }

    private async announceEnrolment(siteId: string): Promise<void> {
        // Guests may have read them, without what only members get.
        await ignoreErrors(CoreCourse.invalidateSections(this.courseId, siteId));

        const data: MyCoursesUpdatedData = {
            courseId: this.courseId,
            course: this.course,
            action: CoreCoursesProvider.ACTION_ENROL,
        };
        // Must follow the invalidation: the contents page reads its sections again on this event
        // and doesn't invalidate them itself.
        CoreEvents.trigger(CoreCoursesProvider.EVENT_MY_COURSES_UPDATED, data, siteId);
    }

    /** Finds out whether the user has got into the course. */
    private async checkEnrolment(): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();
        // Kept for comparison, as the refresh overwrites the field. Only a change from outside to
        // inside is announced; somebody who was a member before causes no event.
        const wasEnrolled = this.isEnrolled;
        await this.refresh();

        if (this.isEnrolled && !wasEnrolled) {
            await this.announceEnrolment(siteId);
        }
    }

    /**
     * Ends when the course is listed, when the time is up or when the page is closed, and doesn't
     * tell which. `enrolled` goes on in each case. Leaving for another tab doesn't end it.
     */
    private async waitForEnrolled(): Promise<void> {
        const start = Date.now();

        while (!this.isDestroyed) {
            // Without this, each round could get the stored list from before the enrolment.
            await ignoreErrors(CoreCourses.invalidateUserCourses());
            if (await promiseWorks(CoreCourses.getUserCourse(this.courseId))) {
                return;
            }
            if (Date.now() - start > ENROL_MAX_WAIT) {
                return;
            }

            await CoreUtils.wait(ENROL_CHECK_DELAY);
        }
    }

    private async browserEnrol(): Promise<void> {
        const confirmation = CoreDomUtils.showConfirm(
            Translate.instant('core.courses.browserenrolinstructions'),
            Translate.instant('core.courses.completeenrolmentbrowser'),
            Translate.instant('core.openinbrowser'),
        );
        if (!(await promiseWorks(confirmation))) {
            return;
        }

        // Set before the browser opens, so that the return to the app finds it. Declining above
        // leaves it unset.
        this.waitingForBrowserEnrol = true;
        await CoreSites.getRequiredCurrentSite().openInBrowserWithAutoLogin(this.enrolUrl, undefined, {
            showBrowserWarning: false,
        });
    }

    /** Asks for the password unless the site has taken it already. */
    private async checkGuestPassword(guestInstanceId: number): Promise<boolean> {
        if (await CoreCourseHelper.userHasAccessToCourse(this.courseId)) {
            return true;
        }

        // Closing the question counts as no password: the result is undefined, and the answer
        // false.
        const result = await ignoreErrors(
            CoreDomUtils.promptPassword({
                title: 'core.course.guestaccess',
                validator: password => this.tryGuestPassword(guestInstanceId, password),
            }),
        );

        return !!result?.validated;
    }

    private async tryGuestPassword(guestInstanceId: number, password: string): Promise<PasswordPromptResult> {
        try {
            const { validated, hint } = await CoreCourses.validateGuestAccessPassword(guestInstanceId, password);

            // An empty hint is replaced by the general text, too. With a valid password there is
            // no error.
            return {
                password,
                validated,
                error: validated ? undefined : hint || 'core.course.guestaccess_passwordinvalid',
            };
        } catch {
            // The check itself failed, which says nothing about the password. The page is read
            // again in the background, and the result has no `validated`, so the course isn't
            // opened.
            void this.loader.refresh();

            return { password, cancel: true };
        }
    }
}

/**
 * Stands below the class that uses it, which works because `readAccess` runs only after the whole
 * module has been evaluated.
 */
const isInBrowser = (method: string): boolean => ENROL_BROWSER_METHODS.includes(method);

/** What can be done without stands for an answer that fails. */
const readUnless = <T>(isDispensable: boolean, answer: Promise<T>, without: T): Promise<T> =>
    isDispensable ? ignoreErrors(answer, without) : answer;
