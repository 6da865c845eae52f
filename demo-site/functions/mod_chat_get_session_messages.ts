/*
 * Returns a chat's messages from one span of time, after checking access to the module.
 */
import { getMessages } from '../content/activities/chat';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { chatMessageRecord } from '../kit/chat';
import { defineFunction } from '../kit/function';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { chatid: int(), sessionstart: int(), sessionend: int(), groupid: int().default(0) },
    answer: { messages: list(chatMessageRecord), warnings: warnings() },
    run({ chatid, sessionstart, sessionend }, { site, user }) {
        getModuleFor(site, user, getModuleId('chat', chatid));

        // Both ends are included because mod_chat_get_sessions reports the times of a session's
        // first and last message; an exclusive bound would lose those.
        return {
            messages: getMessages(site, chatid)
                .filter(({ timestamp }) => timestamp >= sessionstart && timestamp <= sessionend)
                .map(({ chat: _, ...message }) => message),
            warnings: [],
        };
    },
});
