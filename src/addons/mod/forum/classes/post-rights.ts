import { CoreSites } from '@core/services/sites';
import { AddonModForum } from '../services/forum';
import type { ForumAccessInformation, ForumPostRecord } from '../services/types';

/**
 * Whether the app has to ask the site if the user may edit or delete a post. Older sites send posts without these rights.
 *
 * @param access If it says that the user can't edit and delete the posts of others, only their own posts are worth asking for.
 */
export function hasUnknownRights(
    { author, capabilities, id }: ForumPostRecord,
    access?: ForumAccessInformation,
): boolean {
    const site = CoreSites.getCurrentSite();

    return (
        id > 0 &&
        capabilities.edit === undefined &&
        capabilities.delete === undefined &&
        !!site?.wsAvailable('mod_forum_get_discussion_post') &&
        (AddonModForum.isUpdatePostAvailable() || AddonModForum.isDeletePostAvailable()) &&
        (author.id === site.getUserId() || access?.caneditanypost !== false || access.candeleteanypost !== false)
    );
}

/** Asks the site for the user's rights, and adds them to the post. */
export async function readRights(post: ForumPostRecord): Promise<void> {
    const { capabilities } = await AddonModForum.getDiscussionPost(post.id);

    post.capabilities.edit = !!capabilities.edit;
    post.capabilities.delete = !!capabilities.delete;
}
