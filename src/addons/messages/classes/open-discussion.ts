import type { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { MESSAGES_PAGE_NAME } from '../constants';

export interface DiscussionPlace {
    conversationId?: number;

    /** The other person, where there is no conversation. */
    userId?: number;
}

/** Opens a conversation beside a list where there is room, in place of the one that is there; else behind it. */
export async function openDiscussion(
    listPath: string,
    { conversationId, userId }: DiscussionPlace,
    splitView: CoreSplitViewComponent,
    params?: NavigationOptions['params'],
): Promise<void> {
    const parent = CoreNavigator.getRelativePathToParent(`/${MESSAGES_PAGE_NAME}/${listPath}`);

    await CoreNavigator.navigate(`${parent}discussion/${conversationId ?? `user/${userId}`}`, {
        params,
        reset: CoreScreen.isTablet && !splitView.isNested,
    });
}
