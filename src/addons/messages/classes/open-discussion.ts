import type { ActivatedRoute } from '@angular/router';
import { filter, merge, type Subscription } from 'rxjs';
import type { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreScreen } from '@core/services/screen';
import { isFalseOrZero } from '@core/utils/values';
import { MESSAGES_PAGE_NAME } from '../constants';
import type { ConversationSummary } from '../services/types';

export interface DiscussionPlace {
    conversationId?: number;

    /** The other person, where there is no conversation. */
    userId?: number;
}

export const isSamePlace = (
    { id, userid }: Partial<ConversationSummary>,
    { conversationId, userId }: DiscussionPlace,
): boolean => (conversationId ? id === conversationId : !!userId && userid === userId);

/** The `aria-current` of a row. Phones show a conversation in place of its list, so no row there is open. */
export const markOpenRow = (isOpen: boolean): 'page' | null => (isOpen && CoreScreen.isTablet ? 'page' : null);

/** Whether a list opens its first item by itself: there is room beside it, and the user hasn't gone elsewhere meanwhile. */
export const canOpenFirst = (route: ActivatedRoute): boolean => CoreScreen.isTablet && CoreNavigator.isStaying(route);

/** Opens a conversation beside a list where there is room, in place of the one that is there; else behind it. */
export async function openDiscussion(
    listPath: string,
    { conversationId, userId }: DiscussionPlace,
    splitView: CoreSplitViewComponent,
    options?: Pick<NavigationOptions, 'params' | 'replace'>,
): Promise<void> {
    const parent = CoreNavigator.getRelativePathToParent(`/${MESSAGES_PAGE_NAME}/${listPath}`);

    await CoreNavigator.navigate(`${parent}discussion/${conversationId ?? `user/${userId}`}`, {
        ...options,
        reset: CoreScreen.isTablet && !splitView.isNested,
    });
}

/** Calls back when the phone has got a message of the account, and when the user comes back to the app. */
export function onNewMessages(siteId: string, look: () => void): Subscription {
    const pushes = CorePushNotificationsDelegate.on('receive').pipe(
        filter(({ notif, site }) => isFalseOrZero(notif) && site === siteId),
    );

    return merge(pushes, CorePlatform.resume).subscribe(look);
}
