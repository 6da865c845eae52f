import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { CoreCourses, CoreCoursesProvider } from '../courses';

/** The switch that adds download buttons to lists of courses. All lists of the app share its state. */
export class CourseDownloadSwitch {
    enabled = false;

    private readonly listeners = [
        CoreEvents.on(
            CoreEvents.SITE_UPDATED,
            () => (this.enabled = this.enabled && this.isAvailable),
            CoreSites.getCurrentSiteId(),
        ),
        CoreEvents.on(
            CoreCoursesProvider.EVENT_DASHBOARD_DOWNLOAD_ENABLED_CHANGED,
            ({ enabled }) => (this.enabled = enabled && this.isAvailable),
        ),
    ];

    constructor() {
        this.enabled = this.isAvailable && CoreCourses.getCourseDownloadOptionsEnabled();
    }

    /** Whether the site lets people download courses. */
    get isAvailable(): boolean {
        return !CoreCourses.isDownloadCourseDisabledInSite() || !CoreCourses.isDownloadCoursesDisabledInSite();
    }

    /** Whether each course has a button. */
    get isForEach(): boolean {
        return this.enabled && !CoreCourses.isDownloadCourseDisabledInSite();
    }

    /** Whether there is a button for all courses of a list. */
    get isForAll(): boolean {
        return this.enabled && !CoreCourses.isDownloadCoursesDisabledInSite();
    }

    /** Tells the other lists. */
    toggled(): void {
        CoreCourses.setCourseDownloadOptionsEnabled(this.enabled);
    }

    destroy(): void {
        this.listeners.forEach(listener => listener.off());
    }
}
