import { Injectable } from '@angular/core';
import type { Params } from '@angular/router';
import { CoreSortedDelegate, type SortedDelegateHandler } from '@core/classes/delegate-sorted';
import { makeSingleton } from '@core/singletons/singletons';

/** A tab of the home page. */
export interface HomeHandlerData {
    /** Language key. */
    title: string;
    class?: string;

    /** Route below the home page. */
    page: string;
    pageParams?: Params;
}

export type HomeHandler = SortedDelegateHandler<HomeHandlerData>;

/** Collects what features put on the home page. */
@Injectable({ providedIn: 'root' })
export class CoreMainMenuHomeDelegateService extends CoreSortedDelegate<HomeHandlerData, HomeHandler> {
    protected override readonly featurePrefix = 'CoreMainMenuHomeDelegate_';

    constructor() {
        super('CoreMainMenuHomeDelegate');
    }
}

export const CoreMainMenuHomeDelegate = makeSingleton(CoreMainMenuHomeDelegateService);
