/*
 * Describes books to the course as an activity type: their name, page and features, and the
 * component to show. The base handler takes these values from the fields, and the component is
 * asked for separately.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreModuleHandlerBase, READING_FEATURES } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModBookModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_book';

    readonly name = 'AddonModBook';
    readonly modName = 'book';
    protected override readonly pageName = AddonModBookModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = READING_FEATURES;

    async getMainComponent(): Promise<Type<unknown>> {
        // The import runs when the component is asked for, so registering the handler doesn't load
        // the book's screens.
        return (await import('../../components/index/index')).AddonModBookIndexComponent;
    }
}

export const AddonModBookModuleHandler = makeSingleton(AddonModBookModuleHandlerService);
