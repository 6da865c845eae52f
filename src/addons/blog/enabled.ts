/*
 * Says whether a site offers its blog; no site gives false.
 */
import { CoreSites } from '@core/services/sites';

export function isBlogEnabled(site = CoreSites.getCurrentSite()): boolean {
    return !!site?.wsAvailable('core_blog_get_entries') && site.canUseAdvancedFeature('enableblogs');
}
