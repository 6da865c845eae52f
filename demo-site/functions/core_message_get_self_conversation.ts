import { CONVERSATION_TYPES } from '../../src/core/site-protocol/messages';
import { conversations } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { conversationFields, describeConversation, getMessages, pick, requireOwn } from '../kit/messages';
import { bool, int } from '../kit/types';

export default defineFunction({
    parameters: {
        userid: int(),
        messagelimit: int().default(100),
        messageoffset: int().default(0),
        newestmessagesfirst: bool().default(true),
    },
    answer: conversationFields,
    run({ userid, ...parts }, call) {
        const { site, user } = call;
        const { SELF } = CONVERSATION_TYPES;

        requireOwn(call, userid);
        const conversation =
            site
                .rows(conversations)
                .where({ type: SELF })
                .find(({ members }) => members.includes(user.id)) ??
            site.rows(conversations).add({ type: SELF, members: [user.id] });

        return describeConversation(call, conversation, {
            messages: pick(getMessages(site, conversation.id, user.id), parts),
        });
    },
});
