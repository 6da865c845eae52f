import { Injectable } from '@angular/core';
import type { Params } from '@angular/router';
import {
    CoreSortedDelegate,
    type SortedDelegateEntry,
    type SortedDelegateHandler,
} from '@core/classes/delegate-sorted';
import { makeSingleton } from '@core/singletons/singletons';

/** A tab of the main menu, or an entry of its "more" page. */
export interface MainMenuHandlerData {
    icon: string;

    /** Language key. */
    title: string;

    /** Route of its first page below the main menu, such as "messages". What stands before the first "/" names the tab. */
    page: string;
    class?: string;
    pageParams?: Params;

    /** Handlers that count something keep one record and change it in place. */
    badge?: string;
    showBadge?: boolean;

    /** Language key of what the badge says to a screen reader. */
    badgeA11yText?: string;

    /** The badge's value is not known yet. */
    loading?: boolean;

    /** Never a tab. */
    onlyInMore?: boolean;
}

export type MainMenuHandler = SortedDelegateHandler<MainMenuHandlerData>;

/** What the menu page knows of a tab besides. */
export type MainMenuHandlerToDisplay = SortedDelegateEntry<MainMenuHandlerData> & { id?: string; hide?: boolean };

/** Collects what features put into the main menu. */
@Injectable({ providedIn: 'root' })
export class CoreMainMenuDelegateService extends CoreSortedDelegate<MainMenuHandlerData, MainMenuHandler> {
    protected override readonly featurePrefix = 'CoreMainMenuDelegate_';

    constructor() {
        super('CoreMainMenuDelegate');
    }
}

export const CoreMainMenuDelegate = makeSingleton(CoreMainMenuDelegateService);
