import { CoreNavigator } from '@core/services/navigator';
import { toSiteUrl } from '@core/utils/web-address';

/** The site that a sign-in page is opened for, in the parsed form that `siteGateGuard` has checked. Empty without one. */
export function getRouteSiteUrl(): string {
    return toSiteUrl(String(CoreNavigator.getRouteParam('siteUrl') ?? '')) ?? '';
}
