/*
 * Describes the tab with the user's courses for the main menu: its name, rank, icon and page.
 */
import { Injectable } from '@angular/core';
import type { MainMenuHandler, MainMenuHandlerData } from '@core/features/mainmenu/services/mainmenu-delegate';
import { MY_COURSES_PAGE } from '@core/services/navigator/main-menu-tabs';
import { makeSingleton } from '@core/singletons/singletons';

/** Puts the user's courses on the bar of the main menu. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesMyCoursesHomeHandlerService implements MainMenuHandler {
    /**
     * The handler for links to this page takes its path from here, so a change of the name reaches
     * both.
     */
    static readonly PAGE_NAME = MY_COURSES_PAGE;

    /** Sites switch the tab off by this name. */
    readonly name = 'CoreCourses';
    readonly priority = 900;

    /**
     * Doesn't depend on the site or the user. A site that doesn't want the tab is handled through
     * the name above, not through this answer.
     */
    async isEnabled(): Promise<boolean> {
        return true;
    }

    getDisplayData(): MainMenuHandlerData {
        return {
            icon: 'fas-graduation-cap',
            title: 'core.courses.mycourses',
            page: CoreCoursesMyCoursesHomeHandlerService.PAGE_NAME,
            class: 'core-courses-my-handler',
        };
    }
}

export const CoreCoursesMyCoursesHomeHandler = makeSingleton(CoreCoursesMyCoursesHomeHandlerService);
