/*
 * Base for calendar pages, which supply the reading, filtering and handling of parameters while
 * this class decides when these happen. Events from the rest of the app lead to refreshData or
 * filterChanged, and route parameters lead to readParams once a subclass calls followParams. One
 * filter object is shared by the page, the filter modal and whatever the page hands it to.
 * Subclasses have to call stopListening when they go.
 */
import { inject } from '@angular/core';
import { ActivatedRoute, type Params } from '@angular/router';
import type { Subscription } from 'rxjs';
import type { LoadOptions } from '@core/classes/loader/loader';
import { syncFirst } from '@core/classes/loader/sync-first';
import { CoreCoursesHelper } from '@core/features/courses/services/courses-helper';
import type { EnrolledCourseRecord } from '@core/features/courses/services/types';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { compareNames, getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { followParams } from '@core/utils/routes';
import { AddonCalendarFilterComponent } from '../components/filter/filter';
import { AddonCalendar } from '../services/calendar';
import { AddonCalendarOffline } from '../services/calendar-offline';
import { AddonCalendarSync, CALENDAR_SYNC_ID } from '../services/calendar-sync';
import { makeFilter } from './filter';

/** What pages with a calendar have in common: the filter, what waits to be sent, and the ways to events. */
export abstract class CalendarPage {
    /**
     * Change this object in place and don't replace it: others hold the same reference, and the
     * listener in the constructor recognizes it by identity.
     */
    filter = makeFilter();
    canCreate = false;

    /** Something waits to be sent. */
    hasOffline = false;

    private readonly listeners: ListenerHandle[];
    /**
     * A field initializer still runs in the injection context; a method called later would not.
     */
    private readonly route = inject(ActivatedRoute);
    private subscription?: Subscription;

    /**
     * Listening begins with construction, before any parameters are read. The two refresh
     * listeners are bound to the site that is current at this moment.
     */
    constructor() {
        const siteId = CoreSites.getCurrentSiteId();

        this.listeners = [
            CoreEvents.on('addon_calendar_changed', () => this.refreshData(), siteId),
            CoreEvents.on('addon_calendar_autom_synced', () => this.refreshData(), siteId),
            CoreEvents.on('addon_calendar_filter_changed', filter => {
                // Several pages can be alive at once, each with its own filter. Equal contents
                // don't count, only the very object that was changed.
                if (filter === this.filter) {
                    this.filterChanged();
                    // The right to create events depends on the course, which may be what changed.
                    void this.loadRights();
                }
            }),
        ];
    }

    /** Reads everything anew. */
    abstract refreshData(): Promise<void>;
    protected abstract filterChanged(): void;

    /** Shows what the address asks for. */
    protected abstract readParams(params: Params): void;

    async openFilter(): Promise<void> {
        const { courses } = await CoreCoursesHelper.getCoursesForPopover(this.filter.courseId);
        // The first entry is taken out so that sorting can't move it from the top. Courses are
        // copied before their names are made plain, which leaves the helper's own objects as they
        // were.
        const [all, ...named]: EnrolledCourseRecord[] = await Promise.all(
            courses.map(async course => ({ ...course, fullname: await getPlainName(course.fullname) })),
        );
        named.sort((a, b) => compareNames(a.shortname, b.shortname));

        await CoreDomUtils.openSideModal({
            component: AddonCalendarFilterComponent,
            componentProps: { courses: [all, ...named], filter: this.filter },
        });
    }

    /** @param timestamp Where a new event begins, in milliseconds. */
    async openEdit(timestamp?: number): Promise<void> {
        // The 0 takes the place of an event id, as there is no event yet.
        await CoreNavigator.navigateToSitePath('calendar/edit/0', {
            params: { timestamp, courseId: this.filter.courseId },
        });
    }

    /**
     * Call it once per page: a second call would overwrite the subscription, and stopListening
     * could no longer end the first.
     */
    protected followParams(): void {
        this.subscription = followParams(this.route).subscribe(params => this.readParams(params));
    }

    /** Links of the site name its own course when they mean all. */
    protected readCourse(params: Params): number | undefined {
        // If the site home has id 1, courseId=1 gives undefined and courseId=5 gives 5. A missing
        // id or 0 gives undefined too.
        const id = CoreNavigator.getRouteNumberParam('courseId', { params });

        return id && id !== CoreSites.getCurrentSiteHomeId() ? id : undefined;
    }

    protected async sync(load: LoadOptions): Promise<void> {
        await syncFirst(AddonCalendarSync.syncEvents(), load);
        // Comes after the sync so that its warnings exist, and isn't awaited, so the page doesn't
        // wait for them to be told.
        void ignoreErrors(AddonCalendarSync.tellWarnings(CALENDAR_SYNC_ID));
    }

    protected async loadRights(): Promise<void> {
        // Remembered before the requests, because the filter can change in place while they run.
        const { courseId } = this.filter;
        const [canCreate, hasOffline] = await Promise.all([
            AddonCalendar.canEditEvents(courseId),
            ignoreErrors(AddonCalendarOffline.hasOfflineData(), false),
        ]);

        // Somebody may have chosen another course meanwhile.
        this.canCreate = courseId === this.filter.courseId ? canCreate : this.canCreate;
        // Doesn't depend on the course, so the answer holds whatever is chosen by now. If the
        // device's data can't be read, it counts as none.
        this.hasOffline = hasOffline;
    }

    protected stopListening(): void {
        this.subscription?.unsubscribe();
        this.listeners.forEach(listener => listener.off());
    }
}
