/*
 * Shows what is due in the user's courses, as one section by date or one section for each course.
 * The saved sort and filter, with the search, form the choice that the loader hands to the fetch.
 * The fetch builds new sections aside and returns a function that swaps them in together with the
 * choice they were made for. When the calendar data changes, the same choice is read again and
 * each section is filled as far as it was before. The course list is kept between reads, so that a
 * new filter or search doesn't ask for it again.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import type { ShowContent } from '@core/classes/loader/loader';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreBlockBaseComponent } from '@core/features/block/classes/base-block-component';
import { CoreCourseOptionsDelegate } from '@core/features/course/services/course-options-delegate';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreCoursesHelper } from '@core/features/courses/services/courses-helper';
import type { EnrolledCourseRecord } from '@core/features/courses/services/types';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreSites } from '@core/services/sites';
import { allPromises } from '@core/utils/promises';
import { type AddonBlockTimelineDateRange, AddonBlockTimelineSection } from '../../classes/section';
import { AddonBlockTimeline } from '../../services/timeline';
import { AddonBlockTimelineEventsComponent } from '../events/events';

const SORT_SETTING = 'AddonBlockTimelineSort';
const FILTER_SETTING = 'AddonBlockTimelineFilter';

enum AddonBlockTimelineSort {
    ByDates = 'sortbydates',
    ByCourses = 'sortbycourses',
}

/**
 * The first day counts and the last doesn't. So overdue, which ends at 1, still takes in the whole
 * of today, and next7days covers today and the six days after it. Without an end, all has no
 * limit.
 */
const DATE_RANGES = {
    all: { from: -14 },
    overdue: { from: -14, to: 1 },
    next7days: { from: 0, to: 7 },
    next30days: { from: 0, to: 30 },
    next3months: { from: 0, to: 90 },
    next6months: { from: 0, to: 180 },
} satisfies Record<string, AddonBlockTimelineDateRange>;

type Filter = keyof typeof DATE_RANGES;

interface Choice {
    sort: AddonBlockTimelineSort;
    filter: Filter;

    /** Nothing where the site can't search. */
    search?: string;
}

/** What is due in the user's courses, by date or by course. */
@Component({
    selector: 'addon-block-timeline',
    imports: [
        AddonBlockTimelineEventsComponent,
        BASIC_PARTS,
        CoreComboboxComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreSearchBoxComponent,
        FORM_PARTS,
    ],
    templateUrl: './timeline.html',
    styleUrl: './timeline.scss',
})
export class AddonBlockTimelineComponent extends CoreBlockBaseComponent<Choice> implements OnDestroy, OnInit {
    sections: AddonBlockTimelineSection[] = [];

    protected readonly sorts = Object.values(AddonBlockTimelineSort);
    protected readonly dateFilters: Filter[] = ['next7days', 'next30days', 'next3months', 'next6months'];
    private readonly site = CoreSites.getRequiredCurrentSite();

    /** Those that the sections were made from; nothing until they are needed. */
    private courses?: EnrolledCourseRecord[];
    /**
     * Tells having no course under way from having courses with nothing due.
     */
    private hasCoursesInProgress = false;

    /** What the sections were made for. */
    private shownChoice?: Choice;
    /**
     * Lasts as long as the component: ngOnDestroy has to end it, or a block that is gone would go
     * on reading.
     */
    private readonly changes = AddonBlockTimeline.changes.subscribe(() => void this.readAgain());

    constructor() {
        super('AddonBlockTimelineComponent');
    }

    /** Sorted by course, and none has begun or all have ended. */
    protected get hasNoCourses(): boolean {
        return this.loader.choice.sort === AddonBlockTimelineSort.ByCourses && !this.hasCoursesInProgress;
    }

    override async ngOnInit(): Promise<void> {
        this.loader.followTime();

        const [sort, filter] = await Promise.all([
            this.site.getLocalSiteConfig<string>(SORT_SETTING, ''),
            this.site.getLocalSiteConfig<string>(FILTER_SETTING, ''),
        ]);

        // Saved values are checked, because they may be missing or unknown. With nothing saved the
        // block sorts by date and shows the next 30 days. The search starts empty from version 4.0
        // on and stays undefined on older sites.
        this.loader.choice = {
            sort: this.sorts.find(value => value === sort) ?? AddonBlockTimelineSort.ByDates,
            filter: filter in DATE_RANGES ? (filter as Filter) : 'next30days',
            search: this.site.isVersionGreaterEqualThan('4.0') ? '' : undefined,
        };
        // The base class comes last, because fetching needs the choice that was just set.
        await super.ngOnInit();
    }

    ngOnDestroy(): void {
        this.changes.unsubscribe();
    }

    async sortChanged(sort: AddonBlockTimelineSort): Promise<void> {
        // Makes the next sort by course read the list of courses again. A new filter or search
        // keeps it.
        this.courses = undefined;
        // Saving isn't waited for, so the new order shows without delay.
        void this.site.setLocalSiteConfig(SORT_SETTING, sort);
        await this.loader.choose({ sort });
    }

    async filterChanged(filter: Filter): Promise<void> {
        void this.site.setLocalSiteConfig(FILTER_SETTING, filter);
        await this.loader.choose({ filter });
    }

    async searchChanged(search: string): Promise<void> {
        await this.loader.choose({ search });
    }

    override async invalidateContent(): Promise<void> {
        // The ids have to be taken before the list is cleared. With no list there are no course
        // details to invalidate.
        const courseIds = this.courses?.map(({ id }) => id) ?? [];

        this.courses = undefined;
        await allPromises([
            AddonBlockTimeline.invalidateActionEventsByTimesort(),
            AddonBlockTimeline.invalidateActionEventsByCourses(),
            CoreCourses.invalidateUserCourses(),
            CoreCourseOptionsDelegate.clearAndInvalidateCoursesOptions(),
            ...(courseIds.length ? [CoreCourses.invalidateCoursesByField('ids', courseIds.join(','))] : []),
        ]);
    }

    /**
     * Builds everything aside and leaves the shown sections alone, since the count of their events
     * is needed while the new ones are read.
     */
    protected override async fetchContent(choice: Choice): Promise<ShowContent> {
        const sections = await (choice.sort === AddonBlockTimelineSort.ByCourses
            ? this.getSectionsByCourse(choice)
            : this.getSectionsByDates(choice));

        // Compares the object, not its values: only a repeated read of the same choice gets this
        // far. If 30 events were shown and one is done, the new section reads on to the 29 that
        // are left. Another choice starts from its first events.
        if (choice === this.shownChoice) {
            // Whoever comes back finds the place again.
            await Promise.all(sections.map(section => section.loadUpTo(this.countShown(section.course))));
        }

        // Sections and choice change together, so the next comparison is about what is really on
        // the screen.
        return () => {
            this.sections = sections;
            this.shownChoice = choice;
        };
    }

    private async readAgain(): Promise<void> {
        // Before the first load there is nothing on the screen to renew.
        if (this.loader.isLoaded) {
            await this.loader.load({ isQuiet: true });
        }
    }

    /**
     * Sorted by date, the section has no course and neither has the argument, so the two match as
     * undefined. A course that had no section counts 0, which reads nothing further.
     */
    private countShown(course?: EnrolledCourseRecord): number {
        return this.sections.find(section => section.course?.id === course?.id)?.events.length ?? 0;
    }

    private async getSectionsByDates({ search, filter }: Choice): Promise<AddonBlockTimelineSection[]> {
        const section = new AddonBlockTimelineSection(search, filter === 'overdue', DATE_RANGES[filter]);
        // Goes on over pages without a match, so a section that is still empty has nothing to show
        // at all.
        await section.loadMore();

        return section.events.length ? [section] : [];
    }

    private async getSectionsByCourse({ search, filter }: Choice): Promise<AddonBlockTimelineSection[]> {
        // Read once and kept until the sort changes or the content is invalidated.
        const courses = (this.courses ??= await CoreCoursesHelper.getUserCoursesWithOptions());
        // One request brings the first events of all the courses, and the grace period is read
        // alongside it.
        const [{ before, after }, events] = await Promise.all([
            this.getCoursesGracePeriod(),
            AddonBlockTimeline.getActionEventsByCourses(
                courses.map(({ id }) => id),
                search,
            ),
        ]);
        // Hidden courses are left out, and so are those that ended or begin too far from now,
        // counted with the grace days.
        const inProgress = courses.filter(
            course =>
                !course.hidden &&
                !CoreCoursesHelper.isPastCourse(course, after) &&
                !CoreCoursesHelper.isFutureCourse(course, after, before),
        );
        // Set before courses without events are dropped. Otherwise a quiet week would look like
        // having no courses.
        this.hasCoursesInProgress = inProgress.length > 0;
        const sections = inProgress
            .filter(course => events[course.id]?.events.length)
            .map(
                course =>
                    new AddonBlockTimelineSection(
                        search,
                        filter === 'overdue',
                        DATE_RANGES[filter],
                        course,
                        events[course.id],
                    ),
            );

        // The first page of some ends before the chosen days begin.
        await Promise.all(
            sections
                .filter(section => !section.events.length && section.canLoadMore)
                .map(section => section.loadMore()),
        );

        // Some are still empty after reading on, because nothing of theirs falls within the chosen
        // days.
        return sections.filter(section => section.events.length);
    }

    /** For how many days before its start and after its end a course counts as under way. */
    private async getCoursesGracePeriod(): Promise<{ before: number; after: number }> {
        // A site that can't give these settings gets no grace days, and the timeline still loads.
        try {
            const [before, after] = await Promise.all([
                this.site.getConfig('coursegraceperiodbefore'),
                this.site.getConfig('coursegraceperiodafter'),
            ]);

            // The settings are text: 3 days come as "3". An empty or unreadable value parses to
            // NaN, which becomes 0.
            return { before: parseInt(before, 10) || 0, after: parseInt(after, 10) || 0 };
        } catch {
            return { before: 0, after: 0 };
        }
    }
}
