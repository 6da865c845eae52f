import { NgZone } from '@angular/core';
import { CoreFileTransfer, FileTransfer, FileTransferError } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { useApp } from '../../../../testing/unit/app';
import { openFiles } from '../../../../testing/unit/files';
import { FileTransferMock } from './file-transfer';

const ADDRESS = 'https://school.example/a.txt';

/** Stands in for the browser's requests. */
class FakeRequest {
    static last: FakeRequest;
    static answer: { status: number; body?: string } | undefined;

    url = '';
    body?: FormData;
    headers: Record<string, string> = {};
    status = 0;
    statusText = '';
    response: unknown = null;
    responseType = '';
    upload = {};
    onload?: () => void;
    onerror?: () => void;
    onprogress?: (event: unknown) => void;
    abort = vi.fn();

    constructor() {
        FakeRequest.last = this;
    }

    open(_: string, url: string): void {
        this.url = url;
    }

    setRequestHeader(name: string, value: string): void {
        this.headers[name] = value;
    }

    getAllResponseHeaders(): string {
        return 'X-A: 1\r\nx-b: 2: 3\r\n';
    }

    send(body?: FormData): void {
        this.body = body;
        if (!FakeRequest.answer) {
            return;
        }

        const { status, body: text } = FakeRequest.answer;
        this.status = status;
        this.statusText = status ? `Status ${status}` : '';
        this.response = this.responseType === 'blob' && text !== undefined ? new Blob([text]) : text;
        this.onprogress?.('half');
        setTimeout(() => (status ? this.onload?.() : this.onerror?.()));
    }
}

const app = useApp([{ provide: CoreFileTransfer, useExisting: FileTransferMock }]);

beforeAll(() => openFiles(app));
beforeEach(() => vi.stubGlobal('XMLHttpRequest', FakeRequest));
afterEach(() => vi.unstubAllGlobals());

it('stores a file under the name of its target, and tells how far it is', async () => {
    FakeRequest.answer = { status: 200, body: 'Hello' };
    const transfer = FileTransfer.create();
    const onProgress = vi.fn(() => NgZone.isInAngularZone());
    transfer.onProgress(onProgress);

    const entry = await transfer.download(ADDRESS, `${CoreFile.getBasePathInstant()}/new/a%20b.txt`);

    expect(entry.fullPath).toBe('/new/a b.txt');
    expect(await CoreFile.readFile('new/a b.txt')).toBe('Hello');
    expect(onProgress).toHaveBeenCalledExactlyOnceWith('half');
    // Screens that show it are drawn again.
    expect(onProgress).toHaveReturnedWith(true);
});

it.each([
    ['https://ana:secret@school.example/', 'https://school.example/', 'Basic YW5hOnNlY3JldA=='],
    ['https://ana@school.example/', 'https://school.example/', 'Basic YW5h'],
    ['https://@school.example/', 'https://@school.example/', undefined],
])('sends the credentials of %s in a header', async (source, url, authorization) => {
    FakeRequest.answer = { status: 200, body: '' };
    await FileTransfer.create().download(source, 'b.txt', false, { headers: { 'User-Agent': 'x', Accept: 'y' } });

    expect(FakeRequest.last.url).toBe(url);
    expect(FakeRequest.last.headers).toEqual({ Accept: 'y', ...(authorization && { Authorization: authorization }) });
});

it.each([
    [
        { status: 404, body: '{"error":"gone"}' },
        { http_status: 404, body: { error: 'gone' } },
    ],
    [
        { status: 500, body: '<html></html>' },
        { http_status: 500, body: 'Status 500' },
    ],
    [{ status: 0 }, { http_status: 0, body: '' }],
])('fails with what the answer says: %j', async (answer, expected) => {
    FakeRequest.answer = answer;

    await expect(FileTransfer.create().download(ADDRESS, 'c.txt')).rejects.toMatchObject({ code: -1, ...expected });
    await expect(CoreFile.getFile('c.txt')).rejects.toThrow();
});

it('can be broken off', async () => {
    FakeRequest.answer = undefined;
    const transfer = FileTransfer.create();
    transfer.abort();
    const download = transfer.download(ADDRESS, 'd.txt');
    transfer.abort();

    await expect(download).rejects.toMatchObject({
        code: FileTransferError.ABORT_ERR,
        source: ADDRESS,
        target: 'd.txt',
    });
    expect(FakeRequest.last.abort).toHaveBeenCalled();
});

it('sends a file with its parameters', async () => {
    FakeRequest.answer = { status: 200, body: '[]' };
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
