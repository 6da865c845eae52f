/*
 * Tells whether a site has badges turned on and can list them, without loading the badges service.
 */
import { CoreSites } from '@core/services/sites';

export function areBadgesEnabled(site = CoreSites.getCurrentSite()): boolean {
    // Without a site the first half is false, and `site` is not touched again.
    return !!site?.canUseAdvancedFeature('enablebadges') && site.wsAvailable('core_badges_get_user_badges');
}
