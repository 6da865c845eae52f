/*
 * Lets the caller into a chat and returns a fresh random session id, by which the other chat
 * functions find the visit.
 */
import { randomBytes } from 'node:crypto';
import { CHAT_EVENTS } from '../../src/core/site-protocol/chat';
import { chatMessages, chatVisits, getNextMoment } from '../content/activities/chat';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { int, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { chatid: int(), groupid: int().default(0) },
    answer: { chatsid: text(), warnings: warnings() },
    run({ chatid }, { site, user }) {
        getModuleFor(site, user, getModuleId('chat', chatid));

        const since = getNextMoment(site, chatid);
        const chatsid = randomBytes(16).toString('hex');
        // This must be read before the `put` below, after which a visit would always be found.
        // Logging in again replaces the visit but announces no second arrival.
        const isThere = !!site.rows(chatVisits).first({ chat: chatid, user: user.id });

        site.rows(chatVisits).put(
            { chat: chatid, user: user.id },
            { sid: chatsid, chat: chatid, user: user.id, since },
        );
        // The announcement carries the same time as the visit, so the first poll still includes
        // it.
        if (!isThere) {
            site.rows(chatMessages).add({
                chat: chatid,
                userid: user.id,
                issystem: true,
                message: CHAT_EVENTS.ENTER,
                timestamp: since,
            });
        }

        return { chatsid, warnings: [] };
    },
});
