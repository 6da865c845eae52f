/*
 * Shows a group conversation with its members, who are read page by page, and hands the chosen
 * member's id back to whoever opened the modal. The loader drives both: its `read` fetches the
 * conversation and reloads the members, and its `forget` invalidates the stored answers of both.
 * Results are held back until the function returned by the read is called, so the two appear
 * together.
 */
import { Component, Input } from '@angular/core';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreSites } from '@core/services/sites';
import { ModalController } from '@core/singletons/ionic';
import { allPromises } from '@core/utils/promises';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import type { ConversationMember, ConversationSummary } from '../../services/types';

/** Who is in a group conversation. Closes with the id of whom the user wants to write to. */
@Component({
    selector: 'page-addon-messages-conversation-info',
    imports: [CoreFormatTextDirective, CoreLoadedComponent, CoreUserAvatarComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './conversation-info.html',
})
export class AddonMessagesConversationInfoComponent {
    @Input({ required: true }) conversationId!: number;

    protected conversation?: ConversationSummary;
    protected readonly members = new CorePages<ConversationMember>(
        async page => {
            // The service counts members, not pages, so page 2 starts after two times
            // `LIMIT_MESSAGES`.
            const offset = page * AddonMessagesProvider.LIMIT_MESSAGES;
            const { members, canLoadMore } = await AddonMessages.getConversationMembers(this.conversationId, offset);

            return { items: members, hasMoreItems: canLoadMore };
        },
        ({ id }) => id,
    );
    protected readonly loader = new CoreLoader({
        list: this.members,
        // The arrow function puts off the use of `conversationId`: Angular sets inputs only after
        // the field initialisers have run.
        read: () => this.readConversation(),
        forget: () =>
            allPromises([
                AddonMessages.invalidateConversation(this.conversationId),
                AddonMessages.invalidateConversationMembers(this.conversationId),
            ]),
    });
    protected readonly currentUserId = CoreSites.getCurrentSiteUserId();

    /**
     * Without an id, the modal closes with `undefined`, which means that nobody was chosen.
     */
    protected async closeModal(userId?: number): Promise<void> {
        await ModalController.dismiss(userId);
    }

    private async readConversation(): Promise<ShowContent> {
        // Both requests run at the same time. If one of them rejects, the whole read rejects and
        // `conversation` keeps its former value.
        const [conversation, showMembers] = await Promise.all([
            AddonMessages.getConversation(this.conversationId, { includePrivacyInfo: true }),
            this.members.reload({}),
        ]);

        // Assigning only in here keeps the old conversation in place while the new one is being
        // read.
        return () => {
            this.conversation = conversation;
            showMembers();
        };
    }
}
