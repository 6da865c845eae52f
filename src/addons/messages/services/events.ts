import type { ConversationCounts } from './types';

/** Names of the feature's events. They stand apart, for those who only listen. All carry the id of their site. */
export const AddonMessagesEvents = {
    /** Somebody has asked the site how many conversations are unread. */
    UNREAD_CONVERSATION_COUNTS: 'addon_messages_unread_conversation_counts_event',

    /** Somebody has asked the site how many people want to be contacts. */
    CONTACT_REQUESTS_COUNT: 'addon_messages_contact_requests_count_event',

    /** What the user has to do with a person is different now. */
    MEMBER_INFO_CHANGED: 'addon_messages_member_info_changed_event',

    /** The user has read a conversation. */
    READ_CHANGED: 'addon_messages_read_changed_event',

    /** An open conversation has another last message. */
    NEW_MESSAGE: 'addon_messages_new_message_event',

    /** A conversation is starred, muted or gone. */
    UPDATE_CONVERSATION_LIST: 'addon_messages_update_conversation_list_event',

    /** The list beside a conversation is asked to open another one. */
    OPEN_CONVERSATION: 'addon_messages_open_conversation_event',
} as const;

interface OfSite {
    siteId: string;
}

/** Exactly one of the flags is true. */
export interface MemberInfoChangedData extends OfSite {
    userId: number;
    userBlocked?: boolean;
    userUnblocked?: boolean;
    contactRequestCreated?: boolean;
    contactRequestConfirmed?: boolean;
    contactRequestDeclined?: boolean;
    contactRemoved?: boolean;
}

export interface NewMessageData extends OfSite {
    conversationId?: number;
    userId?: number;

    /** HTML. Empty when the conversation is. */
    message: string;

    /** Milliseconds. */
    timecreated: number;
    isfavourite: boolean;
    type?: number;

    /** The user has written it. */
    isOwn: boolean;

    /** It is not on the site yet. */
    isPending: boolean;
}

export interface UpdateConversationListData extends OfSite {
    conversationId: number;
    action: 'favourite' | 'mute' | 'delete';

    /** Whether it is starred or muted now. */
    value?: boolean;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        addon_messages_unread_conversation_counts_event: ConversationCounts & OfSite;
        addon_messages_contact_requests_count_event: OfSite & { count: number };
        addon_messages_member_info_changed_event: MemberInfoChangedData;
        addon_messages_read_changed_event: OfSite & { conversationId?: number; userId?: number };
        addon_messages_new_message_event: NewMessageData;
        addon_messages_update_conversation_list_event: UpdateConversationListData;
        addon_messages_open_conversation_event: OfSite & { userId: number };
    }
}
