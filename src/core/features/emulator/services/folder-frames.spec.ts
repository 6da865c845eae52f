import { CoreConstants } from '@core/constants';
import type { FramedPage } from '@core/native/folder-frames';
import { CoreFile } from '@core/services/file';
import { useApp } from '../../../../testing/unit/app';
import { openFiles } from '../../../../testing/unit/files';
import { FolderFramesMock } from './folder-frames';

const app = useApp();

/** Answers questions of the tests, which can't look into it. */
const ANSWER = `<script>
    addEventListener('message', async ({ data }) => parent.postMessage({ answer: await eval(data) }, '*'));
</script>`;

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

const onOpen = vi.fn();
const onLoad = vi.fn();
let folder: string;
let frame: HTMLIFrameElement;

beforeAll(async () => {
    CoreConstants.CONFIG.framesorigin = await (await fetch('/frames-origin')).text();
    await openFiles(app);
    folder = `${CoreFile.getBasePathInstant()}/packages/a`;
    for (const [path, text] of Object.entries(PAGES)) {
        await CoreFile.writeFile(path, text);
    }
});

beforeEach(() => {
    onOpen.mockReset();
    onLoad.mockReset();
    frame = document.body.appendChild(document.createElement('iframe'));
});
afterEach(() => frame.remove());

const show = (page: Partial<FramedPage> = {}): Promise<void> =>
    app.injector.get(FolderFramesMock).show(frame, { url: `${folder}/index.html`, folder, onOpen, onLoad, ...page });

/** Runs some code in the page that is shown. */
const evaluate = (code: string): Promise<unknown> =>
    new Promise(resolve => {
        const receive = ({ data, source }: MessageEvent): void => {
            if (source === frame.contentWindow && 'answer' in data) {
                window.removeEventListener('message', receive);
                resolve(data.answer);
            }
        };
        window.addEventListener('message', receive);
        frame.contentWindow?.postMessage(code, '*');
    });

const click = (text: string, page = 'window'): Promise<unknown> =>
    evaluate(`[...${page}.document.querySelectorAll('a')].find(a => a.textContent === '${text}')
        .dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true })), true`);

it('shows a page with all that belongs to it', async () => {
    await show();

    expect(await evaluate('[document.title, getComputedStyle(document.body).color, frames[0].document.title]')).toEqual(
        ['Styled', 'rgb(1, 2, 3)', 'Inner'],
    );
    // Its comment stands before the document type, which counts only at the start.
    expect(await evaluate('document.compatMode')).toBe('CSS1Compat');
    expect(onLoad).toHaveBeenCalledOnce();
});

it('gives films in parts', async () => {
    await show();
    const ask = (range: string): Promise<unknown> =>
        evaluate(`fetch('look/script.js', { headers: { Range: 'bytes=${range}' } })
            .then(async answer => [answer.status, answer.headers.get('Content-Range'), await answer.text()])`);

    expect(await ask('0-7')).toEqual([206, 'bytes 0-7/26', 'document']);
    expect(await ask('-2')).toEqual([206, 'bytes 24-25/26', '";']);
    expect(await ask('90-')).toEqual([416, 'bytes */26', '']);
});

it.each(['../b/index.html', '..%2Fb/index.html', '..%2F..%2Fpackages/b/index.html', 'look'])(
    'gives nothing outside of the folder: %s',
    async path => {
        await show();

        expect(await evaluate(`fetch('${path}').then(({ status }) => status)`)).toBe(404);
    },
);

it('gives a page without a folder nothing but itself', async () => {
    await show({ folder: undefined });

    expect(
        await evaluate(`Promise.all(['index.html', 'last.xhtml'].map(async path => (await fetch(path)).status))`),
    ).toEqual([200, 404]);
});

it.each([
    ['Out', 'https://other.example/a', ''],
    ['Write', 'mailto:ana@school.example', '_blank'],
    ['Drawn', 'https://other.example/c', ''],
])('tells of the link "%s", which leads out', async (text, url, target) => {
    await show();
    await click(text);

    await vi.waitFor(() => expect(onOpen.mock.calls).toEqual([[url, target]]));
});

it('leaves links alone that the page handles or that stay in the folder', async () => {
    await show();
    await click('Own');
    await click('Script');
    await click('In');
    await vi.waitFor(() => expect(onLoad).toHaveBeenCalledTimes(2));

    expect(await evaluate('document.title')).toBe('Inner');
    expect(onOpen).not.toHaveBeenCalled();
});

it('lets pages with frames lead each other, and be the whole window for them', async () => {
    await show();
    await click('Far', 'frames[0]');
    await vi.waitFor(() => expect(onOpen.mock.calls).toEqual([['https://other.example/d', '_parent']]));

    await click('Menu', 'frames[0]');
    await vi.waitFor(async () => expect(await evaluate('frames.main.document.title')).toBe('Last'));

    await click('Top', 'frames[0]');
    await vi.waitFor(() => expect(onLoad).toHaveBeenCalledTimes(2));
    expect(await evaluate('document.title')).toBe('Last');
    await click('Out');
    await vi.waitFor(() => expect(onOpen).toHaveBeenLastCalledWith('https://other.example/e', ''));
});

it('tells of windows that the page opens outside', async () => {
    await show();

    expect(await evaluate(`open('https://other.example/a', 'help')`)).toBeNull();
    await vi.waitFor(() => expect(onOpen.mock.calls).toEqual([['https://other.example/a', 'help']]));
});
