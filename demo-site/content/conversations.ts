/*
 * Defines the messaging data of a demo site: conversations, their messages, what members have
 * read, and who is a contact of whom. The tables share the ids in CONVERSATIONS and the user ids,
 * which tie a message or a state to its conversation and its writer or reader. Rows come from
 * functions that use constants declared further down, such as SENTENCES and READ_BY_STUDENT, so
 * they can be made only once the whole module has loaded. Times are relative to now, which keeps
 * the content looking recent.
 */
import { CONVERSATION_TYPES } from '../../src/core/site-protocol/messages';
import { daysAgo, hoursAgo, minutesAgo } from '../kit/clock';
import { defineTable } from '../kit/table';
import { STUDENT_ID, TEACHER_ID } from './people';

export interface Conversation {
    id: number;
    type: number;
    /** Groups only. */
    name?: string;
    /** The course that a group belongs to. */
    subname?: string;
    /**
     * User ids. A conversation with oneself has just one.
     */
    members: number[];
}

/** It is there from its time on: who answers after some seconds has the answer ready at once. */
export interface Message {
    id: number;
    conversation: number;
    user: number;
    /** HTML. */
    text: string;
    /**
     * Seconds, like timeread, which decides whether the message counts as unread.
     */
    timecreated: number;
    /** Who has deleted it for themselves. */
    hiddenFor?: number[];
}

/** What a conversation is to one of its members. */
export interface ConversationState {
    id: number;
    conversation: number;
    user: number;
    isfavourite?: boolean;
    ismuted?: boolean;
    /** Seconds. What came later is unread. */
    timeread?: number;
}

/** Two people who are contacts, or of whom the first has asked the second, or has blocked the second. */
export interface Relation {
    /**
     * The direction matters for requests and blocks: the student has blocked Liam when from is the
     * student and to is Liam.
     */
    id: number;
    kind: 'contact' | 'request' | 'block';
    from: number;
    to: number;
}

/**
 * The order counts as well as the ids, because conversationStates numbers its rows by the position
 * in this object.
 */
export const CONVERSATIONS = { priya: 1, teacher: 2, reedBed: 3, birds: 4, notes: 5, tomas: 6, liam: 7, kwame: 8 };

/**
 * Names are matched to ids by position, so both lists have to change together. The ids are not
 * consecutive at the end: LEILA is 14.
 */
const [PRIYA, TOMAS, AIKO, LIAM, FATIMA, JONAS, CHLOE, KWAME, LEILA] = [4, 5, 6, 7, 8, 9, 10, 11, 14];
const { INDIVIDUAL, GROUP, SELF } = CONVERSATION_TYPES;

/** How long Maya and Priya have been writing: a conversation that somebody scrolls through for a while. */
const LONG_CONVERSATION = 5_000;

export const conversations = defineTable<Conversation>('message_conversations', () => [
    { id: CONVERSATIONS.priya, type: INDIVIDUAL, members: [STUDENT_ID, PRIYA] },
    { id: CONVERSATIONS.teacher, type: INDIVIDUAL, members: [STUDENT_ID, TEACHER_ID] },
    {
        id: CONVERSATIONS.reedBed,
        type: GROUP,
        name: 'Reed bed crew',
        subname: 'Wetlands &amp; rivers',
        members: [STUDENT_ID, TEACHER_ID, PRIYA, TOMAS, AIKO, KWAME],
    },
    {
        id: CONVERSATIONS.birds,
        type: GROUP,
        name: 'Birds at <em>dawn</em>',
        members: [STUDENT_ID, AIKO, CHLOE, JONAS],
    },
    { id: CONVERSATIONS.notes, type: SELF, members: [STUDENT_ID] },
    { id: CONVERSATIONS.tomas, type: INDIVIDUAL, members: [STUDENT_ID, TOMAS] },
    { id: CONVERSATIONS.liam, type: INDIVIDUAL, members: [STUDENT_ID, LIAM] },
    { id: CONVERSATIONS.kwame, type: INDIVIDUAL, members: [STUDENT_ID, KWAME] },
]);

export const messages = defineTable<Message>('messages', () => {
    // Ids follow this order, not the time. The long conversation takes 1 to 5,000, the first
    // message to the teacher gets 5,001, and the older first one of the reed bed crew gets 5,006.
    // Within a conversation the entries are in order of time, so there ids and times rise
    // together. In the chat with Tomas every third message is the student's, and the thirty are
    // half an hour apart.
    const list: Omit<Message, 'id'>[] = [
        ...writeLongConversation(),
        say(CONVERSATIONS.teacher, STUDENT_ID, 'Hello! Is the field day on when it rains?', daysAgo(2)),
        say(CONVERSATIONS.teacher, TEACHER_ID, 'It is. Frogs love it. Bring boots.', daysAgo(2) + 900),
        say(CONVERSATIONS.teacher, STUDENT_ID, 'I will 🥾', daysAgo(2) + 960),
        say(CONVERSATIONS.teacher, TEACHER_ID, 'Your field notes are marked.', hoursAgo(3)),
        say(
            CONVERSATIONS.teacher,
            TEACHER_ID,
            'See <a href="https://riverside.example/frogs" onclick="alert(1)">the frog guide</a> before Thursday, please.',
            hoursAgo(3) + 60,
        ),
        say(CONVERSATIONS.reedBed, TEACHER_ID, '<p>Welcome, crew. Who can carry the <b>long net</b>?</p>', daysAgo(9)),
        say(CONVERSATIONS.reedBed, KWAME, 'Me!', daysAgo(9) + 120),
        say(CONVERSATIONS.reedBed, TOMAS, 'I have a car, three seats are free.', daysAgo(8)),
        say(CONVERSATIONS.reedBed, STUDENT_ID, 'One for me, please.', daysAgo(8) + 300),
        say(CONVERSATIONS.reedBed, AIKO, 'And one for me and my tripod.', daysAgo(1)),
        say(CONVERSATIONS.reedBed, PRIYA, 'The tripod has to sit on my lap then.', daysAgo(1) + 30),
        say(CONVERSATIONS.birds, JONAS, 'Bittern! 05:40, behind the second hide.', daysAgo(5)),
        say(CONVERSATIONS.birds, CHLOE, 'No way.', daysAgo(5) + 60),
        say(CONVERSATIONS.birds, STUDENT_ID, 'And I was asleep.', daysAgo(5) + 9_000),
        say(CONVERSATIONS.notes, STUDENT_ID, 'Return the binoculars (shelf B)', daysAgo(12)),
        ...Array.from({ length: 30 }, (_, index) =>
            say(
                CONVERSATIONS.tomas,
                index % 3 ? TOMAS : STUDENT_ID,
                SENTENCES[(index * 5) % SENTENCES.length],
                daysAgo(20) + index * 1_800,
            ),
        ),
        say(CONVERSATIONS.liam, LIAM, 'Send me your homework. Now.', daysAgo(40)),
        say(
            CONVERSATIONS.kwame,
            KWAME,
            '<img src="x" onerror="document.title = 1">Look at this: <pre>for (const duck of pond) { count++; }</pre>',
            daysAgo(3),
        ),
    ];

    // Inserting a message anywhere but at the end shifts the ids of all that follow.
    return list.map((message, index) => ({ ...message, id: index + 1 }));
});

/**
 * Makes two rows for each conversation, one for the student and one for the teacher, even where
 * the teacher is not a member. The id formula relies on exactly two users: the first conversation
 * gets 1 and 2, the second 3 and 4. A conversation without an entry in READ_BY_STUDENT counts as
 * read up to a minute ago.
 */
export const conversationStates = defineTable<ConversationState>('message_conversation_actions', () => [
    // Everybody has read all up to some moment.
    ...Object.values(CONVERSATIONS).flatMap((conversation, index) =>
        [STUDENT_ID, TEACHER_ID].map((user, offset) => ({
            id: index * 2 + offset + 1,
            conversation,
            user,
            timeread: user === TEACHER_ID ? minutesAgo(1) : (READ_BY_STUDENT[conversation] ?? minutesAgo(1)),
            isfavourite: user === STUDENT_ID && [CONVERSATIONS.birds, CONVERSATIONS.notes].includes(conversation),
        })),
    ),
]);

/**
 * These leave something unread for the student: the teacher's two messages from three hours ago,
 * and the two that Aiko and Priya wrote to the crew a day ago. The times are computed once, when
 * the module loads.
 */
const READ_BY_STUDENT: Record<number, number | undefined> = {
    [CONVERSATIONS.teacher]: daysAgo(1),
    [CONVERSATIONS.reedBed]: daysAgo(2),
};

/**
 * The constant assertion keeps each kind a literal type; as plain strings they would not fit
 * Relation.
 */
export const relations = defineTable<Relation>('message_contacts', () =>
    (
        [
            ['contact', STUDENT_ID, TEACHER_ID],
            ['contact', STUDENT_ID, PRIYA],
            ['contact', TOMAS, STUDENT_ID],
            ['contact', STUDENT_ID, AIKO],
            ['request', FATIMA, STUDENT_ID],
            ['request', JONAS, STUDENT_ID],
            ['request', STUDENT_ID, LEILA],
            ['block', STUDENT_ID, LIAM],
        ] as const
    ).map(([kind, from, to], index) => ({ id: index + 1, kind, from, to })),
);

/** Who answers, and how many seconds later. The teacher and the student are used by people. */
export const ANSWER_DELAYS: Record<number, number | undefined> = { [PRIYA]: 4, [TOMAS]: 7, [KWAME]: 12 };

export const ANSWERS = ['Ha, good one.', 'Give me a minute, I am on the bus.', 'Yes!', 'Ask me again on Thursday.'];

/**
 * HTML, hence the escaped signs. There are 17 entries, and the steps of 5 and 11 used to pick from
 * them share no factor with 17, so all entries have their turn before one repeats. Another length
 * should keep that.
 */
const SENTENCES = [
    'Ok',
    'Are you in the library?',
    'The heron is back, same pole, same face.',
    'Can you send me the plant list? Mine got wet.',
    '😂😂',
    'I counted 14 coots, two moorhens and one very confused pigeon. The pigeon is not going into the table, whatever Daniel says.',
    'Train is late again',
    'Which page?',
    '42, at the bottom',
    'Thanks!',
    'If the water is higher than the red mark we take the long way round, past the mill, and have to leave half an hour earlier. Bring tea.',
    'Good night',
    'x &lt; y &amp;&amp; y &lt; z, that was the whole trick',
    'Same here',
    'Did you see the forum? Jonas has found a newt.',
    'No',
    'Coffee at ten?',
];

/** A year and more, in bursts, as people write. */
function writeLongConversation(): Omit<Message, 'id'>[] {
    const start = daysAgo(420);
    // The average distance between two messages: 419 days divided by 5,000, about 7,240 seconds.
    const step = (daysAgo(1) - start) / LONG_CONVERSATION;

    // A burst starts where its first message would fall if all were spread evenly, and its
    // messages follow 70 seconds apart. It lasts 24 * 70 = 1,680 seconds, while the next starts
    // some 181,000 seconds after it, so bursts never overlap and times keep rising.
    return Array.from({ length: LONG_CONVERSATION }, (_, index) => {
        // Twenty-five messages stand close together, then there is a pause.
        const burst = Math.floor(index / 25) * 25;

        // The writers repeat in fives: student, Priya, Priya, student, Priya. Every fiftieth text
        // carries its running number, (1), (51) and so on, which shows the position while
        // scrolling. Rounding down is needed because the step is a fraction.
        return say(
            CONVERSATIONS.priya,
            (index * 7) % 5 < 2 ? STUDENT_ID : PRIYA,
            `${SENTENCES[(index * 11) % SENTENCES.length]}${index % 50 === 0 ? ` (${index + 1})` : ''}`,
            Math.floor(start + burst * step + (index - burst) * 70),
        );
    });
}

/**
 * Leaves out the id, which messages assigns once the whole list is together.
 */
function say(conversation: number, user: number, text: string, timecreated: number): Omit<Message, 'id'> {
    return { conversation, user, text, timecreated };
}
