/*
 * Keeps what a list shows of one course in step with the site and the device, leaving the look and
 * the opening of the course to subclasses. The status of the download arrives through
 * followCourseStatus, which a subclass has to call, and lands in one shared record that the button
 * and the menu both read. The menu answers with an action, and showCourseOptionsMenu hands it to
 * the method that carries it out. Hiding and starring go through changeState, which saves first,
 * then changes the course record in place and tells the other lists by an event.
 */
import { Directive, Input, type OnChanges, type OnDestroy } from '@angular/core';
import type { Params } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreConstants } from '@core/constants';
import { CoreActionDirective } from '@core/directives/action';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourseCoverComponent } from '@core/features/course/components/course-cover/course-cover';
import { CoreCourseProgressComponent } from '@core/features/course/components/course-progress/course-progress';
import { CoreCourse, CoreCourseProvider } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { confirmDeletion } from '@core/features/course/services/course-helper/confirm-deletion';
import type { CoursePrefetchInfo } from '@core/features/course/services/course-helper/course-downloads';
import { CoreUser } from '@core/features/user/services/user';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourses, CoreCoursesProvider } from '../services/courses';
import type { ListedCourseRecord } from '../services/types';

/** What `course-card.html` shows the course with. */
export const COURSE_CARD_IMPORTS = [
    CoreActionDirective,
    CoreCourseCoverComponent,
    CoreCourseProgressComponent,
    CoreFaIconDirective,
    CoreFormatTextDirective,
    IonButton,
    IonIcon,
    IonSpinner,
    TranslatePipe,
];

/** A way into the course. */
export interface EnrolmentIcon {
    /** Language key. */
    label: string;
    icon: string;
}

/** What the user can pick in a course's menu. */
export type CourseMenuAction = 'download' | 'delete' | 'manage' | 'hide' | 'show' | 'favourite' | 'unfavourite';

/** Base of what shows one course in a list: its download, its menu, its star, and whether it is hidden. */
@Directive()
export abstract class CoreCoursesCourseCardBase implements OnChanges, OnDestroy {
    /** Changed in place, also by what the user does with it. */
    @Input({ required: true }) course!: ListedCourseRecord;

    /** One record for the button, the open menu and the download, so that all show the same. */
    prefetchCourseData: CoursePrefetchInfo = {
        icon: '',
        status: '',
        statusTranslatable: 'core.loading',
        loading: true,
    };
    /**
     * The status as it was last read or announced. It starts as not downloaded, so isDownloaded is
     * false until updateCourseStatus has run.
     */
    courseStatus: string = CoreConstants.NOT_DOWNLOADED;
    courseOptionMenuEnabled = false;
    showSpinner = false;

    /** Leaves the star and the hiding out of the menu. */
    protected readonly hasDownloadsOnly: boolean = false;

    /** For courses that the user is not in. */
    enrolmentIcons: EnrolmentIcon[] = [];

    completionUserTracked = false;

    /** What screen readers say with the name of a button. */
    protected plainName = '';

    /**
     * Read by showError, because downloads and saves can end after the component is gone.
     */
    protected isDestroyed = false;
    protected courseStatusObserver?: ListenerHandle;

    /** Per cent; -1 when there is none to show. Read each time: the open course changes it in the same record. */
    get progress(): number {
        // Null and undefined both become -1, while a real 0 stays 0 and is still shown as
        // progress.
        return this.course.progress ?? -1;
    }

    /**
     * Has to run again when the record is replaced, since the derived fields and the plain name
     * come from it. The name arrives later, so plainName stays as it was until the promise
     * settles.
     */
    ngOnChanges(): void {
        this.updateCourseFields();
        void getPlainName(this.course.displayname || this.course.fullname).then(name => (this.plainName = name));
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        // There is no listener if followCourseStatus was never called, for example where downloads
        // are off.
        this.courseStatusObserver?.off();
    }

    abstract openCourse(): void;

    /** Whether there is a download button. */
    protected abstract get canDownload(): boolean;
    protected abstract get isStarred(): boolean;

    /** The menu has the download, but closes when it starts. */
    protected get isDownloading(): boolean {
        // Looks at the shared record and not at courseStatus, so it follows the status that the
        // prefetch helper derived.
        return this.prefetchCourseData.status === CoreConstants.DOWNLOADING;
    }

    protected get isDownloaded(): boolean {
        return this.courseStatus === CoreConstants.DOWNLOADED;
    }

    /** Sites also give the progress of people whose progress they don't follow. */
    protected get showProgress(): boolean {
        // Only an explicit false hides the progress; a site that leaves the field out still gets
        // it shown. With progress 40 and completionusertracked false the result is false, with 40
        // and undefined it is true.
        return this.progress >= 0 && this.course.completionusertracked !== false;
    }

    /**
     * Stops the click first, so that it doesn't also act on what surrounds the button. Failures
     * end in showError here, which is why callers can start it without awaiting it.
     */
    async prefetchCourse(event?: Event): Promise<void> {
        event?.preventDefault();
        event?.stopPropagation();

        try {
            await CoreCourseHelper.confirmAndPrefetchCourse(this.prefetchCourseData, this.course);
        } catch (error) {
            this.showError(error, 'core.course.errordownloadingcourse', true);
        }
    }

    async showCourseOptionsMenu(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();

        const { CoreCoursesCourseOptionsMenuComponent } = await import('./course-options-menu/course-options-menu');
        // The question whether the course has files is answered before the popover opens. The menu
        // gets the shared prefetch record itself, not a copy, so a status that changes while the
        // menu is open shows there too.
        const action = await CoreDomUtils.openPopover<CourseMenuAction>({
            component: CoreCoursesCourseOptionsMenuComponent,
            componentProps: {
                course: this.course,
                prefetch: this.prefetchCourseData,
                hasDownloadsOnly: this.hasDownloadsOnly,
                hasFiles: await CoreCourseHelper.hasCourseFiles(this.course.id),
            },
            event,
            htmlAttributes: { role: 'dialog', 'aria-label': this.plainName },
        });

        // A menu closed without a choice gives a value that matches no case, and nothing happens.
        switch (action) {
            case 'download':
                // Checked after the menu has closed, against the current state: a download that
                // began meanwhile isn't started twice. The record also starts out as loading, so
                // nothing is downloaded before the status is known.
                if (!this.prefetchCourseData.loading) {
                    void this.prefetchCourse(event);
                }
                break;
            case 'delete':
                void this.deleteCourseStoredData();
                break;
            case 'manage':
                await CoreNavigator.navigateToSitePath(`/storage/${this.course.id}`, {
                    params: await this.getDownloadsParams(),
                });
                break;
            case 'hide':
            case 'show':
                await this.setCourseHidden(action === 'hide');
                break;
            case 'favourite':
            case 'unfavourite':
                await this.setCourseFavourite(action === 'favourite');
                break;
        }
    }

    /**
     * Runs after each change of the inputs and after each saved change of state, so it must derive
     * its fields afresh from the course and bear being repeated.
     */
    protected abstract updateCourseFields(): void;

    /** For the page where single parts of the course are downloaded. */
    protected async getDownloadsParams(): Promise<Params> {
        return { title: this.plainName };
    }

    /** Shows the download's status from now on. Does so once, however often it is called. */
    protected async followCourseStatus(): Promise<void> {
        if (this.courseStatusObserver) {
            return;
        }

        // Listens before the first await. A second call then finds the observer and returns, and a
        // change that happens while the stored status is being read isn't missed.
        this.courseStatusObserver = CoreEvents.on(
            CoreEvents.COURSE_STATUS_CHANGED,
            ({ courseId, status }) => {
                // The status also applies when all courses were cleared at once; that event
                // carries a special id instead of this course's.
                if (courseId === this.course.id || courseId === CoreCourseProvider.ALL_COURSES_CLEARED) {
                    this.updateCourseStatus(status);
                }
            },
            CoreSites.getCurrentSiteId(),
        );

        this.updateCourseStatus(await CoreCourse.getCourseStatus(this.course.id));
        if (!this.isDownloading) {
            return;
        }

        // The stored status outlives the app, but the promise exists only while a download runs.
        // Downloading without a promise therefore means a leftover, and the earlier status is put
        // back. The result isn't used here: the listener above brings the restored status to the
        // card.
        const download = CoreCourseHelper.getCourseDownloadPromise(this.course.id);
        if (!download) {
            // The app was closed while it ran.
            await ignoreErrors(CoreCourse.setCoursePreviousStatus(this.course.id));

            return;
        }

        // Awaited only to report a failure, as the download may have been started elsewhere.
        // Success needs nothing here, because the listener shows the new status.
        try {
            await download;
        } catch (error) {
            this.showError(error, 'core.course.errordownloadingcourse', true);
        }
    }

    protected updateCourseStatus(courseStatus: string): void {
        const { status, icon, statusTranslatable, loading } =
            CoreCourseHelper.getCoursePrefetchStatusInfo(courseStatus);

        this.courseStatus = courseStatus;
        // Copies into the existing object. A new object would leave an open menu and a running
        // download with the old one.
        Object.assign(this.prefetchCourseData, { status, icon, statusTranslatable, loading });
    }

    protected async deleteCourseStoredData(): Promise<void> {
        try {
            // A rejection, such as the user declining, ends the method quietly before anything is
            // deleted.
            await confirmDeletion(this.course.displayname || this.course.fullname);
        } catch {
            return;
        }

        const modal = await CoreDomUtils.showModalLoading();
        try {
            await CoreCourseHelper.deleteCourseFiles(this.course.id);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, Translate.instant('core.errordeletefile'));
        } finally {
            void modal.dismiss();
        }
    }

    protected async setCourseHidden(hide: boolean): Promise<void> {
        const { id } = this.course;

        // Hiding course 2 stores '1' under block_myoverview_hidden_course_2; showing it again
        // passes undefined as the value instead.
        await this.changeState(CoreCoursesProvider.STATE_HIDDEN, hide, 'Error changing course visibility.', () =>
            CoreUser.updateUserPreference(`block_myoverview_hidden_course_${id}`, hide ? '1' : undefined),
        );
    }

    protected async setCourseFavourite(favourite: boolean): Promise<void> {
        await this.changeState(
            CoreCoursesProvider.STATE_FAVOURITE,
            favourite,
            'Error changing course favourite attribute.',
            () => CoreCourses.setFavouriteCourse(this.course.id, favourite),
        );
    }

    /**
     * Stays silent once the component is destroyed. Set needsTranslate when defaultText is a
     * language key; the texts for hiding and starring are plain sentences and leave it false.
     */
    protected showError(error: unknown, defaultText: string, needsTranslate = false): void {
        if (!this.isDestroyed) {
            void CoreDomUtils.showErrorModalDefault(error, defaultText, needsTranslate);
        }
    }

    /**
     * Nothing is changed locally until save has succeeded, so after a failure the record still
     * holds the old value and no event is sent.
     */
    private async changeState(
        state: string,
        value: boolean,
        defaultError: string,
        save: () => Promise<unknown>,
    ): Promise<void> {
        // Taken before the wait, so that the event goes to the site where the change was made even
        // if the user switches sites meanwhile.
        const siteId = CoreSites.getCurrentSiteId();
        this.showSpinner = true;

        try {
            await save();

            // Any state other than hidden is written to isfavourite, so a third state would need
            // its own field here.
            this.course[state === CoreCoursesProvider.STATE_HIDDEN ? 'hidden' : 'isfavourite'] = value;
            this.updateCourseFields();
            // Comes after the record is updated, because listeners receive that same record and
            // should find the new value in it.
            CoreEvents.trigger(
                CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
                {
                    courseId: this.course.id,
                    course: this.course,
                    action: CoreCoursesProvider.ACTION_STATE_CHANGED,
                    state,
                    value,
                },
                siteId,
            );
        } catch (error) {
            this.showError(error, defaultError);
        } finally {
            this.showSpinner = false;
        }
    }
}
