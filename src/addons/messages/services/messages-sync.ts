/*
 * Describes the two stores of waiting messages to the shared outbox code, and adds what is special
 * to messages. For its rows, an outbox tells how to group, name, send, look up and take them back,
 * and the base class works with that. To find out whether a message has arrived, isOnSite reads
 * what the user has written on the site lately, and findSent compares it with the waiting text.
 * Times are in seconds here, but in milliseconds in the messages that AddonMessages returns.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import type { Outbox, SyncResult } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { CLOCK_TOLERANCE, findSent } from '@core/classes/outbox/same-text';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { NO_MESSAGES_ERROR_CODE } from '@core/site-protocol/messages';
import { makeSingleton } from '@core/singletons/singletons';
import { readId } from '@core/utils/read-id';
import {
    CONVERSATION_MESSAGES_TABLE,
    MESSAGES_TABLE,
    type OfflineConversationMessageRow,
    type OfflineMessageRow,
} from './database/messages';
import { AddonMessages, AddonMessagesProvider } from './messages';
import type { ConversationMessage, SentMessage, StoredConversation } from './types';

/** A message is taken back from all, or not at all: what others read must not be hidden from its writer. */
const DELETE_FOR_ALL = 'core_message_delete_message_for_all_users';

export interface MessagesSyncResult extends SyncResult {
    /** The site's record of what was sent last. */
    message?: SentMessage;
}

/** What belongs to conversations that exist. */
export const CONVERSATION_MESSAGES: Outbox<OfflineConversationMessageRow, MessagesSyncResult> = {
    table: CONVERSATION_MESSAGES_TABLE,
    isOrdered: true,
    hasDraft: true,
    // The syncId groups rows: all those of conversation 9 share conversationid:9, the same id that
    // syncDiscussion asks for.
    getItem: ({ conversationid, conversation, text }) => ({
        syncId: AddonMessagesSync.getSyncId(conversationid),
        name: CoreTextUtils.parseJSON<StoredConversation>(conversation, {} as StoredConversation).name,
        page: `messages/discussion/${conversationid}`,
        text,
        event: { conversationId: conversationid },
    }),

    async send({ conversationid, text }, siteId) {
        const message = await AddonMessages.sendMessageToConversationOnline(conversationid, text, siteId);

        return { message, newId: readId(message?.id) };
    },

    // The search starts earlier than since by the tolerance, because the clocks of device and site
    // may differ. The lastId lets the paging stop early.
    async isOnSite({ conversationid, text }, siteId, lastId, since) {
        const messages = await AddonMessagesSync.getMessagesSentAfter(
            since - CLOCK_TOLERANCE,
            conversationid,
            undefined,
            siteId,
            lastId,
        );

        return find(messages, text, since, lastId);
    },

    takeBackFunction: DELETE_FOR_ALL,
    takeBack: (_row, siteId, id) => AddonMessages.deleteMessageForAllOnline(id, undefined, siteId),
    // The stored list lacks the message that has just gone out, so it must no longer count as
    // fresh.
    whenSent: ({ conversationid }, siteId) => AddonMessages.invalidateConversationMessages(conversationid, siteId),
    // Reads the list again and insists on storing it, so that the message can also be seen without
    // a connection. Pending ones stay out, since they have their own table.
    renew: ({ conversationid }, { siteId }) =>
        AddonMessages.getConversationMessages(conversationid, { excludePending: true, mustBeStored: true, siteId }),
};

/** First messages to people, and all messages on older sites. */
export const MESSAGES_TO_USERS: Outbox<OfflineMessageRow, MessagesSyncResult> = {
    table: MESSAGES_TABLE,
    isOrdered: true,
    hasDraft: true,
    getItem: ({ touserid, useridfrom, smallmessage }) => ({
        syncId: AddonMessagesSync.getSyncId(undefined, touserid),
        // A function, because the name comes from the profile, which has to be waited for. The
        // full name is escaped to be usable as HTML.
        name: async siteId =>
            CoreTextUtils.escapeHTML((await CoreUser.getProfile(touserid, undefined, true, siteId)).fullname),
        page: `messages/discussion/user/${touserid}`,
        text: smallmessage,
        userId: useridfrom,
        event: { userId: touserid },
    }),

    async send({ touserid, smallmessage }, siteId) {
        const message = await AddonMessages.sendMessageOnline(touserid, smallmessage, siteId);

        // The id is taken from msgid, and from id only if msgid is null or undefined.
        return { message, newId: readId(message?.msgid ?? message?.id) };
    },

    async isOnSite({ touserid, smallmessage }, siteId, lastId, since) {
        const earliest = since - CLOCK_TOLERANCE;
        // No lastId goes along, because for a person a single read is made and there is no paging
        // to cut short. The comparison below still gets it.
        const messages = await AddonMessagesSync.getMessagesSentAfter(earliest, undefined, touserid, siteId);

        return find(messages, smallmessage, since, lastId);
    },

    takeBackFunction: DELETE_FOR_ALL,
    takeBack: (_row, siteId, id) => AddonMessages.deleteMessageForAllOnline(id, undefined, siteId),
};

/** Sends the messages that wait, those of a conversation one after the other. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesSyncProvider extends CoreOutboxSyncProvider<MessagesSyncResult> {
    /** Has the `conversationId`, or the `userId` of a person without a conversation, and the `warnings`. */
    static readonly AUTO_SYNCED = 'addon_messages_autom_synced';

    override readonly syncedEvent = AddonMessagesSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'addon.messages.messages';
    // People without a conversation first: theirs are the older ones, should there be one by now.
    protected override readonly outboxes = [MESSAGES_TO_USERS, CONVERSATION_MESSAGES];

    constructor() {
        super('AddonMessagesSync');
    }

    /** A conversation counts before the person. */
    getSyncId(conversationId?: number, userId?: number): string {
        // An id of 0 counts as missing, just like undefined.
        if (!conversationId && !userId) {
            throw new CoreError('Incorrect messages sync id.');
        }

        // Conversation 9 with user 4 gives conversationid:9, user 4 alone gives userid:4. The
        // outboxes and the methods below all build their ids here, for otherwise a sync would not
        // find its rows.
        return conversationId ? `conversationid:${conversationId}` : `userid:${userId}`;
    }

    syncDiscussion(conversationId?: number, userId?: number, siteId?: string): Promise<MessagesSyncResult> {
        return this.syncItem(this.getSyncId(conversationId, userId), siteId);
    }

    async waitForSyncConversation(conversationId?: number, userId?: number, siteId?: string): Promise<void> {
        await this.waitForSync(this.getSyncId(conversationId, userId), siteId);
    }

    /**
     * What the user has written there.
     *
     * @param time Seconds.
     * @param lastId Nothing is wanted up to this message.
     */
    async getMessagesSentAfter(
        time: number,
        conversationId?: number,
        userId?: number,
        siteId?: string,
        lastId = 0,
    ): Promise<ConversationMessage[]> {
        const site = await CoreSites.getSite(siteId);
        const ownId = site.getUserId();

        if (!conversationId) {
            if (!userId) {
                throw new CoreError('Incorrect messages sync identifier');
            }

            // Neither the cache nor its emergency copy will do. An old list could lack a message
            // that has arrived, and it would be sent a second time.
            const messages = await AddonMessages.getRecentMessages(
                { useridto: userId, useridfrom: ownId, limitnum: AddonMessagesProvider.LIMIT_MESSAGES },
                { getFromCache: false, emergencyCache: false },
                0,
                0,
                false,
                site.getId(),
            );

            // The messages have milliseconds, so a time of 5 keeps those from 5000 on.
            return messages.filter(({ timecreated }) => timecreated >= time * 1000);
        }

        try {
            const found: ConversationMessage[] = [];
            let canLoadMore = true;

            // In a lively group, many may have come since.
            for (let limitFrom = 0; canLoadMore; limitFrom += AddonMessagesProvider.LIMIT_MESSAGES) {
                // Pending messages must stay out, or the waiting message would be taken for its
                // own sent copy.
                const page = await AddonMessages.getConversationMessages(conversationId, {
                    excludePending: true,
                    ignoreCache: true,
                    timeFrom: Math.floor(time),
                    limitFrom,
                    siteId: site.getId(),
                });
                found.push(...page.messages);
                // Pages go from the newest message back. With a lastId of 40, a page with the ids
                // 90 to 41 calls for the next one, and a page that holds 40 is the last.
                canLoadMore = page.canLoadMore && page.messages.every(({ id = 0 }) => id > lastId);
            }

            // Others' messages are dropped only now, because their ids too tell the loop when it
            // has gone back far enough.
            return found.filter(({ useridfrom }) => useridfrom === ownId);
        } catch (error) {
            // The site answers with this error when there are no messages, which is a valid
            // result. Other errors have to reach the caller, since an empty list would look as if
            // the message had never arrived.
            if (error instanceof CoreWSError && error.errorcode === NO_MESSAGES_ERROR_CODE) {
                return [];
            }

            throw error;
        }
    }
}

export const AddonMessagesSync = makeSingleton(AddonMessagesSyncProvider);

/**
 * Brings the messages into the form that findSent compares: milliseconds become seconds, so 5000
 * turns into 5, and a missing id becomes 0.
 */
const find = (
    messages: ConversationMessage[],
    html: string,
    time: number,
    lastId: number,
): Promise<number | undefined> =>
    findSent(
        messages.map(({ id = 0, text, timecreated }) => ({ id, html: text, time: timecreated / 1000 })),
        { html, time },
        lastId,
    );
