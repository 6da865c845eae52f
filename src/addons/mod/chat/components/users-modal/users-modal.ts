import { Component, Input, type OnInit } from '@angular/core';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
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
    imports: [CoreLoadingComponent, CoreUserAvatarComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './users-modal.html',
})
export class AddonModChatUsersModalComponent implements OnInit {
    @Input() sessionId = '';
    @Input() cmId = 0;

    protected users: ChatUserRecord[] = [];
    protected loaded = false;
    protected readonly currentUserId = CoreSites.getCurrentSiteUserId();

    async ngOnInit(): Promise<void> {
        try {
            this.users = await AddonModChat.getChatUsers(this.sessionId, { cmId: this.cmId });
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_chat.errorwhilegettingchatusers', true);
        } finally {
            this.loaded = true;
        }
    }

    async closeModal(result?: ChatUsersPanelResult): Promise<void> {
        await ModalController.dismiss(result);
    }
}
