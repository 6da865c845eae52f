/*
 * Keeps conversations between people: it reads and writes messages, and describes conversations
 * and their members in the form that calls answer with. The tables of the site hold the shared
 * state, namely conversations, messages, relations and a state row for a conversation and a
 * member. Reading goes through getMessages, which decides what a member can see at this moment;
 * unread counts, lists and descriptions build on its result. Writing checks length and permission
 * first, then stores the message and sometimes an answer dated ahead, which reading holds back
 * until its time has come.
 */
import { CONVERSATION_TYPES, MESSAGE_PRIVACY, MESSAGE_PRIVACY_PREFERENCE } from '../../src/core/site-protocol/messages';
import {
    ANSWER_DELAYS,
    ANSWERS,
    type Conversation,
    conversations,
    type ConversationState,
    conversationStates,
    type Message,
    messages,
    relations,
} from '../content/conversations';
import { fullName, type User } from '../content/people';
import type { Site } from '../site';
import type { Call } from './call';
import { now } from './clock';
import { noPermission, refusal } from './errors';
import { getPictureUrl } from './people';
import { bool, int, list, record, text } from './types';

/**
 * Counts the characters of the HTML as sent, so tags use up some of the room.
 */
const MAX_LENGTH = 4_096;
const ONLINE_SECONDS = 300;

/**
 * Fields that may be null belong to the privacy details, apart from isonline. The list of contact
 * requests is missing altogether unless a call asks for it.
 */
export const memberFields = {
    id: int(),
    fullname: text(),
    profileurl: text(),
    profileimageurl: text(),
    profileimageurlsmall: text(),
    isonline: bool().nullable(),
    showonlinestatus: bool(),
    isblocked: bool(),
    iscontact: bool(),
    isdeleted: bool(),
    canmessageevenifblocked: bool().nullable(),
    canmessage: bool().nullable(),
    requirescontact: bool().nullable(),
    contactrequests: list({ id: int(), userid: int(), requesteduserid: int(), timecreated: int() }).optional(),
};

export const messageFields = { id: int(), useridfrom: int(), text: text(), timecreated: int() };

export const conversationFields = {
    id: int(),
    name: text().optional(),
    subname: text().nullable(),
    imageurl: text().nullable(),
    type: int(),
    membercount: int(),
    ismuted: bool(),
    isfavourite: bool(),
    isread: bool(),
    unreadcount: int().nullable(),
    members: list(memberFields),
    messages: list(messageFields),
    candeletemessagesforallusers: bool(),
};

/** Refuses those who ask for what belongs to somebody else. 0 stands for the caller. */
export function requireOwn({ user }: Call, userId: number): void {
    // An id of 0 is falsy and so passes without a comparison.
    if (userId && userId !== user.id) {
        throw noPermission('Read the messages of others');
    }
}

/**
 * Membership is checked here, so callers that get their conversation this way can go on to its
 * messages without asking again.
 */
export function getConversationFor({ site, user }: Call, id: number): Conversation {
    const conversation = site.rows(conversations).get(id);

    if (!conversation.members.includes(user.id)) {
        throw refusal('usernotinconversation', 'You are not in this conversation.');
    }

    return conversation;
}

/**
 * Adds a row when there is none yet, so callers needn't handle a missing state. Even a plain read,
 * such as counting unread messages, can therefore write to the table.
 */
export const getState = (site: Site, conversation: number, user: number): ConversationState =>
    site.rows(conversationStates).first({ conversation, user }) ??
    site.rows(conversationStates).add({ conversation, user });

/** What a member sees of a conversation, the oldest first. */
export function getMessages(site: Site, conversation: number, user: number): Message[] {
    // The comparison with now() holds back answers that write has stored with a later time.
    // Messages of the same second are put in the order of their ids, which keeps paging stable.
    return site
        .rows(messages)
        .all.filter(
            message =>
                message.conversation === conversation &&
                message.timecreated <= now() &&
                !message.hiddenFor?.includes(user),
        )
        .sort((a, b) => a.timecreated - b.timecreated || a.id - b.id);
}

/** The conversations of the caller in which something was written, the newest first. */
export function getConversations(call: Call): { conversation: Conversation; seen: Message[] }[] {
    const { site, user } = call;

    // Groups stay in the list even when nothing was written in them; their missing time counts as
    // 0, which puts them last. The messages are handed on as "seen" so that callers needn't
    // collect them again.
    return site
        .rows(conversations)
        .all.filter(({ members }) => members.includes(user.id))
        .map(conversation => ({ conversation, seen: getMessages(site, conversation.id, user.id) }))
        .filter(({ conversation, seen }) => seen.length || conversation.type === CONVERSATION_TYPES.GROUP)
        .sort((a, b) => (b.seen.at(-1)?.timecreated ?? 0) - (a.seen.at(-1)?.timecreated ?? 0));
}

/**
 * One's own messages never count as unread. Without a reading time it is 0, so whatever others
 * wrote counts. With a reading time of 100, messages of others from 90, 100 and 110 give 1, as the
 * one from 100 is taken as read.
 */
export function countUnread({ site, user }: Call, conversation: number, seen: Message[]): number {
    const { timeread = 0 } = getState(site, conversation, user.id);

    return seen.filter(message => message.user !== user.id && message.timecreated > timeread).length;
}

export const toMessage = (call: Call, { id, user, text, timecreated }: Message) => ({
    id,
    useridfrom: user,
    text: call.html(text),
    timecreated,
});

export const describeMessages = (call: Call, found: Message[]) => found.map(message => toMessage(call, message));

/** What comes with a single conversation. */
export const messageParameters = {
    messagelimit: int().default(100),
    messageoffset: int().default(0),
    newestmessagesfirst: bool().default(true),
};
export const partsParameters = {
    includecontactrequests: bool(),
    includeprivacyinfo: bool(),
    memberlimit: int().default(0),
    memberoffset: int().default(0),
    ...messageParameters,
};

interface MessagesWanted {
    messageoffset: number;
    messagelimit: number;
    newestmessagesfirst: boolean;
}

/**
 * Without messages, describeConversation shows just the latest one. An empty list is kept as it is
 * and shows none.
 */
interface Parts {
    messages?: Message[];
    memberoffset?: number;
    memberlimit?: number;
    includecontactrequests?: boolean;
    includeprivacyinfo?: boolean;
}

/**
 * The unread count rests on everything the caller can see, not on the messages picked for the
 * answer, so paging doesn't change it.
 */
export function describeConversation(call: Call, conversation: Conversation, parts: Parts = {}) {
    const { site, user } = call;
    const { id, type, name, subname, members } = conversation;
    const seen = getMessages(site, id, user.id);
    const { isfavourite, ismuted } = getState(site, id, user.id);
    const unread = countUnread(call, id, seen);
    const { memberoffset = 0, memberlimit = 0 } = parts;
    // Only groups are paged: offset 10 and limit 5 give the members at places 10 to 14, and limit
    // 0 gives the rest of the list. Elsewhere the caller is left out, except in a conversation
    // with oneself, which would otherwise have no members to show.
    const shown =
        type === CONVERSATION_TYPES.GROUP
            ? members.slice(memberoffset, memberlimit ? memberoffset + memberlimit : undefined)
            : members.filter(member => member !== user.id || type === CONVERSATION_TYPES.SELF);

    return {
        id,
        ...(name && { name: call.html(name) }),
        subname: subname ? call.html(subname) : null,
        imageurl: null,
        type,
        membercount: members.length,
        ismuted: !!ismuted,
        isfavourite: !!isfavourite,
        isread: !unread,
        unreadcount: unread || null,
        members: shown.map(member =>
            describeMember(call, site.users.get(member), parts.includecontactrequests, parts.includeprivacyinfo),
        ),
        messages: describeMessages(call, parts.messages ?? seen.slice(-1)),
        candeletemessagesforallusers: user.isAdmin,
    };
}

/** The conversation with those of its messages and members that a call asks for. */
export function describeWithParts(call: Call, conversation: Conversation, parts: MessagesWanted & Parts) {
    // The local name hides the table of messages within this function. The picked messages are
    // spread in last, so they take the place of any that came with the parts.
    const messages = pick(getMessages(call.site, conversation.id, call.user.id), parts);

    return describeConversation(call, conversation, { ...parts, messages });
}

export function describeMember({ site, user }: Call, member: User, withRequests = false, withPrivacy = false) {
    // This is the block set by the caller against the member. The opposite direction matters for
    // canWriteTo, which decides whether the caller may write.
    const isBlocked = !!site.rows(relations).first({ kind: 'block', from: user.id, to: member.id });
    const canMessage = canWriteTo(site, user, member);

    // Privacy details are null unless asked for, which tells "not asked" from "no". Somebody
    // counts as online 299 seconds after the last access, but not after 300. Requests are taken in
    // both directions between the two people.
    return {
        id: member.id,
        fullname: fullName(member),
        profileurl: `${site.url}/user/profile.php?id=${member.id}`,
        profileimageurl: getPictureUrl(site, member),
        profileimageurlsmall: getPictureUrl(site, member, 'f2'),
        isonline: now() - member.lastaccess < ONLINE_SECONDS,
        showonlinestatus: true,
        isblocked: isBlocked,
        iscontact: areContacts(site, user.id, member.id),
        isdeleted: false,
        canmessageevenifblocked: withPrivacy ? member.isAdmin : null,
        canmessage: withPrivacy ? canMessage : null,
        requirescontact: withPrivacy ? getPrivacy(member) === MESSAGE_PRIVACY.ONLYCONTACTS : null,
        ...(withRequests && {
            contactrequests: site
                .rows(relations)
                .where({ kind: 'request' })
                .filter(
                    ({ from, to }) => (from === user.id && to === member.id) || (from === member.id && to === user.id),
                )
                .map(({ id, from, to }) => ({ id, userid: from, requesteduserid: to, timecreated: now() - 86_400 })),
        }),
    };
}

/**
 * A contact is stored once, in either direction, so both have to be tried.
 */
export const areContacts = (site: Site, one: number, other: number): boolean =>
    !!site.rows(relations).first({ kind: 'contact', from: one, to: other }) ||
    !!site.rows(relations).first({ kind: 'contact', from: other, to: one });

/** The people on the other side of the caller's relations. */
export function getRelated({ site, user }: Call, kind: 'contact' | 'block'): User[] {
    // Contacts count whichever side they were stored from, while blocks count only for the one who
    // set them. The map then takes the end of the relation that isn't the caller.
    return site
        .rows(relations)
        .where({ kind })
        .filter(({ from, to }) => from === user.id || (kind === 'contact' && to === user.id))
        .map(({ from, to }) => site.users.get(from === user.id ? to : from))
        .sort((a, b) => fullName(a).localeCompare(fullName(b)));
}

/**
 * The order of the two ids doesn't matter. The result is undefined when the two have no
 * conversation yet.
 */
export function findIndividual(site: Site, one: number, other: number): Conversation | undefined {
    return site
        .rows(conversations)
        .where({ type: CONVERSATION_TYPES.INDIVIDUAL })
        .find(({ members }) => members.includes(one) && members.includes(other));
}

/** Puts a message into a conversation. Some people answer after some seconds. */
export function write({ site, user }: Call, conversation: Conversation, html: string): Message {
    // Trimming serves the check alone: a message of mere blanks is refused, but others are stored
    // with their blanks.
    if (!html.trim() || html.length > MAX_LENGTH) {
        throw refusal('errormessagelength', `Messages have between 1 and ${MAX_LENGTH} characters.`);
    }

    // For groups and conversations with oneself this is false, which skips both the permission
    // check and the automatic answer below.
    const other =
        conversation.type === CONVERSATION_TYPES.INDIVIDUAL && conversation.members.find(id => id !== user.id);
    if (other && !canWriteTo(site, user, site.users.get(other))) {
        throw refusal('usercantbemessaged', `You can't message ${fullName(site.users.get(other))}.`);
    }

    const message = site
        .rows(messages)
        .add({ conversation: conversation.id, user: user.id, text: html, timecreated: now() });
    // The answer is stored at once but dated ahead, so no timer is needed: getMessages shows it
    // when the clock gets there. The id of the message picks the text, so with 3 answers message 7
    // gets the one at index 1. No delay, or one of 0, means no answer.
    const delay = other && ANSWER_DELAYS[other];
    if (delay) {
        site.rows(messages).add({
            conversation: conversation.id,
            user: other,
            text: ANSWERS[message.id % ANSWERS.length],
            timecreated: now() + delay,
        });
    }

    return message;
}

/**
 * Admins, oneself and contacts are let through before the member's privacy setting and blocks are
 * looked at.
 */
function canWriteTo(site: Site, user: User, member: User): boolean {
    if (user.isAdmin || user.id === member.id || areContacts(site, user.id, member.id)) {
        return true;
    }

    return (
        getPrivacy(member) !== MESSAGE_PRIVACY.ONLYCONTACTS &&
        !site.rows(relations).first({ kind: 'block', from: member.id, to: user.id })
    );
}

/**
 * The preference may be stored as text, hence the conversion before it is compared with the
 * constants. Those who have set nothing can be written to by more than their contacts.
 */
export const getPrivacy = ({ preferences }: User): number =>
    Number(preferences[MESSAGE_PRIVACY_PREFERENCE] ?? MESSAGE_PRIVACY.COURSEMEMBER);

/** The messages that a call asks for, of the oldest first. */
export function pick(
    found: Message[],
    { messageoffset, messagelimit, newestmessagesfirst }: MessagesWanted,
): Message[] {
    // Makes a reversed copy, so the caller's list keeps its order.
    const sorted = newestmessagesfirst ? found.toReversed() : found;

    // The offset counts from the end chosen above. Of messages 1 to 5 with the newest first,
    // offset 1 and limit 2 give 4 and 3. A limit of 0 means no limit.
    return sorted.slice(messageoffset, messagelimit ? messageoffset + messagelimit : undefined);
}

export const countsFields = { favourites: int(), types: record({ '1': int(), '2': int(), '3': int() }) };

/** How many conversations fulfil a condition: the starred ones, and the others by their type. */
export function countByKind(
    call: Call,
    isCounted: (conversation: Conversation, seen: Message[]) => boolean,
): { favourites: number; types: Record<'1' | '2' | '3', number> } {
    // Starts with zeros for the three types, so kinds without conversations are still in the
    // answer.
    const counts = { favourites: 0, types: { '1': 0, '2': 0, '3': 0 } };

    for (const { conversation, seen } of getConversations(call)) {
        if (!isCounted(conversation, seen)) {
            continue;
        }
        // A starred conversation counts among the favourites only. A starred group thus adds 1
        // there and nothing to its type, and the numbers can be added up without counting it
        // twice.
        if (getState(call.site, conversation.id, call.user.id).isfavourite) {
            counts.favourites++;
        } else {
            counts.types[String(conversation.type) as '1' | '2' | '3']++;
        }
    }

    return counts;
}
