import { Component, Input, type OnInit } from '@angular/core';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ModalController } from '@core/singletons/ionic';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { AddonMessages } from '../../services/messages';
import type { ConversationMember, ConversationSummary } from '../../services/types';

/** Who is in a group conversation. Closes with the id of whom the user wants to write to. */
@Component({
    selector: 'page-addon-messages-conversation-info',
    imports: [
        CoreFormatTextDirective,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './conversation-info.html',
})
export class AddonMessagesConversationInfoComponent implements OnInit {
    @Input({ required: true }) conversationId!: number;

    protected loaded = false;
    protected conversation?: ConversationSummary;
    protected members: ConversationMember[] = [];
    protected canLoadMore = false;
    protected loadMoreError = false;
    protected readonly currentUserId = CoreSites.getCurrentSiteUserId();

    async ngOnInit(): Promise<void> {
        await this.fetchMembers(true);
        this.loaded = true;
    }

    protected async fetchMembers(isFirst: boolean): Promise<void> {
        try {
            const offset = isFirst ? 0 : this.members.length;
            const [conversation, { members, canLoadMore }] = await Promise.all([
                this.conversation ?? AddonMessages.getConversation(this.conversationId, { includePrivacyInfo: true }),
                AddonMessages.getConversationMembers(this.conversationId, offset),
            ]);

            this.conversation = conversation;
            this.members = isFirst ? members : [...this.members, ...members];
            this.canLoadMore = canLoadMore;
            this.loadMoreError = false;
        } catch (error) {
            this.loadMoreError = true;
            void CoreDomUtils.showErrorModal(error);
        }
    }

    protected async loadMore(complete: () => void): Promise<void> {
        await this.fetchMembers(!this.members.length);
        complete();
    }

    protected async refreshData(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(
            allPromises([
                AddonMessages.invalidateConversation(this.conversationId),
                AddonMessages.invalidateConversationMembers(this.conversationId),
            ]),
        );
        this.conversation = undefined;
        await this.fetchMembers(true);
        void refresher?.complete();
    }

    protected async closeModal(userId?: number): Promise<void> {
        await ModalController.dismiss(userId);
    }
}
