import type { EnrolledCourseRecord } from '@core/features/courses/services/types';
import { CoreTimeUtils } from '@core/services/utils/time';
import { type ActionEvent, AddonBlockTimeline, type AddonBlockTimelineEventsResult } from '../services/timeline';

/** Days from the start of today. */
export interface AddonBlockTimelineDateRange {
    from: number;
    to?: number;
}

/** What is due within some days: in all courses or in one. */
export class AddonBlockTimelineSection {
    /** Those that the section shows. */
    events: ActionEvent[] = [];
    canLoadMore?: number;

    constructor(
        /** Nothing where the site can't search. */
        private readonly search: string | undefined,
        private readonly isOverdueOnly: boolean,
        private readonly dateRange: AddonBlockTimelineDateRange,
        readonly course?: EnrolledCourseRecord,
        first?: AddonBlockTimelineEventsResult,
    ) {
        if (first) {
            this.add(first);
        }
    }

    /** Reads on until there is something new to show, or nothing left. */
    async loadMore(): Promise<void> {
        const shown = this.events.length;

        do {
            this.add(await this.readPage());
        } while (this.canLoadMore && this.events.length === shown);
    }

    /** Reads on until there are as many as the user has seen before. */
    async loadUpTo(count: number): Promise<void> {
        while (this.canLoadMore && this.events.length < count) {
            await this.loadMore();
        }
    }

    private readPage(): Promise<AddonBlockTimelineEventsResult> {
        return this.course
            ? AddonBlockTimeline.getActionEventsByCourse(this.course.id, this.canLoadMore, this.search)
            : AddonBlockTimeline.getActionEventsByTimesort(this.canLoadMore, this.search);
    }

    private add({ events, canLoadMore }: AddonBlockTimelineEventsResult): void {
        const { from, to } = this.dateRange;
        const start = AddonBlockTimeline.getDayStart(from);
        const end = to === undefined ? Infinity : AddonBlockTimeline.getDayStart(to);

        this.events = [
            ...this.events,
            ...events.filter(
                event => event.timesort >= start && event.timesort < end && (!this.isOverdueOnly || isOverdue(event)),
            ),
        ];
        // They come in the order of their time.
        this.canLoadMore = (events.at(-1)?.timesort ?? 0) < end ? canLoadMore : undefined;
    }
}

export function isOverdue({ overdue, timesort }: ActionEvent): boolean {
    // The site's response may be from before the event was due.
    return !!overdue || timesort < CoreTimeUtils.timestamp();
}
