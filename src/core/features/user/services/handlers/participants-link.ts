/*
 * Turns a link to a course's participant list into an action that opens the course with its
 * participants tab selected.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreUserCourseOptionHandler } from './course-option';

/** Opens the people of the course that a link names. */
@Injectable({ providedIn: 'root' })
export class CoreUserParticipantsLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreUserParticipantsLinkHandler';
    /**
     * The id must be a parameter of its own: `?id=5` and `?page=2&id=5` match, but `?courseid=5`
     * does not.
     */
    override pattern = /\/user\/index\.php.*[?&]id=\d+/;
    override featureName = 'CoreCourseOptionsDelegate_CoreUserParticipants';

    override getActions(_siteIds: string[], _url: string, { id }: Record<string, string>): ContentLinkAction[] {
        return [
            {
                action: async siteId => {
                    const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');
                    // The tab is found by the name of its handler, so taking it from there keeps
                    // the two the same if that name changes.
                    const selectedTab = CoreUserCourseOptionHandler.instance.name;

                    // Link parameters are strings, while the course is looked up by number. The
                    // pattern requires digits in the id.
                    await CoreCourseHelper.getAndOpenCourse(Number(id), { selectedTab }, siteId);
                },
            },
        ];
    }
}

export const CoreUserParticipantsLinkHandler = makeSingleton(CoreUserParticipantsLinkHandlerService);
