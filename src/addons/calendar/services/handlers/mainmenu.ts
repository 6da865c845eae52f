/*
 * Gives the main menu a fixed entry: the same icon, title key and page whichever site or user is
 * current.
 */
import { Injectable } from '@angular/core';
import type { MainMenuHandler, MainMenuHandlerData } from '@core/features/mainmenu/services/mainmenu-delegate';
import { makeSingleton } from '@core/singletons/singletons';

/** Puts the calendar into the main menu. Sites switch it off by its name. */
@Injectable({ providedIn: 'root' })
export class AddonCalendarMainMenuHandlerService implements MainMenuHandler {
    /**
     * The calendar's link handler spells this path out in "calendar/day" and "calendar/index", so
     * a new value here has to be carried over there.
     */
    static readonly PAGE_NAME = 'calendar';

    readonly name = 'AddonCalendar';
    readonly priority = 550;

    isEnabled(): boolean {
        // No condition is checked here, so this method never holds the entry back.
        return true;
    }

    getDisplayData(): MainMenuHandlerData {
        return {
            icon: 'far-calendar',
            title: 'addon.calendar.calendar',
            page: AddonCalendarMainMenuHandlerService.PAGE_NAME,
            class: 'addon-calendar-handler',
        };
    }
}

export const AddonCalendarMainMenuHandler = makeSingleton(AddonCalendarMainMenuHandlerService);
