import { defineFunction } from '../kit/function';
import {
    conversationFields,
    describeConversation,
    getConversationFor,
    getMessages,
    pick,
    requireOwn,
} from '../kit/messages';
import { bool, int } from '../kit/types';

export default defineFunction({
    parameters: {
        userid: int(),
        conversationid: int(),
        includecontactrequests: bool(),
        includeprivacyinfo: bool(),
        memberlimit: int().default(0),
        memberoffset: int().default(0),
        messagelimit: int().default(100),
        messageoffset: int().default(0),
        newestmessagesfirst: bool().default(true),
    },
    answer: conversationFields,
    run({ userid, conversationid, ...parts }, call) {
        requireOwn(call, userid);
        const conversation = getConversationFor(call, conversationid);
        const messages = pick(getMessages(call.site, conversation.id, call.user.id), parts);

        return describeConversation(call, conversation, { ...parts, messages });
    },
});
