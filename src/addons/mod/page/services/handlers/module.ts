/*
 * Describes the page activity to the course's module delegate. The base class does the work from
 * the names given here, and getMainComponent supplies the component that draws the activity.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreModuleHandlerBase, READING_FEATURES } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModPageModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_page';

    readonly name = 'AddonModPage';
    readonly modName = 'page';
    /**
     * Taken from the static field, so that other code can name the page without an instance.
     */
    protected override readonly pageName = AddonModPageModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = READING_FEATURES;

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModPageIndexComponent;
    }
}

export const AddonModPageModuleHandler = makeSingleton(AddonModPageModuleHandlerService);
