import { CoreUser } from '@core/features/user/services/user';
import { CoreTextUtils } from '@core/services/utils/text';
import { CONVERSATION_TYPES } from '@core/site-protocol/messages';
import { ignoreErrors } from '@core/utils/promises';
import { AddonMessages } from '../services/messages';
import { setLastMessage } from '../services/messages/format';
import type {
    ConversationCounts,
    ConversationsPage,
    ConversationSummary,
    OfflineConversationMessage,
    OfflineMessage,
} from '../services/types';

export interface ConversationSection {
    /** Language keys. */
    title: string;
    emptyText: string;

    /** What the site is asked for. */
    type?: number;
    favourites: boolean;

    /** How many conversations the site has of it, once that is known. */
    count?: number;
    unread: number;
    loading: boolean;
    conversations: ConversationSummary[];

    /** How many of them are the site's. Others are there because of messages that wait. */
    loadedCount: number;
    canLoadMore: boolean;
    loadMoreError: boolean;
}

type WaitingMessage = OfflineMessage | OfflineConversationMessage;

/** The first page takes the place of all that was loaded, or only of what it holds; or it is the page after that. */
export type PagePlace = 'first' | 'newest' | 'next';

/** The conversations of a user: starred ones, groups, and those of two. At most one section is open. */
export class AddonMessagesConversationSections {
    readonly favourites = makeSection(
        { title: 'addon.messages.favourites', emptyText: 'addon.messages.nofavourites' },
        { favourites: true },
    );
    readonly group = makeSection(
        { title: 'addon.messages.groupconversations', emptyText: 'addon.messages.nogroupconversations' },
        { favourites: false, type: CONVERSATION_TYPES.GROUP },
    );
    readonly individual = makeSection(
        { title: 'addon.messages.individualconversations', emptyText: 'addon.messages.noindividualconversations' },
        { favourites: false, type: CONVERSATION_TYPES.INDIVIDUAL },
    );
    readonly all = [this.favourites, this.group, this.individual];
    expanded?: ConversationSection;

    get hasSome(): boolean {
        return this.all.some(({ conversations }) => conversations.length);
    }

    setCounts({ favourites, group, individual, self }: ConversationCounts): void {
        this.favourites.count = favourites;
        this.group.count = group;
        this.individual.count = individual + self;
    }

    setUnread({ favourites, group, individual, self }: ConversationCounts): void {
        this.favourites.unread = favourites;
        this.group.unread = group;
        this.individual.unread = individual + self;
    }

    /** The section to open first: what is unread comes before what is starred. */
    getFirst(): ConversationSection {
        const { favourites, group, individual } = this;

        if (favourites.count && !group.unread && !individual.unread) {
            return favourites;
        }

        return group.count && !individual.unread ? group : individual;
    }

    /** Where a conversation, or the news of one, belongs. */
    getSectionFor({ isfavourite, type }: { isfavourite?: boolean | number; type?: number }): ConversationSection {
        if (isfavourite) {
            return this.favourites;
        }

        return type === CONVERSATION_TYPES.GROUP ? this.group : this.individual;
    }

    /** A group is never found by one of its members. */
    find(
        conversationId?: number,
        userId?: number,
        sections: ConversationSection[] = this.all,
    ): ConversationSummary | undefined {
        return sections
            .filter(section => conversationId || section !== this.group)
            .flatMap(({ conversations }) => conversations)
            .find(({ id, userid }) => (conversationId ? id === conversationId : !!userId && userid === userId));
    }

    /** Takes in a page of the site, a first one with the messages that wait. */
    async setPage(
        section: ConversationSection,
        { conversations, canLoadMore }: ConversationsPage,
        waiting: WaitingMessage[],
        place: PagePlace = 'first',
    ): Promise<void> {
        const leaveOut = (list: ConversationSummary[], known: ConversationSummary[]): ConversationSummary[] => {
            const ids = new Set(known.map(({ id }) => id));

            return list.filter(({ id }) => !ids.has(id));
        };

        if (place === 'next') {
            Object.assign(section, {
                // What was written since the last page has moved some of the others to this one.
                conversations: [...section.conversations, ...leaveOut(conversations, section.conversations)],
                loadedCount: section.loadedCount + conversations.length,
                canLoadMore,
                loadMoreError: false,
            });

            return;
        }

        const end = conversations.at(-1)?.lastmessagedate ?? 0;
        // Who has scrolled further down stays there.
        const older =
            place === 'newest' && canLoadMore
                ? leaveOut(section.conversations, conversations).filter(
                      ({ id, lastmessagedate = 0 }) => id && lastmessagedate <= end,
                  )
                : [];
        const list = [...conversations, ...older];
        if (waiting.length) {
            await this.loadOfflineMessages(section, list, waiting);
            AddonMessages.sortConversations(list);
        }

        Object.assign(section, {
            conversations: list,
            loadedCount: conversations.length + older.length,
            canLoadMore: older.length ? section.canLoadMore : canLoadMore,
            loadMoreError: false,
        });
    }

    /** Moves a conversation to the section where it belongs now. */
    move(conversation: ConversationSummary): void {
        this.remove(conversation);

        const section = this.getSectionFor(conversation);
        section.count = section.count === undefined ? undefined : section.count + 1;
        section.conversations = AddonMessages.sortConversations([...section.conversations, conversation]);
    }

    remove(conversation: ConversationSummary): void {
        const section = this.all.find(({ conversations }) => conversations.includes(conversation));

        if (section) {
            section.count &&= section.count - 1;
            section.loadedCount = Math.max(section.loadedCount - 1, 0);
            section.conversations = section.conversations.filter(other => other !== conversation);
        }
    }

    /** Shows what waits as the last message of its conversation, also where the site has none yet. */
    private async loadOfflineMessages(
        section: ConversationSection,
        list: ConversationSummary[],
        waiting: WaitingMessage[],
    ): Promise<void> {
        for (const message of waiting) {
            const known = list.find(({ id, userid }) =>
                'touserid' in message ? userid === message.touserid : id === message.conversationid,
            );
            const conversation = known ?? (await this.makeConversation(section, message));

            if (!conversation) {
                continue;
            }

            setLastMessage(conversation, {
                message: message.text,
                timecreated: message.timecreated,
                isOwn: true,
                isPending: true,
            });
            if (!known) {
                list.push(conversation);
            }
        }
    }

    private async makeConversation(
        section: ConversationSection,
        message: WaitingMessage,
    ): Promise<ConversationSummary | undefined> {
        if ('touserid' in message) {
            if (section !== this.individual || this.find(undefined, message.touserid, [this.favourites])) {
                return undefined;
            }

            const user = await ignoreErrors(CoreUser.getProfile(message.touserid, undefined, true));

            return {
                id: 0,
                type: CONVERSATION_TYPES.INDIVIDUAL,
                name: CoreTextUtils.escapeHTML(user?.fullname),
                otherUser: user,
                userid: message.touserid,
                members: [],
                messages: [],
            };
        }

        const { conversation, conversationid } = message;

        return conversation && this.getSectionFor(conversation) === section
            ? {
                  ...conversation,
                  id: conversationid,
                  isfavourite: !!conversation.isfavourite,
                  members: [],
                  messages: [],
              }
            : undefined;
    }
}

function makeSection(
    texts: Pick<ConversationSection, 'title' | 'emptyText'>,
    filters: Pick<ConversationSection, 'type' | 'favourites'>,
): ConversationSection {
    return {
        ...texts,
        ...filters,
        unread: 0,
        loading: false,
        conversations: [],
        loadedCount: 0,
        canLoadMore: false,
        loadMoreError: false,
    };
}
