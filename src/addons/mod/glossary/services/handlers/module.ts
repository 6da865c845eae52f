/*
 * Describes the glossary to the app's course features: its name, its page, the features it
 * supports and the component that shows it. The page name is a static constant, so that the link
 * handlers can build paths from it without an instance.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { ACTIVITY_FEATURES, CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModGlossaryModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_glossary';

    readonly name = 'AddonModGlossary';
    readonly modName = 'glossary';
    protected override readonly pageName = AddonModGlossaryModuleHandlerService.PAGE_NAME;

    /**
     * The shared defaults are spread first, so the two keys below win over equal ones among them.
     */
    readonly supportedFeatures = {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COLLABORATION,
    };

    /**
     * Imported on demand, so asking for the handler doesn't load the component's code.
     */
    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModGlossaryIndexComponent;
    }

    /** The list has one of its own: it scrolls beside the opened entry. */
    displayRefresherInSingleActivity(): boolean {
        return false;
    }
}

export const AddonModGlossaryModuleHandler = makeSingleton(AddonModGlossaryModuleHandlerService);
