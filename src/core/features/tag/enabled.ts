/*
 * Tells whether a site offers tags: all the listed functions must be there and the feature not
 * switched off. Without a site the answer is no.
 */
import { CoreSites } from '@core/services/sites';
import { TAG_FEATURE } from '@core/site-protocol/tag';

const FUNCTIONS = ['core_tag_get_tagindex_per_area', 'core_tag_get_tag_cloud', 'core_tag_get_tag_collections'];

export function areTagsEnabled(site = CoreSites.getCurrentSite()): boolean {
    return !!site && FUNCTIONS.every(name => site.wsAvailable(name)) && !site.isFeatureDisabled(TAG_FEATURE);
}
