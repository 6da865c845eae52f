import { NgZone } from '@angular/core';
import { CoreFileTransfer, FileTransfer, FileTransferError } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { useApp } from '../../../../testing/unit/app';
import { openFiles } from '../../../../testing/unit/files';
import { FileTransferMock } from './file-transfer';

const ADDRESS = 'https://school.example/a.txt';

/** Stands in for the browser's requests that send files. */
class FakeRequest {
    static last: FakeRequest;

    url = '';
    body?: FormData;
    status = 0;
    statusText = '';
    response: unknown = null;
    upload = {};
    onload?: () => void;
    onloadend?: () => void;

    constructor() {
        FakeRequest.last = this;
    }

    open(_: string, url: string): void {
        this.url = url;
    }

    getAllResponseHeaders(): string {
        return 'X-A: 1\r\nx-b: 2: 3\r\n';
    }

    send(body: FormData): void {
        this.body = body;
        this.status = 200;
        this.response = '[]';
        setTimeout(() => {
            this.onload?.();
            this.onloadend?.();
        });
    }
}

/** Has the worker that downloads ask `fetchFile` instead of the network. */
function connectDownloads(): void {
    const RealWorker = Worker;

    vi.stubGlobal(
        'Worker',
        class extends RealWorker {
            constructor(url: URL, options: WorkerOptions) {
                const code = `
                    import '${url.href}';

                    self.fetch = (url, { signal, ...options }) => new Promise((resolve, reject) => {
                        const { port1, port2 } = new MessageChannel();
                        signal.addEventListener('abort', () => port1.postMessage('abort'));
                        port1.onmessage = ({ data }) =>
                            data ? resolve(new Response(data.body, data)) : reject(new TypeError('Failed to fetch'));
                        postMessage({ url, options, port: port2 }, [port2]);
                    });
                `;
                super(URL.createObjectURL(new Blob([code], { type: 'text/javascript' })), options);
                this.addEventListener('message', ({ data }) => data.port && void answer(data));
            }
        },
    );
}

/** The body of an answer can go to the worker as it is. */
async function answer({ url, options, port }: { url: string; options: RequestInit; port: MessagePort }): Promise<void> {
    const controller = new AbortController();
    port.onmessage = () => controller.abort();

    try {
        const { body, status, statusText, headers } = await fetchFile(url, { ...options, signal: controller.signal });
        port.postMessage({ body, status, statusText, headers: [...headers] }, body ? [body] : []);
    } catch {
        port.postMessage(undefined);
    }
}

const app = useApp([{ provide: CoreFileTransfer, useExisting: FileTransferMock }]);
const fetchFile = vi.fn<typeof fetch>();

beforeAll(async () => {
    vi.stubGlobal('XMLHttpRequest', FakeRequest);
    connectDownloads();
    await openFiles(app);
});
afterAll(() => vi.unstubAllGlobals());

it('stores a file under the name of its target, and tells how far it is', async () => {
    fetchFile.mockResolvedValue(
        new Response('Hello', { headers: { 'Content-Length': '5', 'Content-Type': 'text/plain' } }),
    );
    const transfer = FileTransfer.create();
    const onProgress = vi.fn((_: ProgressEvent) => NgZone.isInAngularZone());
    app.injector.get(NgZone).run(() => transfer.onProgress(onProgress));

    const entry = await transfer.download(ADDRESS, `${CoreFile.getBasePathInstant()}/new/a%20b.txt`);

    expect(entry.fullPath).toBe('/new/a b.txt');
    expect(await CoreFile.readFile('new/a b.txt')).toBe('Hello');
    expect(transfer.contentType).toBe('text/plain');
    expect(onProgress.mock.lastCall?.[0]).toMatchObject({ lengthComputable: true, loaded: 5, total: 5 });
    // Screens that show it are drawn again.
    expect(onProgress).toHaveReturnedWith(true);
    // A browser that was allowed to keep an older version would answer itself.
    expect(fetchFile.mock.lastCall?.[1]?.cache).toBe('no-store');
});

it('keeps the old file until the new one is whole', async () => {
    await CoreFile.writeFile('large.bin', 'old');
    const chunk = Uint8Array.from({ length: 300_000 }, (_, index) => index % 251);
    const meanwhile: unknown[] = [];
    const body = new ReadableStream<Uint8Array>({
        async pull(controller) {
            meanwhile.push(await CoreFile.readFile('large.bin'));
            controller.enqueue(chunk);
            if (meanwhile.length === 20) {
                controller.close();
            }
        },
    });
    fetchFile.mockResolvedValue(new Response(body));

    const file = await (await FileTransfer.create().download(ADDRESS, 'large.bin')).file();

    expect(new Set(meanwhile)).toEqual(new Set(['old']));
    expect(file.size).toBe(20 * chunk.length);
    const last = new Uint8Array(await file.slice(-chunk.length).arrayBuffer());
    expect(last.every((byte, index) => byte === chunk[index])).toBe(true);
});

it.each([
    ['https://ana:secret@school.example/', 'https://school.example/', 'Basic YW5hOnNlY3JldA=='],
    ['https://ana@school.example/', 'https://school.example/', 'Basic YW5h'],
    ['https://@school.example/', 'https://@school.example/', undefined],
])('sends the credentials of %s in a header', async (source, url, authorization) => {
    fetchFile.mockResolvedValue(new Response(''));
    await FileTransfer.create().download(source, 'b.txt', false, { headers: { 'User-Agent': 'x', Accept: 'y' } });

    const headers = { Accept: 'y', ...(authorization && { Authorization: authorization }) };
    expect(fetchFile).toHaveBeenLastCalledWith(url, expect.objectContaining({ headers }));
});

it.each([
    [404, '{"error":"gone"}', { error: 'gone' }],
    [500, '<html></html>', 'Broken'],
])('fails with what the answer says: %i, %s', async (status, text, body) => {
    fetchFile.mockResolvedValue(new Response(text, { status, statusText: 'Broken' }));

    const failure = { code: -1, http_status: status, body };
    await expect(FileTransfer.create().download(ADDRESS, 'c.txt')).rejects.toMatchObject(failure);
    await expect(CoreFile.getFile('c.txt')).rejects.toThrow();
});

it('keeps nothing of a file that breaks off', async () => {
    let pulls = 0;
    const body = new ReadableStream({
        pull(controller) {
            if (++pulls === 5) {
                throw new TypeError('network error');
            }
            controller.enqueue(new Uint8Array(500_000));
        },
    });
    fetchFile.mockResolvedValue(new Response(body));

    const failure = { code: -1, http_status: 0, body: '' };
    await expect(FileTransfer.create().download(ADDRESS, 'half.bin')).rejects.toMatchObject(failure);
    await expect(CoreFile.getFile('half.bin')).rejects.toThrow();
});

it('ends a download that is larger than allowed, whatever the server has promised, and keeps nothing of it', async () => {
    let pulls = 0;
    const isCancelled = new Promise(resolve => {
        const body = new ReadableStream({
            pull: controller => controller.enqueue(new Uint8Array(++pulls * 100_000)),
            cancel: resolve,
        });
        fetchFile.mockResolvedValue(new Response(body, { headers: { 'Content-Length': '1000' } }));
    });

    const download = FileTransfer.create().download(ADDRESS, 'flood.bin', true, { maxSize: 2_000_000 });

    await expect(download).rejects.toMatchObject({ code: FileTransferError.SIZE_ERR });
    await isCancelled;
    await expect(CoreFile.getFile('flood.bin')).rejects.toThrow();
    const storage = await navigator.storage.getDirectory();
    const pieces = await storage.getDirectoryHandle('unfinished-downloads');
    expect(await (pieces as unknown as { keys(): AsyncIterator<string> }).keys().next()).toMatchObject({ done: true });
});

it('gives up a download that stands still', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    let pulls = 0;
    const body = new ReadableStream({
        pull: controller => (++pulls === 1 ? controller.enqueue(new Uint8Array(9)) : new Promise(() => undefined)),
    });
    fetchFile.mockResolvedValue(new Response(body));

    const download = FileTransfer.create().download(ADDRESS, 'still.bin');
    const timer = setInterval(() => pulls > 1 && vi.advanceTimersByTime(10_000), 50);

    await expect(download).rejects.toMatchObject({ code: -1, http_status: 0 });
    clearInterval(timer);
    vi.useRealTimers();
});

it('reads a picture anew where the browser may not hand out what it has shown', async () => {
    fetchFile.mockRejectedValueOnce(new TypeError('Failed to fetch'));
    fetchFile.mockResolvedValueOnce(new Response('Hello'));

    await FileTransfer.create().download('https://school.example/a.png?offline=1', 'shown.txt');

    expect(await CoreFile.readFile('shown.txt')).toBe('Hello');
    expect(fetchFile.mock.calls.at(-2)?.[1]?.cache).toBe('no-cache');
    expect(fetchFile.mock.lastCall?.[1]?.cache).toBe('no-store');
});

it('can be broken off', async () => {
    const isAsked = new Promise<AbortSignal>(resolve =>
        fetchFile.mockImplementation((_, options) => {
            resolve(options!.signal!);

            return new Promise(() => undefined);
        }),
    );
    const transfer = FileTransfer.create();
    transfer.abort();
    const download = transfer.download(ADDRESS, 'd.txt');
    const signal = await isAsked;
    transfer.abort();

    await expect(download).rejects.toMatchObject({
        code: FileTransferError.ABORT_ERR,
        source: ADDRESS,
        target: 'd.txt',
    });
    await vi.waitUntil(() => signal.aborted);
});

it('sends a file with its parameters', async () => {
    const entry = await CoreFile.writeFile('photo.bin', 'pixels');
    const result = await FileTransfer.create().upload(entry.toURL(), ADDRESS, {
        fileName: 'photo.png',
        mimeType: 'image/png',
        params: { itemid: '0' },
    });
    const file = FakeRequest.last.body?.get('file') as File;

    expect([file.name, file.type, await file.text()]).toEqual(['photo.png', 'image/png', 'pixels']);
    expect(FakeRequest.last.body?.get('itemid')).toBe('0');
    expect(result).toMatchObject({
        bytesSent: 6,
        responseCode: 200,
        response: '[]',
        headers: { 'X-A': '1', 'x-b': '2: 3' },
    });
});
