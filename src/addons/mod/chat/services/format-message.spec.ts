/*
 * Checks how formatMessage() marks messages in a list and which language key getSpecialTextKey()
 * picks. The helper format() fills in defaults and hands each message the formatted one before it,
 * as the chat page does.
 */
import type { ChatMessageRecord } from '@core/site-protocol/chat';
import { type FormattedChatMessage, formatMessage, getSpecialTextKey } from './format-message';

const ME = 2;
/**
 * In seconds, like the records. Days are compared in local time, and noon leaves room for a clock
 * change: 24 hours later is still the next day.
 */
const NOON = new Date(2026, 2, 10, 12).getTime() / 1000;

const format = (...messages: Partial<ChatMessageRecord>[]): FormattedChatMessage[] =>
    messages.reduce<FormattedChatMessage[]>((list, message, id) => {
        const record = { id, userid: 5, issystem: false, message: 'Hi', timestamp: NOON, ...message };

        return [...list, formatMessage(ME, record, list.at(-1))];
    }, []);

describe('messages of a chat', () => {
    test('name their author where another one begins, and the day where it changes', () => {
        const messages = format(
            {},
            {},
            { userid: 6 },
            { userid: 6, issystem: true, message: 'exit' },
            { userid: 6 },
            { userid: ME },
            { userid: 6 },
            { userid: 6, timestamp: NOON + 24 * 3600 },
        );

        // Index 3 is a system message and 5 is the user's own, so neither names an author. Index 4
        // does although user 6 wrote before, because a special entry lies between.
        expect(messages.map(({ showUserData }) => showUserData)).toEqual([
            true,
            false,
            true,
            false,
            true,
            false,
            true,
            true,
        ]);
        expect(messages.flatMap(({ showDate }, index) => (showDate ? index : []))).toEqual([0, 7]);
    });

    test.each([
        [{ issystem: true, message: 'enter' }, 'messageenter'],
        [{ issystem: true, message: 'exit' }, 'messageexit'],
        [{ beep: 'all' }, 'messagebeepseveryone'],
        [{ beep: '2' }, 'messagebeepsyou'],
        [{ beep: '6' }, 'messagebeepsuser'],
        [{ beep: '6', userid: ME }, 'messageyoubeep'],
    ])('%j is told as %s', (message, key) => {
        const [formatted] = format(message);

        expect(formatted.special).toBe(true);
        expect(getSpecialTextKey(ME, formatted)).toBe(`addon.mod_chat.${key}`);
    });
});
