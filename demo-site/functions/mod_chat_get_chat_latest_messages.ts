/*
 * Delivers the messages that are new to a chat visitor, who is known by the session id from
 * mod_chat_login_user.
 */
import { getMessages, getVisit } from '../content/activities/chat';
import { chatMessageRecord } from '../kit/chat';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { chatsid: text(), chatlasttime: int().default(0) },
    answer: { messages: list(chatMessageRecord), chatnewlasttime: int(), warnings: warnings() },
    run({ chatsid, chatlasttime }, { site, user }) {
        const { chat, since } = getVisit(site, chatsid, user);
        // The first poll includes the moment of entry, so visitors see their own arrival. Later
        // polls exclude the last time, which keeps its message from coming twice.
        const messages = getMessages(site, chat).filter(({ timestamp }) =>
            chatlasttime ? timestamp > chatlasttime : timestamp >= since,
        );

        return {
            messages: messages.map(({ chat: _, ...message }) => message),
            chatnewlasttime: messages.at(-1)?.timestamp ?? chatlasttime,
            warnings: [],
        };
    },
});
