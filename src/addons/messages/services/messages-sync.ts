import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import type { Outbox, SyncResult } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { isSameText } from '@core/classes/outbox/same-text';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { NO_MESSAGES_ERROR_CODE } from '@core/site-protocol/messages';
import { makeSingleton } from '@core/singletons/singletons';
import {
    CONVERSATION_MESSAGES_TABLE,
    LAST_SENT_TABLE,
    type LastSentRow,
    MESSAGES_TABLE,
    type OfflineConversationMessageRow,
    type OfflineMessageRow,
} from './database/messages';
import { AddonMessages, AddonMessagesProvider } from './messages';
import { sortMessages } from './messages/format';
import type { ConversationMessage, SentMessage, StoredConversation } from './types';

/** How long before the device's time of a message the site may have taken it, in seconds: clocks differ. */
const CLOCK_TOLERANCE = 600;

export interface MessagesSyncResult extends SyncResult {
    /** The site's record of what was sent last. */
    message?: SentMessage;
}

/** What belongs to conversations that exist. */
export const CONVERSATION_MESSAGES: Outbox<OfflineConversationMessageRow, MessagesSyncResult> = {
    table: CONVERSATION_MESSAGES_TABLE,
    isOrdered: true,
    hasDraft: true,
    getItem: ({ conversationid, conversation, text }) => ({
        syncId: AddonMessagesSync.getSyncId(conversationid),
        name: CoreTextUtils.parseJSON<StoredConversation>(conversation, {} as StoredConversation).name,
        page: `messages/discussion/${conversationid}`,
        text,
        event: { conversationId: conversationid },
    }),

    async send({ conversationid, text, timecreated }, siteId) {
        const message = await AddonMessages.sendMessageToConversationOnline(conversationid, text, siteId);
        await rememberSent({ conversationid, messageid: message.id!, timecreated }, siteId);

        return { message };
    },

    async isOnSite({ conversationid, text, timecreated }, siteId) {
        const db = await CoreSites.getSiteDb(siteId);
        const [last] = await db.getRecords<LastSentRow>(LAST_SENT_TABLE, { conversationid });

        if (last?.timecreated === timecreated) {
            return true;
        }

        // People say the same again and again. What the site had confirmed before is another message.
        const messages = await AddonMessagesSync.getMessagesSentAfter(
            timecreated / 1000 - CLOCK_TOLERANCE,
            conversationid,
            undefined,
            siteId,
        );

        const found = sortMessages(messages).find(
            message => message.id! > (last?.messageid ?? 0) && isSame(message, text, timecreated),
        );
        if (found) {
            await rememberSent({ conversationid, messageid: found.id!, timecreated }, siteId);
        }

        return !!found;
    },
};

/** First messages to people, and all messages on older sites. */
export const MESSAGES_TO_USERS: Outbox<OfflineMessageRow, MessagesSyncResult> = {
    table: MESSAGES_TABLE,
    isOrdered: true,
    hasDraft: true,
    getItem: ({ touserid, useridfrom, smallmessage }) => ({
        syncId: AddonMessagesSync.getSyncId(undefined, touserid),
        name: async siteId =>
            CoreTextUtils.escapeHTML((await CoreUser.getProfile(touserid, undefined, true, siteId)).fullname),
        page: `messages/discussion/user/${touserid}`,
        text: smallmessage,
        userId: useridfrom,
        event: { userId: touserid },
    }),

    async send({ touserid, smallmessage }, siteId) {
        return { message: await AddonMessages.sendMessageOnline(touserid, smallmessage, siteId) };
    },

    async isOnSite({ touserid, smallmessage, timecreated }, siteId) {
        const since = timecreated / 1000 - CLOCK_TOLERANCE;
        const messages = await AddonMessagesSync.getMessagesSentAfter(since, undefined, touserid, siteId);

        return messages.some(message => isSame(message, smallmessage, timecreated));
    },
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
        if (!conversationId && !userId) {
            throw new CoreError('Incorrect messages sync id.');
        }

        return conversationId ? `conversationid:${conversationId}` : `userid:${userId}`;
    }

    syncDiscussion(conversationId?: number, userId?: number, siteId?: string): Promise<MessagesSyncResult> {
        return this.syncItem(this.getSyncId(conversationId, userId), siteId);
    }

    async waitForSyncConversation(conversationId?: number, userId?: number, siteId?: string): Promise<void> {
        await this.waitForSync(this.getSyncId(conversationId, userId), siteId);
    }

    /** What the user has written there, as far as it is among the newest messages. @param time Seconds. */
    async getMessagesSentAfter(
        time: number,
        conversationId?: number,
        userId?: number,
        siteId?: string,
    ): Promise<ConversationMessage[]> {
        const site = await CoreSites.getSite(siteId);
        const ownId = site.getUserId()!;

        if (!conversationId) {
            if (!userId) {
                throw new CoreError('Incorrect messages sync identifier');
            }

            const messages = await AddonMessages.getRecentMessages(
                { useridto: userId, useridfrom: ownId, limitnum: AddonMessagesProvider.LIMIT_MESSAGES },
                { getFromCache: false, emergencyCache: false },
                0,
                0,
                false,
                site.getId(),
            );

            return messages.filter(({ timecreated }) => timecreated >= time * 1000);
        }

        try {
            const { messages } = await AddonMessages.getConversationMessages(conversationId, {
                excludePending: true,
                ignoreCache: true,
                timeFrom: Math.floor(time),
                siteId: site.getId(),
            });

            return messages.filter(({ useridfrom }) => useridfrom === ownId);
        } catch (error) {
            if (error instanceof CoreWSError && error.errorcode === NO_MESSAGES_ERROR_CODE) {
                return [];
            }

            throw error;
        }
    }
}

export const AddonMessagesSync = makeSingleton(AddonMessagesSyncProvider);

async function rememberSent(row: LastSentRow, siteId: string): Promise<void> {
    const db = await CoreSites.getSiteDb(siteId);

    await db.insertRecord(LAST_SENT_TABLE, row);
}

const isSame = ({ text, timecreated }: ConversationMessage, html: string, time: number): boolean =>
    isSameText({ html: text, time: timecreated / 1000 }, { html, time: time / 1000 });
