// Services tell their steps at length; a test run needs their warnings and errors only.
// eslint-disable-next-line no-console
console.debug = () => undefined;

/** Milliseconds after which a test stops waiting. Long, because a busy machine is no fault of the app. */
const PATIENCE = 30_000;

const { waitFor, waitUntil } = vi;
const { poll } = expect;
const addPatience = <Options extends object>(options?: Options | number) => ({
    timeout: PATIENCE,
    ...(typeof options === 'number' ? { timeout: options } : options),
});
vi.waitFor = (callback, options) => waitFor(callback, addPatience(options));
vi.waitUntil = (callback, options) => waitUntil(callback, addPatience(options));
expect.poll = (callback, options) => poll(callback, addPatience(options));
vi.setConfig({ testTimeout: 4 * PATIENCE, hookTimeout: 4 * PATIENCE });

// Test files share a page. A clock that stands still, or an element that covers others, would reach the next one.
let elements: Element[];
beforeAll(() => {
    elements = [...document.body.children];
});
afterAll(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    [...document.body.children].filter(element => !elements.includes(element)).forEach(element => element.remove());
});

// A call that an earlier test has made is no proof for the next one.
beforeEach(() => vi.clearAllMocks());
