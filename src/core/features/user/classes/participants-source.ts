/*
 * Supplies a list with a course's participants, one page at a time. The course and the search text
 * are fixed when the source is made, and together they form its id. Each page is read through
 * readParticipants, which can also be called without a source.
 */
import type { Params } from '@angular/router';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import type { UserProfileRecord } from '../services/types';
import { CoreUser, CoreUserProvider } from '../services/user';

/** The people of a course, all or those that a search finds. */
export class CoreUserParticipantsSource extends CoreRoutedItemsManagerSource<UserProfileRecord> {
    constructor(
        readonly COURSE_ID: number,
        readonly search = '',
    ) {
        super();
    }

    /**
     * Each search in a course has an id of its own: "5#ana" for a search, "5#" for the whole list
     * of course 5.
     */
    static override getSourceId(courseId: number, search = ''): string {
        return `${courseId}#${search}`;
    }

    override getItemPath(user: UserProfileRecord): string {
        return String(user.id);
    }

    override getItemQueryParams(): Params {
        return { search: this.search || undefined };
    }

    override getPageLength(): number {
        return CoreUserProvider.PARTICIPANTS_LIST_LIMIT;
    }

    protected override loadPageItems(page: number): Promise<LoadedItemsPage<UserProfileRecord>> {
        return readParticipants(this.COURSE_ID, this.search, page);
    }
}

/** A page of the people of a course whose names have the searched text. */
export async function readParticipants(
    courseId: number,
    search: string,
    page: number,
): Promise<LoadedItemsPage<UserProfileRecord>> {
    // The search takes the page's number, but the plain list takes the number of people to skip.
    // With a limit of 50, page 2 would start after 100 people. An empty search text means the
    // plain list.
    const { participants, canLoadMore } = search
        ? await CoreUser.searchParticipants(courseId, search, true, page)
        : await CoreUser.getParticipants(courseId, page * CoreUserProvider.PARTICIPANTS_LIST_LIMIT);

    return { items: participants, hasMoreItems: canLoadMore };
}
