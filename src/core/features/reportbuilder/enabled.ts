/*
 * Tells whether a site offers custom reports: never without a site, but also when the setting is
 * absent.
 */
import { CoreSites } from '@core/services/sites';

export function areReportsEnabled(site = CoreSites.getCurrentSite()): boolean {
    return (
        !!site?.wsAvailable('core_reportbuilder_list_reports') && site.getStoredConfig('enablecustomreports') !== '0'
    );
}
