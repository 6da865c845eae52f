/*
 * Searches the messages of the caller's conversations and answers one entry for each hit, newest
 * first. The hits of all conversations are put in one list before sorting and paging, so a page
 * can mix conversations. Each entry pairs the message with the person on the other side, who
 * appears again for every further hit.
 */
import { fullName } from '../content/people';
import { defineFunction } from '../kit/function';
import { getConversations, requireOwn } from '../kit/messages';
import { getPictureUrl } from '../kit/people';
import { bool, int, list, text } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), search: text(), limitfrom: int().default(0), limitnum: int().default(0) },
    answer: {
        contacts: list({
            userid: int(),
            fullname: text(),
            profileimageurl: text(),
            profileimageurlsmall: text(),
            ismessaging: bool(),
            sentfromcurrentuser: bool(),
            lastmessage: text().nullable(),
            lastmessagedate: int(),
            messageid: int().nullable(),
            isonline: bool().nullable(),
            isread: bool(),
            isblocked: bool(),
            unreadcount: int().nullable(),
            conversationid: int().nullable(),
        }),
    },
    run({ userid, search, limitfrom, limitnum }, call) {
        const { site, user } = call;

        requireOwn(call, userid);
        // The whole text is looked for as one phrase, spaces included; an empty text matches each
        // message.
        const words = search.toLowerCase();
        // Tags are removed before comparing, so searching 'strong' doesn't find a message just
        // because it has bold text. Each message keeps its conversation, which is needed later to
        // find the other person. Equal times are ordered by the higher id, so that pages stay
        // stable.
        const found = getConversations(call)
            .flatMap(({ conversation, seen }) =>
                seen
                    .filter(({ text }) =>
                        text
                            .replace(/<[^>]*>/g, '')
                            .toLowerCase()
                            .includes(words),
                    )
                    .map(message => ({ conversation, message })),
            )
            .sort((a, b) => b.message.timecreated - a.message.timecreated || b.message.id - a.message.id)
            .slice(limitfrom, limitnum ? limitfrom + limitnum : undefined);

        return {
            contacts: found.map(({ conversation, message }) => {
                // For a received message this is its sender. For a sent one it is the first member
                // who isn't the caller, or the caller in a conversation with no one else.
                const other = site.users.get(
                    message.user === user.id
                        ? (conversation.members.find(id => id !== user.id) ?? user.id)
                        : message.user,
                );

                // Only the hits left after paging get here, so text is turned into HTML for those
                // alone. The read, blocked and online fields are the same for each hit and say
                // nothing about the person.
                return {
                    userid: other.id,
                    fullname: fullName(other),
                    profileimageurl: getPictureUrl(site, other),
                    profileimageurlsmall: getPictureUrl(site, other, 'f2'),
                    ismessaging: false,
                    sentfromcurrentuser: message.user === user.id,
                    lastmessage: call.html(message.text),
                    lastmessagedate: message.timecreated,
                    messageid: message.id,
                    isonline: null,
                    isread: true,
                    isblocked: false,
                    unreadcount: null,
                    conversationid: conversation.id,
                };
            }),
        };
    },
});
