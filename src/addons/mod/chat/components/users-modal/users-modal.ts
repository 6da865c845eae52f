import { Component, Input } from '@angular/core';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreSites } from '@core/services/sites';
import { ModalController } from '@core/singletons/ionic';
import { AddonModChat, type ChatUserRecord } from '../../services/chat';

export interface ChatUsersPanelResult {
    /** Name of whom the user wants to write to. */
    talkTo?: string;

    /** Id of whom the user calls. */
    beepTo?: number;
}

/** The people in a chat room, to write to one of them or to call one. */
@Component({
    selector: 'addon-mod-chat-users-modal',
    imports: [CoreLoadedComponent, CoreUserAvatarComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './users-modal.html',
})
export class AddonModChatUsersModalComponent {
    @Input() sessionId = '';
    @Input() cmId = 0;

    protected readonly currentUserId = CoreSites.getCurrentSiteUserId();
    protected readonly users = new CorePages<ChatUserRecord>(async () => ({
        items: (await AddonModChat.getChatUsers(this.sessionId, { cmId: this.cmId })).users,
        hasMoreItems: false,
    }));
    protected readonly loader = new CoreLoader({
        list: this.users,
        errorText: 'addon.mod_chat.errorwhilegettingchatusers',
    });

    async closeModal(result?: ChatUsersPanelResult): Promise<void> {
        await ModalController.dismiss(result);
    }
}
