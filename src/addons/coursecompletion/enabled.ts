/*
 * Tells whether course completion is switched on; without a site, it is.
 */
import { CoreSites } from '@core/services/sites';

export function isCourseCompletionEnabled(site = CoreSites.getCurrentSite()): boolean {
    return !site?.isFeatureDisabled('CoreCourseOptionsDelegate_AddonCourseCompletion');
}
