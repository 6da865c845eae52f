/*
 * Stores the caller's message and, in chats with regulars, lets one of them answer.
 */
import { chatMessages, chats, getNextMoment, getVisit } from '../content/activities/chat';
import { defineFunction } from '../kit/function';
import { int, text, warnings } from '../kit/types';

const ANSWERS = [
    'Really? Where?',
    'Same here.',
    'Write that down, it counts as a field note.',
    'I have to go and look.',
];

export default defineFunction({
    parameters: { chatsid: text(), messagetext: text(), beepid: text().default('') },
    answer: { messageid: int(), warnings: warnings() },
    run({ chatsid, messagetext, beepid }, { site, user }) {
        const { chat } = getVisit(site, chatsid, user);
        // A beep id of "0" means that nobody is beeped.
        const beep = beepid === '0' ? '' : beepid;
        const moment = getNextMoment(site, chat);
        const say = (userid: number, message: string, timestamp: number, other = {}) =>
            site.rows(chatMessages).add({ chat, userid, issystem: false, message, timestamp, ...other });
        const { id } = say(user.id, messagetext, moment, { beep });

        // A beeped regular answers "Yes?"; otherwise the message id picks speaker and answer. Id 7
        // with 3 regulars gives the regular at index 1 and the answer at index 3. Without regulars
        // the index is NaN, the speaker undefined, and nobody answers.
        const regulars = site.rows(chats).get(chat).regulars ?? [];
        const speaker = Number(beep) || regulars[id % regulars.length];
        if (regulars.includes(speaker)) {
            say(speaker, beep ? 'Yes?' : ANSWERS[id % ANSWERS.length], moment + 3);
        }

        return { messageid: id, warnings: [] };
    },
});
