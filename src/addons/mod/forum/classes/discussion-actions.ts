import { CoreChoiceMenuComponent, type MenuChoice } from '@core/components/choice-menu/choice-menu';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModForum } from '../services/forum';
import type { ForumDiscussionRecord } from '../services/types';

type Flags = Partial<Pick<ForumDiscussionRecord, 'locked' | 'pinned' | 'starred'>>;

interface DiscussionPlace {
    forumId: number;
    cmId: number;
    canPin: boolean;
}

/** Whether the user can do something with the discussion as a whole. */
export function hasDiscussionMenu(discussion: ForumDiscussionRecord, canPin: boolean): boolean {
    return Object.values(getRights(discussion, canPin)).includes(true);
}

/** Lets the user star, pin or lock a discussion, whose record follows. */
export async function openDiscussionMenu(
    event: Event | undefined,
    discussion: ForumDiscussionRecord,
    place: DiscussionPlace,
): Promise<void> {
    await CoreChoiceMenuComponent.open(event, getDiscussionChoices(discussion, place));
}

/** What the user can do with the discussion as a whole. */
export function getDiscussionChoices(
    discussion: ForumDiscussionRecord,
    { forumId, cmId, canPin }: DiscussionPlace,
): MenuChoice[] {
    const { discussion: id, locked, pinned, starred } = discussion;
    const rights = getRights(discussion, canPin);
    const change = async (toast: string, send: () => Promise<Flags>): Promise<void> => {
        await CoreDomUtils.whileLoading(async () => {
            const flags = await send();
            Object.assign(discussion, flags);
            await ignoreErrors(AddonModForum.storeChange(forumId, id, flags));
            CoreEvents.trigger(
                'addon_mod_forum_change_discussion_status',
                { forumId, discussionId: id, cmId, ...flags },
                CoreSites.getCurrentSiteId(),
            );
        }, 'core.sending');

        await CoreDomUtils.showToast(toast, true);
    };
    const choices: (MenuChoice | false)[] = [
        rights.canStar && {
            icon: starred ? 'far-star' : 'fas-star',
            label: starred ? 'addon.mod_forum.removefromfavourites' : 'addon.mod_forum.addtofavourites',
            run: () =>
                change('addon.mod_forum.favouriteupdated', async () => {
                    await AddonModForum.toggleFavouriteState(id, !starred);

                    return { starred: !starred };
                }),
        },
        rights.canPin && {
            icon: 'fas-thumbtack',
            label: pinned ? 'addon.mod_forum.unpindiscussion' : 'addon.mod_forum.pindiscussion',
            run: () =>
                change('addon.mod_forum.pinupdated', async () => {
                    await AddonModForum.setPinState(id, !pinned);

                    return { pinned: !pinned };
                }),
        },
        rights.canLock && {
            icon: locked ? 'fas-lock-open' : 'fas-lock',
            label: locked ? 'addon.mod_forum.unlockdiscussion' : 'addon.mod_forum.lockdiscussion',
            run: () =>
                change('addon.mod_forum.lockupdated', async () => ({
                    locked: await AddonModForum.setLockState(forumId, id, !locked),
                })),
        },
    ];

    return choices.filter(choice => !!choice);
}

/** Older sites lack the functions, and say nothing of stars. */
function getRights(
    { canlock, canfavourite }: ForumDiscussionRecord,
    canPin: boolean,
): Record<'canStar' | 'canPin' | 'canLock', boolean> {
    const isAvailable = (name: string): boolean => !!CoreSites.getCurrentSite()?.wsAvailable(`mod_forum_${name}`);

    return {
        canStar: canfavourite !== false && isAvailable('toggle_favourite_state'),
        canPin: canPin && isAvailable('set_pin_state'),
        canLock: !!canlock && isAvailable('set_lock_state'),
    };
}
