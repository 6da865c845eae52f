/*
 * Sets up how waiting workshop work is sent: the base class is given the event name, the component
 * and four outboxes, and no sending logic stands here. The instance exported at the end is what
 * the activity's registration loads on demand.
 */
import { Injectable } from '@angular/core';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { makeSingleton } from '@core/singletons/singletons';
import { WORKSHOP_COMPONENT } from '../component';
import { ASSESSMENT_EVALUATIONS, ASSESSMENTS, SUBMISSION_EVALUATIONS, SUBMISSIONS } from './outboxes';

export const WORKSHOP_AUTO_SYNCED = 'addon_mod_workshop_auto_synced';

/** Sends what people do in workshops. All that waits of a workshop is one item. */
@Injectable({ providedIn: 'root' })
export class AddonModWorkshopSyncProvider extends CoreCourseActivitySyncBaseProvider {
    override readonly syncedEvent = WORKSHOP_AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'workshop';
    protected override readonly blockedComponent = WORKSHOP_COMPONENT;
    /**
     * Work in an outbox that is missing from this list is unknown to this provider.
     */
    protected override readonly outboxes = [SUBMISSIONS, ASSESSMENTS, SUBMISSION_EVALUATIONS, ASSESSMENT_EVALUATIONS];

    constructor() {
        super('AddonModWorkshopSyncProvider');
    }
}

export const AddonModWorkshopSync = makeSingleton(AddonModWorkshopSyncProvider);
