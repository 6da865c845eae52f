import { Injectable, type Type } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { makeSingleton } from '@core/singletons/singletons';
import { getOwnStrategies } from '../assessment/strategies';
import type { WorkshopAssessmentForm } from './types';

type MaybePromise<T> = T | Promise<T>;

/** What a form says of a field: by the field's name. */
export type WorkshopFieldErrors = Record<string, string>;

/** One way to assess work, such as a rubric. */
export interface WorkshopAssessmentStrategyHandler extends DelegateHandler {
    /** As the site names it in its workshops. */
    strategyName: string;

    /** Made from `AddonModWorkshopAssessmentStrategyBaseComponent`. */
    getComponent(): MaybePromise<Type<unknown> | undefined>;

    /** What the component starts with. It changes the entries in place. */
    getOriginalValues(form: WorkshopAssessmentForm): MaybePromise<object[]>;

    /** Whether the user has changed the answers. Without this function or a result, the two lists are compared. */
    hasDataChanged?(originalValues: object[], currentValues: object[]): boolean | undefined;

    /** The values by the names that the site has for its fields. Rejects with `WorkshopFieldErrors`. */
    prepareAssessmentData(
        values: object[],
        form: WorkshopAssessmentForm,
    ): MaybePromise<Record<string, string | number>>;

    /** The values as people read them, in HTML: to compare two versions. */
    describe?(values: object[], form: WorkshopAssessmentForm): string;
}

/** Knows the ways to assess work: those of the app, and those that a site's plug-ins bring. */
@Injectable({ providedIn: 'root' })
export class AddonWorkshopAssessmentStrategyDelegateService extends CoreDelegate<WorkshopAssessmentStrategyHandler> {
    protected override readonly handlerNameProperty = 'strategyName';
    protected override readonly featurePrefix = 'AddonWorkshopAssessmentStrategyDelegate_';

    constructor() {
        super('AddonWorkshopAssessmentStrategyDelegateService');
        getOwnStrategies().forEach(handler => this.registerHandler(handler));
    }

    /** Nothing when the app doesn't know it, or the site has switched it off. */
    async getStrategy(strategyName: string): Promise<WorkshopAssessmentStrategyHandler | undefined> {
        // Which of them the site has is found out with the first use.
        await this.handlersInitPromise;
        if (!this.hasHandler(strategyName)) {
            await untilSitePluginsLoaded();
        }

        return this.getHandler(strategyName, true);
    }
}

export const AddonWorkshopAssessmentStrategyDelegate = makeSingleton(AddonWorkshopAssessmentStrategyDelegateService);
