import type { SitePublicConfig } from '@core/classes/site/types';
import { Sites } from '@core/services/sites/contract';
import { CoreUserNullSupportConfig } from './null-support-config';
import { CoreUserSupportConfig } from './support-config';

/** The site lets anybody write to its support, signed in or not. */
const SUPPORT_FOR_ANYONE = 2;

/** For a site that answered, before anybody has signed in. */
export class CoreUserGuestSupportConfig extends CoreUserSupportConfig {
    constructor(
        protected siteUrl: string,
        protected config: SitePublicConfig,
    ) {
        super();
    }

    /** Asks the site. Gives a null configuration when it doesn't answer; never fails. */
    static async forSite(siteUrl: string): Promise<CoreUserSupportConfig> {
        try {
            return new CoreUserGuestSupportConfig(siteUrl, await Sites.getSitePublicConfig(siteUrl));
        } catch {
            return new CoreUserNullSupportConfig();
        }
    }

    canContactSupport(): boolean {
        return Number(this.config.supportavailability) === SUPPORT_FOR_ANYONE;
    }

    getSupportPageLang(): string | null {
        return this.config.lang ?? null;
    }

    protected buildSupportPageUrl(): string {
        const root = this.config.httpswwwroot ?? this.config.wwwroot ?? this.siteUrl;

        return this.config.supportpage?.trim() || `${root}/user/contactsitesupport.php`;
    }
}
