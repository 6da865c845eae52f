/*
 * Decides from the configuration of a signed-in account's site whether its user may write to
 * support, and where. The inherited getSupportPageUrl() asks canContactSupport() first and builds
 * the address after a yes.
 */
import type { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { CoreUserSupportConfig } from './support-config';

/** Values of the site's "supportavailability" that let signed-in users write to its support: only them, or anybody. */
const FOR_SIGNED_IN_USERS = ['1', '2'];

/** For the user of an account. */
export class CoreUserAuthenticatedSupportConfig extends CoreUserSupportConfig {
    constructor(protected site: CoreSite) {
        super();
    }

    static forCurrentSite(): CoreUserAuthenticatedSupportConfig {
        return new CoreUserAuthenticatedSupportConfig(CoreSites.getRequiredCurrentSite());
    }

    canContactSupport(): boolean {
        if (this.site.isFeatureDisabled('NoDelegate_CoreUserSupport')) {
            return false;
        }
        if (this.site.isVersionGreaterEqualThan('4.1')) {
            // Compared as text, so 2 and '2' both match; a missing value becomes 'undefined' and
            // is refused.
            return FOR_SIGNED_IN_USERS.includes(String(this.site.config?.supportavailability));
        }

        // From 4.0 up to 4.1 the version alone decides.
        return this.site.isVersionGreaterEqualThan('4.0');
    }

    getSupportPageLang(): string | null {
        return this.site.infos?.lang ?? null;
    }

    protected buildSupportPageUrl(): string {
        const { supportpage, httpswwwroot, wwwroot } = this.site.config ?? {};

        // With || a blank address, empty after trim(), also falls back to the site's own page.
        return supportpage?.trim() || `${httpswwwroot ?? wwwroot ?? this.site.siteUrl}/user/contactsitesupport.php`;
    }
}
