import type { ConfiguredSite, SiteFinderSettings } from '@core/constants';
import { CoreSites } from '@core/services/sites';
import type { SiteFinderEntry } from '@core/services/sites/types';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreUrl } from '@core/singletons/url';

/** A site to choose, of the app's configuration or of the site finder, and how it is shown. */
export type SiteEntry = (ConfiguredSite | SiteFinderEntry) & {
    title: string;
    location: string;
    noProtocolUrl: string;
};

/** Adds to the sites, in place, what the configuration wants to be shown of them. */
export function withDisplayFields(
    sites: (ConfiguredSite | SiteFinderEntry)[],
    settings: SiteFinderSettings,
): SiteEntry[] {
    return sites.map(site => {
        const { url, name = '', alias, city, countrycode } = site;

        if (settings.defaultimageurl && CoreSites.hasDefaultImage({ ...site, name })) {
            site.imageurl = settings.defaultimageurl;
        }

        return Object.assign(site, {
            noProtocolUrl: settings.displayurl && url ? CoreUrl.removeProtocol(url) : '',
            title: join(
                settings.displaysitename && name,
                settings.displayalias && alias,
                (name, alias) => `${name} (${alias})`,
            ),
            location: join(
                settings.displaycity && city,
                settings.displaycountry && countrycode && CoreUtils.getCountryName(countrycode),
                (city, country) => `${city} - ${country}`,
            ),
        });
    });
}

function join(
    first: string | false | undefined,
    second: string | false | undefined,
    both: (first: string, second: string) => string,
): string {
    return first && second ? both(first, second) : first || second || '';
}
