import { CHAT_BEEP_EVERYBODY, CHAT_EVENTS, type ChatMessageRecord } from '../../../src/core/site-protocol/chat';
import { type Activity, defineActivityType } from '../../kit/activities';
import { now } from '../../kit/clock';
import { refusal } from '../../kit/errors';
import { defineTable } from '../../kit/table';
import type { Site } from '../../site';
import type { User } from '../people';

export interface Chat extends Activity {
    /** When the next session begins. */
    chattime?: number;
    /** Who is always there, and answers. */
    regulars?: number[];
}

export const chats = defineActivityType<Chat>('chat', {
    plural: 'Chats',
});

interface StoredMessage extends ChatMessageRecord {
    chat: number;
}

const DAY = 24 * 3600;

/** What was said before. Messages that the future will bring are there already, and wait for their time. */
export const chatMessages = defineTable<StoredMessage>('chat_messages', () => {
    const evening = Math.floor(now() / DAY) * DAY - 3 * DAY + 18 * 3600;
    const say = (seconds: number, userid: number, message: string, other: Partial<StoredMessage> = {}) => ({
        chat: 1,
        userid,
        message,
        issystem: false,
        timestamp: evening + seconds,
        ...other,
    });

    return [
        say(0, 3, CHAT_EVENTS.ENTER, { issystem: true }),
        say(40, 3, 'Good evening! Who has been out this week?'),
        say(55, 6, CHAT_EVENTS.ENTER, { issystem: true }),
        say(80, 6, 'Me. Two coots and a shopping trolley.'),
        say(95, 99, 'Was the trolley a <b>lesser</b> or a <b>greater</b> one?'),
        say(130, 6, 'Greater. Red handle.'),
        say(190, 3, '', { beep: CHAT_BEEP_EVERYBODY }),
        say(200, 3, 'I will ask about the bittern on Thursday. Read the chapter, please.'),
        say(240, 99, CHAT_EVENTS.EXIT, { issystem: true }),
        // Somebody talked to himself.
        say(DAY, 8, 'Anybody here?'),
        say(DAY + 900, 8, 'No? Fine.'),
    ].map((message, index) => ({ ...message, id: index + 1 }));
});

/** Somebody in a room. */
interface Visit {
    id: number;
    sid: string;
    chat: number;
    user: number;
    since: number;
}

export const chatVisits = defineTable<Visit>('chat_users');

export function getVisit(site: Site, sid: string, user: User): Visit {
    const visit = site.rows(chatVisits).first({ sid, user: user.id });

    if (!visit) {
        throw refusal('notlogged', 'Not logged in to the chat room');
    }

    return visit;
}

/** The moment of a new message. No two have the same, so that nobody misses one. */
export function getNextMoment(site: Site, chat: number): number {
    return Math.max(now(), ...getMessages(site, chat).map(({ timestamp }) => timestamp + 1));
}

export function getMessages(site: Site, chat: number): StoredMessage[] {
    return site
        .rows(chatMessages)
        .where({ chat })
        .filter(({ timestamp }) => timestamp <= now() + 1)
        .sort((first, second) => first.timestamp - second.timestamp);
}

/** Messages with no more than ten minutes between them. Complete ones have more than one voice. */
export function getSessions(site: Site, chat: number): { messages: StoredMessage[]; iscomplete: boolean }[] {
    const sessions: StoredMessage[][] = [];

    for (const message of getMessages(site, chat)) {
        const last = sessions.at(-1);

        if (last && message.timestamp - last.at(-1)!.timestamp <= 600) {
            last.push(message);
        } else {
            sessions.push([message]);
        }
    }

    return sessions.reverse().map(messages => {
        const said = messages.filter(({ issystem }) => !issystem);

        return { messages, iscomplete: said.length > 1 && new Set(said.map(({ userid }) => userid)).size > 1 };
    });
}
