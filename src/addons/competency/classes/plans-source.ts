/*
 * Loads the learning plans of one user as a single page of items, with the same optional user id
 * for fetching, invalidating and the query of an item's page.
 */
import type { Params } from '@angular/router';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { AddonCompetency } from '../services/competency';
import type { LearningPlan } from '../services/types';

/** Somebody's learning plans. */
export class AddonCompetencyPlansSource extends CoreRoutedItemsManagerSource<LearningPlan> {
    constructor(readonly USER_ID?: number) {
        super();
    }

    override getItemPath({ id }: LearningPlan): string {
        return String(id);
    }

    /**
     * Without a user id the query stays empty, so the address of a plan names nobody.
     */
    override getItemQueryParams(): Params {
        return this.USER_ID ? { userId: this.USER_ID } : {};
    }

    async invalidateCache(): Promise<void> {
        // Takes the same id as loadPageItems, so that the list invalidated is the one loaded here.
        await AddonCompetency.invalidateLearningPlans(this.USER_ID);
    }

    protected override async loadPageItems(): Promise<LoadedItemsPage<LearningPlan>> {
        return { items: await AddonCompetency.getLearningPlans(this.USER_ID) };
    }
}
