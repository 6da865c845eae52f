/*
 * Front door to messaging for one site at a time: it finds the site, fills in the current
 * account's user id where the caller gives none, and hands the work to the modules under
 * ./messages or straight to a site function. Reads go through the cache. Changes are written to
 * the site first, and only when that has worked are cached copies patched, expired or read again,
 * mostly with errors ignored because the change itself stands. New messages are the exception:
 * they are saved on the device and then delivered by AddonMessagesSync. Which branch runs,
 * conversations or messages between two people, depends on the functions that the site offers.
 */
import { Injectable } from '@angular/core';
import type { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { CONVERSATION_TYPES, MESSAGE_PRIVACY, MESSAGES_PREFERENCE_KEY } from '@core/site-protocol/messages';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreError } from '@core/classes/errors/error';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { AddonMessagesEvents, type MemberInfoChangedData } from './events';
import * as keys from './messages/cache-keys';
import {
    removeCachedConversation,
    removeCachedMessage,
    renewCachedLists,
    updateCachedConversation,
} from './messages/cached-conversations';
import { updateCachedPerson } from './messages/cached-people';
import * as contacts from './messages/contacts';
import * as conversations from './messages/conversations';
import { formatConversation, sortConversations, sortMessages } from './messages/format';
import * as legacy from './messages/legacy';
import * as readState from './messages/read-state';
import * as search from './messages/search';
import * as sending from './messages/sending';
import { AddonMessagesOffline } from './messages-offline';
import { AddonMessagesSync, CONVERSATION_MESSAGES, MESSAGES_TO_USERS } from './messages-sync';
import type {
    ContactGroups,
    ContactRequestsPage,
    ContactsPage,
    ConversationCounts,
    ConversationMember,
    ConversationMessage,
    ConversationMessagesOptions,
    ConversationMessagesPage,
    ConversationOptions,
    ConversationsPage,
    ConversationSummary,
    LegacyDiscussion,
    LegacyMessage,
    MessagePreferences,
    MessageSearchResult,
    OfflineConversationMessage,
    OfflineMessage,
    SendMessageResult,
    SentMessage,
    UserInList,
    UserSearchResult,
} from './types';

/**
 * Whether the site has this function decides between the two ways of messaging. Both checks below
 * use the same name, so the one that takes a site and the one that takes an id cannot disagree
 * about a site.
 */
const GET_CONVERSATIONS = 'core_message_get_conversations';

/**
 * All that people have to do with each other on a site: conversations, messages, contacts. Older sites know messages
 * between two people only; what serves them says so. Without a site id, the current account's site is asked.
 */
@Injectable({ providedIn: 'root' })
export class AddonMessagesProvider {
    /**
     * The same values as in AddonMessagesEvents, not events of their own: whoever listens under
     * one name hears what is triggered under the other.
     */
    static readonly UNREAD_CONVERSATION_COUNTS_EVENT = AddonMessagesEvents.UNREAD_CONVERSATION_COUNTS;
    static readonly CONTACT_REQUESTS_COUNT_EVENT = AddonMessagesEvents.CONTACT_REQUESTS_COUNT;
    static readonly MEMBER_INFO_CHANGED_EVENT = AddonMessagesEvents.MEMBER_INFO_CHANGED;
    static readonly READ_CHANGED_EVENT = AddonMessagesEvents.READ_CHANGED;
    static readonly NEW_MESSAGE_EVENT = AddonMessagesEvents.NEW_MESSAGE;
    static readonly UPDATE_CONVERSATION_LIST_EVENT = AddonMessagesEvents.UPDATE_CONVERSATION_LIST;
    static readonly OPEN_CONVERSATION_EVENT = AddonMessagesEvents.OPEN_CONVERSATION;

    /**
     * These too only pass on the values of the protocol constants, so they can be compared
     * directly with what is typed by CONVERSATION_TYPES and MESSAGE_PRIVACY.
     */
    static readonly MESSAGE_CONVERSATION_TYPE_INDIVIDUAL = CONVERSATION_TYPES.INDIVIDUAL;
    static readonly MESSAGE_CONVERSATION_TYPE_GROUP = CONVERSATION_TYPES.GROUP;
    static readonly MESSAGE_CONVERSATION_TYPE_SELF = CONVERSATION_TYPES.SELF;
    static readonly MESSAGE_PRIVACY_COURSEMEMBER = MESSAGE_PRIVACY.COURSEMEMBER;
    static readonly MESSAGE_PRIVACY_ONLYCONTACTS = MESSAGE_PRIVACY.ONLYCONTACTS;
    static readonly MESSAGE_PRIVACY_SITE = MESSAGE_PRIVACY.SITE;
    static readonly NOTIFICATION_PREFERENCES_KEY = MESSAGES_PREFERENCE_KEY;

    /** Length of a page of conversations, messages or members. */
    static readonly LIMIT_MESSAGES = 50;
    /**
     * This and LIMIT_SEARCH are defaults only: a caller can ask for another length.
     * LIMIT_MESSAGES, on the other hand, is fixed for lists of conversations and for pages of
     * their messages.
     */
    static readonly LIMIT_CONTACTS = 50;
    static readonly LIMIT_SEARCH = 50;

    /** Milliseconds between two looks for new messages in an open conversation. */
    static readonly POLL_INTERVAL = 10_000;

    private readonly logger = CoreLogger.getInstance('AddonMessages');

    // What the site can do.

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await CoreSites.getSite(siteId)).canUseAdvancedFeature('messaging');
    }

    /**
     * A guard, not a question: it resolves with nothing when messaging is on and rejects when it
     * is off. It has to be awaited, since an ignored promise lets the caller go on in both cases.
     */
    async isMessagingEnabledForSite(siteId?: string): Promise<void> {
        if (!(await this.isPluginEnabled(siteId))) {
            throw new CoreError('Messaging not enabled for the site');
        }
    }

    /** Whether the site has conversations. Older ones have messages between two people. */
    isGroupMessagingEnabled(site = CoreSites.getCurrentSite()): boolean {
        // The default is worked out at each call, so it follows a change of account. Without any
        // site the optional chaining gives undefined and the double negation makes that false.
        return !!site?.wsAvailable(GET_CONVERSATIONS);
    }

    /**
     * For callers that have an id instead of a site. A site that cannot be had counts as one
     * without conversations, so this answers false where getSite would reject.
     */
    isGroupMessagingEnabledInSite(siteId?: string): Promise<boolean> {
        return this.isAvailable(GET_CONVERSATIONS, siteId);
    }

    /** Whether people can write notes to themselves. */
    isSelfConversationEnabled(site = CoreSites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_message_get_self_conversation');
    }

    isSelfConversationEnabledInSite(siteId?: string): Promise<boolean> {
        return this.isAvailable('core_message_get_self_conversation', siteId);
    }

    /**
     * Muting is checked on its own, as are notes to oneself: having conversations does not tell
     * whether a site has these functions as well.
     */
    isMuteConversationEnabled(site = CoreSites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_message_mute_conversations');
    }

    isMuteConversationEnabledInSite(siteId?: string): Promise<boolean> {
        return this.isAvailable('core_message_mute_conversations', siteId);
    }

    // Conversations.

    /**
     * A page of conversations, as the site sorts them.
     *
     * @param favourites True for the starred ones only, false for the others.
     */
    async getConversations(
        type?: number,
        favourites?: boolean,
        limitFrom = 0,
        siteId?: string,
        userId?: number,
        forceCache?: boolean,
        ignoreCache?: boolean,
    ): Promise<ConversationsPage> {
        // The site is needed before the user id can be filled in, because the default user is the
        // one logged in on that site, not the one of the current account.
        const site = await CoreSites.getSite(siteId);
        const options = { type, favourites, limitFrom, forceCache, ignoreCache };

        return conversations.getConversations(
            site,
            userId ?? site.getUserId(),
            AddonMessagesProvider.LIMIT_MESSAGES,
            options,
        );
    }

    /**
     * What the device has of the lists and their numbers, at once. Fails when something is missing.
     *
     * @param lists The filters of each list.
     */
    async getStoredConversations(
        lists: { type?: number; favourites: boolean }[],
        siteId?: string,
    ): Promise<{ counts: ConversationCounts; unread: ConversationCounts; pages: ConversationsPage[] }> {
        // Nothing here may wait for the network. Both settings go with the two count requests; the
        // lists get onlyCache for the same purpose.
        const site = await CoreSites.getSite(siteId);
        const stored = { omitExpires: true, forceOffline: true };
        // Promise.all keeps the order of its input, so pages[i] belongs to lists[i]. With three
        // lists there are five promises: the first two become counts and unread, the other three
        // fill pages. One rejection rejects the whole, so the caller never gets some of the lists
        // without the numbers.
        const [counts, unread, ...pages] = await Promise.all([
            readState.getConversationCounts(site, stored),
            readState.getUnreadByKind(site, stored),
            ...lists.map(list =>
                conversations.getConversations(site, site.getUserId(), AddonMessagesProvider.LIMIT_MESSAGES, {
                    ...list,
                    limitFrom: 0,
                    onlyCache: true,
                }),
            ),
        ]);

        return { counts, unread, pages };
    }

    async getConversation(conversationId: number, options: ConversationOptions = {}): Promise<ConversationSummary> {
        const site = await CoreSites.getSite(options.siteId);

        // The second argument says how the conversation is looked up. Here it is the
        // conversation's own id; getConversationBetweenUsers calls the same function with the
        // other person's id instead.
        return conversations.getConversation(site, { conversationid: conversationId }, options);
    }

    /** Fails when the two have none. */
    async getConversationBetweenUsers(
        otherUserId: number,
        options: ConversationOptions = {},
    ): Promise<ConversationSummary> {
        const site = await CoreSites.getSite(options.siteId);

        return conversations.getConversation(site, { otheruserid: otherUserId }, options);
    }

    /** The user's notes to themselves. */
    async getSelfConversation(options: ConversationOptions = {}): Promise<ConversationSummary> {
        return conversations.getSelfConversation(await CoreSites.getSite(options.siteId), options);
    }

    async getConversationMembers(
        conversationId: number,
        limitFrom = 0,
        limitTo?: number | null,
        includeContactRequests = false,
        siteId?: string,
        userId?: number,
    ): Promise<{ members: ConversationMember[]; canLoadMore: boolean }> {
        const site = await CoreSites.getSite(siteId);

        // Both null and undefined for limitTo become 50. A limitTo of 0 is not replaced, because
        // ?? only steps in for those two.
        return conversations.getConversationMembers(site, userId ?? site.getUserId(), conversationId, {
            limitFrom,
            limitTo: limitTo ?? AddonMessagesProvider.LIMIT_MESSAGES,
            includeContactRequests,
        });
    }

    /** A page of messages, the newest first unless told otherwise; behind them those that wait on the device. */
    async getConversationMessages(
        conversationId: number,
        options: ConversationMessagesOptions = {},
    ): Promise<ConversationMessagesPage> {
        return conversations.getConversationMessages(
            await CoreSites.getSite(options.siteId),
            conversationId,
            options,
            AddonMessagesProvider.LIMIT_MESSAGES,
        );
    }

    /** What has come since a message, or nothing when the whole page has to be read. */
    async getNewerMessages(
        conversationId: number,
        message: ConversationMessage,
        siteId?: string,
    ): Promise<ConversationMessagesPage | undefined> {
        const site = await CoreSites.getSite(siteId);

        return conversations.getNewerMessages(site, conversationId, message, AddonMessagesProvider.LIMIT_MESSAGES);
    }

    /** Somebody as the user sees them, also without a conversation. */
    async getMemberInfo(otherUserId: number, siteId?: string, userId?: number): Promise<ConversationMember> {
        const site = await CoreSites.getSite(siteId);

        return conversations.getMemberInfo(site, userId ?? site.getUserId(), otherUserId);
    }

    async getMessagePreferences(siteId?: string): Promise<MessagePreferences> {
        this.logger.debug('Get message preferences');

        // The cached answer may be used here. After a change on the site, editMessagePreferences
        // or invalidateMessagePreferences has to run, or this can go on giving the former
        // settings.
        return conversations.getMessagePreferences(await CoreSites.getSite(siteId));
    }

    /** Applies what the user has changed on the site to the cached preferences, and has them read again. */
    async editMessagePreferences(edit: (preferences: MessagePreferences) => void, siteId?: string): Promise<void> {
        // The callback changes the object that it is given and returns nothing. It is for changes
        // that the site has accepted already; this method sends none of them.
        await conversations.editMessagePreferences(await CoreSites.getSite(siteId), edit);
    }

    /** Completes the record in place, for the user who looks at it. */
    formatConversation(conversation: ConversationSummary, userId: number): ConversationSummary {
        // This calls the imported function of the same name, not the method itself: inside a class
        // a method is reached through this only, so there is no recursion.
        return formatConversation(conversation, userId);
    }

    /** In place: the newest message first. */
    sortConversations(conversations: ConversationSummary[]): ConversationSummary[] {
        // The parameter hides the imported conversations module within this method. Code added
        // here that needs the module has to rename the parameter first.
        return sortConversations(conversations);
    }

    /** In place: the oldest first, those that wait at the end. */
    sortMessages<Message extends ConversationMessage>(messages: Message[]): Message[] {
        return sortMessages(messages);
    }

    // Counts, and what the user has read.

    async getConversationCounts(siteId?: string): Promise<ConversationCounts> {
        return readState.getConversationCounts(await CoreSites.getSite(siteId));
    }

    /** Tells everybody who shows them. */
    async getUnreadConversationCounts(siteId?: string): Promise<ConversationCounts> {
        // The check gets the site that has just been fetched. Without the argument it would look
        // at the current account, and a count for another site could be taken from the wrong
        // source.
        const site = await CoreSites.getSite(siteId);

        return readState.getUnreadConversationCounts(site, this.isGroupMessagingEnabled(site));
    }

    /**
     * The default id is settled once and used for both steps, so a change of account between them
     * cannot expire the count of one site and read that of another.
     */
    async refreshUnreadConversationCounts(siteId = CoreSites.getCurrentSiteId()): Promise<ConversationCounts> {
        // Has to be finished before the read below. Otherwise the read could be answered with the
        // very count that is to be replaced.
        await this.invalidateUnreadConversationCounts(siteId);

        return this.getUnreadConversationCounts(siteId);
    }

    async markMessageRead(messageId: number, siteId?: string): Promise<unknown> {
        return readState.markMessageRead(await CoreSites.getSite(siteId), messageId);
    }

    /** In the current account. */
    async markAllConversationMessagesRead(conversationId: number): Promise<void> {
        // Without a current account this ends quietly, as if there were nothing to mark; the
        // caller gets no error.
        const site = CoreSites.getCurrentSite();
        if (!site) {
            return;
        }

        // The function has no answer to give, which is why none is expected. A refusal still
        // rejects here, and the cached conversation below then keeps its unread count.
        await site.write(
            'core_message_mark_all_conversation_messages_as_read',
            { userid: site.getUserId(), conversationid: conversationId },
            { responseExpected: false },
        );
        // Lets the list show the conversation as read without asking the site for it. The two
        // fields have to change together, or the record would contradict itself. An error is
        // dropped, since the messages are read on the site by now.
        await ignoreErrors(updateCachedConversation(site, conversationId, { unreadcount: 0, isread: true }));
    }

    /** On older sites, in the current account. */
    async markAllMessagesRead(userIdFrom: number): Promise<boolean> {
        const site = CoreSites.getCurrentSite();
        if (!site) {
            return false;
        }

        // The answer is a bare true or false, not an object, and the type has to be announced for
        // that. It is passed on to the caller as it is.
        const isMarked = await site.write<boolean>(
            'core_message_mark_all_messages_as_read',
            { useridto: site.getUserId(), useridfrom: userIdFrom },
            { typeExpected: 'boolean' },
        );
        // Not awaited: the caller gets the answer while the discussions are still being read.
        // False from the site does not stop the renewal; only a rejected write does.
        this.renewLists(site);

        return isMarked;
    }

    setFavouriteConversation(conversationId: number, set: boolean): Promise<void> {
        return this.setFavouriteConversations([conversationId], set);
    }

    /**
     * One id or many take the same way, so the singular form above is merely a list of one. Only
     * this form can name another site or user.
     */
    async setFavouriteConversations(ids: number[], set: boolean, siteId?: string, userId?: number): Promise<void> {
        // With set true this gives core_message_set_favourite_conversations, with false
        // core_message_unset_favourite_conversations.
        const name = `core_message_${set ? 'set' : 'unset'}_favourite_conversations`;

        // The site's function calls the ids conversations here, whereas the one for muting calls
        // them conversationids. The key is sent as it stands, so the two must not be made alike.
        await this.markConversations(name, { conversations: ids }, { isfavourite: set }, siteId, userId);
        // Starred conversations and the others are separate lists, so a star moves a conversation
        // from one to the other. Patching the cached record cannot do that; the lists have to be
        // read again. Muting moves nothing and does without this step.
        this.renewLists(await CoreSites.getSite(siteId));
    }

    muteConversation(conversationId: number, set: boolean): Promise<void> {
        return this.muteConversations([conversationId], set);
    }

    muteConversations(ids: number[], set: boolean, siteId?: string, userId?: number): Promise<void> {
        // Gives core_message_mute_conversations or core_message_unmute_conversations. The choice
        // is in the name of the function; no flag is sent.
        const name = `core_message_${set ? 'mute' : 'unmute'}_conversations`;

        return this.markConversations(name, { conversationids: ids }, { ismuted: set }, siteId, userId);
    }

    // Sending and deleting. Texts are HTML: what people have typed is escaped before.

    /**
     * Writes to a person. The message is on the device first, behind those that wait already, and gets to the site as soon as
     * that works. Rejects when the site refuses it; then it is on neither.
     */
    async sendMessage(toUserId: number, text: string, siteId?: string): Promise<SendMessageResult> {
        // Saved before anything is sent, so that a lost connection does not lose the text. The
        // saved row is also what the delivery below is asked to answer for, among the others that
        // may be waiting.
        const row = await AddonMessagesOffline.saveMessage(toUserId, text, siteId);
        const result = await AddonMessagesSync.deliverForAnswer(MESSAGES_TO_USERS, row, siteId);

        return {
            sent: !!result,
            message: result?.message ?? {
                msgid: -1,
                text: row.smallmessage,
                timecreated: row.timecreated,
                conversationid: 0,
                useridfrom: row.useridfrom,
                candeletemessagesforallusers: true,
            },
        };
    }

    /** The same for a conversation that exists. */
    async sendMessageToConversation(
        conversation: Omit<ConversationSummary, 'members' | 'messages'>,
        text: string,
        siteId?: string,
    ): Promise<SendMessageResult> {
        // From here on each step uses the id of this site. An absent siteId is thereby settled
        // once, and a change of account halfway cannot split the work between two sites.
        const site = await CoreSites.getSite(siteId);

        // They were written before the two had a conversation.
        if (conversation.userid && (await AddonMessagesOffline.hasMessages(conversation.userid, site.getId()))) {
            // The new message joins those that wait for the person, so that it cannot overtake
            // them. Saved under the conversation it would be in another queue, with nothing to
            // hold it behind the earlier ones.
            return this.sendMessage(conversation.userid, text, site.getId());
        }

        const row = await AddonMessagesOffline.saveConversationMessage(conversation, text, site.getId());
        // The kind tells the sync which of the two queues the row is in. It has to match the save
        // method used above: CONVERSATION_MESSAGES here, MESSAGES_TO_USERS in sendMessage.
        const result = await AddonMessagesSync.deliverForAnswer(CONVERSATION_MESSAGES, row, site.getId());

        // As in sendMessage, but in the form that messages of a conversation have: the field is
        // id, not msgid, and the author is the user of the site.
        return {
            sent: !!result,
            message: result?.message ?? {
                id: -1,
                useridfrom: site.getUserId(),
                text: row.text,
                timecreated: row.timecreated,
            },
        };
    }

    /**
     * Goes straight to the site and keeps nothing on the device: when it fails, the text is the
     * caller's to keep. Those who want it to wait for a connection call sendMessage.
     */
    async sendMessageOnline(toUserId: number, text: string, siteId?: string): Promise<SentMessage> {
        const site = await CoreSites.getSite(siteId);
        const message = await sending.sendMessageOnline(site, toUserId, text);
        // It may be the first one of a conversation.
        this.renewLists(site);

        return message;
    }

    /** Each message has a record of its own in the answer, which tells whether the site has taken it. */
    async sendMessagesOnline(messages: sending.InstantMessage[], siteId?: string): Promise<SentMessage[]> {
        // A resolved promise does not mean that all were taken. The records have to be looked at
        // one by one. Unlike sendMessageOnline, this does not renew the lists.
        return sending.sendMessagesOnline(await CoreSites.getSite(siteId), messages);
    }

    /**
     * The conversation exists already, so no list can gain an entry by this, and none is renewed
     * here.
     */
    async sendMessageToConversationOnline(conversationId: number, text: string, siteId?: string): Promise<SentMessage> {
        return sending.sendMessageToConversationOnline(await CoreSites.getSite(siteId), conversationId, text);
    }

    async sendMessagesToConversationOnline(
        conversationId: number,
        messages: { text: string; textformat?: number }[],
        siteId?: string,
    ): Promise<SentMessage[]> {
        return sending.sendMessagesToConversationOnline(await CoreSites.getSite(siteId), conversationId, messages);
    }

    /** Takes a message from the current account: from the site or, while it waits, from the device. */
    async deleteMessage(
        message: ConversationMessage | LegacyMessage | OfflineMessage | OfflineConversationMessage,
        deleteForAll = false,
    ): Promise<void> {
        // An id means that the site has the message, so this test comes first: a message from the
        // site may well have a conversationid too. Those that wait have no id and are told apart
        // by the field that names where they go. When none of the three fits, nothing is done and
        // the promise resolves.
        if (message.id) {
            // Deleting for all takes no read flag. For the user alone it is sent as a real
            // boolean: a message without a read field gives false, one with read set to 1 gives
            // true.
            await (deleteForAll
                ? this.deleteMessageForAllOnline(message.id)
                : this.deleteMessageOnline(message.id, 'read' in message && !!message.read));
        } else if ('conversationid' in message) {
            // Without an id, the receiver, the text and the time of writing together say which row
            // is meant. They have to be the saved values; a text that was formatted for the screen
            // in the meantime may not match.
            await AddonMessagesOffline.deleteConversationMessage(
                message.conversationid,
                message.text,
                message.timecreated,
            );
        } else if ('touserid' in message) {
            await AddonMessagesOffline.deleteMessage(message.touserid, message.text, message.timecreated);
        }
    }

    /**
     * For the user alone, and in the current account only: unlike deleteMessageForAllOnline it has
     * no siteId to name another.
     */
    async deleteMessageOnline(messageId: number, read?: boolean, userId?: number): Promise<void> {
        const site = CoreSites.getRequiredCurrentSite();

        // The read flag is sent only when the caller has given one. Spreading false adds nothing
        // to the object, so with undefined the field is absent altogether. The comparison is with
        // undefined so that read = false still gets sent.
        await site.write('core_message_delete_message', {
            messageid: messageId,
            userid: userId ?? site.getUserId(),
            ...(read !== undefined && { read }),
        });
        // Comes after the write, so a message that the site refuses to delete stays in the cache
        // and on the screen.
        await this.forgetMessage(site, messageId);
    }

    async deleteMessageForAllOnline(messageId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write('core_message_delete_message_for_all_users', {
            messageid: messageId,
            userid: userId ?? site.getUserId(),
        });
        await this.forgetMessage(site, messageId);
    }

    deleteConversation(conversationId: number): Promise<void> {
        return this.deleteConversations([conversationId]);
    }

    /** For the user only. What waits for them goes as well. */
    async deleteConversations(ids: number[], siteId?: string, userId?: number): Promise<void> {
        // The write below comes before the clean-up. If the site refuses, the promise rejects at
        // once, and the messages that wait on the device are still there.
        const site = await CoreSites.getSite(siteId);

        await site.write('core_message_delete_conversations_by_id', {
            userid: userId ?? site.getUserId(),
            conversationids: ids,
        });
        // Two jobs for each conversation: two ids make four promises. The site has deleted the
        // conversations by now, so trouble on the device is not reported as a failed deletion.
        await ignoreErrors(
            allPromises(
                ids.flatMap(id => [
                    AddonMessagesOffline.deleteConversationMessages(id, site.getId()),
                    removeCachedConversation(site, id),
                ]),
            ),
        );
    }

    // Contacts, requests and blocked people. Each change is told to the screens that show the person.

    /** Older sites have the contact at once. */
    async createContactRequest(userId: number, siteId?: string): Promise<void> {
        // The request function is looked for by itself. Both branches end in the same event, so
        // screens that listen need not know which kind of site it was.
        const site = await CoreSites.getSite(siteId);

        if (site.wsAvailable('core_message_create_contact_request')) {
            await contacts.createContactRequest(site, userId);
        } else {
            // Also expires the cached contacts and blocked people. The other branch needs no such
            // step here, as nobody becomes a contact before the request is confirmed.
            await this.addContact(userId, site.getId());
        }

        await this.memberInfoChanged(site, { userId, contactRequestCreated: true });
    }

    /**
     * Accepting adds a contact and takes away a request, so both the contacts and the number of
     * requests are out of date. refreshContactRequestsCount also triggers an event with the new
     * number.
     */
    async confirmContactRequest(userId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await contacts.answerContactRequest(site, userId, true);
        // The promises in the list are running before memberInfoChanged is entered. They may only
        // be created once the answer to the request has been accepted, or they could read the old
        // state again.
        await this.memberInfoChanged(site, { userId, contactRequestConfirmed: true }, [
            this.invalidateContactsCache(site.getId()),
            this.refreshContactRequestsCount(site.getId()),
        ]);
    }

    /**
     * Nobody is added to the contacts, so unlike a confirmation this leaves that list alone and
     * renews only the number of requests.
     */
    async declineContactRequest(userId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await contacts.answerContactRequest(site, userId, false);
        await this.memberInfoChanged(site, { userId, contactRequestDeclined: true }, [
            this.refreshContactRequestsCount(site.getId()),
        ]);
    }

    async removeContact(userId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // The function takes a list and gives no answer. No number of requests changes by this, so
        // only the contacts are expired in addition to what memberInfoChanged does.
        await site.write('core_message_delete_contacts', { userids: [userId] }, { responseExpected: false });
        await this.memberInfoChanged(site, { userId, contactRemoved: true }, [
            this.invalidateContactsCache(site.getId()),
        ]);
    }

    /** On older sites. */
    async addContact(userId: number, siteId?: string): Promise<void> {
        // The event for the screens comes from createContactRequest, which calls this. A direct
        // call only makes the two lists expire and tells nobody.
        const site = await CoreSites.getSite(siteId);

        await site.write('core_message_create_contacts', { userids: [userId] });
        await this.invalidateAllContactsCache(site.getId());
    }

    async blockContact(userId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await contacts.blockContact(site, userId);
        // No further list has to be named: invalidateAllMemberInfo, which this leads to, already
        // covers the blocked people. The same goes for unblocking.
        await this.memberInfoChanged(site, { userId, userBlocked: true });
    }

    async unblockContact(userId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await contacts.unblockContact(site, userId);
        await this.memberInfoChanged(site, { userId, userUnblocked: true });
    }

    async getUserContacts(
        limitFrom = 0,
        limitNum = AddonMessagesProvider.LIMIT_CONTACTS,
        siteId?: string,
    ): Promise<ContactsPage> {
        const site = await CoreSites.getSite(siteId);
        const { people, canLoadMore } = await contacts.getPeople(site, 'contacts', limitFrom, limitNum);
        // Started but not waited for, so the page is there without delay and a failure to store
        // the people does not spoil it.
        this.storeUsers(people, site);

        return { contacts: people, canLoadMore };
    }

    /** Who wants to be a contact of the user. */
    async getContactRequests(
        limitFrom = 0,
        limitNum = AddonMessagesProvider.LIMIT_CONTACTS,
        siteId?: string,
    ): Promise<ContactRequestsPage> {
        const site = await CoreSites.getSite(siteId);
        // The same function as for contacts, told by its second argument which list to read. Only
        // the name of the field in the answer differs.
        const { people, canLoadMore } = await contacts.getPeople(site, 'requests', limitFrom, limitNum);
        this.storeUsers(people, site);

        return { requests: people, canLoadMore };
    }

    /** Tells everybody who shows it. */
    async getContactRequestsCount(siteId?: string): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        const count = await contacts.getContactRequestsCount(site);
        // Triggered at each successful read, also when the number is the same as before or 0.
        // Listeners get the id of the site along with it and can leave out other accounts.
        CoreEvents.trigger(AddonMessagesEvents.CONTACT_REQUESTS_COUNT, { count }, site.getId());

        return count;
    }

    async refreshContactRequestsCount(siteId = CoreSites.getCurrentSiteId()): Promise<number> {
        // Awaited first, for the same reason as with the unread counts: the read that follows must
        // not find the old number in the cache.
        await this.invalidateContactRequestsCountCache(siteId);

        return this.getContactRequestsCount(siteId);
    }

    /** On older sites. */
    async getContacts(siteId?: string): Promise<ContactGroups> {
        return contacts.getContacts(await CoreSites.getSite(siteId));
    }

    async getBlockedContacts(siteId?: string): Promise<{ users?: UserInList[] }> {
        return contacts.getBlockedContacts(await CoreSites.getSite(siteId));
    }

    /** On older sites, with those whom the user has blocked. */
    async getAllContacts(siteId?: string): Promise<ContactGroups> {
        const site = await CoreSites.getSite(siteId);
        const groups = await contacts.getContacts(site);
        // The blocked people are an extra. If they cannot be read, the list is empty and the
        // contacts are still returned; if the contacts fail, the whole call rejects.
        const blocked = await ignoreErrors(contacts.getBlockedContacts(site));
        const all = { ...groups, blocked: blocked?.users ?? [] };
        // All groups go into one list, blocked people included. A group may be undefined in the
        // answer, hence the empty list in its place.
        this.storeUsers(
            Object.values(all).flatMap(users => users ?? []),
            site,
        );

        return all;
    }

    /**
     * With conversations, the answer is a flag in the record of the person. Without them, the list
     * of blocked people has to be searched. An absent flag and an absent list both count as not
     * blocked.
     */
    async isBlocked(userId: number, siteId?: string): Promise<boolean> {
        if (await this.isGroupMessagingEnabledInSite(siteId)) {
            return !!(await this.getMemberInfo(userId, siteId)).isblocked;
        }

        const { users = [] } = await this.getBlockedContacts(siteId);

        // The ids in these lists are turned into numbers before the comparison, so that an id that
        // comes as the text "12" equals the number 12.
        return users.some(({ id }) => Number(id) === userId);
    }

    async isContact(userId: number, siteId?: string): Promise<boolean> {
        if (await this.isGroupMessagingEnabledInSite(siteId)) {
            return !!(await this.getMemberInfo(userId, siteId)).iscontact;
        }

        // Being online makes no difference to being a contact, so both groups count. People in any
        // other group of the answer do not.
        const { online, offline } = await this.getContacts(siteId);

        return [...online, ...offline].some(({ id }) => Number(id) === userId);
    }

    // Search. Never answered from the device.

    async searchUsers(
        query: string,
        limitFrom = 0,
        limitNum = AddonMessagesProvider.LIMIT_SEARCH,
        siteId?: string,
    ): Promise<UserSearchResult> {
        const site = await CoreSites.getSite(siteId);
        const result = await search.searchUsers(site, query, limitFrom, limitNum);
        // Contacts and the others come apart in the result, but both are worth keeping for later.
        // The result itself goes back unchanged.
        this.storeUsers([...result.contacts, ...result.nonContacts], site);

        return result;
    }

    async searchMessages(
        query: string,
        userId?: number,
        limitFrom = 0,
        limitNum = AddonMessagesProvider.LIMIT_SEARCH,
        siteId?: string,
    ): Promise<MessageSearchResult> {
        const site = await CoreSites.getSite(siteId);
        const result = await search.searchMessages(site, query, userId ?? site.getUserId(), limitFrom, limitNum);
        // A found message has the id of the person under userid, while stored users need it under
        // id. For userid 7 the entry gets id 7. New objects are made for this, so the messages
        // that are returned keep their fields.
        this.storeUsers(
            result.messages.map(({ userid, ...user }) => ({ ...user, id: userid })),
            site,
        );

        return result;
    }

    /** On older sites. @param limit 0 for all. */
    async searchContacts(query: string, limit = 100, siteId?: string): Promise<UserInList[]> {
        const site = await CoreSites.getSite(siteId);
        const users = await search.searchContacts(site, query, limit);
        this.storeUsers(users, site);

        return users;
    }

    // Sites without conversations.

    async getMessages(
        params: legacy.LegacyMessagesParams,
        preSets: WSPreSets,
        siteId?: string,
    ): Promise<legacy.LegacyMessagesAnswer> {
        return legacy.getMessages(await CoreSites.getSite(siteId), params, preSets);
    }

    /** Messages of one direction, the unread ones first. */
    async getRecentMessages(
        params: legacy.LegacyMessagesParams,
        preSets: WSPreSets,
        limitFromUnread = 0,
        limitFromRead = 0,
        _notUsed = false,
        siteId?: string,
    ): Promise<LegacyMessage[]> {
        // The unused parameter holds its place only because siteId comes after it. Removing it
        // would move siteId from sixth to fifth and break callers that count on the position.
        const site = await CoreSites.getSite(siteId);

        return legacy.getRecentMessages(site, params, preSets, limitFromUnread, limitFromRead);
    }

    /** The newest that the user has not read, of anybody. */
    async getUnreadReceivedMessages(
        _notUsed = true,
        forceCache = false,
        ignoreCache = false,
        siteId?: string,
    ): Promise<legacy.LegacyMessagesAnswer> {
        // Here the placeholder is the first parameter, so forceCache is the second and ignoreCache
        // the third. Both are false by default.
        const site = await CoreSites.getSite(siteId);

        return legacy.getUnreadReceivedMessages(site, AddonMessagesProvider.LIMIT_MESSAGES, {
            forceCache,
            ignoreCache,
        });
    }

    /** By the id of the other person. */
    async getDiscussions(siteId?: string): Promise<Record<string, LegacyDiscussion>> {
        const site = await CoreSites.getSite(siteId);
        // The contacts are handed over as a function, so they are read when legacy.getDiscussions
        // calls it and not before.
        const discussions = await legacy.getDiscussions(site, AddonMessagesProvider.LIMIT_MESSAGES, () =>
            contacts.getContacts(site),
        );
        // Has to come before the users are stored: it fills in profileimageurl in the same
        // objects, which is why its return value can be ignored. In the other order people would
        // be stored without the pictures found here.
        await this.getDiscussionsUserImg(discussions, site.getId());
        this.storeUsersFromDiscussions(discussions, site.getId());

        return discussions;
    }

    /** The next messages with a person, behind those that are loaded already. */
    async getDiscussion(
        userId: number,
        excludePending = false,
        lfReceivedUnread = 0,
        lfReceivedRead = 0,
        lfSentUnread = 0,
        lfSentRead = 0,
        siteId?: string,
        limit = AddonMessagesProvider.LIMIT_MESSAGES,
    ): Promise<{ messages: LegacyMessage[]; canLoadMore: boolean }> {
        // Received and sent, read and unread are counted separately, since one total could not
        // tell where to go on in each of them. All four start at 0 for the first page.
        return legacy.getDiscussion(
            await CoreSites.getSite(siteId),
            userId,
            excludePending,
            {
                receivedUnread: lfReceivedUnread,
                receivedRead: lfReceivedRead,
                sentUnread: lfSentUnread,
                sentRead: lfSentRead,
            },
            limit,
        );
    }

    /** Adds the pictures that are missing, as far as they are to be had. */
    getDiscussionsUserImg(
        discussions: Record<string, LegacyDiscussion>,
        siteId?: string,
    ): Promise<Record<string, LegacyDiscussion>> {
        return legacy.getDiscussionsUserImg(discussions, siteId);
    }

    /**
     * The record is keyed by the id of the person, and keys of an object are strings, so "7" is
     * turned back into 7. Only the name and the picture are taken along, not the message.
     */
    storeUsersFromDiscussions(discussions: Record<string, LegacyDiscussion>, siteId?: string): void {
        const users = Object.entries(discussions).map(([id, { fullname, profileimageurl }]) => ({
            id: Number(id),
            fullname,
            profileimageurl,
        }));

        // Nobody waits for this, and ignoreErrors keeps a failure from surfacing as an unhandled
        // rejection.
        void ignoreErrors(CoreUser.storeUsers(users, siteId));
    }

    // Has the site asked again.

    invalidateConversations(siteId?: string, userId?: number): Promise<void> {
        // The lists differ by filter and page but have the beginning of their key in common. That
        // beginning is passed here, so a whole family of entries expires and not just one. An
        // exact match would leave the lists untouched.
        return this.invalidate(
            ownId => keys.getCommonCacheKeyForUserConversations(ownId),
            siteId,
            userId,
            (site, key) => site.invalidateWsCacheForKeyStartingWith(key),
        );
    }

    invalidateConversation(conversationId: number, siteId?: string, userId?: number): Promise<void> {
        // The helper supplies the id of the user, and the arrow function adds the conversation.
        // Both are part of the key, so the entries of another user stay as they are.
        return this.invalidate(ownId => keys.getCacheKeyForConversation(ownId, conversationId), siteId, userId);
    }

    invalidateConversationBetweenUsers(otherUserId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidate(
            ownId => keys.getCacheKeyForConversationBetweenUsers(ownId, otherUserId),
            siteId,
            userId,
        );
    }

    invalidateSelfConversation(siteId?: string, userId?: number): Promise<void> {
        // A key that needs nothing but the user can be passed without an arrow function; the
        // helper calls it with that id.
        return this.invalidate(keys.getCacheKeyForSelfConversation, siteId, userId);
    }

    invalidateConversationMembers(conversationId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidate(ownId => keys.getCacheKeyForConversationMembers(ownId, conversationId), siteId, userId);
    }

    invalidateConversationMessages(conversationId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidate(ownId => keys.getCacheKeyForConversationMessages(ownId, conversationId), siteId, userId);
    }

    invalidateMemberInfo(otherUserId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidate(ownId => keys.getCacheKeyForMemberInfo(ownId, otherUserId), siteId, userId);
    }

    invalidateMessagePreferences(siteId?: string): Promise<void> {
        return this.invalidate(keys.getMessagePreferencesCacheKey, siteId);
    }

    invalidateConversationCounts(siteId?: string): Promise<void> {
        return this.invalidate(keys.getCacheKeyForConversationCounts, siteId);
    }

    /**
     * The unread count comes from one of two sources, each with its own key. The choice has to
     * match the one in getUnreadConversationCounts, or the entry that is read next would not be
     * the one that has expired.
     */
    async invalidateUnreadConversationCounts(siteId?: string): Promise<void> {
        const hasConversations = await this.isGroupMessagingEnabledInSite(siteId);

        await this.invalidate(
            hasConversations ? keys.getCacheKeyForUnreadConversationCounts : keys.getCacheKeyForMessageCount,
            siteId,
        );
    }

    /**
     * This key is made from the other person's id alone; the id that the helper offers is not
     * used.
     */
    invalidateDiscussionCache(otherUserId: number, siteId?: string): Promise<void> {
        return this.invalidate(() => keys.getCacheKeyForDiscussion(otherUserId), siteId);
    }

    /**
     * getDiscussions also draws on the contacts, so expiring the discussions alone could rebuild
     * them from an old list of people.
     */
    async invalidateDiscussionsCache(siteId?: string): Promise<void> {
        await allPromises([
            this.invalidate(keys.getCacheKeyForDiscussions, siteId),
            this.invalidateContactsCache(siteId),
        ]);
    }

    invalidateContactsCache(siteId?: string): Promise<void> {
        return this.invalidate(keys.getCacheKeyForContacts, siteId);
    }

    invalidateBlockedContactsCache(siteId?: string): Promise<void> {
        return this.invalidate(keys.getCacheKeyForBlockedContacts, siteId);
    }

    /**
     * One after the other: if the contacts cannot be expired, the promise rejects and the blocked
     * people are not reached.
     */
    async invalidateAllContactsCache(siteId?: string): Promise<void> {
        await this.invalidateContactsCache(siteId);
        await this.invalidateBlockedContactsCache(siteId);
    }

    invalidateUserContacts(siteId?: string): Promise<void> {
        return this.invalidate(keys.getCacheKeyForUserContacts, siteId);
    }

    invalidateContactRequestsCache(siteId?: string): Promise<void> {
        return this.invalidate(keys.getCacheKeyForContactRequests, siteId);
    }

    invalidateContactRequestsCountCache(siteId?: string): Promise<void> {
        return this.invalidate(keys.getCacheKeyForContactRequestsCount, siteId);
    }

    /** All that shows what the user has to do with a person. */
    async invalidateAllMemberInfo(userId: number, site: CoreSite): Promise<void> {
        // The caller gives the site itself, and its id goes to each method below, so none of them
        // falls back to the current account.
        const siteId = site.getId();
        // A conversation is cached under its own id, but only the person is known here. So the
        // conversation is looked up first, with the device's copy preferred, and the id found
        // there leads to the two entries to expire.
        const forgetConversation = async (): Promise<void> => {
            const options = { includePrivacyInfo: true, forceCache: true, siteId };
            const { id } = await this.getConversationBetweenUsers(userId, options);

            await allPromises([
                this.invalidateConversation(id, siteId),
                this.invalidateConversationMembers(id, siteId),
            ]);
        };

        // The first five are independent of each other and start together. The lookup is the only
        // one with its errors dropped on its own, because two people without a conversation are an
        // ordinary case and must not make the whole call reject.
        await allPromises([
            this.invalidateMemberInfo(userId, siteId),
            this.invalidateUserContacts(siteId),
            this.invalidateBlockedContactsCache(siteId),
            this.invalidateContactRequestsCache(siteId),
            this.invalidateConversations(siteId),
            ignoreErrors(forgetConversation()),
        ]);
    }

    /**
     * What all the methods above share. getKey receives the user's id, by default that of the
     * given site's user, so a key cannot be made before the site is known. Unless forget is
     * replaced, exactly one key expires. Errors are passed on; callers that can do without the
     * result ignore them themselves.
     */
    private async invalidate(
        getKey: (userId: number) => string,
        siteId?: string,
        userId?: number,
        forget = (site: CoreSite, key: string) => site.invalidateWsCacheForKey(key),
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await forget(site, getKey(userId ?? site.getUserId()));
    }

    /** Reads the cached lists again in the background, so that they are up to date when the connection ends. */
    private renewLists(site: CoreSite): void {
        // Both functions take the site and the length of a page, so they can stand in for each
        // other. They belong to modules and do not use this, which is why they can be called
        // through a variable.
        const renew = this.isGroupMessagingEnabled(site) ? renewCachedLists : legacy.renewDiscussions;

        // Returns before the lists are there. Callers cannot rely on fresh lists afterwards, and
        // they do not hear of a failure either.
        void ignoreErrors(renew(site, AddonMessagesProvider.LIMIT_MESSAGES));
    }

    /** For messages that the user has deleted. */
    private async forgetMessage(site: CoreSite, messageId: number): Promise<void> {
        // With conversations the message can be taken out of the cached copies, and the caller
        // waits for that. Older sites have the discussions read again instead, in the background,
        // so there the deletion may be done before the list has changed.
        if (this.isGroupMessagingEnabled(site)) {
            await ignoreErrors(removeCachedMessage(site, messageId));
        } else {
            this.renewLists(site);
        }
    }

    /** @param ids Under the name that the site's function has for them. */
    private async markConversations(
        functionName: string,
        ids: Record<string, number[]>,
        changes: Partial<ConversationSummary>,
        siteId?: string,
        userId?: number,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // The key in ids becomes a parameter of the site's function: { conversationids: [4, 9] }
        // is sent as userid plus conversationids. When this rejects, no cached record has been
        // touched.
        await site.write(functionName, { userid: userId ?? site.getUserId(), ...ids });
        // Holds promises that are already running. For ids 4 and 9 there are four: each cached
        // record gets the new flag, so that it shows at once, and each conversation expires, so
        // that the site has the last word at the next read.
        const expired = Object.values(ids)
            .flat()
            .flatMap(id => [
                updateCachedConversation(site, id, changes),
                this.invalidateConversation(id, site.getId(), userId),
            ]);
        await ignoreErrors(allPromises(expired));
    }

    /**
     * Used for questions that have to be answered with yes or no. A site that cannot be had gives
     * undefined, and that becomes false; the caller needs no error handling.
     */
    private async isAvailable(functionName: string, siteId?: string): Promise<boolean> {
        const site = await ignoreErrors(CoreSites.getSite(siteId));

        return !!site?.wsAvailable(functionName);
    }

    /**
     * Returns nothing to wait for on purpose: storing people is a by-product of reading them and
     * must neither delay nor fail the method that read them.
     */
    private storeUsers(users: UserInList[], site: CoreSite): void {
        void ignoreErrors(CoreUser.storeUsers(users, site.getId()));
    }

    /**
     * Has what shows the person read again, and tells the screens. The site has made the change: nothing here is a failure of it.
     *
     * @param others What has to be read again as well.
     */
    private async memberInfoChanged(
        site: CoreSite,
        data: Omit<MemberInfoChangedData, 'siteId'>,
        others: Promise<unknown>[] = [],
    ): Promise<void> {
        // The order matters. The cached person is corrected first, then what shows the person
        // expires, and the event comes last, so that a screen that reads again on hearing it does
        // not find entries that still count as valid. Errors are ignored step by step, so that
        // trouble in one does not hold back the next or the event.
        await ignoreErrors(updateCachedPerson(site, data));
        await ignoreErrors(allPromises([this.invalidateAllMemberInfo(data.userId, site), ...others]));
        // The site's id is given beside the data and not in it, which is why the type of data
        // leaves siteId out.
        CoreEvents.trigger(AddonMessagesEvents.MEMBER_INFO_CHANGED, data, site.getId());
    }
}

/**
 * Stands for the one instance of the provider, for code that does not have it injected. The limits
 * and other static values belong to the class and are read from AddonMessagesProvider.
 */
export const AddonMessages = makeSingleton(AddonMessagesProvider);
