/*
 * Describes the caller's conversation with themselves, creating it when there is none yet.
 */
import { CONVERSATION_TYPES } from '../../src/core/site-protocol/messages';
import { conversations } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { conversationFields, describeWithParts, messageParameters, requireOwn } from '../kit/messages';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), ...messageParameters },
    answer: conversationFields,
    run({ userid, ...parts }, call) {
        const { site, user } = call;
        const { SELF } = CONVERSATION_TYPES;

        requireOwn(call, userid);
        // Reading can write here: the first request adds a row with the caller as its sole member,
        // and later ones find that row. Without the lookup first, each request would add another.
        const conversation =
            site
                .rows(conversations)
                .where({ type: SELF })
                .find(({ members }) => members.includes(user.id)) ??
            site.rows(conversations).add({ type: SELF, members: [user.id] });

        return describeWithParts(call, conversation, parts);
    },
});
