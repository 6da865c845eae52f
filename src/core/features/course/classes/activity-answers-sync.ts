import { CoreSites } from '@core/services/sites';
import type { CourseModuleRecord } from '../services/types';
import { getAnswerSyncId } from './activity-answers';
import { CoreCourseActivitySyncBaseProvider } from './activity-sync';
import type { WorkOfScreen } from './main-activity-component';

/** Base of the services that send what waits in `CoreActivityAnswers`. */
export class CoreActivityAnswersSyncBaseProvider extends CoreCourseActivitySyncBaseProvider {
    override getOwnWork({ instance = 0 }: CourseModuleRecord): WorkOfScreen {
        return { service: this, syncId: getAnswerSyncId(instance, CoreSites.getCurrentSiteUserId()) };
    }
}
