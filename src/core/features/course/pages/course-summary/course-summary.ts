import { DecimalPipe } from '@angular/common';
import { Component, Input, type OnDestroy, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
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
import { CoreUtils } from '@core/services/utils/utils';
import { CoreEvents } from '@core/singletons/events';
import { ActionSheetController, ModalController } from '@core/singletons/ionic';
import { CorePath } from '@core/singletons/path';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ENROL_BROWSER_METHODS } from '@core/site-protocol/enrolment';
import { CorePromisedValue } from '@core/utils/promised-value';
import { allPromises, ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';
import { CoreCourseCoverComponent } from '../../components/course-cover/course-cover';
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
const ENROL_MAX_WAIT = 60_000;

type SummaryCourse = CourseAnyRecord & Partial<Pick<CourseDetailsRecord, 'contacts' | 'customfields' | 'categoryname'>>;

/** Presents a course, and lets the user into it. Opened from the course itself it is a panel at its side. */
@Component({
    selector: 'core-course-summary-page',
    imports: [
        CoreCourseCoverComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadingComponent,
        CoreRemindersDateComponent,
        CoreUserAvatarComponent,
        DecimalPipe,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './course-summary.html',
    styleUrl: './course-summary.scss',
})
export class CoreCourseSummaryPage implements OnInit, OnDestroy {
    /** Given to the panel only; the page has it in its address. */
    @Input() courseId = 0;
    @Input() course?: SummaryCourse;

    isEnrolled = false;
    canAccessCourse = true;
    /** Where "Back" leads, if not into the course, from a page that was opened by its address. */
    backPath?: string;
    useGuestAccess = false;
    selfEnrolInstances: EnrolmentMethodRecord[] = [];

    /** Whether there are ways into the course that only the site offers. */
    otherEnrolments = false;
    courseMenuHandlers: CourseTabDisplayEntry<CourseMenuDisplayData>[] = [];
    progress?: number;

    /** Seconds. */
    dates: { type: string; time: number; label: string }[] = [];
    dataLoaded = false;

    /** Then nobody can tell whether there is a way into the course. */
    loadFailed = false;
    isModal = false;
    contactsExpanded = false;
    courseUrl = '';

    protected enrolUrl = '';
    protected guestAccessPasswordRequired = false;
    protected waitingForBrowserEnrol = false;
    private isDestroyed = false;

    /** Not so while the user is in another tab of the app, or on a page that came after this one. */
    private isInSight = true;
    private actionSheet?: HTMLIonActionSheetElement;

    /** Id of the way in for guests; nothing when there is none. */
    private guestInstanceId = new CorePromisedValue<number | undefined>();

    private readonly resumeSubscription = CorePlatform.resume.subscribe(() => {
        if (this.waitingForBrowserEnrol && this.dataLoaded) {
            this.waitingForBrowserEnrol = false;
            this.dataLoaded = false;
            void this.returnedFromBrowser();
        }
    });

    private readonly logView = CoreTime.once((course: SummaryCourse) =>
        CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_course_get_courses',
            name: course.fullname ?? '',
            data: { id: course.id, category: 'course' },
            url: `/enrol/index.php?id=${course.id}`,
        }),
    );

    async ngOnInit(): Promise<void> {
        this.isModal = !!this.courseId;

        if (!this.isModal) {
            try {
                this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            } catch (error) {
                void CoreDomUtils.showErrorModal(error);
                void CoreNavigator.back();

                return;
            }
            this.course = CoreNavigator.getRouteParam<SummaryCourse>('course');
        }

        const siteUrl = CoreSites.getRequiredCurrentSite().getURL();
        this.enrolUrl = CorePath.concatenatePaths(siteUrl, `enrol/index.php?id=${this.courseId}`);
        this.courseUrl = CorePath.concatenatePaths(siteUrl, `course/view.php?id=${this.courseId}`);

        await this.load();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.resumeSubscription.unsubscribe();
        void this.actionSheet?.dismiss();
    }

    ionViewDidEnter(): void {
        this.isInSight = true;
    }

    ionViewDidLeave(): void {
        this.isInSight = false;
    }

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }

    /** Leads the user into the course by the only way there is, or lets him choose. */
    async enrolMe(): Promise<void> {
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
        if (!this.canAccessCourse || !this.course || this.isModal) {
            return;
        }

        const guestInstanceId = await this.guestInstanceId;
        if (this.useGuestAccess && this.guestAccessPasswordRequired && guestInstanceId) {
            if (!(await this.checkGuestPassword(guestInstanceId))) {
                return;
            }
        }

        await CoreCourseHelper.openCourse(this.course, {
            params: { isGuest: this.useGuestAccess },
            replace: replaceCurrentPage,
        });
    }

    async openMenuItem({ data }: CourseTabDisplayEntry<CourseMenuDisplayData>): Promise<void> {
        if (this.isModal) {
            await this.closeModal();
        }
        await CoreNavigator.navigateToSitePath(data.page, { params: data.pageParams });
    }

    /** Resolves with whether all was read anew. */
    async refreshData(refresher?: EventTarget | null): Promise<boolean> {
        const guestInstanceId = this.guestInstanceId.value;

        const isInvalidated = await promiseWorks(
            Promise.all([
                CoreCourses.invalidateUserCourses(),
                CoreCourses.invalidateCourse(this.courseId),
                CoreCourses.invalidateCourseEnrolmentMethods(this.courseId),
                CoreCourseOptionsDelegate.clearAndInvalidateCoursesOptions(this.courseId),
                CoreCourses.invalidateCoursesByField('id', this.courseId),
                guestInstanceId ? CoreCourses.invalidateCourseGuestEnrolmentInfo(guestInstanceId) : undefined,
            ]),
        );

        await this.loadData();
        void (refresher as HTMLIonRefresherElement | null | undefined)?.complete();

        return isInvalidated;
    }

    async load(): Promise<void> {
        this.dataLoaded = false;
        await this.loadData();
    }

    private async loadData(): Promise<void> {
        this.otherEnrolments = false;

        // Each step waits for what it needs of the others.
        const courseRead = new CorePromisedValue<SummaryCourse | undefined>();

        try {
            await allPromises([
                this.loadEnrolmentMethods(),
                this.loadCourse().finally(() => courseRead.resolve(this.course)),
                ignoreErrors(this.loadExtraData(courseRead)),
            ]);

            this.loadFailed = false;
            if (this.course && !this.isModal) {
                this.logView(this.course);
            }
        } catch (error) {
            this.loadFailed = true;
            if (!this.isDestroyed) {
                void CoreDomUtils.showErrorModalDefault(error, 'Error getting enrolment data');
            }
        }

        this.progress = getCourseProgress(this.course);
        this.dates = [
            { type: 'startdate', time: Number(this.course?.['startdate']), label: 'core.course.starts' },
            { type: 'enddate', time: Number(this.course?.['enddate']), label: 'core.course.ends' },
        ].filter(({ time }) => time > 0);
        if (this.course) {
            this.courseMenuHandlers = await ignoreErrors(
                CoreCourseOptionsDelegate.getMenuHandlersToDisplay(this.course, false, this.useGuestAccess),
                [],
            );
        }

        this.dataLoaded = true;
    }

    private async loadEnrolmentMethods(): Promise<void> {
        const guestInstanceId = new CorePromisedValue<number | undefined>();
        this.guestInstanceId = guestInstanceId;
        this.selfEnrolInstances = [];

        try {
            const methods = await CoreCourses.getCourseEnrolmentMethods(this.courseId);
            const active = methods.filter(({ status }) => isTrueOrOne(status));

            this.selfEnrolInstances = active.filter(({ type }) => type === 'self');
            this.otherEnrolments ||= active.some(({ type }) => type !== 'self' && type !== 'guest');
            guestInstanceId.resolve(active.find(({ type }) => type === 'guest')?.id);
        } finally {
            // Nobody waits for a way in that the site didn't tell of.
            guestInstanceId.resolve(undefined);
        }
    }

    private async loadCourse(): Promise<void> {
        const enrolled = await ignoreErrors(CoreCourses.getUserCourse(this.courseId));
        this.isEnrolled = !!enrolled;

        const course = enrolled ?? (await ignoreErrors(CoreCourses.getCourse(this.courseId)));
        if (course) {
            // The category is on the screen already, and only the look-up tells it.
            this.course = { categoryname: this.course?.categoryname, ...(course as unknown as SummaryCourse) };
            this.canAccessCourse = true;
            this.useGuestAccess = false;

            return;
        }

        this.backPath = `/main/${CoreNavigator.getCurrentMainMenuTab()}`;
        this.canAccessCourse = this.useGuestAccess = false;
        this.canAccessCourse = this.useGuestAccess = await this.canBeGuest();
    }

    private async canBeGuest(): Promise<boolean> {
        const guestInstanceId = await this.guestInstanceId;
        if (!guestInstanceId) {
            return false;
        }

        const { status, passwordrequired } = await CoreCourses.getCourseGuestEnrolmentInfo(guestInstanceId);
        this.guestAccessPasswordRequired = passwordrequired;

        return status && (!passwordrequired || CoreCourses.isValidateGuestAccessPasswordAvailable());
    }

    /** What only a look-up tells. */
    private async loadExtraData(courseRead: Promise<SummaryCourse | undefined>): Promise<void> {
        const details = await CoreCourses.getCourseByField('id', this.courseId);
        const { contacts, customfields, displayname, categoryname, overviewfiles } = details;

        const course = await courseRead;
        if (course) {
            Object.assign(course, { contacts, customfields, displayname, categoryname, overviewfiles });
        } else {
            this.course = details as unknown as SummaryCourse;
        }

        if (!this.isEnrolled && details.enrollmentmethods?.some(method => ENROL_BROWSER_METHODS.includes(method))) {
            this.otherEnrolments = true;
        }
    }

    private async selfEnrolConfirm(instance: EnrolmentMethodRecord): Promise<void> {
        const confirmation = CoreDomUtils.showConfirm(
            Translate.instant('core.courses.confirmselfenrol'),
            instance.name,
        );
        if (await promiseWorks(confirmation)) {
            await ignoreErrors(this.selfEnrol(instance.id));
        }
    }

    /** Asks for the course's key only when it has one. */
    private async selfEnrol(instanceId: number): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading('core.loading', true);
        let result = await this.trySelfEnrol('', instanceId).finally(() => modal.dismiss());

        if (!result.validated) {
            let lastTry = Promise.resolve(result);

            try {
                result = await CoreDomUtils.promptPassword({
                    title: 'core.courses.selfenrolment',
                    placeholder: 'core.courses.password',
                    submit: 'core.courses.enrolme',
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
            if (errorcode === CoreCoursesProvider.ENROL_INVALID_KEY) {
                return { password, validated: false, error: message };
            }

            void CoreDomUtils.showErrorModalDefault(error, 'core.courses.errorselfenrol', true);
            throw error;
        }
    }

    private async enrolled(): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();
        this.isEnrolled = true;
        this.dataLoaded = false;

        await this.waitForEnrolled();

        // The user may be somewhere else by now: then the course only appears in his lists.
        const isRefreshed = !this.isDestroyed && (await this.refreshData());
        if (!isRefreshed) {
            // The last answer may be from before the site listed the course.
            await ignoreErrors(CoreCourses.invalidateUserCourses(siteId));
        }
        await this.announceEnrolment(siteId);

        if (isRefreshed && !this.isDestroyed && this.isInSight) {
            await this.openCourse(true);
        }
    }

    private async announceEnrolment(siteId: string): Promise<void> {
        // Guests may have read them, without what only members get.
        await ignoreErrors(CoreCourse.invalidateSections(this.courseId, siteId));

        const data: MyCoursesUpdatedData = {
            courseId: this.courseId,
            course: this.course,
            action: CoreCoursesProvider.ACTION_ENROL,
        };
        CoreEvents.trigger(CoreCoursesProvider.EVENT_MY_COURSES_UPDATED, data, siteId);
    }

    private async returnedFromBrowser(): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();
        const wasEnrolled = this.isEnrolled;
        await this.refreshData();

        if (this.isEnrolled && !wasEnrolled) {
            await this.announceEnrolment(siteId);
        }
    }

    private async waitForEnrolled(): Promise<void> {
        const start = Date.now();

        while (!this.isDestroyed) {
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

            return {
                password,
                validated,
                error: validated ? undefined : hint || 'core.course.guestaccess_passwordinvalid',
            };
        } catch {
            void this.refreshData();

            return { password, cancel: true };
        }
    }
}
