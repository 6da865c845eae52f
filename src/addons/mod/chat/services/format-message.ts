import { CHAT_BEEP_EVERYBODY, CHAT_EVENTS, type ChatMessageRecord } from '@core/site-protocol/chat';
import type { ChatAuthor } from './chat';

/** A message as a list of them shows it. */
export interface FormattedChatMessage extends ChatMessageRecord, ChatAuthor {
    /** Nobody has written it: somebody came, went, or was called. */
    special: boolean;

    /** It is the first one of its day. */
    showDate: boolean;

    /** Its author hasn't written the one before, too. */
    showUserData: boolean;
    isOwn: boolean;
}

/** @param previous The message before it in the list. */
export function formatMessage(
    currentUserId: number,
    message: ChatMessageRecord & ChatAuthor,
    previous?: FormattedChatMessage,
): FormattedChatMessage {
    const special = message.issystem || !!message.beep;
    const showDate = !previous || getDay(previous) !== getDay(message);
    const isOwn = message.userid === currentUserId;

    return {
        ...message,
        special,
        showDate,
        isOwn,
        showUserData: !special && !isOwn && (showDate || !!previous?.special || previous?.userid !== message.userid),
    };
}

/** The language key that says what has happened, for a message that nobody has written. */
export function getSpecialTextKey(currentUserId: number, { message, beep, isOwn }: FormattedChatMessage): string {
    if (!beep) {
        return message.trim() === CHAT_EVENTS.EXIT ? 'addon.mod_chat.messageexit' : 'addon.mod_chat.messageenter';
    }
    if (beep === CHAT_BEEP_EVERYBODY) {
        return 'addon.mod_chat.messagebeepseveryone';
    }
    if (beep === String(currentUserId)) {
        return 'addon.mod_chat.messagebeepsyou';
    }

    return isOwn ? 'addon.mod_chat.messageyoubeep' : 'addon.mod_chat.messagebeepsuser';
}

const getDay = ({ timestamp }: ChatMessageRecord): string => new Date(timestamp * 1000).toDateString();
