import { Injectable } from '@angular/core';
import type { Params } from '@angular/router';
import { CoreSortedDelegate, type SortedDelegateHandler } from '@core/classes/delegate-sorted';
import { CoreSites } from '@core/services/sites';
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

    /** The page of the first tab. It is known before the others are; an empty text stands for none. */
    async getFirstPage(): Promise<string> {
        const { page, pageParams } = (await this.findFirst())?.getDisplayData() ?? {};

        return (!pageParams && page) || '';
    }

    /** Whether there is anything on the home page. */
    async hasTabs(): Promise<boolean> {
        return !!(await this.findFirst());
    }

    private async findFirst(): Promise<HomeHandler | undefined> {
        const site = CoreSites.getCurrentSite();
        if (!site) {
            return undefined;
        }

        for (const handler of Object.values(this.handlers).sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0))) {
            if (await this.isEnabled(handler, site)) {
                return handler;
            }
        }

        return undefined;
    }
}

export const CoreMainMenuHomeDelegate = makeSingleton(CoreMainMenuHomeDelegateService);
