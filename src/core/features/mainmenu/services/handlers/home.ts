import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreMainMenuHomeDelegate } from '../home-delegate';
import type { MainMenuHandler, MainMenuHandlerData } from '../mainmenu-delegate';

/** Puts the home page first on the bar. */
@Injectable({ providedIn: 'root' })
export class CoreMainMenuHomeHandlerService implements MainMenuHandler {
    static readonly PAGE_NAME = 'home';

    readonly name = 'CoreHome';
    readonly priority = 1200;

    /** Sites can switch off all that would be there. The app then opens with the next tab, mostly that of the user's courses. */
    isEnabled(): Promise<boolean> {
        return CoreMainMenuHomeDelegate.hasTabs();
    }

    getDisplayData(): MainMenuHandlerData {
        return {
            icon: 'fas-house',
            title: 'core.mainmenu.home',
            page: CoreMainMenuHomeHandlerService.PAGE_NAME,
            class: 'core-home-handler',
        };
    }
}

export const CoreMainMenuHomeHandler = makeSingleton(CoreMainMenuHomeHandlerService);
