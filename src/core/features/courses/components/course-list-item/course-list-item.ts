import { booleanAttribute, Component, Input } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { untilCalm } from '@core/utils/calm';
import { waitBriefly } from '@core/utils/wait-briefly';
import { CoreCoursesHelper } from '../../services/courses-helper';
import type { ListedCourseRecord } from '../../services/types';
import { CoreCoursesCourseCardBase, COURSE_CARD_IMPORTS, type EnrolmentIcon } from '../course-card';

/** By the names of the site's ways into courses. */
const ENROLMENT_ICONS: Record<string, EnrolmentIcon> = {
    self: { label: 'core.courses.selfenrolment', icon: 'fas-key' },
    guest: { label: 'core.courses.allowguests', icon: 'fas-unlock' },
    paypal: { label: 'core.courses.otherenrolments', icon: 'fas-up-right-from-square' },
    fee: { label: 'core.courses.otherenrolments', icon: 'fas-up-right-from-square' },
};

/** A course in a list, as a row or as a card. */
@Component({
    selector: 'core-courses-course-list-item',
    imports: COURSE_CARD_IMPORTS,
    templateUrl: '../course-card.html',
    styleUrl: '../course-card.scss',
    host: { '[class.core-course-as-card]': "layout === 'card' || layout === 'summarycard'" },
})
export class CoreCoursesCourseListItemComponent extends CoreCoursesCourseCardBase {
    /** Whether there may be a download button. */
    @Input({ transform: booleanAttribute }) showDownload = false;

    /** "listwithenrol" for courses that the user may not be in; else "list", "card" or "summarycard". */
    @Input() layout = 'listwithenrol';

    isEnrolled = false;

    /** Finds out whether the user is in the course. */
    private enrolment?: Promise<void>;
    private shownCourse?: ListedCourseRecord;

    protected get canDownload(): boolean {
        return this.isEnrolled && this.showDownload && !this.courseOptionMenuEnabled;
    }

    protected get isStarred(): boolean {
        return this.isEnrolled && !!this.course.isfavourite;
    }

    override ngOnChanges(): void {
        super.ngOnChanges();
        if (this.course === this.shownCourse) {
            void this.initPrefetchCourse();
        } else {
            // A list that was read again gives a new record. The user may have got into the course since.
            this.shownCourse = this.course;
            void this.showCourse(this.course);
        }
    }

    async openCourse(): Promise<void> {
        // A quick tap comes before it is known where the course opens.
        await (this.enrolment && waitBriefly(this.enrolment, CoreSites.getCurrentSite()));

        if (this.isEnrolled) {
            void CoreCourseHelper.openCourse(this.course, { params: { isGuest: false } });
        } else {
            void CoreNavigator.navigateToSitePath(`/course/${this.course.id}/summary`, {
                params: { course: this.course },
            });
        }
    }

    override showCourseOptionsMenu(event: Event): Promise<void> {
        void this.initPrefetchCourse(true);

        return super.showCourseOptionsMenu(event);
    }

    /** @param forceInit Whether somebody waits for it. */
    protected async initPrefetchCourse(forceInit = false): Promise<void> {
        if (!this.isEnrolled || !this.showDownload) {
            return;
        }
        // Until the menu opens, it is only for a mark.
        if (this.courseOptionMenuEnabled && !forceInit) {
            await untilCalm();
        }
        if (!this.isDestroyed) {
            await this.followCourseStatus();
        }
    }

    protected updateCourseFields(): void {
        this.completionUserTracked = this.course.completionusertracked ?? false;
    }

    protected override updateCourseStatus(status: string): void {
        super.updateCourseStatus(status);
        this.prefetchCourseData.downloadSucceeded = status === CoreConstants.DOWNLOADED;
    }

    private async showCourse(course: ListedCourseRecord): Promise<void> {
        let isEnrolled = course.isEnrolled ?? (this.layout !== 'listwithenrol' || typeof course.progress === 'number');
        if (!isEnrolled && course.isEnrolled === undefined) {
            await (this.enrolment = CoreCoursesHelper.loadEnrolments([course]));
            if (course !== this.course) {
                return;
            }

            this.updateCourseFields();
            isEnrolled = !!course.isEnrolled;
        }

        this.isEnrolled = isEnrolled;
        // Whoever is in the course isn't told that they can't get in, only since the site didn't give their courses.
        this.enrolmentIcons = course.isEnrolled === false ? getEnrolmentIcons(course) : [];
        this.courseOptionMenuEnabled =
            isEnrolled &&
            this.layout !== 'listwithenrol' &&
            this.layout !== 'summarycard' &&
            course.isfavourite !== undefined;
        await this.initPrefetchCourse();
    }
}

function getEnrolmentIcons({ enrollmentmethods }: ListedCourseRecord): EnrolmentIcon[] {
    const icons = enrollmentmethods?.flatMap(name => ENROLMENT_ICONS[name] ?? []);

    return icons?.length === 0 ? [{ label: 'core.courses.notenrollable', icon: 'fas-lock' }] : (icons ?? []);
}
