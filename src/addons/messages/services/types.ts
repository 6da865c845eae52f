import type { NotificationPreferences } from '@addons/notifications/services/types';

/** Somebody who takes part in a conversation, as the user sees them. */
export interface ConversationMember {
    id: number;
    fullname: string;
    profileurl?: string;
    profileimageurl?: string;
    profileimageurlsmall?: string;

    /** Unknown when the person hides it. */
    isonline?: boolean | null;
    showonlinestatus?: boolean;

    /** By the user. */
    isblocked?: boolean;
    iscontact?: boolean;
    isdeleted?: boolean;
    canmessage?: boolean | null;
    canmessageevenifblocked?: boolean | null;

    /** Takes messages of contacts only. */
    requirescontact?: boolean | null;

    /** Unanswered ones between the two, when they were asked for. */
    contactrequests?: ContactRequest[];
}

export interface ContactRequest {
    id: number;

    /** Who has asked. */
    userid: number;
    requesteduserid: number;
    timecreated: number;
}

/** A message in the site's record of its conversation. */
export interface SummaryMessage {
    id: number;
    useridfrom: number;

    /** HTML. */
    text: string;

    /** Seconds. */
    timecreated: number;
}

/** A conversation, with its newest message. */
export interface ConversationSummary {
    id: number;

    /** HTML. */
    name?: string | null;
    subname?: string | null;
    imageurl?: string | null;

    /** One of `CONVERSATION_TYPES`. */
    type: number;
    membercount?: number;
    isfavourite?: boolean;
    ismuted?: boolean;
    isread?: boolean;
    unreadcount?: number | null;
    candeletemessagesforallusers?: boolean;
    members: ConversationMember[];
    messages: SummaryMessage[];

    // Added by the app.

    /** HTML. */
    lastmessage?: string;

    /** Seconds. */
    lastmessagedate?: number;
    sentfromcurrentuser?: boolean;

    /** The last message waits on the device. */
    lastmessagepending?: boolean;

    // Of conversations that are no groups: the other one, or the user in notes to themselves.
    otherUser?: ConversationMember;
    userid?: number;
    showonlinestatus?: boolean;
    isonline?: boolean | null;
    isblocked?: boolean;
}

/** A message on the site or, without an id, one that waits on the device. */
export interface ConversationMessage {
    id?: number;
    useridfrom: number;

    /** HTML. */
    text: string;

    /** Milliseconds. */
    timecreated: number;
    pending?: boolean;
}

/** A message that waits for a person. */
export interface OfflineMessage extends ConversationMessage {
    id?: undefined;
    touserid: number;
    smallmessage: string;
    pending: true;
}

/** A message that waits for a conversation. */
export interface OfflineConversationMessage extends ConversationMessage {
    id?: undefined;
    conversationid: number;

    /** How the conversation looks in lists. */
    conversation?: StoredConversation;
    pending: true;
}

export interface StoredConversation {
    name: string;
    subname: string;
    imageurl: string;
    isfavourite: 0 | 1;
    type: number;
}

export interface ConversationsPage {
    conversations: ConversationSummary[];
    canLoadMore: boolean;
}

export interface ConversationMessagesPage {
    /** Of the conversation. */
    id: number;

    /** Who has written the messages. */
    members: ConversationMember[];
    messages: ConversationMessage[];
    canLoadMore: boolean;
}

/** Where an answer may come from. Without a choice, as the site's other answers. */
export interface Freshness {
    /** What is stored does, however old. */
    forceCache?: boolean;

    /** Nothing but what is stored. */
    onlyCache?: boolean;

    /** Nothing but the site's answer. */
    ignoreCache?: boolean;

    /** What is stored, brought up to date. */
    mustBeStored?: boolean;
}

/** What comes with a conversation: its newest message and two members, unless told otherwise. */
export interface ConversationOptions extends Freshness {
    siteId?: string;
    userId?: number;
    messageOffset?: number;
    messageLimit?: number;
    newestFirst?: boolean;
    memberOffset?: number;
    memberLimit?: number;

    /** Adds to each member what they and the user have asked each other. */
    includeContactRequests?: boolean;

    /** Adds to each member whether the user may write to them. */
    includePrivacyInfo?: boolean;
}

export interface ConversationMessagesOptions extends Freshness {
    siteId?: string;
    userId?: number;

    /** How many of the newest are left out. */
    limitFrom?: number;

    /** 0 reads all. */
    limitTo?: number;

    /** Seconds. Leaves out what is older. */
    timeFrom?: number;
    newestFirst?: boolean;

    /** Leaves out those that wait on the device. */
    excludePending?: boolean;
}

/** How many conversations there are of each kind, or how many of them are unread. */
export interface ConversationCounts {
    favourites: number;
    individual: number;
    group: number;

    /** 0 while the notes to oneself are starred. */
    self: number;
}

/** A message on sites without conversations. */
export interface LegacyMessage extends ConversationMessage {
    useridto?: number;

    /** The short form of the text. */
    smallmessage?: string;

    /** Milliseconds. 0 while nobody has read it. */
    timeread?: number;

    /** Only those of the site have it. */
    read?: boolean;
    userfromfullname?: string;
    usertofullname?: string;
}

/** What the user and another person have written to each other, on sites without conversations. */
export interface LegacyDiscussion {
    fullname: string;
    profileimageurl?: string;

    /** How many messages the user hasn't read. */
    unread: number;

    /** The newest. */
    message?: {
        id?: number;
        isOwn: boolean;

        /** The other person. */
        user: number;
        message: string;

        /** Milliseconds. */
        timecreated: number;
        pending?: boolean;
    };
}

/** Whether the site has a message, with the site's record of it or one that stands for it. */
export interface SendMessageResult {
    sent: boolean;
    message: SentMessage;
}

export interface SentMessage {
    /** Of messages to a conversation. -1 while it waits. */
    id?: number;

    /** The same of messages to a person. */
    msgid?: number;
    useridfrom?: number;
    text?: string;

    /** Seconds when the site has it, milliseconds while it waits. */
    timecreated?: number;
    conversationid?: number;
    candeletemessagesforallusers?: boolean;
    errormessage?: string;
}

/** What lists know of a person. */
export interface UserInList {
    id: number;
    fullname: string;
    profileimageurl?: string;
    isblocked?: boolean;
    isonline?: boolean | null;
    showonlinestatus?: boolean;
}

/** The people of older sites, by what the user has to do with them. */
export interface ContactGroups {
    online: UserInList[];
    offline: UserInList[];
    strangers: UserInList[];
    blocked?: UserInList[];
    [group: string]: UserInList[] | undefined;
}

export interface ContactsPage {
    contacts: UserInList[];
    canLoadMore: boolean;
}

export interface ContactRequestsPage {
    requests: UserInList[];
    canLoadMore: boolean;
}

export interface UserSearchResult {
    contacts: UserInList[];
    nonContacts: UserInList[];
    canLoadMoreContacts: boolean;
    canLoadMoreNonContacts: boolean;
}

/** A message that holds the words of a search, with the other person of its conversation. */
export interface FoundMessage {
    userid: number;
    fullname: string;
    profileimageurl?: string;
    isblocked?: boolean;

    /** Of the message. */
    messageid?: number;

    /** HTML of the message. */
    lastmessage?: string | null;

    /** Seconds. */
    lastmessagedate?: number;
    conversationid?: number;
}

export interface MessageSearchResult {
    messages: FoundMessage[];
    canLoadMore: boolean;
}

export interface MessagePreferences extends NotificationPreferences {
    /** One of `MESSAGE_PRIVACY`. On older sites whether only contacts may write. */
    blocknoncontacts: number | boolean;
}
