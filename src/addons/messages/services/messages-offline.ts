/*
 * Stores messages in the account's database until they are sent, in one table for people and one
 * for conversations. The save methods add rows, the get methods return them in the shape of
 * pending messages, and the delete methods remove them by what they contain. Lists pass through
 * sortOut or getWaitingRows, so that they hold only what still waits.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { Injectable } from '@angular/core';
import { getWaitingRows, sortOut } from '@core/classes/outbox/rows';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import {
    CONVERSATION_MESSAGES_TABLE,
    MESSAGES_TABLE,
    type OfflineConversationMessageRow,
    type OfflineMessageRow,
} from './database/messages';
import type { ConversationSummary, OfflineConversationMessage, OfflineMessage, StoredConversation } from './types';

/** Keeps messages until the site has them. Those that it has refused are no part of the lists. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesOfflineProvider {
    /** For a person. @param text HTML. */
    async saveMessage(toUserId: number, text: string, siteId?: string): Promise<OfflineMessageRow> {
        // The whole site is needed here, not just its database, because the row names the user as
        // the writer.
        const site = await CoreSites.getSite(siteId);
        const row = {
            touserid: toUserId,
            useridfrom: site.getUserId(),
            smallmessage: text,
            timecreated: CoreTimeUtils.now(),
        };
        await site.getDb().insertRecord(MESSAGES_TABLE, row);

        return row;
    }

    /** For a conversation that exists. Lists show it as it looks now. @param text HTML. */
    async saveConversationMessage(
        { id, name, subname, imageurl, isfavourite, type }: Omit<ConversationSummary, 'members' | 'messages'>,
        text: string,
        siteId?: string,
    ): Promise<OfflineConversationMessageRow> {
        const db = await CoreSites.getSiteDb(siteId);
        // A copy of how the conversation looks, so that lists need not ask the site for it.
        // Missing texts become empty strings, and the favourite flag becomes 1 or 0.
        const conversation: StoredConversation = {
            name: name || '',
            subname: subname || '',
            imageurl: imageurl || '',
            isfavourite: isfavourite ? 1 : 0,
            type,
        };
        // Unlike a row for a person, this one does not say who wrote it, so whoever reads it has
        // to supply the user.
        const row = {
            conversationid: id,
            text,
            timecreated: CoreTimeUtils.now(),
            conversation: JSON.stringify(conversation),
        };
        await db.insertRecord(CONVERSATION_MESSAGES_TABLE, row);

        return row;
    }

    async hasMessages(toUserId: number, siteId?: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);

        // Counts straight from the table, without the sorting out that getMessages does.
        return (await db.countRecords(MESSAGES_TABLE, { touserid: toUserId })) > 0;
    }

    async hasConversationMessages(conversationId: number, siteId?: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.countRecords(CONVERSATION_MESSAGES_TABLE, { conversationid: conversationId })) > 0;
    }

    async getMessages(toUserId: number, siteId?: string): Promise<OfflineMessage[]> {
        const db = await CoreSites.getSiteDb(siteId);

        // Sorted by rowid, the order of writing. Times would not do, because two messages can
        // share a second and the clock can be changed in between.
        const rows = await db.getRecords<OfflineMessageRow>(MESSAGES_TABLE, { touserid: toUserId }, 'rowid');

        return this.parseMessages((await sortOut(db, MESSAGES_TABLE, rows)).waiting);
    }

    /** @param userIdFrom Who has written them. */
    async getConversationMessages(
        conversationId: number,
        userIdFrom?: number,
        siteId?: string,
    ): Promise<OfflineConversationMessage[]> {
        const db = await CoreSites.getSiteDb(siteId);
        // Also in the order of writing, as for people.
        const rows = await db.getRecords<OfflineConversationMessageRow>(
            CONVERSATION_MESSAGES_TABLE,
            { conversationid: conversationId },
            'rowid',
        );

        return this.parseConversationMessages(
            (await sortOut(db, CONVERSATION_MESSAGES_TABLE, rows)).waiting,
            userIdFrom,
        );
    }

    async getAllMessages(siteId?: string): Promise<(OfflineMessage | OfflineConversationMessage)[]> {
        const site = await CoreSites.getSite(siteId);
        const db = site.getDb();
        const [messages, conversationMessages] = await Promise.all([
            getWaitingRows(db, { table: MESSAGES_TABLE }) as Promise<OfflineMessageRow[]>,
            getWaitingRows(db, { table: CONVERSATION_MESSAGES_TABLE }) as Promise<OfflineConversationMessageRow[]>,
        ]);

        // Messages to people come first, then those to conversations. The two are not merged by
        // time, so sort them if the order matters.
        return [
            ...this.parseMessages(messages),
            ...this.parseConversationMessages(conversationMessages, site.getUserId()),
        ];
    }

    async deleteMessage(toUserId: number, text: string, timeCreated: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        // The person, the text and the time must all match, so pass the values exactly as they
        // were stored.
        await db.deleteRecords(MESSAGES_TABLE, { touserid: toUserId, smallmessage: text, timecreated: timeCreated });
    }

    async deleteConversationMessage(
        conversationId: number,
        text: string,
        timeCreated: number,
        siteId?: string,
    ): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        // The same rule holds here: the conversation, the text and the time together pick the row.
        await db.deleteRecords(CONVERSATION_MESSAGES_TABLE, {
            conversationid: conversationId,
            text,
            timecreated: timeCreated,
        });
    }

    async deleteConversationMessages(conversationId: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        // Goes by the conversation alone, and so removes all its rows, whatever their text or
        // time.
        await db.deleteRecords(CONVERSATION_MESSAGES_TABLE, { conversationid: conversationId });
    }

    protected parseMessages(rows: OfflineMessageRow[]): OfflineMessage[] {
        // The column is called smallmessage while the lists want text. The result has both.
        return rows.map(row => ({ ...row, text: row.smallmessage, pending: true }));
    }

    protected parseConversationMessages(
        rows: OfflineConversationMessageRow[],
        userIdFrom = 0,
    ): OfflineConversationMessage[] {
        // The JSON is taken out of the row and replaced by the object it describes, or by
        // undefined if the column is empty. When no userIdFrom is given, the writer is 0.
        return rows.map(({ conversation, ...row }) => ({
            ...row,
            conversation: conversation ? CoreTextUtils.parseJSON<StoredConversation>(conversation) : undefined,
            useridfrom: userIdFrom,
            pending: true,
        }));
    }
}

export const AddonMessagesOffline = makeSingleton(AddonMessagesOfflineProvider);
