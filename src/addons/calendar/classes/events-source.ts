import type { Params } from '@angular/router';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import type { FormattedCalendarEvent } from '../services/types';

/** The events of a day as the user has seen them, for the way from one to the next. */
export class AddonCalendarEventsSource extends CoreRoutedItemsManagerSource<FormattedCalendarEvent> {
    private events: FormattedCalendarEvent[] = [];

    /** @param DATE Month and day in two digits each, and the year. */
    constructor(readonly DATE: string) {
        super();
    }

    setEvents(events: FormattedCalendarEvent[]): void {
        this.events = events;
    }

    override getItemPath({ id }: FormattedCalendarEvent): string {
        return String(id);
    }

    override getItemQueryParams(): Params {
        return { date: this.DATE };
    }

    protected override async loadPageItems(): Promise<LoadedItemsPage<FormattedCalendarEvent>> {
        return { items: [...this.events] };
    }
}
