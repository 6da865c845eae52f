/*
 * Derives a site's name and the state of its features from site info that may be missing.
 */
import { getFixedSites } from '@core/services/sites/fixed-sites';
import type { SiteInfo } from './types';

export async function getSiteName(info?: SiteInfo): Promise<string> {
    if (info?.sitename) {
        return info.sitename;
    }

    const fixedSites = await getFixedSites();

    return fixedSites.length === 1 ? (fixedSites[0].name ?? '') : '';
}

export function canUseAdvancedFeature(info: SiteInfo | undefined, name: string, whenUndefined: boolean): boolean {
    const feature = info?.advancedfeatures?.find(feature => feature.name === name);

    // A listed feature with value 0 is off; `whenUndefined` decides only when the name isn't
    // listed.
    return feature ? feature.value !== 0 : whenUndefined;
}
