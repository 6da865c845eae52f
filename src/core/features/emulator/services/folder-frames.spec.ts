/*
 * The tests put a package's pages into an iframe through `FolderFramesMock` and check what these
 * can see, keep and open. The pages are written to the app's files once; each test then gets a new
 * frame, where `show` starts a page and leaves its handle in `shown`. `evaluate` sends code
 * through that handle, the script `ANSWER` in the page runs it, and the value comes back through
 * `onMessage`. So a test has to call `show` first and ask one question at a time, and `tap` comes
 * before links or windows that should lead outside.
 */
import { runInInjectionContext } from '@angular/core';
import { CoreConstants } from '@core/constants';
import type { FramedPage, FrameRecord, OpenFrame } from '@core/native/folder-frames';
import { CoreFile } from '@core/services/file';
import { useApp } from '../../../../testing/unit/app';
import { openFiles } from '../../../../testing/unit/files';
import { FolderFramesMock } from './folder-frames';

const app = useApp();

/** Answers questions of the tests, which can't look into it. */
const ANSWER = `<script>
    addEventListener('message', async ({ data }) => {
        const answer = await Promise.resolve().then(() => eval(data)).catch(String);
        parent.postMessage({ answer }, '*');
    });
</script>`;

/**
 * The stylesheet `a#b.css` is linked as `a%23b.css`, since a bare # would begin a fragment. The
 * inner page stands twice in the index: `frames[0]` has no name, and the one named `main` is where
 * its menu link leads. `packages/b` lies outside the folder that the tests show, so nothing of it
 * may come through.
 */
const PAGES = {
    'packages/a/index.html': `<!-- saved from a site --><!doctype html>
        <link rel="stylesheet" href="look/a%23b.css"><script type="module" src="look/script.js"></script>
        <a href="inner/page.html">In</a> <a href="https://other.example/a">Out</a>
        <a href="mailto:ana@school.example" target="_blank">Write</a> <a href="javascript:scripted = 1">Script</a>
        <a href="https://other.example/b" onclick="event.preventDefault()">Own</a>
        <svg><a href="https://other.example/c"><text y="20">Drawn</text></a></svg>
        <iframe src="inner/page.html"></iframe><iframe name="main" src="inner/page.html"></iframe>${ANSWER}`,
    'packages/a/inner/page.html': `<title>Inner</title><a href="../last.xhtml" target="main">Menu</a><a href="../last.xhtml" target="_top">Top</a>
        <a href="https://other.example/d" target="_parent">Far</a>${ANSWER}`,
    'packages/a/last.xhtml': `<?xml version="1.0"?><html xmlns="http://www.w3.org/1999/xhtml"><head><title>Last</title></head>
        <body><a href="https://other.example/e">Out</a>${ANSWER}</body></html>`,
    'packages/a/look/a#b.css': 'body { color: rgb(1, 2, 3) }',
    'packages/a/look/script.js': 'document.title = "Styled";',
    'packages/b/index.html': 'Of somebody else',
};

/** Answers calls, and saves each text that it is given. */
const PROGRAM = `frameProgram = { default: ({ data, save, post, onMessage }) => {
    onMessage(message => post({ heard: message }));

    return { API: { getName: () => data.name, keep: save } };
} };`;

/**
 * These mocks live for the whole file and are reset before each test, so a behaviour given to
 * `keep` or `onMessage` has to be set anew.
 */
const onOpen = vi.fn();
const onLoad = vi.fn();
const onMessage = vi.fn();
const keep = vi.fn<(record: FrameRecord) => Promise<void>>();
/**
 * Depends on the base path, so it is filled in once the files are open.
 */
let folder: string;
let frame: HTMLIFrameElement;
/**
 * Holds the latest page, which `evaluate` and the cleanup use. A test that still needs an earlier
 * one has to keep it in a variable of its own.
 */
let shown: OpenFrame;

beforeAll(async () => {
    // The origin for the frames comes from the test server and is set before the first `show`.
    CoreConstants.CONFIG.framesorigin = await (await fetch('/frames-origin')).text();
    await openFiles(app);
    folder = `${CoreFile.getBasePathInstant()}/packages/a`;
    for (const [path, text] of Object.entries(PAGES)) {
        await CoreFile.writeFile(path, text);
    }
});

beforeEach(() => {
    vi.resetAllMocks();
    // The app counts as tapped unless a test says otherwise; the page's own side still needs
    // `tap`.
    vi.spyOn(navigator.userActivation, 'isActive', 'get').mockReturnValue(true);
    frame = document.body.appendChild(document.createElement('iframe'));
});
afterEach(async () => {
    // Some tests have closed the page by now, so closing a second time must do no harm.
    await shown.close();
    frame.remove();
    vi.restoreAllMocks();
});

const show = async (page: Partial<FramedPage> = {}): Promise<void> => {
    const frames = app.injector.get(FolderFramesMock);
    frames.setKeeper(keep);
    // Whatever `page` names wins over the defaults, even if it is undefined: `{ folder: undefined
    // }` takes the folder away instead of falling back to it.
    shown = frames.show(frame, {
        ...{ url: `${folder}/index.html`, folder, owner: 'Ana', onOpen, onLoad, onMessage },
        ...page,
    });
    await shown.loaded;
};

/** Runs some code in the page that is shown. */
const evaluate = async (code: string): Promise<unknown> => {
    // The listener stands before the code is sent and replaces that of the last question, so two
    // at once would lose an answer. Messages without `answer`, such as those of the program, pass
    // by. An error comes back as text and doesn't fail the call, since the page catches it with
    // `String`.
    const answer = new Promise(resolve =>
        onMessage.mockImplementation(message => 'answer' in message && resolve(message.answer)),
    );
    shown.post(code);

    return answer;
};

/** Somebody taps on the page, as far as it can tell. */
const tap = (): Promise<unknown> =>
    evaluate(`Object.defineProperty(parent.navigator, 'userActivation', { value: { isActive: true } }), true`);

/**
 * `page` is an expression for a window, such as `frames[0]`. The event bubbles and can be
 * cancelled like that of a real tap, so handlers can see and prevent it. The closing `true`
 * becomes the answer; `tap` needs it because `defineProperty` returns the navigator, which can't
 * be cloned into a message.
 */
const click = (text: string, page = 'window'): Promise<unknown> =>
    evaluate(`[...${page}.document.querySelectorAll('a')].find(a => a.textContent === '${text}')
        .dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true })), true`);

it('shows a page with all that belongs to it', async () => {
    await show();

    // The title proves that the module script ran, the colour that the encoded name `a%23b.css`
    // was found, and the last value that the frame inside was served too.
    expect(await evaluate('[document.title, getComputedStyle(document.body).color, frames[0].document.title]')).toEqual(
        ['Styled', 'rgb(1, 2, 3)', 'Inner'],
    );
    // Its comment stands before the document type, which counts only at the start.
    expect(await evaluate('document.compatMode')).toBe('CSS1Compat');
    // The two frames inside load as well, but they mustn't be counted.
    expect(onLoad).toHaveBeenCalledOnce();
});

it('gives films in parts', async () => {
    await show();
    // The script has 26 bytes, numbered 0 to 25. So `0-7` is the word `document`, `-2` means the
    // last two, 24 and 25, and `90-` begins behind the end, which gives 416 with nothing but the
    // size.
    const ask = (range: string): Promise<unknown> =>
        evaluate(`fetch('look/script.js', { headers: { Range: 'bytes=${range}' } })
            .then(async answer => [answer.status, answer.headers.get('Content-Range'), await answer.text()])`);

    expect(await ask('0-7')).toEqual([206, 'bytes 0-7/26', 'document']);
    expect(await ask('-2')).toEqual([206, 'bytes 24-25/26', '";']);
    expect(await ask('90-')).toEqual([416, 'bytes */26', '']);
});

// The browser resolves a plain `../` before it asks. With `%2F` the dots are part of a longer name
// and arrive as written, so whoever serves the files has to notice them. `look` lies inside, but
// is a folder and not a file.
it.each(['../b/index.html', '..%2Fb/index.html', '..%2F..%2Fpackages/b/index.html', 'look'])(
    'gives nothing outside of the folder: %s',
    async path => {
        await show();

        expect(await evaluate(`fetch('${path}').then(({ status }) => status)`)).toBe(404);
    },
);

it('gives a page without a folder nothing but itself', async () => {
    await show({ folder: undefined });

    // The page itself still answers with 200, while `last.xhtml`, which lies beside it, gives 404.
    expect(
        await evaluate(`Promise.all(['index.html', 'last.xhtml'].map(async path => (await fetch(path)).status))`),
    ).toEqual([200, 404]);
});

// Each row holds the link's text, then the address and target that the app should hear; the target
// is empty if the link names none. `Drawn` is a link in an SVG, whose `href` is an object instead
// of a text.
it.each([
    ['Out', 'https://other.example/a', ''],
    ['Write', 'mailto:ana@school.example', '_blank'],
    ['Drawn', 'https://other.example/c', ''],
])('tells of the link "%s", which leads out', async (text, url, target) => {
    await show();
    await tap();
    await click(text);

    // The click may be answered before the app has heard of the link, hence the wait.
    await vi.waitFor(() => expect(onOpen.mock.calls).toEqual([[url, target]]));
});

it('leaves links alone that the page handles or that stay in the folder', async () => {
    await show();
    await click('Own');
    await click('Script');
    await click('In');
    // One load comes from `show`, the second from `In`. Without waiting, the next question could
    // still reach the page that is going away.
    await vi.waitFor(() => expect(onLoad).toHaveBeenCalledTimes(2));

    expect(await evaluate('document.title')).toBe('Inner');
    expect(onOpen).not.toHaveBeenCalled();
});

it('lets pages with frames lead each other, and be the whole window for them', async () => {
    await show();
    await tap();
    await click('Far', 'frames[0]');
    await vi.waitFor(() => expect(onOpen.mock.calls).toEqual([['https://other.example/d', '_parent']]));

    await click('Menu', 'frames[0]');
    // `onLoad` doesn't tell of loads in inner frames, so the title is asked for until it is right.
    await vi.waitFor(async () => expect(await evaluate('frames.main.document.title')).toBe('Last'));

    await click('Top', 'frames[0]');
    await vi.waitFor(() => expect(onLoad).toHaveBeenCalledTimes(2));
    expect(await evaluate('document.title')).toBe('Last');
    // No new tap is needed: `tap` changed the window around the page, which stays when the page in
    // it is replaced.
    await click('Out');
    // Looks at the last call, because that of `Far` is still recorded.
    await vi.waitFor(() => expect(onOpen).toHaveBeenLastCalledWith('https://other.example/e', ''));
});

it('tells of windows that the page opens outside', async () => {
    await show();
    await tap();

    // The page gets null, as for a window that was blocked, while the app hears the address, with
    // the window's name as the target.
    expect(await evaluate(`open('https://other.example/a', 'help')`)).toBeNull();
    await vi.waitFor(() => expect(onOpen.mock.calls).toEqual([['https://other.example/a', 'help']]));
});

it('shows windows of the package above the page that opens them, until they close', async () => {
    await show();
    // Names that aren't declared become globals of the page, so later questions can still use both
    // windows; a `const` would end with this one. The last `true` keeps the answer to something
    // that can be sent.
    await evaluate(
        `other = open('last.xhtml', 'help'), written = open('', 'note'), written.document.write('Hello'), true`,
    );
    // `last.xhtml` needs time to load, so everything is asked again at each try. Opening `note`
    // once more has to find the window of that name instead of making another.
    await vi.waitFor(async () =>
        expect(
            await evaluate(`[other.document.title, other.opener === window, other.closed, written.document.body.innerText,
                open('about:blank', 'note') === written]`),
        ).toEqual(['Last', true, false, 'Hello', true]),
    );

    await evaluate(`other.close(), written.close(), true`);
    await vi.waitFor(async () => expect(await evaluate('other.closed && written.closed')).toBe(true));
});

// Both sides have to agree: the activation that the app sees and the one that the page sees. Each
// row leaves out one of them.
it.each([
    { what: 'somebody has only tapped on the app', isTapped: true, isClaimed: false },
    { what: 'a page claims a tap that the app has not noticed', isTapped: false, isClaimed: true },
])('opens nothing when $what', async ({ isTapped, isClaimed }) => {
    vi.spyOn(navigator.userActivation, 'isActive', 'get').mockReturnValue(isTapped);
    await show();
    if (isClaimed) {
        await tap();
    }
    await click('Out');
    // Windows opened by a script are held to the same rule as links.
    await evaluate(`open('https://other.example/a')`);

    expect(onOpen).not.toHaveBeenCalled();
});

describe('storage', () => {
    // A value is a triple of store, name and text, where null stands for an entry that was
    // removed. Cookies have their name in the text again.
    const getValues = (): unknown[] => keep.mock.calls.map(([{ value }]) => value);

    it('holds what the pages kept, and hands over what they change', async () => {
        // `old` ran out in 1970, so it mustn't show up in `document.cookie` beside `name`.
        const readValues: FramedPage['readValues'] = async () => [
            ['local', 'page', '3'],
            ['session', 'a', 'b'],
            ['cookie', 'old', 'old=1; expires=Thu, 01 Jan 1970 00:00:00 GMT'],
            ['cookie', 'name', 'name=Ana'],
        ];
        await show({ readValues });

        // Packages rely on small things of the browser's storage: `getItem('none')` gives null but
        // `localStorage.none` undefined, and `Object.keys` lists the entries and no methods. The
        // frame inside reads the same store.
        expect(
            await evaluate(`[localStorage.getItem('page'), localStorage.page, localStorage.length,
                Object.keys(localStorage), 'page' in localStorage, localStorage.getItem('none'), localStorage.none,
                sessionStorage.a, document.cookie, frames[0].localStorage.page]`),
        ).toEqual(['3', '3', 1, ['page'], true, null, undefined, 'b', 'name=Ana', '3']);
        // Many packages bring methods of their own.
        expect(
            await evaluate(`Storage.prototype.getNumber = function (name) { return Number(this.getItem(name)) };
                localStorage.getNumber('page')`),
        ).toBe(3);

        // Six changes make six records: 4 is kept as text, `clear` tells of the one entry that it
        // removes, a cookie loses its path, and `max-age=0` counts as a removal even though `b`
        // was never there.
        await evaluate(`localStorage.page = 4; localStorage.setItem('key', 'x'); localStorage.removeItem('page');
            sessionStorage.clear(); document.cookie = 'name=Bea; path=/'; document.cookie = 'b=c; max-age=0'`);
        await vi.waitFor(() => expect(keep).toHaveBeenCalledTimes(6));
        expect(getValues()).toEqual([
            ['local', 'page', '4'],
            ['local', 'key', 'x'],
            ['local', 'page', null],
            ['session', 'a', null],
            ['cookie', 'name', 'name=Bea'],
            ['cookie', 'b', null],
        ]);
        // With `page` gone, `key` is the one entry left and so stands at index 0.
        expect(await evaluate(`[localStorage.key(0), localStorage.getItem('key'), document.cookie]`)).toEqual([
            'key',
            'x',
            'name=Bea',
        ]);
        // Six million characters are over the limit. The error arrives as text, thanks to the
        // catch in `ANSWER`.
        expect(await evaluate(`localStorage.setItem('big', 'x'.repeat(6e6))`)).toContain('QuotaExceededError');
        // With at most 180 cookies and the oldest dropped first, `c20` to `c199` remain; without
        // `c20` that makes 179. Leaving it out of the count lets a limit of 179 pass as well.
        expect(
            await evaluate(`document.cookie = 'long=' + 'x'.repeat(5000);
                for (let i = 0; i < 200; i++) document.cookie = 'c' + i + '=1';
                document.cookie.split('; ').filter(cookie => cookie !== 'c20=1').length`),
        ).toBe(179);
    });

    it('is empty for the next package, also where pages go around it', async () => {
        // A new, empty iframe has a window of its own, which reaches the browser's storage
        // directly. The code notes what it finds before it writes, so each run reports what
        // earlier ones left. The database is closed again because an open connection would hold up
        // its deletion.
        const store = `(async () => {
            const { localStorage, document: other } = document.body.appendChild(document.createElement('iframe')).contentWindow;
            const found = [
                localStorage.secret, (await caches.keys()).length, (await indexedDB.databases()).length,
                other.cookie.match(/\\w+=secret/g)?.length,
            ];
            localStorage.secret = 'a';
            ['/', '/files', '/files/; secure; partitioned'].forEach((path, i) => (other.cookie = i + '=secret; path=' + path));
            await caches.open('a');
            await new Promise(done => (indexedDB.open('a').onsuccess = ({ target }) => done(target.result.close())));
            return found;
        })()`;

        await show();
        await evaluate(store);
        await shown.close();
        await show();
        // The same folder finds all of it again, with one cookie for each of the three paths.
        expect(await evaluate(store)).toEqual(['a', 1, 1, 3]);
        await shown.close();
        // Another folder counts as another package, even though it lies within the first. `match`
        // then gives null, hence the undefined in the last place.
        await show({ folder: `${folder}/inner`, url: `${folder}/inner/page.html` });
        expect(await evaluate(store)).toEqual([undefined, 0, 0, undefined]);
    });

    it('keeps nothing of a package that was removed, and hears nothing more of it', async () => {
        const frames = app.injector.get(FolderFramesMock);
        const store = `document.body.appendChild(document.createElement('iframe')).contentWindow.localStorage.secret`;
        await show();
        // The first part writes to the browser's own storage; the handler saves through the page's
        // `localStorage` while the page ends.
        await evaluate(`${store} = 'a', addEventListener('pagehide', () => (localStorage.page = 'last')), 0`);
        // Ends the page before the app closes it, and still `last` has to arrive.
        frame.remove();
        await shown.close();
        expect(getValues()).toEqual([['local', 'page', 'last']]);

        await frames.emptyStorage();
        keep.mockClear();
        // The app starts anew.
        const nextFrames = runInInjectionContext(app.injector, () => new FolderFramesMock());
        nextFrames.setKeeper(keep);
        await nextFrames.prepare();
        expect(keep).not.toHaveBeenCalled();

        // An iframe has no window while it is outside of the document, so it goes back in before
        // `show`.
        document.body.append(frame);
        await show();
        expect(await evaluate(store)).toBeUndefined();
    });
});

describe('a program', () => {
    beforeEach(() => {
        // Taken before the spy replaces it, or the mock would call itself without end. Requests
        // for other addresses pass through to it.
        const { fetch } = window;
        vi.spyOn(window, 'fetch').mockImplementation(async (url, options) =>
            url === '/assets/frames/lesson.js' ? new Response(PROGRAM) : fetch(url, options),
        );
    });
    const program = { name: 'lesson', data: { name: 'Ana' } };

    it('answers pages that look above them, and those that ask the top', async () => {
        await show({ program });

        // Packages look for their `API` upwards through `parent` or among the frames of `top`. The
        // window around the page has to look like the uppermost one, so that a search upwards ends
        // there. The `try` is needed because windows of other origins throw when they are read.
        expect(
            await evaluate(`[parent.API.getName(), frames[0].parent.parent.API.getName(), parent.parent === parent,
                Array.from({ length: top.length }, (_, i) => { try { return top[i].API.getName() } catch {} }).find(Boolean)]`),
        ).toEqual(['Ana', 'Ana', true, 'Ana']);

        // The program and `ANSWER` both hear this text; the program's reply is the one with
        // `heard`.
        shown.post('1');
        await vi.waitFor(() => expect(onMessage).toHaveBeenCalledWith({ heard: '1' }));
    });

    it.each([
        ['window', 'pagehide'],
        ['window', 'beforeunload'],
        ['frames[0]', 'beforeunload'],
    ])('hands over what %s saves in "%s", and is waited for', async (page, event) => {
        let isKept = false;
        // Takes 100 milliseconds, so `isKept` is true after `close` only if that has waited for
        // the promise.
        keep.mockImplementation(async () => {
            await new Promise(resolve => setTimeout(resolve, 100));
            isKept = true;
        });
        await show({ program });
        await evaluate(`${page}.addEventListener('${event}', () => parent.API.keep('the end')), 0`);
        await shown.close();

        expect(isKept).toBe(true);
        expect(keep).toHaveBeenCalledExactlyOnceWith({ id: expect.any(String), owner: 'Ana', data: 'the end' });
    });

    it('loses nothing when the frame is torn out, and nothing that could not be kept', async () => {
        // Each save fails, so both records have to be held back until the next page is shown.
        keep.mockRejectedValue(new Error('The app ends.'));
        await show({ program });
        await evaluate(`addEventListener('pagehide', () => parent.API.keep('the end')), parent.API.keep('before')`);
        frame.remove();
        await shown.close();
        // Copied out now, because `mockReset` empties the list of calls.
        const first = keep.mock.calls.map(([record]) => record);
        expect(first.map(({ data }) => data)).toEqual(['before', 'the end']);

        // Whoever comes next, it is still hers. He reads what he kept only when all is in its place.
        keep.mockReset();
        keep.mockResolvedValue();
        document.body.append(frame);
        const readValues = vi.fn(async () => []);
        const readData = vi.fn(async () => ({ name: 'Bea' }));
        await show({ owner: 'Bea', readValues, program: { name: 'lesson', readData } });
        expect(keep.mock.calls).toEqual(first.map(record => [expect.objectContaining(record)]));
        for (const { mock } of [readValues, readData]) {
            // `invocationCallOrder` counts across all mocks. Index 1 is the save of the second
            // record, so both reads have to come after the two saves.
            expect(mock.invocationCallOrder[0]).toBeGreaterThan(keep.mock.invocationCallOrder[1]);
        }
        expect(await evaluate('parent.API.getName()')).toBe('Bea');

        await shown.close();
        await show();
        // Still the two calls from before: a record that was kept at the second try isn't handed
        // over once more.
        expect(keep).toHaveBeenCalledTimes(2);
    });
});

it('gives files to scripts that stand still for them, and texts in old encodings', async () => {
    await CoreFile.writeFile('packages/a/data/größe #1.xml', '<a>ü</a>');
    await CoreFile.writeFile('packages/a/data/lesson.ini', 'pages=3');
    // Given as bytes, since a Blob made from text would be UTF-8. The script doesn't name its
    // encoding, so that of the page, iso-8859-1, has to hold for it.
    await CoreFile.writeFile('packages/a/old.js', new Blob([new Uint8Array([0x76, 0x3d, 0x27, 0xfc, 0x27])]));
    await CoreFile.writeFile(
        'packages/a/old.html',
        new Blob([`<meta charset="iso-8859-1"><script src="old.js"></script>${ANSWER}`]),
    );
    await show({ url: `${folder}/old.html` });

    expect(await evaluate('v')).toBe('ü');
    // The `false` makes the request block the page's script until the answer is there, so the page
    // itself can't do anything for it meanwhile.
    const read = (path: string): Promise<unknown> =>
        evaluate(`(() => {
            const request = new XMLHttpRequest();
            request.open('GET', '${path}', false);
            request.send();
            return [request.status, request.responseText, request.responseXML?.documentElement.textContent];
        })()`);
    // `%C3%B6` is ö, `%C3%9F` is ß, `%20` the space and `%23` the #, which together name the first
    // file. `responseXML` is filled because the answer is read as XML.
    expect(await read('data/gr%C3%B6%C3%9Fe%20%231.xml')).toEqual([200, '<a>ü</a>', 'ü']);
    // Nothing is read as XML here, so `responseXML` is null and the last value undefined.
    expect(await read('data/lesson.ini')).toEqual([200, 'pages=3', undefined]);
});

describe('pages of another screen', () => {
    /** Looks for other packages in all windows of the app. */
    const TAKE_OVER = `(function write(page) {
        try {
            page.pageStorage?.local.setItem('written', '1');
        } catch {}
        for (let i = 0; i < page.length; i++) write(page[i]);
        if (page === top) setTimeout(write, 10, top);
    })(top), 0`;
    let outlet: HTMLElement;

    beforeEach(() => {
        outlet = document.body.appendChild(document.createElement('ion-router-outlet'));
        // Stands for two screens, one over the other. The frame moves into the lower one before a
        // page is shown in it, because moving an iframe loads it anew.
        outlet.innerHTML = '<div class="below"></div><div class="above"></div>';
        outlet.querySelector('.below')!.append(frame);
    });
    afterEach(() => outlet.remove());

    it('have ended before a page is shown, even if they try to stay', async () => {
        const onReplaced = vi.fn();
        // `TAKE_OVER` goes to the window around the page as a quoted text, hence `JSON.stringify`.
        // There it goes through all windows every 10 milliseconds and writes to each storage that
        // it can reach.
        await show({ onReplaced });
        // It ignores that the app closes it, and goes on in the page around it.
        await evaluate(
            `parent.eval(${JSON.stringify(TAKE_OVER)}), parent.HTMLIFrameElement.prototype.remove = () => 0, 0`,
        );

        frame = outlet.querySelector('.above')!.appendChild(document.createElement('iframe'));
        // The old page may have written to its own storage until now; what counts are calls from
        // here on.
        keep.mockClear();
        await show({ url: `${folder}/last.xhtml` });
        expect(onReplaced).toHaveBeenCalledOnce();
        // Time for about ten rounds of `TAKE_OVER`, if it were still running.
        await new Promise(resolve => setTimeout(resolve, 100));
        expect(keep).not.toHaveBeenCalled();
        expect(await evaluate('localStorage.written')).toBeUndefined();
    });

    it('stay when both are on the screen', async () => {
        const onReplaced = vi.fn();
        await show({ onReplaced });
        // The next `show` puts its page into `shown`, and the cleanup closes just that one, so
        // this one is kept to be closed by hand.
        const below = shown;

        // Both frames lie in the same screen, unlike in the test above, so neither page takes the
        // other's place.
        frame = outlet.querySelector('.below')!.appendChild(document.createElement('iframe'));
        await show();
        expect(onReplaced).not.toHaveBeenCalled();
        await below.close();
    });
});

it('opens no window that could outlive the page, also for pages that go around it', async () => {
    await show();
    // The window of a new, empty iframe brings an `open` of its own, which has to give null as
    // well.
    const open = `document.body.appendChild(document.createElement('iframe')).contentWindow.open('last.xhtml')`;

    expect(await evaluate(open)).toBeNull();
    // The page's own way is a dialog, also from an attribute.
    expect(await evaluate(`frames[0].open(URL.createObjectURL(new Blob(['Printed'])), 'print').name`)).toBe('print');
    // With three arguments `document.open` works like `window.open`. The name is asked for because
    // a window can't be sent as an answer.
    expect(await evaluate(`document.open('last.xhtml', 'last', '').name`)).toBe('last');
});

it('shows a link in place of a frame that the app itself can show without a connection', async () => {
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
    // Says yes to the first address below and no to the second, so one frame becomes a link and
    // the other just the text about the connection.
    const canOpen = vi.fn(async (url: string) => url.endsWith('/quiz'));
    await show({ canOpen, texts: { offline: 'No connection', open: 'View it', close: 'Close' } });
    await evaluate(
        `document.body.innerHTML = '<iframe src="https://a.example/quiz"></iframe><iframe src="https://a.example/b"></iframe>', 0`,
    );

    // `innerText` gives the text as it is drawn, here in capitals, while `click` compares
    // `textContent`, which is still `View it`.
    await vi.waitFor(async () =>
        expect(await evaluate('document.body.innerText.trim()')).toMatch(/^VIEW IT\s+No connection$/),
    );
    // The link is opened by the app like those that lead out, so it is tapped first.
    await tap();
    await click('View it');
    await vi.waitFor(() => expect(onOpen.mock.calls).toEqual([['https://a.example/quiz', '']]));
});
