/** One message of a chat, also of a past session. */
export interface ChatMessageRecord {
    id: number;
    userid: number;

    /** The site tells that somebody came or went: the message is one of `CHAT_EVENTS`. */
    issystem: boolean;

    /** HTML */
    message: string;

    /** Seconds. */
    timestamp: number;

    /** Whom it calls: a user's id, or everybody. Empty for all others. */
    beep?: string;
}

export const CHAT_EVENTS = { ENTER: 'enter', EXIT: 'exit' } as const;

export const CHAT_BEEP_EVERYBODY = 'all';
