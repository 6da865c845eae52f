/*
 * Draws the events of one timeline section, grouped under the days they are due. The section owns
 * the events and loads them; this component notices when its array has been replaced and groups it
 * anew. A long first list is drawn in two steps, so that the top of it appears early. Loading more
 * goes through the section, and the next check picks up the result.
 */
import { Component, type DoCheck, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreModIconComponent } from '@core/features/course/components/mod-icon/mod-icon';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { type AddonBlockTimelineSection, isOverdue } from '../../classes/section';
import type { ActionEvent } from '../../services/timeline';

interface Day {
    title: string;
    events: (ActionEvent & { time: string; isLate: boolean })[];
}

/** As many as a phone shows at once. They are on the screen before the others are drawn. */
const FIRST_EVENTS = 6;

/** What is due, day by day. */
@Component({
    selector: 'addon-block-timeline-events',
    imports: [BASIC_PARTS, CoreFormatTextDirective, CoreModIconComponent, LIST_PARTS],
    templateUrl: './events.html',
    styleUrl: './events.scss',
})
export class AddonBlockTimelineEventsComponent implements DoCheck {
    @Input({ required: true }) section!: AddonBlockTimelineSection;

    protected days: Day[] = [];
    private events: ActionEvent[] = [];

    /**
     * Angular's input changes wouldn't tell of new events, because the section stays the same
     * object. It replaces its array whenever it adds a page, so comparing references is enough and
     * costs little on each check.
     */
    ngDoCheck(): void {
        const { events } = this.section;
        if (events === this.events) {
            return;
        }

        // Only the first list is split. With 20 events, 6 are grouped now and all 20 after the
        // frame; with 6 or fewer, everything is drawn at once.
        const isFirst = !this.events.length && events.length > FIRST_EVENTS;
        this.events = events;
        this.days = groupByDay(isFirst ? events.slice(0, FIRST_EVENTS) : events);
        if (isFirst) {
            // The timeout lets the frame be painted before the rest is grouped. The callback reads
            // the field and not the local array, so events that arrived meanwhile are included.
            requestAnimationFrame(() => setTimeout(() => (this.days = groupByDay(this.events))));
        }
    }

    protected async open(url: string): Promise<void> {
        // An address can come with entities such as &amp; in it, which would break its parameters.
        await CoreContentLinksHelper.openLink(CoreTextUtils.decodeHTMLEntities(url));
    }

    protected async loadMore(): Promise<void> {
        try {
            // When a page can't be read, the user gets a message and the events already shown
            // stay.
            await this.section.loadMore();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errorloadingcontent', true);
        }
    }
}

/**
 * Relies on the events being in the order of their time: only neighbours are compared, so a day
 * that came up twice would get two headings.
 */
function groupByDay(events: ActionEvent[]): Day[] {
    const days: Day[] = [];

    for (const event of events) {
        // Event times are in seconds, while the date functions take milliseconds.
        const title = CoreTimeUtils.userDate(event.timesort * 1000, 'core.strftimedayshort');
        const item = {
            ...event,
            time: CoreTimeUtils.userDate(event.timesort * 1000, 'core.strftimetime'),
            isLate: isOverdue(event),
        };

        if (days.at(-1)?.title === title) {
            days.at(-1)?.events.push(item);
        } else {
            days.push({ title, events: [item] });
        }
    }

    return days;
}
