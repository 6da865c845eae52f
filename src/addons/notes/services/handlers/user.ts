/*
 * Adds an entry to a profile that is seen within a course and opens the notes page for that
 * person. Two checks guard it, one for the course and one for the person, and the action only
 * passes ids on to the route, where the page reads them.
 */
import { Injectable } from '@angular/core';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import {
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandler,
    type ProfileHandlerData,
    type ProfileUser,
} from '@core/features/user/services/user-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';

/** Leads from somebody's profile in a course to the notes about them there. */
@Injectable({ providedIn: 'root' })
export class AddonNotesUserHandlerService implements ProfileHandler {
    readonly name = 'AddonNotes:notes';
    readonly priority = 250;
    readonly type = CoreUserDelegateService.TYPE_NEW_PAGE;
    readonly cacheEnabled = true;

    isEnabled(): boolean {
        return true;
    }

    async isEnabledForContext(
        context: CoreUserDelegateContext,
        courseId: number,
        navOptions: CourseOptionFlags,
    ): Promise<boolean> {
        if (context !== CoreUserDelegateContext.COURSE) {
            return false;
        }
        // A flag that is given decides, even when it is false. The service is loaded and asked
        // only when the flag is missing.
        if (navOptions['notes'] !== undefined) {
            return navOptions['notes'];
        }

        const { AddonNotes } = await import('../notes');

        return AddonNotes.isPluginAddNoteEnabledForCourse(courseId);
    }

    /**
     * Users do not get the entry on their own profile.
     */
    async isEnabledForUser({ id }: ProfileUser): Promise<boolean> {
        return id !== CoreSites.getCurrentSiteUserId();
    }

    getDisplayData(): ProfileHandlerData {
        return {
            icon: 'fas-note-sticky',
            title: 'addon.notes.notes',
            class: 'addon-notes-handler',
            action: async (event, { id }, _context, courseId) => {
                event.preventDefault();
                event.stopPropagation();
                // For user 4 in course 7 the path is `notes/7` with `userId` 4 as a parameter.
                // Without that parameter the page would show the notes about everybody.
                await CoreNavigator.navigateToSitePath(`notes/${courseId}`, { params: { userId: id } });
            },
        };
    }
}

export const AddonNotesUserHandler = makeSingleton(AddonNotesUserHandlerService);
