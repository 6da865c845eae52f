/*
 * Answers one request shape from two sources: private messages when type is 'conversations', and
 * the caller's notifications for the other types. Both are filtered by read state, ordered by time
 * and cut to a page, and come out with the same basic fields. The notification field tells them
 * apart, with 1 for a notification and 0 for a message.
 */
import { NOTIFICATIONS_READ_TYPE } from '../../src/core/site-protocol/notifications';
import { CONVERSATION_TYPES } from '../../src/core/site-protocol/messages';
import { notifications } from '../content/notifications';
import { fullName } from '../content/people';
import type { Call } from '../kit/call';
import { invalidParameter, noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { getConversations, getState } from '../kit/messages';
import { bool, int, list, oneOf, text, warnings } from '../kit/types';

/** The sender of what nobody in particular has written. */
const NO_REPLY_USER = -10;

export default defineFunction({
    parameters: {
        useridto: int(),
        useridfrom: int().default(0),
        type: oneOf('notifications', 'conversations', 'both').default('both'),
        read: int().default(NOTIFICATIONS_READ_TYPE.READ),
        newestfirst: bool().default(true),
        limitfrom: int().default(0),
        limitnum: int().default(0),
    },
    answer: {
        messages: list({
            id: int(),
            useridfrom: int(),
            useridto: int(),
            subject: text(),
            text: text(),
            fullmessage: text(),
            fullmessageformat: int(),
            fullmessagehtml: text(),
            smallmessage: text(),
            notification: int(),
            contexturl: text().nullable(),
            contexturlname: text().nullable(),
            timecreated: int(),
            timeread: int(),
            usertofullname: text(),
            userfromfullname: text(),
            component: text().optional(),
            eventtype: text().optional(),
            customdata: text().optional(),
            iconurl: text().optional(),
        }),
        warnings: warnings(),
    },
    run({ useridto, useridfrom, type, read, newestfirst, limitfrom, limitnum }, call) {
        const { site, user } = call;
        // The major version decides: release '3.11' gives 3 and counts as old, while '4.1' gives 4
        // and counts as new.
        const isNew = Number(site.settings.release.split('.')[0]) >= 4;

        // The caller must be one of the two sides. The other side may be 0, so somebody can list
        // all they sent or all they received.
        if (useridto !== user.id && useridfrom !== user.id) {
            throw noPermission('Read the messages of others');
        }
        if (type === 'conversations') {
            // A read of 0 asks for unread messages; the conversion makes any other number ask for
            // read ones.
            const found = getMessagesBetween(call, useridfrom, useridto, !!read);
            // The list arrives newest first. Reversing it in place does no harm, as
            // getMessagesBetween builds a new array for each call.
            const sorted = newestfirst ? found : found.reverse();

            return { messages: sorted.slice(limitfrom, limitnum ? limitfrom + limitnum : undefined), warnings: [] };
        }
        // Releases before 4 know just 0 and 1 here. The check comes after the branch above, so it
        // does not touch requests for conversations.
        if (read === NOTIFICATIONS_READ_TYPE.BOTH && !isNew) {
            throw invalidParameter('read => 0 or 1 expected');
        }

        // The comparison with 0 binds tighter than the equality. For READ, a row with timeread 0
        // gives false === true and is dropped. The factor of -1 turns the order to oldest first.
        const found = site
            .rows(notifications)
            .where({ user: user.id })
            .filter(
                ({ timeread }) =>
                    read === NOTIFICATIONS_READ_TYPE.BOTH || timeread > 0 === (read === NOTIFICATIONS_READ_TYPE.READ),
            )
            .sort((a, b) => (b.timecreated - a.timecreated) * (newestfirst ? 1 : -1));

        // A row without a sender gets the no-reply id and name. fullmessage is the message with
        // its tags cut out, so '<p>Hi</p>' becomes 'Hi'. customdata is sent as a JSON string, and
        // its key is absent when the row has none.
        return {
            messages: found.slice(limitfrom, limitnum ? limitfrom + limitnum : undefined).map(row => ({
                id: row.id,
                useridfrom: row.from ?? NO_REPLY_USER,
                useridto: user.id,
                subject: call.html(row.subject),
                text: call.html(row.message),
                fullmessage: row.message.replace(/<[^>]*>/g, ''),
                fullmessageformat: 1,
                fullmessagehtml: call.html(row.message),
                smallmessage: row.subject,
                notification: 1,
                contexturl: row.contexturl ? site.url + row.contexturl : null,
                contexturlname: null,
                timecreated: row.timecreated,
                timeread: row.timeread,
                usertofullname: fullName(user),
                userfromfullname: row.from ? fullName(site.users.get(row.from)) : 'Do not reply to this email',
                component: row.component,
                eventtype: row.eventtype,
                ...(row.customdata && { customdata: JSON.stringify(row.customdata) }),
            })),
            warnings: [],
        };
    },
});

/** What people have written to each other, the newest first. 0 stands for anybody. */
function getMessagesBetween(call: Call, from: number, to: number, isRead: boolean) {
    const { site } = call;

    // Group and self conversations are left out, because the code below expects a single receiver
    // for each message.
    return getConversations(call)
        .filter(({ conversation }) => conversation.type === CONVERSATION_TYPES.INDIVIDUAL)
        .flatMap(({ conversation, seen }) =>
            seen.map(message => {
                // The receiver is the member who is not the writer, so it changes with each
                // message's direction; 0 stands in if there is no such member.
                const receiver = conversation.members.find(id => id !== message.user) ?? 0;
                // Read state belongs to the receiver, not the caller: what the caller sent counts
                // as read once the other person has read it.
                const { timeread = 0 } = getState(site, conversation.id, receiver);

                // One time per conversation covers all its messages. With a timeread of 500, a
                // message created at 400 gets 500 and one created at 600 gets 0, meaning unread.
                return { ...message, receiver, timeread: message.timecreated <= timeread ? timeread : 0 };
            }),
        )
        .filter(
            ({ user, receiver, timeread }) =>
                (!from || user === from) && (!to || receiver === to) && timeread > 0 === isRead,
        )
        .sort((a, b) => b.timecreated - a.timecreated || b.id - a.id)
        .map(({ id, user, receiver, text, timecreated, timeread }) => ({
            id,
            useridfrom: user,
            useridto: receiver,
            subject: '',
            text: call.html(text),
            fullmessage: text,
            fullmessageformat: 1,
            fullmessagehtml: '',
            smallmessage: text,
            notification: 0,
            contexturl: null,
            contexturlname: null,
            timecreated,
            timeread,
            usertofullname: fullName(site.users.get(receiver)),
            userfromfullname: fullName(site.users.get(user)),
        }));
}
