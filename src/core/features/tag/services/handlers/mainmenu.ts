/*
 * Describes the menu entry for tags and tells whether it is to be offered. The answer depends on
 * the site that is current at the time of the call, and is no when there is none.
 */
import { Injectable } from '@angular/core';
import type { MainMenuHandler, MainMenuHandlerData } from '@core/features/mainmenu/services/mainmenu-delegate';
import { makeSingleton } from '@core/singletons/singletons';
import { areTagsEnabled } from '../../enabled';

/** Offers the tags of the site in the main menu. */
@Injectable({ providedIn: 'root' })
export class CoreTagMainMenuHandlerService implements MainMenuHandler {
    /**
     * The entry leads to the page of this name, so a route with the same path has to exist.
     */
    static readonly PAGE_NAME = 'tag';

    readonly name = 'CoreTag';
    readonly priority = 300;

    isEnabled(): boolean {
        return areTagsEnabled();
    }

    getDisplayData(): MainMenuHandlerData {
        return {
            icon: 'fas-tags',
            title: 'core.tag.tags',
            page: CoreTagMainMenuHandlerService.PAGE_NAME,
            class: 'core-tag-handler',
        };
    }
}

export const CoreTagMainMenuHandler = makeSingleton(CoreTagMainMenuHandlerService);
