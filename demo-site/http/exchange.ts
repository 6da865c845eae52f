/*
 * Wraps Node's request and response for one request, so that handlers read input and send answers
 * through a single object. The address is parsed once, and the body is collected at most once and
 * then shared by whoever asks for it. Parameters from the address and from a form are merged by
 * nest into one record. The sending methods write head and body together and end the response, so
 * a handler has to set extra headers before it calls one of them.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Site } from '../site';

/** One request and its answer. */
export class Exchange {
    readonly url: URL;
    protected bytes?: Promise<Buffer>;

    constructor(
        readonly site: Site,
        readonly request: IncomingMessage,
        readonly response: ServerResponse,
    ) {
        // The request line usually holds just a path, so the site's address supplies scheme and
        // host.
        this.url = new URL(request.url ?? '/', site.url);
    }

    get method(): string {
        return this.request.method ?? 'GET';
    }

    readBody(): Promise<Buffer> {
        // The promise is kept, not its result: a stream can be read only once, and a second caller
        // may come while the first still waits.
        return (this.bytes ??= collect(this.request));
    }

    /** The parameters of the address and of a form, nested where their names have brackets. */
    async readParameters(): Promise<Record<string, unknown>> {
        const form = this.request.headers['content-type']?.startsWith('application/x-www-form-urlencoded')
            ? (await this.readBody()).toString()
            : '';

        // Form fields come last, so for the same plain name the form wins over the address.
        return nest([...this.url.searchParams, ...new URLSearchParams(form)]);
    }

    get cookies(): Record<string, string> {
        return Object.fromEntries(
            (this.request.headers.cookie ?? '').split(';').map(part => {
                const [name, value = ''] = part.trim().split('=');

                return [name, value];
            }),
        );
    }

    sendJson(value: unknown, status = 200): void {
        this.send(JSON.stringify(value), 'application/json; charset=utf-8', status);
    }

    sendHtml(html: string, status = 200): void {
        this.send(html, 'text/html; charset=utf-8', status);
    }

    send(body: string | Buffer, type: string, status = 200): void {
        // The length must count bytes, not characters: "é" is one character but two bytes.
        const bytes = Buffer.from(body as string);
        this.response.writeHead(status, { 'Content-Type': type, 'Content-Length': bytes.length });
        this.response.end(this.method === 'HEAD' ? undefined : bytes);
    }

    redirect(address: string): void {
        // After a 303 the browser fetches the new address with GET, so a posted form isn't sent
        // again.
        this.response.writeHead(303, { Location: address });
        this.response.end();
    }

    /** Drops the connection: the app gets no answer, or only its beginning. */
    cut(hasBegun = false): void {
        // Some scripts have answered by now.
        if (!hasBegun || this.response.headersSent) {
            this.request.socket.destroy();

            return;
        }

        // Promises 100 bytes and sends one, so the client sees a body that breaks off. The socket
        // is destroyed only once that byte is written.
        this.response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Length': 100 });
        this.response.write('{', () => this.request.socket.destroy());
    }
}

async function collect(request: IncomingMessage): Promise<Buffer> {
    const chunks: Buffer[] = [];

    for await (const chunk of request) {
        chunks.push(chunk as Buffer);
    }

    return Buffer.concat(chunks);
}

/** Reads fields such as `a[0][b]` into records inside records. A list is a record with numbers for names. */
export function nest(fields: [string, string][]): Record<string, unknown> {
    // Without a prototype, a field called `__proto__` or `constructor` is a key like others.
    const result: Record<string, unknown> = Object.create(null);

    for (const [name, value] of fields) {
        // `a[0][b]` becomes the path a, 0, b.
        const path = [name.replace(/\[.*/s, ''), ...[...name.matchAll(/\[([^\]]*)\]/g)].map(match => match[1])];
        let place = result;

        path.forEach((part, index) => {
            // Empty brackets take the next number: `a[]=x` and then `a[]=y` give a the keys 0 and
            // 1.
            const key = part || String(Object.keys(place).length);

            if (index === path.length - 1) {
                place[key] = value;
            } else {
                const next = place[key];
                // A text that is in the way gives place to a record: `a=1` followed by `a[b]=2`
                // leaves only b inside a.
                place = (next && typeof next === 'object' ? next : (place[key] = Object.create(null))) as typeof result;
            }
        });
    }

    return result;
}
