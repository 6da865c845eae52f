import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { AddonModForum } from '../services/forum';
import type { ForumDiscussionRecord } from '../services/types';

export interface DiscussionMenuResult {
    action: 'lock' | 'pin' | 'star';

    /** The new state. */
    value: boolean;
}

interface DiscussionPlace {
    forumId: number;
    cmId: number;
    canPin: boolean;
}

/** Whether the user can do something with the discussion as a whole. */
export function hasDiscussionMenu({ canlock, canfavourite }: ForumDiscussionRecord, canPin: boolean): boolean {
    return !!canlock || canfavourite !== false || canPin;
}

/** Lets the user star, pin or lock a discussion, whose record follows. */
export async function openDiscussionMenu(
    event: Event | undefined,
    discussion: ForumDiscussionRecord,
    { forumId, cmId, canPin }: DiscussionPlace,
): Promise<void> {
    const { AddonModForumDiscussionMenuComponent } = await import('../components/discussion-menu/discussion-menu');
    const result = await CoreDomUtils.openPopover<DiscussionMenuResult>({
        component: AddonModForumDiscussionMenuComponent,
        componentProps: { discussion, canPin },
        event,
    });
    if (!result) {
        return;
    }

    const discussionId = discussion.discussion;
    const { action, value } = result;
    const modal = await CoreDomUtils.showModalLoading('core.sending', true);
    let change: Partial<Pick<ForumDiscussionRecord, 'locked' | 'pinned' | 'starred'>>;

    try {
        if (action === 'lock') {
            change = { locked: await AddonModForum.setLockState(forumId, discussionId, value) };
        } else if (action === 'pin') {
            await AddonModForum.setPinState(discussionId, value);
            change = { pinned: value };
        } else {
            await AddonModForum.toggleFavouriteState(discussionId, value);
            change = { starred: value };
        }
    } finally {
        await modal.dismiss();
    }

    Object.assign(discussion, change);
    CoreEvents.trigger(
        'addon_mod_forum_change_discussion_status',
        { forumId, discussionId, cmId, ...change },
        CoreSites.getCurrentSiteId(),
    );
    await CoreDomUtils.showToast(`addon.mod_forum.${TOASTS[action]}`, true);
}

const TOASTS = { lock: 'lockupdated', pin: 'pinupdated', star: 'favouriteupdated' };
