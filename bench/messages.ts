/*
 * Measures the page of a conversation whose messages are stored: opening a long one against a
 * short one, the longest frame while scrolling back, and the time until a sent message shows. Each
 * benchmark signs in and stores both conversations before it opens one. Progress is read from the
 * number of message bubbles in the document, looked at once a frame. Whoever opens a conversation
 * has to close it, or its page stays in the document.
 */
import { CoreNavigator } from '@core/services/navigator';
import { signIn } from './kit/account';
import { type Benchmark, findMedian } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

/** Conversations of the demo student: with 5,000 messages, and with 30. */
const [LONG, SHORT] = [1, 6];
/**
 * The time in milliseconds by which results are divided: a longest frame of 40 ms gives 0.8.
 */
const FRAME = 50;
/**
 * Scrolling ends at this number of bubbles, which includes those that were there from the opening.
 */
const SCROLLED = 1_000;

interface OpenConversation {
    element: HTMLElement;

    /** Until the newest message was there, in milliseconds. */
    time: number;
    close(): void;
}

async function open(conversationId: number): Promise<OpenConversation> {
    // The page reads it from its address.
    await CoreNavigator.navigate('/reload', { params: { conversationId } });

    // Loaded before the clock starts, so that fetching the page's code does not count as opening.
    const { AddonMessagesDiscussionPage } = await import('@addons/messages/pages/discussion/discussion');

    const start = performance.now();
    const { element, remove } = show(AddonMessagesDiscussionPage);
    // The fixed height gives the content a bounded area, in which it can scroll.
    Object.assign(element.style, { position: 'relative', display: 'flex', flexDirection: 'column', height: '800px' });
    // The first bubble ends the measured time, however many follow.
    await waitUntil(() => countRows(element) > 0);

    return { element, time: performance.now() - start, close: remove };
}

/**
 * Asks before it waits, so a condition that already holds costs no frame. Times measured with it
 * are as fine as one frame, and it waits for as long as the condition fails.
 */
async function waitUntil(condition: () => boolean): Promise<void> {
    while (!condition()) {
        await nextFrame();
    }
}

const countRows = (element: HTMLElement): number => element.querySelectorAll('.addon-messages-bubble').length;

/** Puts both on the device, as somebody has read them. */
async function store(): Promise<void> {
    await signIn();
    const { AddonMessages } = await import('@addons/messages/services/messages');
    for (const id of [LONG, SHORT]) {
        await AddonMessages.getConversation(id, { includePrivacyInfo: true });
        await AddonMessages.getConversationMessages(id);
    }
}

/** Resolves with the longest frame, in milliseconds. */
async function scrollBack(): Promise<number> {
    const { element, close } = await open(LONG);
    // `ion-content` does not scroll itself but an element within, which it hands out through a
    // promise.
    const view = await element.querySelector('ion-content')!.getScrollElement();
    let longest = 0;

    // What belongs to the opening is no scrolling.
    await new Promise(resolve => setTimeout(resolve, 1_000));
    // Each pass moves up by 150 pixels and takes the distance between two timestamps as the length
    // of the frame. Timestamps of 0, 16 and 76 give lengths of 16 and 60, so 60 is kept. At the
    // top, the browser holds the position at 0 until older messages have been added above.
    for (let last = await nextFrame(); countRows(element) < SCROLLED;) {
        view.scrollTop -= 150;
        const now = await nextFrame();
        longest = Math.max(longest, now - last);
        last = now;
    }
    close();

    return longest;
}

/** Resolves with the time until the message shows, in milliseconds. */
async function write(): Promise<number> {
    const { element, close } = await open(SHORT);
    const field = element.querySelector('textarea')!;
    // Counted before sending, so that one bubble more means the new message is there.
    const before = countRows(element);

    field.value = 'Hello';
    // Setting a value from a script fires no event, so the form would not learn of the text
    // without this one. The frame after it gives the page time to react before the form is sent.
    field.dispatchEvent(new Event('input'));
    await nextFrame();
    const start = performance.now();
    field.form!.requestSubmit();
    await waitUntil(() => countRows(element) > before);
    const time = performance.now() - start;
    // The site has it before the next one is written.
    await new Promise(resolve => setTimeout(resolve, 1_000));
    close();

    return time;
}

const benchmarks: Benchmark[] = [
    {
        name: 'Opening a stored conversation until its newest message shows: 5,000 messages / 30',
        limit: 1.3,
        async measure() {
            await store();

            return findMedian(async () => {
                // The second opening begins only when the first has shown its messages, as the two
                // are awaited in order. Both pages stay until both times are known.
                const [long, short] = [await open(LONG), await open(SHORT)];
                long.close();
                short.close();

                return long.time / short.time;
            });
        },
    },
    {
        name: 'Scrolling back through 1,000 messages: longest frame / 50 ms',
        limit: 1,
        async measure() {
            await store();

            return findMedian(async () => (await scrollBack()) / FRAME);
        },
    },
    {
        name: 'A message is sent until it shows in its conversation / 50 ms',
        limit: 1,
        async measure() {
            await store();

            return findMedian(async () => (await write()) / FRAME);
        },
    },
];

export default benchmarks;
