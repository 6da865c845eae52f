/*
 * Neutral behaviour for filter handlers: it is enabled, applies whatever the options are and
 * leaves texts and elements untouched, so a derived class overrides just the methods in which it
 * differs.
 */
import { Injectable, type ViewContainerRef } from '@angular/core';
import type { CoreSite } from '@core/classes/site/site';
import type { CoreFilterFormatTextOptions, FilterData } from '../filter';
import type { FilterHandler } from '../filter-delegate';

/** Changes nothing. Handlers derive from it and say only what they do. */
@Injectable({ providedIn: 'root' })
export class CoreFilterDefaultHandler implements FilterHandler {
    name = 'CoreFilterDefaultHandler';
    filterName = 'default';

    /**
     * Returns the string directly, but the type admits a promise too, so callers have to await the
     * result of a handler.
     */
    filter(
        text: string,
        _filter?: FilterData,
        _options?: CoreFilterFormatTextOptions,
        _siteId?: string,
    ): string | Promise<string> {
        return text;
    }

    handleHtml(
        _container: HTMLElement,
        _filter: FilterData,
        _options: CoreFilterFormatTextOptions,
        _viewContainerRef: ViewContainerRef,
        _component?: string,
        _componentId?: string | number,
        _siteId?: string,
    ): void | Promise<void> {
        return;
    }

    async isEnabled(): Promise<boolean> {
        return true;
    }

    shouldBeApplied(_options: CoreFilterFormatTextOptions, _site?: CoreSite): boolean {
        return true;
    }
}
