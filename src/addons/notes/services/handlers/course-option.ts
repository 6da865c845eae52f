/*
 * Decides whether a course gets a tab for its notes, describes that tab, and downloads its content
 * ahead of time. The cheap answers come first: guests are refused, then a flag that came with the
 * course is believed, and only without one is the site asked.
 */
import { Injectable } from '@angular/core';
import { CoreCourseProvider } from '@core/features/course/services/course';
import type {
    CourseAccess,
    CourseTabDisplayData,
    CourseTabHandler,
} from '@core/features/course/services/course-options-delegate';
import type { CourseAnyRecord } from '@core/features/course/services/types';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { isAllowedBySite } from '@core/utils/site-refusals';

/** The notes of a course, a tab beside its contents. */
@Injectable({ providedIn: 'root' })
export class AddonNotesCourseOptionHandlerService implements CourseTabHandler {
    /** Path of the tab, below that of the course. */
    static readonly PAGE_NAME = 'notes';

    readonly name = 'AddonNotes';
    readonly priority = 200;
    readonly needsFunction = 'core_notes_get_course_notes';

    isEnabled(): boolean {
        return true;
    }

    async isEnabledForCourse(
        courseId: number,
        { type }: CourseAccess,
        navOptions?: CourseOptionFlags,
    ): Promise<boolean> {
        if (type === CoreCourseProvider.ACCESS_GUEST) {
            return false;
        }

        const isEnabled = navOptions?.['notes'];
        // A flag of false is an answer as well and ends the check; only a missing flag leads to a
        // request.
        if (isEnabled !== undefined) {
            return isEnabled;
        }

        const { AddonNotes } = await import('../notes');

        // There is no separate question for the permission: the notes themselves are requested,
        // and the outcome becomes yes or no.
        return isAllowedBySite(AddonNotes.getNotes(courseId, undefined, false, true));
    }

    getDisplayData(): CourseTabDisplayData {
        return {
            title: 'addon.notes.notes',
            class: 'addon-notes-course-handler',
            page: AddonNotesCourseOptionHandlerService.PAGE_NAME,
        };
    }

    async prefetch({ id }: CourseAnyRecord): Promise<void> {
        const { AddonNotes } = await import('../notes');
        const notes = await AddonNotes.getNotes(id, undefined, true, true);

        // The answer is an object with one list for each group of readers. Values that are not
        // lists are skipped, and the rest are joined so that the data of their users are fetched,
        // too.
        await AddonNotes.getNotesUserData(Object.values(notes).flatMap(list => (Array.isArray(list) ? list : [])));
    }
}

export const AddonNotesCourseOptionHandler = makeSingleton(AddonNotesCourseOptionHandlerService);
