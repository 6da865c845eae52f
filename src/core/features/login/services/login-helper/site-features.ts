/*
 * Reads from a site's public configuration which features are disabled, which identity providers
 * can be offered, and which logo to show. The disabled features are one comma-separated string,
 * which callers can pass in to avoid working it out again; `config` is then not used for that
 * check.
 */
import type { SiteIdentityProvider, SitePublicConfig } from '@core/classes/site/types';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CorePath } from '@core/singletons/path';

export function getDisabledFeatures(config?: SitePublicConfig): string {
    return CoreTextUtils.treatDisabledFeatures(config?.tool_mobile_disabledfeatures || '');
}

export function isFeatureDisabled(
    name: string,
    config?: SitePublicConfig,
    disabledFeatures = getDisabledFeatures(config),
): boolean {
    // Compares whole names: 'NoDelegate_A' in the list doesn't disable 'NoDelegate_AB'.
    return disabledFeatures.split(',').includes(name);
}

export function getValidIdentityProviders(
    config?: SitePublicConfig,
    disabledFeatures = getDisabledFeatures(config),
): SiteIdentityProvider[] {
    const isDisabled = (name: string): boolean => isFeatureDisabled(`NoDelegate_${name}`, config, disabledFeatures);

    // This one feature turns off all providers at once, before any is looked at.
    if (!config || isDisabled('IdentityProviders')) {
        return [];
    }

    // An address of another host is not the site's own way to sign in.
    const prefixes = [config.wwwroot, config.httpswwwroot]
        .filter(Boolean)
        .map(root => CorePath.concatenatePaths(root, 'auth/oauth2/'));

    // Providers without a URL are dropped first, as the later checks need one. An `id` of 4 in the
    // URL is looked up as 'NoDelegate_IdentityProvider_4'. If the configuration has neither root,
    // there are no prefixes and no provider passes.
    return (config.identityproviders ?? []).filter(
        ({ url }) =>
            url &&
            prefixes.some(prefix => url.includes(prefix)) &&
            !isDisabled(`IdentityProvider_${CoreUrlUtils.extractUrlParams(url).id}`),
    );
}

export function getLogoUrl(config: SitePublicConfig): string | undefined {
    // An empty address is skipped like a missing one.
    return config.logourl || config.compactlogourl || undefined;
}
