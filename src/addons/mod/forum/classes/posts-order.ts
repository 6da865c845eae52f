/*
 * Reads and stores the order in which the posts of a discussion are shown. The device's own
 * setting comes first, and the user's preference on the site is asked only if that setting gives
 * no known order.
 */
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { FORUM_DISPLAY_MODE_PREFERENCE, FORUM_DISPLAY_MODES } from '@core/site-protocol/forum';
import { ignoreErrors } from '@core/utils/promises';
import type { PostsOrder } from './thread';

/** Where the device keeps the order that the user has chosen here. */
const ORDER_SETTING = 'AddonModForumDiscussionSort';

export const POSTS_ORDERS: { value: PostsOrder; label: string }[] = [
    { value: 'nested', label: 'addon.mod_forum.modenested' },
    { value: 'flat-oldest', label: 'addon.mod_forum.modeflatoldestfirst' },
    { value: 'flat-newest', label: 'addon.mod_forum.modeflatnewestfirst' },
];

/** The order that the user has chosen here, or else on the site. */
export async function readPostsOrder(): Promise<PostsOrder> {
    const stored = await ignoreErrors(CoreSites.getCurrentSite()?.getLocalSiteConfig<string>(ORDER_SETTING));
    // A stored value that isn't among POSTS_ORDERS counts as none, so no unknown order gets to the
    // caller.
    const known = POSTS_ORDERS.find(({ value }) => value === stored);
    if (known) {
        return known.value;
    }

    // The preference is compared as a number. If it can't be read or matches neither case, the
    // posts come flat with the oldest first.
    switch (Number(await ignoreErrors(CoreUser.getUserPreference(FORUM_DISPLAY_MODE_PREFERENCE)))) {
        case FORUM_DISPLAY_MODES.NESTED:
            return 'nested';
        case FORUM_DISPLAY_MODES.FLAT_NEWEST:
            return 'flat-newest';
        default:
            return 'flat-oldest';
    }
}

export async function storePostsOrder(order: PostsOrder): Promise<void> {
    await CoreSites.getCurrentSite()?.setLocalSiteConfig(ORDER_SETTING, order);
}
