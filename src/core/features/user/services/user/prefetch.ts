import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import type { CoreLogger } from '@core/singletons/logger';
import { CoreUrl } from '@core/singletons/url';
import { CoreUserHelper } from '../user-helper';
import type { UserSummary } from '../types';

const DEFAULT_PICTURE_PATH = '/theme/image.php';

/** Loads each person once, with their picture. Who can't be loaded is left out. */
export async function prefetchProfiles(
    userIds: unknown[],
    siteId: string,
    getProfile: (userId: number) => Promise<UserSummary>,
    logger: CoreLogger,
): Promise<void> {
    const ids = new Set(userIds.filter(id => id !== null).map(Number));

    await Promise.all(
        [...ids]
            .filter(id => id > 0)
            .map(async id => {
                try {
                    const { profileimageurl } = await getProfile(id);
                    if (profileimageurl) {
                        await CoreFilepool.addToQueueByUrl(siteId, profileimageurl);
                    }
                } catch (error) {
                    logger.warn(`Ignore error when prefetching user ${id}`, error);
                }
            }),
    );
}

/** Downloads the pictures that stand in a member of the records. */
export async function prefetchUserAvatars(
    entries: object[],
    propertyName: string,
    siteId: string,
    logger: CoreLogger,
): Promise<void> {
    const site = await CoreSites.getSite(siteId);
    const urls = new Set(
        entries
            .filter(entry => {
                const url = (entry as Record<string, string | undefined>)[propertyName];

                return url && !hasInitialsInPlaceOf(url, entry, site.getURL());
            })
            .map(entry => (entry as Record<string, string>)[propertyName]),
    );

    await Promise.all(
        [...urls].map(async url => {
            try {
                await CoreFilepool.addToQueueByUrl(siteId, url);
            } catch (error) {
                logger.warn(`Ignore error when prefetching user avatar ${url}`, error);
            }
        }),
    );
}

/** The app draws initials where the site has only its standard picture. */
function hasInitialsInPlaceOf(url: string, entry: object, siteUrl: string): boolean {
    if (!('firstname' in entry) && !('lastname' in entry)) {
        return false;
    }

    const sitePath = (CoreUrl.parse(siteUrl)?.path ?? '').replace(/\/$/, '');
    const path = CoreUrl.parse(url)?.path;

    return (
        (path === DEFAULT_PICTURE_PATH || path === sitePath + DEFAULT_PICTURE_PATH) &&
        !!CoreUserHelper.getUserInitials(entry as { firstname?: string; lastname?: string })
    );
}
