import { Injectable } from '@angular/core';
import type { Params } from '@angular/router';
import { CoreSortedDelegate, type SortedDelegateHandler } from '@core/classes/delegate-sorted';
import { makeSingleton } from '@core/singletons/singletons';

export type SettingsHandler = SortedDelegateHandler<SettingsHandlerData>;

/** An entry of the preferences that belong to one account. */
export interface SettingsHandlerData {
    icon: string;
    /** Language key. */
    title: string;
    class: string;
    /** Path of the entry's screen, below that of the preferences. */
    page: string;
    params?: Params;
}

/** Collects what features add to the preferences of an account. */
@Injectable({ providedIn: 'root' })
export class CoreSettingsDelegateService extends CoreSortedDelegate<SettingsHandlerData, SettingsHandler> {
    constructor() {
        super('CoreSettingsDelegate');
    }
}

export const CoreSettingsDelegate = makeSingleton(CoreSettingsDelegateService);
