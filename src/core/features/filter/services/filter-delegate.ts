import { inject, Injectable, type ViewContainerRef } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import type { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import type { CoreFilterFormatTextOptions, FilterData } from './filter';
import { CoreFilterDefaultHandler } from './handlers/default-filter';

/** The app's share of one of the site's text filters. */
export interface FilterHandler extends DelegateHandler {
    /** The site's name of the filter. */
    filterName: string;

    /** Rewrites a text before it is shown. */
    filter(
        text: string,
        filter?: FilterData,
        options?: CoreFilterFormatTextOptions,
        siteId?: string,
    ): string | Promise<string>;

    /** Works on the text's elements once they are in the page. */
    handleHtml(
        container: HTMLElement,
        filter: FilterData,
        options: CoreFilterFormatTextOptions,
        viewContainerRef: ViewContainerRef,
        component?: string,
        componentId?: string | number,
        siteId?: string,
    ): void | Promise<void>;

    shouldBeApplied(options: CoreFilterFormatTextOptions, site?: CoreSite): boolean;
}

/** Knows what the app itself does for the filters of a site. */
@Injectable({ providedIn: 'root' })
export class CoreFilterDelegateService extends CoreDelegate<FilterHandler> {
    protected override readonly featurePrefix = 'CoreFilterDelegate_';
    protected override readonly handlerNameProperty = 'filterName';
    protected override readonly defaultHandler = inject(CoreFilterDefaultHandler);

    constructor() {
        super('CoreFilterDelegate');
    }

    async filterText(
        text: string,
        filters: FilterData[] = [],
        options: CoreFilterFormatTextOptions = {},
        skipFilters?: string[],
        siteId?: string,
    ): Promise<string> {
        await this.forEachFilter(
            filters,
            options,
            skipFilters,
            siteId,
            'Error applying filter',
            async (handler, filter) => {
                text = (await handler.filter(text, filter, options, siteId)) || text;
            },
        );

        // The site keeps its filters out of parts between these tags.
        return text.replace(/<\/?nolink>/gi, '');
    }

    async handleHtml(
        container: HTMLElement,
        filters: FilterData[],
        viewContainerRef: ViewContainerRef,
        options: CoreFilterFormatTextOptions = {},
        skipFilters?: string[],
        component?: string,
        componentId?: string | number,
        siteId?: string,
    ): Promise<void> {
        await this.forEachFilter(
            filters,
            options,
            skipFilters,
            siteId,
            'Error handling HTML',
            async (handler, filter) => {
                await handler.handleHtml(container, filter, options, viewContainerRef, component, componentId, siteId);
            },
        );
    }

    /** Whether the app has anything to do for one of the filters. */
    async shouldBeApplied(
        filters: FilterData[],
        options: CoreFilterFormatTextOptions,
        site?: CoreSite,
    ): Promise<boolean> {
        await this.handlersInitPromise;

        return filters.some(filter => this.shouldFilterBeApplied(filter, options, site));
    }

    /** A record for each filter that the app knows and the site has, as if all were on. */
    getEnabledFilters(contextlevel: string, instanceid: number): FilterData[] {
        return Object.values(this.enabledHandlers).map(({ filterName }) => ({
            contextid: -1,
            contextlevel,
            instanceid,
            filter: filterName,
            inheritedstate: 1,
            localstate: 1,
        }));
    }

    protected isEnabledAndShouldApply(
        filter: FilterData,
        options: CoreFilterFormatTextOptions,
        site?: CoreSite,
        skipFilters?: string[],
    ): boolean {
        const isOff = filter.localstate === -1 || (filter.localstate === 0 && filter.inheritedstate === -1);

        return !isOff && this.shouldFilterBeApplied(filter, options, site) && !skipFilters?.includes(filter.filter);
    }

    protected shouldFilterBeApplied(
        filter: FilterData,
        options: CoreFilterFormatTextOptions,
        site?: CoreSite,
    ): boolean {
        return !!this.getHandler(filter.filter, true)?.shouldBeApplied(options, site);
    }

    /** One after another, so that each sees what the earlier ones did. One that fails is passed over. */
    private async forEachFilter(
        filters: FilterData[],
        options: CoreFilterFormatTextOptions,
        skipFilters: string[] | undefined,
        siteId: string | undefined,
        errorText: string,
        run: (handler: FilterHandler, filter: FilterData) => Promise<void>,
    ): Promise<void> {
        await this.handlersInitPromise;
        const site = await CoreSites.getSite(siteId);

        for (const filter of filters) {
            const handler = this.getHandler(filter.filter, true);
            if (!handler || !this.isEnabledAndShouldApply(filter, options, site, skipFilters)) {
                continue;
            }

            try {
                await run(handler, filter);
            } catch (error) {
                this.logger.error(errorText, filter.filter, error);
            }
        }
    }
}

export const CoreFilterDelegate = makeSingleton(CoreFilterDelegateService);
