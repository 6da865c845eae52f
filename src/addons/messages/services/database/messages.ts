/*
 * Describes the two tables in which messages wait until they can be sent, and the shape of their
 * rows. The row types repeat the columns by hand, so a column has to be changed in both places.
 */
import type { SiteSchema } from '@core/services/sites/schemas';

export const MESSAGES_TABLE = 'addon_messages_offline_messages';
export const CONVERSATION_MESSAGES_TABLE = 'addon_messages_offline_conversation_messages';

/** Messages that wait to be sent: to people, and to conversations that exist. */
export const MESSAGES_OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonMessagesOfflineProvider',
    version: 1,
    tables: [
        {
            name: MESSAGES_TABLE,
            columns: [
                { name: 'touserid', type: 'INTEGER' },
                { name: 'useridfrom', type: 'INTEGER' },
                { name: 'smallmessage', type: 'TEXT' },
                { name: 'timecreated', type: 'INTEGER' },
            ],
            primaryKeys: ['touserid', 'smallmessage', 'timecreated'],
        },
        {
            name: CONVERSATION_MESSAGES_TABLE,
            columns: [
                { name: 'conversationid', type: 'INTEGER' },
                { name: 'text', type: 'TEXT' },
                { name: 'timecreated', type: 'INTEGER' },
                { name: 'conversation', type: 'TEXT' },
            ],
            primaryKeys: ['conversationid', 'text', 'timecreated'],
        },
    ],
};

/**
 * Person, text and time together are the key: the same text can wait twice for one person if the
 * times differ.
 */
export type OfflineMessageRow = {
    touserid: number;
    useridfrom: number;

    /** HTML. */
    smallmessage: string;

    /** Milliseconds, here and below. */
    timecreated: number;
};

/**
 * The key is made in the same way, with the conversation in place of the person. No column says
 * who wrote the message.
 */
export type OfflineConversationMessageRow = {
    conversationid: number;

    /** HTML. */
    text: string;
    /**
     * Part of the key, so changing it makes it another row.
     */
    timecreated: number;

    /** `StoredConversation` in JSON. */
    conversation: string;
};
