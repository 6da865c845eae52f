/*
 * Tells whether the calendar is on; without a site it is.
 */
import { CoreSites } from '@core/services/sites';
import { CALENDAR_FEATURE } from '@core/site-protocol/calendar';

export function isCalendarEnabled(site = CoreSites.getCurrentSite()): boolean {
    return !site?.isFeatureDisabled(CALENDAR_FEATURE);
}
