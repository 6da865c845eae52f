import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { type AddonModForumDiscussionsSource, type ForumListItem, isNewDiscussionForm } from './discussions-source';

/** The list of discussions, and which of them is open beside it. */
export class AddonModForumDiscussionsManager extends CoreListItemsManager<
    ForumListItem,
    AddonModForumDiscussionsSource
> {
    /** Nobody has to write who only looks in. */
    protected override getDefaultItem(): ForumListItem | null {
        return this.items.find(item => !isNewDiscussionForm(item)) ?? null;
    }
}
