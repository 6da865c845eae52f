/*
 * Describes content packages to the course: their name, their features and the component that
 * shows them. The rest of the behaviour comes from the base class.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreModuleHandlerBase, READING_FEATURES } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModImscpModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    /**
     * Static, so that the page can be named without an instance of the handler.
     */
    static readonly PAGE_NAME = 'mod_imscp';

    readonly name = 'AddonModImscp';
    readonly modName = 'imscp';
    protected override readonly pageName = AddonModImscpModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = READING_FEATURES;

    async getMainComponent(): Promise<Type<unknown>> {
        // Imported when it is asked for, so the component's code doesn't have to load with the
        // handler.
        return (await import('../../components/index/index')).AddonModImscpIndexComponent;
    }
}

export const AddonModImscpModuleHandler = makeSingleton(AddonModImscpModuleHandlerService);
